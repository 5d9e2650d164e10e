// The inputs of a role, by the tick that they belong to.
#pragma once
#include <cstdint>
#include <map>
#include <memory_resource>
#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/systems/Schedule.h"
#include "core/types/InputContract.h"
#include "ecs/Component.h"
#include "ecs/Fwd.h"

namespace Drovix::Networking {

struct InputRecord {
    AnyComponent Data;
    ComponentNumber Number;          ///< in the Commands context
    std::optional<uint16_t> Source;  ///< a client id; none for a type that never leaves its role
    /// The number of ticks by which a client's input came before the tick in which it acts. None for the inputs of
    /// others, and for types that always run when they arrive.
    std::optional<int32_t> TicksEarly = {};
    uint32_t Bytes = 0;     ///< of memory, when the source has a budget for it
    uint8_t OfferedIn = 0;  ///< a bit for each phase

    bool WasOffered(ESimulationOrder p_phase) const { return OfferedIn >> static_cast<int>(p_phase) & 1; }
    /// True when the input must run in that phase. It runs only once, even when the clock passes its tick again, so
    /// that a tap on "buy" buys once. But the simulation of a client gets it in every replay.
    bool Offer(ESimulationOrder p_phase, bool p_isOnClient) {
        const bool isDue = (p_isOnClient && p_phase == ESimulationOrder::During) || !WasOffered(p_phase);
        OfferedIn |= static_cast<uint8_t>(1 << static_cast<int>(p_phase));
        return isDue;
    }
};

/// Stands for the inputs of one type from one client.
constexpr uint32_t ClientAndType(uint16_t p_clientId, uint16_t p_key) { return uint32_t{p_clientId} << 16 | p_key; }

/// Counts how often it gets each number. Faster than a map, and once it is large enough it allocates nothing.
class Tally {
public:
    void Add(uint32_t p_number);
    uint32_t Count(uint32_t p_number) { return m_entries.empty() ? 0 : Find(p_number).Times; }
    void Clear();

private:
    struct Entry {
        uint32_t Number = 0, Times = 0;
    };
    /// The place of the number, or the free one that it will have.
    Entry& Find(uint32_t p_number);

    std::vector<Entry> m_entries;  // a power of two of them, half of them free
    size_t m_used = 0;
};

/// After a while it allocates nothing any more. The owner must lock it.
class Frames {
public:
    void Add(uint32_t p_tick, InputRecord p_input);
    /// The bytes that the inputs of that client take, in all ticks together.
    uint32_t BytesFrom(uint16_t p_source) const;
    /// The inputs of a tick, in the order in which they came. Valid until the next change.
    std::span<InputRecord> Of(uint32_t p_tick);

    /// The id is remembered, and the input counts, as long as the frame of the tick exists.
    void MarkReceived(uint32_t p_tick, uint64_t p_uniqueId, uint32_t p_clientAndType);
    /// The first tick from p_tick on for which that client may send one more input of that type.
    uint32_t FirstWithRoom(const InputContract& p_contract, uint32_t p_tick, uint32_t p_clientAndType);
    bool HasReceived(uint64_t p_uniqueId) const { return m_received.contains(p_uniqueId); }

    /// Inputs from p_first on that this phase has not seen yet move to p_to. Inputs that were sent ahead, for
    /// ticks after p_due, come as many ticks after it.
    void MoveUnoffered(uint32_t p_first, uint32_t p_due, ESimulationOrder p_phase, uint32_t p_to);
    /// Moves the ids of all inputs outside of these ticks to another tick, because repetitions may still be on their
    /// way.
    void MoveIds(uint32_t p_first, uint64_t p_last, uint32_t p_to);
    void RemoveFrom(uint16_t p_source);
    void KeepOnly(uint32_t p_first, uint64_t p_last);
    void Clear();

private:
    struct Frame {
        std::vector<InputRecord> Inputs;
        std::vector<uint64_t> ReceivedIds;
        Tally ByClientAndType;
    };
    using ByTick = std::map<uint32_t, Frame>;

    Frame& FrameOf(uint32_t p_tick);
    void Forget(const InputRecord& p_input);
    void Release(ByTick::iterator p_frame);

    ByTick m_frames;
    std::vector<ByTick::node_type> m_spare;
    std::pmr::unsynchronized_pool_resource m_memory;
    std::pmr::unordered_map<uint16_t, uint32_t> m_bytesFrom{&m_memory};
    // All frames share one set, because a repeated input without a tick may arrive one tick after the first one.
    std::pmr::unordered_set<uint64_t> m_received{&m_memory};
};

}
