/*
 * Passes a colour along inside plain text: ColoredName wraps a name in a fixed form, and ToMarkup
 * turns precisely that form into markup and escapes the rest. Both must agree on the tag's length,
 * the upper-case digits and END_OF_COLOR.
 */
#include "gameplay/common/NotificationsUtil.h"

#include "core/base/Format.h"
#include "core/math/Numbers.h"
#include "engine/ui/text/Markup.h"

namespace Drovix::NotificationsUtil {

static constexpr std::string_view END_OF_COLOR = "<#FFFFFF>";

std::string ColoredName(std::string_view p_name, Color p_color) {
    const auto byte = [](float p_share) { return unsigned{RoundToInteger<uint8_t>(p_share * 255)}; };
    return Format("<#%02X%02X%02X%02X>", byte(p_color.R), byte(p_color.G), byte(p_color.B), byte(p_color.A)) +
           std::string(p_name).append(END_OF_COLOR);
}

std::string ToMarkup(std::string_view p_value) {
    constexpr size_t TAG = std::string_view("<#RRGGBBAA>").size();
    // The search starts after the first two characters and must stop at index 10, so there are
    // exactly eight hex digits.
    const bool isColored = p_value.size() >= TAG + END_OF_COLOR.size() && p_value.starts_with("<#") &&
                           p_value.find_first_not_of("0123456789ABCDEF", 2) == TAG - 1 && p_value[TAG - 1] == '>' &&
                           p_value.ends_with(END_OF_COLOR);
    if (!isColored) return Engine::EscapeMarkup(p_value);
    const std::string_view name = p_value.substr(TAG, p_value.size() - TAG - END_OF_COLOR.size());
    return "<color=" + std::string(p_value.substr(1, TAG - 1)) + Engine::EscapeMarkup(name) + "</color>";
}

}
