// Spreads work that many want at once over several frames. For example, a crowd is shown a few players at a time.
#pragma once
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "engine/Loop.h"

namespace Drovix {

/// Main thread only.
class Turns {
public:
    explicit Turns(float p_perSecond) : m_perSecond(p_perSecond) {}

    /// Ask in each frame or in each tick until it is true. It doesn't matter how often. The nearest of those who asked
    /// last time come first. An object that finds nobody waiting comes at once.
    bool IsMine(const void* p_who, float p_distance) {
        if (std::exchange(m_frame, Engine::FrameCount()) != Engine::FrameCount()) ChooseNext();
        if (std::erase(m_next, p_who) > 0) return true;
        if (m_free == 0) {
            m_waiting.emplace_back(p_distance, p_who);
            return false;
        }
        --m_free;
        return true;
    }

private:
    void ChooseNext() {
        constexpr float LONGEST_FRAME = 1 / 30.f;  // after a longer one, the next would be long too
        // With several frames for a tick, a system doesn't ask in each of them.
        const double now = Engine::GameTime(),
                     before = std::exchange(m_chosenAt, now).value_or(now - Engine::FrameSeconds());
        const float seconds = std::min(static_cast<float>(now - before), LONGEST_FRAME);
        const auto turns = static_cast<size_t>(std::max(std::round(m_perSecond * seconds), 1.0f));
        // An object that has asked several times in a frame is in the list as often.
        std::ranges::sort(m_waiting);
        const auto doubles = std::ranges::unique(m_waiting);
        m_waiting.erase(doubles.begin(), doubles.end());
        const size_t count = std::min(turns, m_waiting.size());
        m_next.clear();
        for (size_t i = 0; i < count; ++i) m_next.push_back(m_waiting[i].second);
        m_free = turns - count;
        m_waiting.clear();
    }

    const float m_perSecond;
    std::vector<std::pair<float, const void*>> m_waiting;
    std::vector<const void*> m_next;
    size_t m_free = 0;
    uint64_t m_frame = UINT64_MAX;
    std::optional<double> m_chosenAt;
};

}
