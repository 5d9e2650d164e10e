/*
 * Checks the small text helpers for amounts, player-sized names, countdowns and hashes against
 * fixed results, most of them at the limits where the format changes.
 */
#include "core/base/Texts.h"

#include <gtest/gtest.h>

namespace Drovix {
namespace {

TEST(Texts, AmountsStayShort) {
    // Up to 9,999, and for all negative amounts, the number is written in full. Above that, one
    // decimal is kept below 100 units: 12,250 is 12.25 and rounds up to "12.3K". The unit is
    // chosen before rounding, so 9,999,999 becomes "10,000K" and not "10M". INT64_MIN is included
    // because its positive counterpart doesn't fit the type.
    const std::pair<int64_t, const char*> amounts[] = {{0, "0"},
                                                       {9'999, "9,999"},
                                                       {-123'456, "-123,456"},
                                                       {-999, "-999"},
                                                       {INT64_MIN, "-9,223,372,036,854,775,808"},
                                                       {10'000, "10K"},
                                                       {12'345, "12.3K"},
                                                       {12'250, "12.3K"},
                                                       {99'999, "100K"},
                                                       {100'000, "100K"},
                                                       {1'000'000, "1,000K"},
                                                       {9'999'999, "10,000K"},
                                                       {10'000'000, "10M"},
                                                       {12'345'678, "12.3M"},
                                                       {99'999'999, "100M"},
                                                       {123'456'789, "123M"},
                                                       {1'234'500'000, "1,235M"},
                                                       {INT64_MAX, "9,223,372,036,855M"}};
    for (const auto& [amount, text] : amounts) EXPECT_EQ(LongExtension::KiloFormat(amount), text);
}

TEST(Texts, NamesAreCutBetweenCharacters) {
    struct Case {
        const char* Text;
        int32_t Max;
        const char* Expected;
    };
    // The maximum counts UTF-16 units, so "é" is one and the emoji two. With a maximum of 2, "a😀b"
    // is cut to "a" because half an emoji can't be kept. An invalid byte counts as one, and a
    // negative maximum leaves nothing.
    const Case cases[] = {{"abcdef", 3, "abc"}, {"abc", 3, "abc"}, {"", 3, "No Name"},        {"éèà", 2, "éè"},
                          {"a😀b", 2, "a"},      {"a😀b", 3, "a😀"},  {"a\xFF\xC3", 2, "a\xFF"}, {"abc", -1, ""}};
    for (const Case& row : cases)
        EXPECT_EQ(StringExtension::Truncate(row.Text, row.Max, "No Name"), row.Expected) << row.Text << " " << row.Max;
}

TEST(Texts, CountdownsShowTheirLargestParts) {
    const auto parts = [](std::chrono::seconds p_span, bool p_canReturnEmpty) {
        return TimeSpanExtensions::GetHoursString(p_span, p_canReturnEmpty, "%h") + "/" +
               TimeSpanExtensions::GetMinutesString(p_span, p_canReturnEmpty, "mm") + "/" +
               TimeSpanExtensions::GetSecondsString(p_span, p_canReturnEmpty, "%s");
    };
    using namespace std::chrono_literals;
    // Once there are hours, the seconds are left out although they are 30.
    EXPECT_EQ(parts(1h + 5min + 30s, true), "1h/05m/");
    EXPECT_EQ(parts(5min + 30s, true), "/05m/30s");
    // Hours are those within the day, 26 - 24 = 2. With false, parts that could be left out are
    // printed as zeros.
    EXPECT_EQ(parts(26h, false), "2h/00m/00s");
}

TEST(Texts, HashesAreTheSameEverywhere) {
    EXPECT_EQ(Hash::GetLongHashCode(""), 0);
    // The fixed number pins the algorithm and the way characters outside ASCII are fed to it, so
    // any change to either shows here.
    EXPECT_EQ(Hash::GetLongHashCode("é😀"), 537636745761070331);
}

}
}
