// Enumerations whose VALUES are listed.
#pragma once
#include <algorithm>
#include <vector>

#include "core/math/Random.h"
#include "engine/Fields.h"

namespace Drovix::EnumExt {

/// All values of the enumeration, by ascending number.
template <class TEnum>
std::vector<TEnum> Values() {
    std::vector<TEnum> values;
    VisitValues(static_cast<const TEnum*>(nullptr), [&](const char*, TEnum p_value) { values.push_back(p_value); });
    std::ranges::stable_sort(values);
    return values;
}

template <class TEnum>
TEnum GetRandomEnumValue() {
    return EnumerableExt::RandomElement(Values<TEnum>());
}

/// After the last value comes the first one again. For values numbered from 0 without gaps; std::out_of_range for
/// others.
template <class TEnum>
TEnum GetNextValue(TEnum p_currentValue) {
    const std::vector<TEnum> values = Values<TEnum>();
    return p_currentValue < values.back() ? values.at(static_cast<size_t>(p_currentValue) + 1) : values.front();
}

}
