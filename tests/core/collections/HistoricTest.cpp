#include "core/collections/Historic.h"

#include <gtest/gtest.h>

#include <map>

#include "engine/Math.h"

namespace Drovix::Collections {
namespace {

static_assert(std::forward_iterator<Historic<Vector3>::HistoricEnumerator>);

TEST(Historic, KeepsTheNewestValuesAndReadsThemByAge) {
    Historic<int64_t> history(4);
    EXPECT_EQ(history.Count(), 0);
    EXPECT_EQ(history.Get(0), 0);

    history.Push(1);
    history.Push(2);
    EXPECT_EQ(history.Count(), 2);
    EXPECT_EQ(history.Get(0), 2);
    EXPECT_EQ(history.Get(1), 1);
    EXPECT_EQ(history.Get(3), 0);

    for (int value : {3, 4, 5}) history.Push(value);
    EXPECT_EQ(history.Count(), 4);
    EXPECT_EQ(history.ToArray(), (std::vector<int64_t>{5, 4, 3, 2}));

    history.Clear();
    history.Push(6);
    EXPECT_EQ(history.ToArray(), (std::vector<int64_t>{6}));
    EXPECT_EQ(history.Get(1), 0);
}

TEST(Historic, RefusesWhatItCannotHold) {
    Historic<float> history(4);
    for (int age : {-1, 4}) {
        try {
            history.Get(age);
            FAIL() << "age " << age;
        } catch (const std::out_of_range& error) {
            EXPECT_STREQ(error.what(), "Buffer size:4");
        }
    }
    history.Push(1);
    EXPECT_THROW(history.ToArray(std::span<float>()), std::out_of_range);
    EXPECT_THROW(Historic<float>(0), std::invalid_argument);
}

struct TestMaterial {
    std::map<std::string, std::vector<float>> Arrays;
    std::map<std::string, int> Integers;
    void SetFloatArray(const std::string& p_name, std::span<const float> p_values) {
        Arrays[p_name].assign(p_values.begin(), p_values.end());
    }
    void SetInteger(const std::string& p_name, int p_value) { Integers[p_name] = p_value; }
};

TEST(Historic, HandsItsSlotsToAShader) {
    Historic<float> history(4);
    history.Push(1);
    history.Push(2);
    TestMaterial material;
    history.SetHistoricToMaterial(material, "Values");
    EXPECT_EQ(material.Arrays["Values"], (std::vector<float>{0, 1, 2, 0}));
    EXPECT_EQ(material.Integers["Values_Start"], 2);
}

}
}
