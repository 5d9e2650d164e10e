// The number that stands for a type in inputs and snapshots.
#pragma once
#include <cstdint>

// The first pass only declares the types, so the second can name them.
#define PUBLIC(KEY, NAMESPACE, NAME) \
    namespace NAMESPACE {            \
    struct NAME;                     \
    }
// PRIVATE and INPUT expand to whatever PUBLIC means at the row, so both follow its second
// definition below.
#define PRIVATE PUBLIC
#define INPUT(KEY, NAMESPACE, NAME, SENDERS) PUBLIC(KEY, NAMESPACE, NAME)
#include "ecs/catalogue/lists/DataKeys.inc"
#undef PUBLIC

namespace Drovix {

inline constexpr uint16_t NO_DATA_KEY = 0xffff;

template <class T>
inline constexpr uint16_t DATA_KEY = NO_DATA_KEY;

#define PUBLIC(KEY, NAMESPACE, NAME) \
    template <>                      \
    inline constexpr uint16_t DATA_KEY<NAMESPACE::NAME> = KEY;
#include "ecs/catalogue/lists/DataKeys.inc"
#undef PUBLIC
#undef PRIVATE
#undef INPUT

}
