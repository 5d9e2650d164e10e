#pragma once
#include <compare>
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix {

/// 128 bits that name something on every server without anybody handing out numbers.
struct Guid {
    uint64_t High = 0;
    uint64_t Low = 0;
    friend constexpr auto operator<=>(const Guid&, const Guid&) = default;
};
FIELDS(Guid, High, Low)

}
