#pragma once
#include <compare>
#include <cstdint>
#include <optional>
#include <string>

#include "engine/Fields.h"

namespace Drovix {

/// 128 bits that name something on every server without anybody handing out numbers.
struct Guid {
    uint64_t High = 0;
    uint64_t Low = 0;
    friend constexpr auto operator<=>(const Guid&, const Guid&) = default;

    /// By the system's chance, not the game's, which tests repeat.
    static Guid New();
    /// 8-4-4-4-12 hexadecimal digits, in lower case.
    std::string ToText() const;
    /// None for a text of another form.
    static std::optional<Guid> Parse(std::string_view p_text);
};
FIELDS(Guid, High, Low)

}
