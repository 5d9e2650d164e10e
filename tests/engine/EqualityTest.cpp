/*
 * Pins down what counts as equal when values are compared field by field. Vectors and quaternions
 * tolerate a small difference, plain floats don't; lists, maps and optionals are compared by
 * content, and a type can bring its own comparison.
 */
#include "engine/Equality.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "engine/Values.h"

namespace Drovix {
namespace {

struct Wheel {
    float Radius = 0;
    int Turns = 0;
};
FIELDS(Wheel, Radius, Turns)

struct Cart {
    std::vector<Wheel> Wheels;
    std::optional<Wheel> Spare;
    std::map<int, std::string> Labels;
    std::optional<Curve> Slope;
};
FIELDS(Cart, Wheels, Spare, Labels, Slope)

struct Bell {
    std::function<void()> OnRing;
};
FIELDS(Bell, OnRing)

struct Pulse {
    int Beat = 0;
    // Whole division makes tens equal: 11 / 10 and 19 / 10 are both 1, but 20 / 10 is 2.
    bool FieldsEquals(const Pulse& p_other) const { return Beat / 10 == p_other.Beat / 10; }
};
FIELDS(Pulse, Beat)

TEST(AreEqual, ToleratesALittleInPlacesAndRotationsOnly) {
    EXPECT_TRUE(AreEqual(Vector3{1, 2, 3}, Vector3{1.000001f, 2, 3}));
    // The limit for a coordinate lies between the two cases: 0.000001 passes, 0.0001 doesn't.
    EXPECT_FALSE(AreEqual(Vector3{1, 2, 3}, Vector3{1.0001f, 2, 3}));
    EXPECT_TRUE(AreEqual(Quaternion{0, 0, 0, 1}, Quaternion{0.0005f, 0, 0, 1}));
    // Both turn by the same amount, yet opposite signs count as different values.
    EXPECT_FALSE(AreEqual(Quaternion{0, 0, 0, 1}, Quaternion{0, 0, 0, -1}));
    EXPECT_FALSE(AreEqual(Wheel{1, 0}, Wheel{1.0000001f, 0}));
}

TEST(AreEqual, ComparesTheContentsOfListsAndOptionals) {
    // Fills all four fields, so that each change below has something to alter.
    const Cart cart{{{1.5f, -1}, {}}, Wheel{2, 7}, {{1, "front"}}, Curve{{{0, 1, 0, -1}}}};
    EXPECT_TRUE(AreEqual(cart, Cart(cart)));
    // Changes a fresh copy, so one case doesn't influence the next.
    const auto differs = [&](auto p_change) {
        Cart other = cart;
        p_change(other);
        return !AreEqual(cart, other);
    };
    EXPECT_TRUE(differs([](Cart& p_other) { p_other.Wheels.pop_back(); }));
    EXPECT_TRUE(differs([](Cart& p_other) { p_other.Wheels[1].Turns = 1; }));
    EXPECT_TRUE(differs([](Cart& p_other) { p_other.Spare.reset(); }));
    EXPECT_TRUE(differs([](Cart& p_other) { p_other.Spare->Turns = 8; }));
    EXPECT_TRUE(differs([](Cart& p_other) { p_other.Labels[1] = "back"; }));
    EXPECT_TRUE(differs([](Cart& p_other) { p_other.Slope = Curve{}; }));
}

TEST(AreEqual, TakesCallbacksForDifferentSinceTheyCannotBeCompared) {
    const Bell bell{[] {}};
    EXPECT_FALSE(AreEqual(bell, bell));
}

TEST(AreEqual, AsksTheTypeThatHasItsOwnIdea) {
    EXPECT_TRUE(AreEqual(Pulse{11}, Pulse{19}));
    // The type's own comparison must also be used inside an optional.
    EXPECT_FALSE(AreEqual(std::optional(Pulse{11}), std::optional(Pulse{20})));
}

}
}
