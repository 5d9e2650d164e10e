/*
 * Collects distinct lines during the start and writes them again when it is over. The state is one
 * shared object behind a lock. RepeatWarningsOfStart ends the collecting for good, so a second
 * call writes nothing.
 */
#include "core/base/StartWarnings.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

namespace Drovix::JDebug {

namespace {

struct Kept {
    std::mutex Lock;
    bool HasEnded = false;
    std::vector<Engine::LogLine> Lines;
};
Kept& OfStart() {
    // Made on first use, so it is ready even for a line logged before main.
    static Kept s_kept;
    return s_kept;
}

}

void KeepForEndOfStart(Engine::ELogLevel p_level, std::string_view p_line) {
    constexpr size_t MOST = 20;
    auto& [mutex, hasEnded, lines] = OfStart();
    const std::lock_guard lock(mutex);
    if (hasEnded || lines.size() >= MOST) return;
    // Only the text is compared; a repeated line keeps its first level.
    if (std::ranges::find(lines, p_line, &Engine::LogLine::Text) == lines.end())
        lines.push_back({p_level, std::string(p_line)});
}

void RepeatWarningsOfStart() {
    auto& [mutex, hasEnded, lines] = OfStart();
    const std::lock_guard lock(mutex);
    hasEnded = true;
    if (!lines.empty()) Engine::WriteLog(Engine::ELogLevel::Information, "The start is over. Its warnings once more:");
    for (const Engine::LogLine& line : std::exchange(lines, {})) Engine::WriteLog(line.Level, line.Text);
}

}
