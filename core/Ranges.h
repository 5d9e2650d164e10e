/*
 * Plain pairs of limits, zero by default; nothing here keeps Min at or below Max.
 */
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix {

struct FloatRange {
    float Min = 0, Max = 0;
};
FIELDS(FloatRange, Min, Max)

struct IntRange {
    int32_t Min = 0, Max = 0;
};
FIELDS(IntRange, Min, Max)

struct UshortRange {
    uint16_t Min = 0, Max = 0;
};
FIELDS(UshortRange, Min, Max)

}
