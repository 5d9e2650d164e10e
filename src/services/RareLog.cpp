/*
 * Thins out repeated log lines. The first line of a kind in a clock minute is written, and later
 * ones are only counted until a line in another minute reports their number.
 */
#include "services/RareLog.h"

#include <ctime>
#include <map>
#include <mutex>
#include <utility>

namespace Drovix::Services {

void LogRarely(Engine::ELogLevel p_level, const std::string& p_kind, const std::string& p_text) {
    struct Kind {
        int64_t Minute = -1;
        int Left = 0;
    };
    static std::mutex s_mutex;
    static std::map<std::string, Kind> s_kinds;
    int left = 0;
    {
        const std::lock_guard lock(s_mutex);
        const int64_t minute = std::time(nullptr) / 60;
        Kind& kind = s_kinds[p_kind];
        // A new kind has minute -1, so its first line always passes.
        if (std::exchange(kind.Minute, minute) == minute) {
            ++kind.Left;
            return;
        }
        left = std::exchange(kind.Left, 0);
        // Kinds with lines still to report stay; the others would only fill the memory.
        std::erase_if(s_kinds, [&](const auto& p_one) { return p_one.second.Minute != minute && !p_one.second.Left; });
    }
    Engine::WriteLog(p_level, p_text + (left ? " (and " + std::to_string(left) + " more like it before)" : ""));
}

}
