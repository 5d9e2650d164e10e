/*
 * Makes random ids and converts them to and from text, with the high half first.
 */
#include "core/base/Guid.h"

#include <sodium.h>

#include <charconv>
#include <cinttypes>

#include "core/base/Format.h"

namespace Drovix {

Guid Guid::New() {
    Guid id;
    randombytes_buf(&id.High, sizeof id.High);
    randombytes_buf(&id.Low, sizeof id.Low);
    return id;
}

std::string Guid::ToText() const {
    std::string text = Format("%016" PRIx64 "%016" PRIx64, High, Low);
    // Going upwards, each place is the dash's position in the finished text.
    for (const size_t place : {8, 13, 18, 23}) text.insert(place, 1, '-');
    return text;
}

std::optional<Guid> Guid::Parse(std::string_view p_text) {
    if (p_text.size() != 36) return std::nullopt;
    std::string digits(p_text);
    // Going from right to left, an erased dash doesn't move those still to be checked.
    for (const size_t place : {23, 18, 13, 8}) {
        if (digits[place] != '-') return std::nullopt;
        digits.erase(place, 1);
    }
    const auto read = [](const char* p_from, uint64_t& p_half) {
        // Stopping before the 16th digit means a wrong character. Sixteen hexadecimal digits can't
        // overflow 64 bits.
        return std::from_chars(p_from, p_from + 16, p_half, 16).ptr == p_from + 16;
    };
    Guid id;
    return read(digits.data(), id.High) && read(digits.data() + 16, id.Low) ? std::optional(id) : std::nullopt;
}

}
