#pragma once
#include <compare>
#include <cstdint>
#include <optional>
#include <string>

#include "engine/Fields.h"

namespace Drovix {

/// An id of 128 bits. Any machine can make a new one without asking others, and no two are the same.
struct Guid {
    uint64_t High = 0;
    uint64_t Low = 0;
    friend constexpr auto operator<=>(const Guid&, const Guid&) = default;

    /// Uses the system's random numbers, not the game's, because tests repeat those.
    static Guid New();
    /// 8-4-4-4-12 hexadecimal digits, in lower case.
    std::string ToText() const;
    /// None for a text of another form.
    static std::optional<Guid> Parse(std::string_view p_text);
};
FIELDS(Guid, High, Low)

}
