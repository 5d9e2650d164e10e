// Says how exactly clients that only watch an entity learn where it is. A component says it for all entities that have
// it:
//
//     COMPONENT(PlayerHead, .Game = {428}, .Key = 162)
//     WATCHED_PLACE(PlayerHead, Rough)
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"

namespace Drovix {

/// When several components of an entity say it, the first one of this list counts.
enum class EWatchedPlace : uint8_t {
    Untold,    ///< neither place nor rotation: the client puts the entity to the place of its holder
    Rough,     ///< rounded to half a metre
    OnGround,  ///< the height has few digits: many walk at the same height, and the grass hides their feet
    Usual,
};

#define WATCHED_PLACE(TYPE, PLACE)                                                    \
    consteval ::Drovix::EWatchedPlace DescribePlace(::Drovix::Detail::RowFor<TYPE>) { \
        return ::Drovix::EWatchedPlace::PLACE;                                        \
    }

namespace Detail {
template <class T>
consteval EWatchedPlace ReadPlace() {
    if constexpr (requires { DescribePlace(RowFor<T>()); })
        return DescribePlace(RowFor<T>());
    else
        return EWatchedPlace::Usual;
}
}

}
