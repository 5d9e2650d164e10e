#pragma once
#include <concepts>
#include <string>
#include <string_view>

#include "core/base/Texts.h"

namespace Drovix::Localization {

/// Takes a number as English writes it, with its sign and unit, and writes it as the player's language does: "x1.5",
/// "+10%" and "12,345" are "×1,5", "+10 %" and "12 345" in French. Main thread only.
std::string NumberText(std::string_view p_english);
/// Use it for every amount that can reach a thousand.
std::string NumberText(std::integral auto p_amount) {
    return NumberText(LongExtension::Grouped(std::to_string(p_amount)));
}

}
