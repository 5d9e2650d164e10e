// Game time is counted in ticks, 30 a second; opening hours are times of day.
#pragma once
#include <chrono>
#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/math/Numbers.h"
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Times {

/// A length of time. Single precision throughout: client and server must count the same ticks.
struct Duration {
    int32_t Ticks = 0;

    /// These never change: a relay has shorter ticks, but its durations count in the same ones.
    static constexpr float TICKS_PER_SECOND = 30, TICKS_PER_MINUTE = 1800, TICKS_PER_HOUR = 108000;
    /// The most that a duration holds.
    static constexpr float MAX_SECONDS = 2147483647 / 30, MAX_MINUTES = MAX_SECONDS / 60, MAX_HOURS = MAX_MINUTES / 60;

    static constexpr Duration FromSeconds(float p_seconds) { return Rounded(p_seconds * TICKS_PER_SECOND); }
    static constexpr Duration FromMinutes(float p_minutes) { return Rounded(p_minutes * TICKS_PER_MINUTE); }
    static constexpr Duration FromHours(float p_hours) { return Rounded(p_hours * TICKS_PER_HOUR); }
    /// Negative when the end comes first. Tick numbers may wrap around in between.
    static constexpr Duration Between(uint32_t p_startTick, uint32_t p_endTick) {
        return {static_cast<int32_t>(p_endTick - p_startTick)};
    }

    constexpr float Seconds() const { return Ticks / TICKS_PER_SECOND; }
    constexpr float Minutes() const { return Ticks / TICKS_PER_MINUTE; }
    constexpr float Hours() const { return Ticks / TICKS_PER_HOUR; }
    std::string ToString() const { return std::to_string(Ticks); }

    friend constexpr auto operator<=>(Duration, Duration) = default;

    // Whole numbers wrap around; fractions of a tick are cut off.
    friend constexpr Duration operator+(Duration p_left, Duration p_right) {
        return {static_cast<int32_t>(static_cast<uint32_t>(p_left.Ticks) + static_cast<uint32_t>(p_right.Ticks))};
    }
    friend constexpr Duration operator-(Duration p_left, Duration p_right) {
        return {static_cast<int32_t>(static_cast<uint32_t>(p_left.Ticks) - static_cast<uint32_t>(p_right.Ticks))};
    }
    friend constexpr Duration operator*(Duration p_duration, int32_t p_factor) {
        return {static_cast<int32_t>(static_cast<uint32_t>(p_duration.Ticks) * static_cast<uint32_t>(p_factor))};
    }
    friend constexpr Duration operator*(Duration p_duration, float p_factor) {
        return {ToInteger<int32_t>(p_duration.Ticks * p_factor)};
    }
    friend constexpr Duration operator*(int32_t p_factor, Duration p_duration) { return p_duration * p_factor; }
    friend constexpr Duration operator*(float p_factor, Duration p_duration) { return p_duration * p_factor; }
    friend constexpr Duration operator/(Duration p_duration, float p_divisor) {
        return {ToInteger<int32_t>(p_duration.Ticks / p_divisor)};
    }

private:
    static constexpr Duration Rounded(float p_ticks) { return {RoundToInteger<int32_t>(p_ticks)}; }
};
FIELDS(Duration, Ticks)

constexpr Duration Lerp(Duration p_from, Duration p_to, float p_fraction) {
    const float ticks = Drovix::Lerp(static_cast<float>(p_from.Ticks), static_cast<float>(p_to.Ticks), p_fraction);
    return {RoundToInteger<int32_t>(ticks)};
}

/// A time of day.
struct DayTime {
    int32_t Hour = 0;
    int32_t Minute = 0;

    /// 25:61 is 01:01.
    static constexpr DayTime Of(int32_t p_hour, int32_t p_minute) { return {p_hour % 24, p_minute % 60}; }
    static DayTime UtcOf(std::chrono::system_clock::time_point p_time);
    /// In the time zone of the device.
    static DayTime LocalOf(std::chrono::system_clock::time_point p_time);
    /// "7:5" is 07:05.
    static std::optional<DayTime> TryParse(std::string_view p_text);

    constexpr int32_t TotalMinutes() const { return Hour * 60 + Minute; }
    std::string ToString() const;  ///< "07:05"
    /// Takes this as a time in UTC, and returns it in the device's time zone as of today.
    std::string ToLocalTimeString() const;

    friend constexpr bool operator==(DayTime, DayTime) = default;
};
FIELDS(DayTime, Hour, Minute)

WIRE_STRUCT(Duration)
WIRE_CLASS(DayTime)

/// A part of each day; it wraps past midnight when To is the earlier one.
struct TimeRange {
    DayTime From;
    DayTime To;

    /// The end does not belong to it.
    constexpr bool InRange(DayTime p_value) const {
        const int32_t value = p_value.TotalMinutes(), from = From.TotalMinutes(), to = To.TotalMinutes();
        return to < from ? value >= from || value < to : value >= from && value < to;
    }
    bool NowIsInRange() const { return InRange(DayTime::LocalOf(std::chrono::system_clock::now())); }
    bool UtcNowIsInRange() const { return InRange(DayTime::UtcOf(std::chrono::system_clock::now())); }
    std::string GetFormattedRangeString() const { return From.ToLocalTimeString() + " - " + To.ToLocalTimeString(); }

    friend constexpr bool operator==(const TimeRange&, const TimeRange&) = default;
};
FIELDS(TimeRange, From, To)

}
