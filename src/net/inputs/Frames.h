// The inputs of a role, by the tick that they belong to.
#pragma once
#include <cstdint>
#include <map>
#include <memory_resource>
#include <optional>
#include <span>
#include <unordered_set>
#include <vector>

#include "core/systems/Schedule.h"
#include "ecs/Component.h"
#include "ecs/Fwd.h"

namespace Drovix::Networking {

struct InputRecord {
    AnyComponent Data;
    ComponentNumber Number;          ///< in the Commands context
    std::optional<uint16_t> Source;  ///< a client id; none for a type that never leaves its role
    uint8_t OfferedIn = 0;           ///< a bit for each phase

    bool WasOffered(ESimulationOrder p_phase) const { return OfferedIn >> static_cast<int>(p_phase) & 1; }
    /// Whether it is due in that phase. Before and After get it once, also when the clock passes its tick again: a tap
    /// on "buy" buys once. The simulation gets it in every replay.
    bool Offer(ESimulationOrder p_phase) {
        const bool isDue = p_phase == ESimulationOrder::During || !WasOffered(p_phase);
        OfferedIn |= static_cast<uint8_t>(1 << static_cast<int>(p_phase));
        return isDue;
    }
};

/// Once warm it allocates nothing. Its owner locks it.
class Frames {
public:
    void Add(uint32_t p_tick, InputRecord p_input) { FrameOf(p_tick).Inputs.push_back(std::move(p_input)); }
    /// In the order in which they came. Holds until the next change.
    std::span<InputRecord> Of(uint32_t p_tick);

    /// The id is remembered for as long as the frame of that tick.
    void MarkReceived(uint32_t p_tick, uint64_t p_uniqueId);
    bool HasReceived(uint64_t p_uniqueId) const { return m_received.contains(p_uniqueId); }

    /// What that phase has not seen of the ticks from first to last goes to another tick.
    void MoveUnoffered(uint32_t p_first, uint32_t p_last, ESimulationOrder p_phase, uint32_t p_to);
    void RemoveFrom(uint16_t p_source);
    void KeepOnly(uint32_t p_first, uint64_t p_last);
    void Clear();

private:
    struct Frame {
        std::vector<InputRecord> Inputs;
        std::vector<uint64_t> ReceivedIds;
    };
    using ByTick = std::map<uint32_t, Frame>;

    Frame& FrameOf(uint32_t p_tick);
    void Release(ByTick::iterator p_frame);

    ByTick m_frames;
    std::vector<ByTick::node_type> m_spare;
    std::pmr::unsynchronized_pool_resource m_memory;
    // One set for all frames: the double of an input without a tick may arrive a tick after it.
    std::pmr::unordered_set<uint64_t> m_received{&m_memory};
};

}
