/*
 * Checks durations counted in ticks, 30 to the second, and times of day with their ranges. Seconds
 * are rounded when they become ticks, whereas results of arithmetic on ticks are cut toward zero.
 * Times of day wrap at midnight, both when they move to the zone of the device and when a range
 * spans it.
 */
#include "core/math/Times.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/Provided.h"

namespace Drovix::Times {
namespace {

// Being an aggregate is what allows Duration{.Ticks = 45}, and a constructor would take that away.
static_assert(std::is_aggregate_v<Duration>);
// The largest float whose ticks still fit into 32 bits: the next one is 8 seconds more, and 30
// times that is too much.
static_assert(Duration::MAX_SECONDS == 71582784 && Duration::MAX_MINUTES == 1193046.375f &&
              Duration::MAX_HOURS == 19884.10546875f);

TEST(Duration, RoundsSecondsToTheNearestTick) {
    // Halves go to the even tick: 0.05 seconds are 1.5 ticks and become 2, 0.15 are 4.5 and become
    // 4, and 1/60 is 0.5 and becomes 0.
    EXPECT_EQ(Duration::FromSeconds(0.05f).Ticks, 2);
    EXPECT_EQ(Duration::FromSeconds(0.15f).Ticks, 4);
    EXPECT_EQ(Duration::FromSeconds(1 / 60.0f).Ticks, 0);
    EXPECT_EQ(Duration::FromMinutes(1.5f).Ticks, 2700);
    // Too long a time stops at the largest tick count.
    EXPECT_EQ(Duration::FromHours(1e9f).Ticks, INT32_MAX);
    EXPECT_EQ(Duration{.Ticks = 45}.Seconds(), 1.5f);
}

TEST(Duration, SpansTicksThatWrapAround) {
    EXPECT_EQ(Duration::Between(10, 4).Ticks, -6);
    // Six ticks lead to the wrap at zero and three more follow, which makes 9. An end before the
    // start gives a negative span.
    EXPECT_EQ(Duration::Between(UINT32_MAX - 5, 3).Ticks, 9);
}

TEST(Duration, CalculatesInTicks) {
    const Duration seven{.Ticks = 7};
    // 3.5 is cut to 3, and -3.5 below to -3, so the sign does not change the size.
    EXPECT_EQ((seven * 0.5f).Ticks, 3);
    EXPECT_EQ((-0.5f * seven).Ticks, -3);
    EXPECT_EQ((seven / 2).Ticks, 3);
    // Division by zero gives the longest duration.
    EXPECT_EQ((seven / 0).Ticks, INT32_MAX);
    EXPECT_EQ((2 * seven + Duration{1} - Duration{4}).Ticks, 11);
    // Sums wrap around, unlike the conversions, which stop at the limit.
    EXPECT_EQ((Duration{INT32_MAX} + Duration{1}).Ticks, INT32_MIN);
    EXPECT_LT(seven, Duration{8});
    EXPECT_EQ(Lerp(Duration{0}, Duration{10}, 0.25f).Ticks, 2);
    // The fraction is held between 0 and 1, so Lerp never leaves its two ends.
    EXPECT_EQ(Lerp(Duration{0}, Duration{10}, 1.5f).Ticks, 10);
    EXPECT_EQ(Lerp(Duration{0}, Duration{10}, -1).Ticks, 0);
}

TEST(DayTime, ReadsAndWritesTexts) {
    // Hours and minutes wrap separately and without a carry: 24:60 becomes 00:00, not 01:00.
    // Negative hours keep their sign.
    const std::pair<const char*, const char*> texts[] = {
        {"7:5", "07:05"}, {" 23 : 59 ", "23:59"}, {"24:60", "00:00"}, {"-1:30", "-01:30"}};
    for (const auto& [text, expected] : texts) {
        const auto time = DayTime::TryParse(text);
        ASSERT_TRUE(time) << text;
        EXPECT_EQ(time->ToString(), expected);
    }
    for (const char* text : {"", "12", "1:2:3", "a:b", "1:"}) EXPECT_FALSE(DayTime::TryParse(text)) << text;
}

TEST(DayTime, TurnsIntoTheTimeOfTheDevice) {
    // In a TZ text the sign is the reverse of the usual one, so -5:30 means five and a half hours
    // ahead of UTC.
    const Replaced zone(EnvironmentVariable{"TZ"}, "XYZ-5:30");  // east of Greenwich, no daylight saving
    // 22:45 plus 5:30 is 28:15, which wraps to 04:15.
    EXPECT_EQ(DayTime::Of(22, 45).ToLocalTimeString(), "04:15");
    EXPECT_EQ(DayTime::LocalOf({}).ToString(), "05:30");
    EXPECT_EQ(DayTime::UtcOf({}).ToString(), "00:00");
}

TEST(TimeRange, WrapsPastMidnight) {
    struct Case {
        TimeRange Range;
        DayTime Time;
        bool IsInRange;
    };
    // A range that ends before it starts runs through midnight. The start belongs to it and the
    // end does not, so equal bounds hold no time at all.
    const TimeRange night{{22, 0}, {6, 0}}, day{{8, 0}, {20, 0}}, never{{8, 0}, {8, 0}};
    const Case cases[] = {{night, {23, 30}, true},  {night, {5, 59}, true}, {night, {6, 0}, false},
                          {night, {21, 59}, false}, {day, {8, 0}, true},    {day, {20, 0}, false},
                          {never, {8, 0}, false},   {never, {7, 0}, false}};
    for (const Case& row : cases)
        EXPECT_EQ(row.Range.InRange(row.Time), row.IsInRange)
            << row.Time.ToString() << " in " << row.Range.From.ToString() << "-" << row.Range.To.ToString();
}

}
}
