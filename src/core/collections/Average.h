#pragma once
#include "core/collections/Historic.h"

namespace Drovix::Collections {

/// The average of the values that were pushed; zero when there is none.
template <class T>
T Average(const Historic<T>& p_values) {
    T sum{};
    for (const T& value : p_values) sum += value / static_cast<float>(p_values.Count());
    return sum;
}

}
