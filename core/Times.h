// Game time is counted in ticks, 30 a second.
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Times {

/// A length of time.
struct Duration {
    int32_t Ticks = 0;
};
FIELDS(Duration, Ticks)

/// A time of day.
struct DayTime {
    int32_t Hour = 0;
    int32_t Minute = 0;
};
FIELDS(DayTime, Hour, Minute)

/// A part of each day; it wraps past midnight when To is the earlier one.
struct TimeRange {
    DayTime From;
    DayTime To;
};
FIELDS(TimeRange, From, To)

}
