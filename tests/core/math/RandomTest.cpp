/*
 * Checks the random helpers, which all draw from one shared generator, and the ranges and
 * enumerations built on them. The fixture seeds that generator before each test, so even the
 * statistical checks give the same result in each run. Any extra draw shifts the values that
 * follow it.
 */
#include "core/math/Random.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "core/math/EnumExt.h"
#include "core/math/Ranges.h"

namespace Drovix {
namespace {

class RandomTest : public testing::Test {
protected:
    RandomTest() { Random::Seed(7); }
};

TEST_F(RandomTest, TheSameSeedGivesTheSameGame) {
    // Draws in four ways, so that a change in any of them shows up in the comparison.
    const auto play = [] {
        std::vector<int> deck{1, 2, 3, 4, 5, 6, 7, 8};
        ListUtil::Shuffle(deck);
        deck.push_back(ListExtension::Random(deck));
        deck.push_back(IntRange{0, 1'000'000}.Random());
        deck.push_back(static_cast<int>(FloatRange{0, 1'000'000}.Random()));
        return deck;
    };
    const auto first = play();
    // The second game goes on where the first one left the generator, so it must differ until the
    // seed is set again.
    EXPECT_NE(play(), first);
    Random::Seed(7);
    EXPECT_EQ(play(), first);
    // A stored game must replay on every machine and compiler.
    Random::Seed(7);
    // Pins the generator and the way it maps to a range. If this number changes, stored games no
    // longer replay.
    EXPECT_EQ(Random::Integer(0, 1000), 15);
}

TEST_F(RandomTest, RangesHoldTheirBounds) {
    std::set<int> drawn;
    for (int i = 0; i < 200; ++i) {
        drawn.insert(IntRange{2, 4}.Random());
        // The bounds of a FloatRange count as inside, whereas a fraction never reaches 1.
        EXPECT_TRUE((FloatRange{-1, 1}.IsInRange(FloatRange{-1, 1}.Random())));
        EXPECT_LT(Random::Fraction(), 1);
        // Leaves a little room above 1 for the rounding of floats.
        EXPECT_LE(Random::InsideUnitCircle().Length(), 1.000001f);
    }
    EXPECT_EQ(drawn, (std::set{2, 3, 4}));
    // A count of the values made by adding 1 to the upper bound would overflow here.
    EXPECT_EQ((IntRange{INT32_MAX, INT32_MAX}.Random()), INT32_MAX);
    // A reversed range gives its first bound.
    EXPECT_EQ((IntRange{4, 2}.Random()), 4);
}

TEST_F(RandomTest, EveryOrderIsEquallyLikely) {
    std::map<std::string, int> counts;
    for (int i = 0; i < 6000; ++i) {
        std::string cards = "abc";
        ListUtil::Shuffle(cards);
        ++counts[cards];
    }
    EXPECT_EQ(counts.size(), 6u);
    // Six orders share 6000 shuffles, about 1000 each. The allowed 150 is some five standard
    // deviations, so only a real bias should exceed it.
    for (const auto& [order, count] : counts) EXPECT_NEAR(count, 1000, 150) << order;
}

TEST_F(RandomTest, EmptyListsHaveNoElement) {
    EXPECT_THROW(ListExtension::Random(std::vector<int>()), std::out_of_range);
    // With pointers an empty container can answer null, while the list version above throws.
    EXPECT_EQ(EnumerableExt::RandomElement(std::set<int*>()), nullptr);
}

enum class EWeather : uint8_t { Sun, Rain, Snow };
VALUES(EWeather, Snow, Sun, Rain)
enum class EGap : uint8_t { One = 1, Four = 4 };
VALUES(EGap, One, Four)

TEST_F(RandomTest, EnumerationsGoRound) {
    EXPECT_EQ(EnumExt::GetNextValue(EWeather::Sun), EWeather::Rain);
    // The last value leads back to the first.
    EXPECT_EQ(EnumExt::GetNextValue(EWeather::Snow), EWeather::Sun);
    // The value after 1 would be 2, which the enumeration does not have. The next one is thus
    // found by number and not by its place in the list.
    EXPECT_THROW(EnumExt::GetNextValue(EGap::One), std::out_of_range);
    std::set<EWeather> drawn;
    for (int i = 0; i < 50; ++i) drawn.insert(EnumExt::GetRandomEnumValue<EWeather>());
    EXPECT_EQ(drawn.size(), 3u);
}

TEST(FloatRange, NormalizesWhatIsInside) {
    const FloatRange range{1, 3};
    EXPECT_EQ(range.GetNormalizedValue(2), 0.5f);
    // A value outside the range is answered with the largest float, not with a fraction above 1.
    EXPECT_EQ(range.GetNormalizedValue(4), std::numeric_limits<float>::max());
    // The easing turns 0.5 into 0.25, and a quarter of the way from 1 to 3 is 1.5.
    EXPECT_EQ(range.GetEasedValue([](float p_fraction) { return p_fraction * p_fraction; }, 0.5f), 1.5f);
    // The value is not cut to 100 before the comparison.
    EXPECT_FALSE((UshortRange{1, 100}.IsInRange(100.5f)));
}

}
}
