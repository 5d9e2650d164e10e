#pragma once
#include <optional>
#include <source_location>
#include <string>

namespace Drovix::JDebug {

/// From now on, the lines that come from the same place in the code are limited: strangers on the internet can cause
/// them as fast as they can send. The first twenty are told, then one a second, which says how many were left out.
void LimitRepeatedLines(bool p_isLimited = true);

/// Returns the text to add to a line from that place, or none when the line should be left out. Any thread.
std::optional<std::string> CountLine(const std::source_location& p_place);

}
