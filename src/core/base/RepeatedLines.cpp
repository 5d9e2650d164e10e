/*
 * Limits log lines by the place in the code that writes them. CountLine lets a line through or
 * keeps it as the latest one left out, and TakeLeftOutLines later hands out what was kept. Both
 * draw on the same Flow for a place, under one lock.
 */
#include "core/base/RepeatedLines.h"

#include <map>
#include <mutex>

#include "core/base/Flow.h"
#include "engine/Clock.h"

namespace Drovix::JDebug {

namespace {

constexpr Pace LINES = {20, 1};

struct Place {
    Flow Told;
    int64_t LeftOut = 0;
    LeftOutLine Last;
};

/// Returns an empty text when there were no such lines.
std::string MoreBefore(int64_t p_lines) {
    return p_lines > 0 ? " (and " + std::to_string(p_lines) + " more like it before)" : "";
}

std::mutex s_lock;
bool s_isLimited = false;                                          // guarded
std::map<std::pair<const char*, uint_least32_t>, Place> s_places;  // guarded; by file and line

}

void LimitRepeatedLines(bool p_isLimited) {
    const std::lock_guard lock(s_lock);
    s_isLimited = p_isLimited;
    // Counts and kept lines from before the switch are dropped.
    s_places.clear();
}

std::optional<std::string> CountLine(const Caller& p_place, Engine::ELogLevel p_level, std::string_view p_text) {
    const std::lock_guard lock(s_lock);
    if (!s_isLimited) return "";
    Place& place = s_places[{p_place.file_name(), p_place.line()}];
    // The next line that passes reports those left out and sets their number back to zero.
    if (place.Told.TryAdd(1, LINES, Engine::SecondsSinceStart())) return MoreBefore(std::exchange(place.LeftOut, 0));
    ++place.LeftOut;
    place.Last = {p_level, p_place, std::string(p_text)};
    return std::nullopt;
}

std::vector<LeftOutLine> TakeLeftOutLines(bool p_isEnd) {
    const std::lock_guard lock(s_lock);
    std::vector<LeftOutLine> lines;
    for (auto& [where, place] : s_places) {
        if (place.LeftOut == 0 || !(place.Told.TryAdd(1, LINES, Engine::SecondsSinceStart()) || p_isEnd)) continue;
        // One less, because the kept line is itself told: after 5 left out, it says 4 more.
        place.Last.Text += MoreBefore(std::exchange(place.LeftOut, 0) - 1);
        lines.push_back(std::move(place.Last));
    }
    return lines;
}

}
