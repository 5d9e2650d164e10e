// The ids of inputs. They grow, so a server can tell whether it has seen one before.
#pragma once
#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <optional>

#include "engine/InputSeal.h"

namespace Drovix::Networking {

/// All roles of a process share the numbers. Any thread.
inline uint32_t NewInputId() {
    static std::atomic<uint32_t> s_next = 0;
    return s_next++;
}

/// The newest ids under one client's seal. A relay, or somebody on the way, could keep a sealed input and repeat it
/// much later. An id that is too old to be remembered counts as seen.
class SealedIds {
public:
    SealedIds() = default;

    bool HasSeen(const Engine::SealKey& p_seal, uint32_t p_id) const {
        if (m_seal != p_seal) return false;
        const int32_t ahead = BlocksAhead(p_id);
        return ahead <= -BLOCKS || (ahead <= 0 && (m_blocks[p_id / BITS % BLOCKS] >> p_id % BITS & 1));
    }
    /// With another seal it starts anew: its owner may have started the program again, and old inputs are void.
    void Add(const Engine::SealKey& p_seal, uint32_t p_id) {
        if (m_seal != p_seal) *this = SealedIds(p_seal, p_id);
        const int32_t ahead = BlocksAhead(p_id);
        for (int32_t i = 0; i < std::min(ahead, BLOCKS); ++i) m_blocks[(p_id / BITS - i) % BLOCKS] = 0;
        if (ahead > 0) m_newest = p_id - p_id % BITS;
        m_blocks[p_id / BITS % BLOCKS] |= uint64_t{1} << p_id % BITS;
    }

private:
    /// Many clients of one process use up some hundred ids in a tick, and an input may be some seconds late.
    static constexpr int32_t BITS = 64, BLOCKS = 1024;

    SealedIds(const Engine::SealKey& p_seal, uint32_t p_id) : m_seal(p_seal), m_newest(p_id - p_id % BITS) {}
    int32_t BlocksAhead(uint32_t p_id) const { return static_cast<int32_t>(p_id - m_newest) >> 6; }

    std::optional<Engine::SealKey> m_seal;
    uint32_t m_newest = 0;  ///< the first id of the newest block
    std::array<uint64_t, BLOCKS> m_blocks = {};
};

}
