#include "core/base/RepeatedLines.h"

#include <map>
#include <mutex>

#include "core/base/Flow.h"
#include "engine/Clock.h"

namespace Drovix::JDebug {

namespace {

struct Place {
    Flow Told;
    int64_t LeftOut = 0;
};

std::mutex s_lock;
bool s_isLimited = false;                                          // guarded
std::map<std::pair<const char*, uint_least32_t>, Place> s_places;  // guarded; by file and line

}

void LimitRepeatedLines(bool p_isLimited) {
    const std::lock_guard lock(s_lock);
    s_isLimited = p_isLimited;
    s_places.clear();
}

std::optional<std::string> CountLine(const std::source_location& p_place) {
    constexpr Pace LINES = {20, 1};
    const std::lock_guard lock(s_lock);
    if (!s_isLimited) return "";
    Place& place = s_places[{p_place.file_name(), p_place.line()}];
    if (!place.Told.TryAdd(1, LINES, Engine::SecondsSinceStart())) {
        ++place.LeftOut;
        return std::nullopt;
    }
    const int64_t leftOut = std::exchange(place.LeftOut, 0);
    return leftOut > 0 ? " (and " + std::to_string(leftOut) + " more like it before)" : "";
}

}
