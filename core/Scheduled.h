// For the source files of systems that stand in the schedule.
#pragma once
#include "core/Schedule.h"
#include "core/SystemOf.h"

namespace Drovix {

template <class T>
std::unique_ptr<ISystem> Make() {
    if constexpr (std::derived_from<T, ISystem>)
        return std::make_unique<T>();
    else
        return std::make_unique<SystemOf<T>>();
}

}

/// Lets the schedule make a system. Stands at the end of its source file, outside of all namespaces:
/// SCHEDULED(Times::TickUpdater)
#define SCHEDULED(...)                                     \
    namespace Drovix {                                     \
    template std::unique_ptr<ISystem> Make<__VA_ARGS__>(); \
    }
