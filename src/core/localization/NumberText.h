#pragma once
#include <string>
#include <string_view>

namespace Drovix::Localization {

/// Takes a number as English writes it, with its sign and unit, and writes it as the player's language does: "x1.5",
/// "+10%" and "12,345" are "x1,5", "+10 %" and "12 345" in French. Main thread only.
std::string NumberText(std::string_view p_english);

}
