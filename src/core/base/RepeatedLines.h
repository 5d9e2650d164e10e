#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/base/JDebug.h"
#include "engine/Log.h"

namespace Drovix::JDebug {

/// From now on, the lines that come from the same place in the code are limited: strangers on the internet can cause
/// them as fast as they can send. The first twenty are told, then one a second, which says how many were left out.
void LimitRepeatedLines(bool p_isLimited = true);

/// Writes a line that is never left out. It is for what strangers can't cause.
void LogAlways(std::string_view p_text, Caller p_caller = Caller::current());

/// Returns the text to add to a line from that place, or none when the line should be left out. Any thread.
std::optional<std::string> CountLine(const Caller& p_place, Engine::ELogLevel p_level, std::string_view p_text);

struct LeftOutLine {
    Engine::ELogLevel Level;
    Caller Place;
    std::string Text;
};
/// Returns a line for each place that has left out some, as soon as the limit allows one more: the last line that was
/// left out, with the number of the others. At the end of the program, the limit doesn't count.
std::vector<LeftOutLine> TakeLeftOutLines(bool p_isEnd);
/// Writes these lines into the log. Call it every second: otherwise, nobody would hear how often something happened
/// that has stopped.
void TellLeftOutLines(bool p_isEnd = false);

}
