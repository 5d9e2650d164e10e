// Client ids: a server numbers its own peers from 2 to 100, and lends ranges of the rest to its relays.
#pragma once
#include <cstdint>
#include <deque>
#include <map>
#include <optional>

#include "net/inputs/NetworkPeerResolver.h"

namespace Drovix::Networking {

/// State of a role. Main thread only.
class UniqueClientIdGenerator {
public:
    static constexpr ClientIdRange OF_SERVER = {2, 100};
    static constexpr ClientIdRange FOR_RELAYS = {101, 65533};

    bool GeneratorReady() const { return m_range.Min != 0 && m_range.Max != 0; }
    /// Sets the ids that this role gives to clients. Does nothing when it has them already.
    void SetIdRange(ClientIdRange p_range);
    void Reset();

    /// Takes the id that has been free for the longest time. When there is none, the log says why.
    std::optional<uint16_t> TryGetUniqueClientID();
    /// Takes an id back whose owner has left. A number that is not among the ids of this role is ignored.
    void AddUniqueClientID(uint16_t p_id);
    size_t FreeIds() const { return m_free.size(); }
    /// How many clients this role can have.
    size_t Places() const { return GeneratorReady() ? m_range.Max - m_range.Min + 1 : 0; }

    /// Lends the first free range of that length. A relay that asks again gets the same range. Zeros when there is
    /// none.
    ClientIdRange TryGetAvailableRange(uint16_t p_owner, uint16_t p_count);
    /// Zeros for a relay that has no range.
    ClientIdRange AllocatedRange(uint16_t p_owner) const;
    void RemoveRelayAllocatedRange(uint16_t p_owner) { m_allocated.erase(p_owner); }

private:
    ClientIdRange m_range;
    std::deque<uint16_t> m_free;
    std::map<uint16_t, ClientIdRange> m_allocated;  // by the id of the relay
};

}
