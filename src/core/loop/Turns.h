// For work that many want at once, such as showing each player of a crowd: everybody gets a turn, a few in each frame.
#pragma once
#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "engine/Loop.h"

namespace Drovix {

/// Main thread only.
class Turns {
public:
    explicit Turns(float p_perSecond) : m_perSecond(p_perSecond) {}

    /// Ask in each frame until it is true. The nearest of those who asked in the last frame come first. An object that
    /// finds nobody waiting comes at once.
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
        const float seconds = std::min(Engine::FrameSeconds(), LONGEST_FRAME);
        const auto turns = static_cast<size_t>(std::max(std::round(m_perSecond * seconds), 1.0f));
        const size_t count = std::min(turns, m_waiting.size());
        std::ranges::partial_sort(m_waiting, m_waiting.begin() + count);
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
};

}
