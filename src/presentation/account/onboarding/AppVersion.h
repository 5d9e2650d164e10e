/*
 * Packs a dotted version text into one integer, with the first number in the highest byte, so that
 * two versions compare number by number and not as text.
 */
#pragma once
#include <algorithm>
#include <charconv>
#include <compare>
#include <cstdint>
#include <string_view>

namespace Drovix::Users::UI {

/// Up to four numbers from 0 to 255, separated by dots. Missing or wrong numbers count as 0.
class AppVersion {
public:
    explicit AppVersion(std::string_view p_text) {
        for (int shift = 24; shift >= 0 && !p_text.empty();) {
            const std::string_view part = p_text.substr(0, p_text.find('.'));
            p_text.remove_prefix(std::min(part.size() + 1, p_text.size()));
            if (part.empty()) continue;
            uint8_t number = 0;
            // The whole part must be digits, so 2b counts as 0. A number such as 300 doesn't fit,
            // and from_chars leaves the 0 in place.
            if (std::from_chars(part.begin(), part.end(), number).ptr == part.end())
                m_number |= uint32_t{number} << shift;
            shift -= 8;
        }
    }
    auto operator<=>(const AppVersion&) const = default;

private:
    uint32_t m_number = 0;
};

}
