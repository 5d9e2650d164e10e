/*
 * Keeps two separate stocks of client ids: a queue of single ids for this role's own clients, and
 * a map of ranges lent to relays. The queue stays empty until SetIdRange has been given a usable
 * range. Returned ids go to its back, so a number just given up is reused last.
 */
#include "net/sessions/UniqueClientIdGenerator.h"

#include <algorithm>
#include <vector>

#include "core/base/Format.h"
#include "core/base/JDebug.h"

namespace Drovix::Networking {

void UniqueClientIdGenerator::SetIdRange(ClientIdRange p_range) {
    if (GeneratorReady()) return;
    m_range = p_range;
    // Zeros add no ids, and a later call can still set a range.
    if (!GeneratorReady()) return;
    for (int id = p_range.Min; id <= p_range.Max; ++id) m_free.push_back(static_cast<uint16_t>(id));
}

void UniqueClientIdGenerator::Reset() {
    m_range = {};
    m_free.clear();
}

std::optional<uint16_t> UniqueClientIdGenerator::TryGetUniqueClientID() {
    if (m_free.empty()) {
        JDebug::LogWarning(GeneratorReady() ? "TryGetUniqueClientID all unique Client ID was allocated"
                                            : "Generator is not ready");
        return std::nullopt;
    }
    const uint16_t id = m_free.front();
    m_free.pop_front();
    JDebug::Log(Format("ClientIdGenerator new ID %d", id));
    return id;
}

void UniqueClientIdGenerator::AddUniqueClientID(uint16_t p_id) {
    // An id queued twice would be given to two clients.
    if (m_range.Contains(p_id) && std::ranges::find(m_free, p_id) == m_free.end()) m_free.push_back(p_id);
}

ClientIdRange UniqueClientIdGenerator::AllocatedRange(uint16_t p_owner) const {
    const auto found = m_allocated.find(p_owner);
    return found == m_allocated.end() ? ClientIdRange() : found->second;
}

ClientIdRange UniqueClientIdGenerator::TryGetAvailableRange(uint16_t p_owner, uint16_t p_count) {
    if (m_allocated.contains(p_owner)) return m_allocated[p_owner];
    std::vector<ClientIdRange> lent;
    for (const auto& [owner, range] : m_allocated) lent.push_back(range);
    std::ranges::sort(lent, {}, &ClientIdRange::Min);
    int first = FOR_RELAYS.Min;
    // The order by Min makes one pass enough. With 101 to 150 and 201 to 250 lent and 50 wanted,
    // first becomes 151 and stays there, since 201 - 151 is not below 50.
    for (const ClientIdRange range : lent)
        if (range.Min - first < p_count) first = range.Max + 1;
    // Computed as int, so a sum beyond 65535 fails the check below and doesn't wrap around.
    const int last = first + p_count - 1;
    if (p_count == 0 || last > FOR_RELAYS.Max) {
        JDebug::LogError(Format("No available range found for this ID %d", p_owner));
        return {};
    }
    JDebug::Log(
        Format("ClientIdGenerator New range allocated to Owner ID %d (start %d last %d)", p_owner, first, last));
    return m_allocated[p_owner] = {static_cast<uint16_t>(first), static_cast<uint16_t>(last)};
}

}
