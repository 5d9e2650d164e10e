/*
 * Puts split datagrams together again, with one FragmentsList for each packet id. AddFragment
 * stores a piece in the slot of its index. When all slots are filled, it joins them in order and
 * forgets the id; otherwise it drops what has waited too long or takes too much room.
 */
#include "net/transport/Fragments.h"

#include <algorithm>
#include <utility>

namespace Drovix::Networking {

bool FragmentsList::Add(PacketFragment p_fragment) {
    const uint16_t index = p_fragment.Index();
    if (p_fragment.Count() != m_fragments.size() || index >= m_fragments.size()) return false;
    // A repeated piece isn't counted again, or the list would seem complete while a slot is still
    // empty.
    if (!m_fragments[index]) ++m_stored;
    m_fragments[index] = std::move(p_fragment);
    return true;
}

std::optional<Packet> FragmentsList::GetPacket() const {
    const int32_t size = GetTotalSize();
    // A BytesBuffer can't be made with a capacity of 0.
    if (size == 0) return std::nullopt;
    BytesBuffer buffer(size);
    for (const auto& fragment : m_fragments) buffer.WriteBlock(fragment->PartialPayload());
    return Packet(std::move(buffer));
}

int32_t FragmentsList::GetTotalSize() const {
    size_t size = 0;
    // Every slot is read without a check, so the list must be complete.
    for (const auto& fragment : m_fragments) size += fragment->PartialPayload().size();
    return static_cast<int32_t>(size);
}

std::optional<Packet> FragmentedPacketsList::AddFragment(PacketFragment p_fragment, double p_now) {
    const uint32_t id = p_fragment.PacketId();
    const uint16_t count = p_fragment.Count();
    // This also refuses a count of 0, since no index is below it.
    if (p_fragment.Index() >= count || count > m_maxFragments) return std::nullopt;

    auto partial = m_fragmentsForPacketId.try_emplace(id, PartialPacket{FragmentsList(0), p_now}).first;
    // A new entry starts with an empty list, which gets its real size here. Later pieces of this
    // id must name the same count, or Add refuses them.
    if (partial->second.Fragments.Stored() == 0) partial->second.Fragments = FragmentsList(count);
    FragmentsList& fragments = partial->second.Fragments;
    if (!fragments.Add(std::move(p_fragment))) return std::nullopt;
    partial->second.LastPieceTime = p_now;
    if (!fragments.IsComplete()) {
        // Both calls may erase entries, so partial and fragments must not be used after them.
        ForgetOld(p_now);
        MakeRoom();
        return std::nullopt;
    }
    std::optional<Packet> packet = fragments.GetPacket();
    m_fragmentsForPacketId.erase(partial);
    return packet;
}

void FragmentedPacketsList::ForgetOld(double p_now) {
    std::erase_if(m_fragmentsForPacketId,
                  [&](const auto& p_partial) { return p_now - p_partial.second.LastPieceTime > MAX_WAITING_SECONDS; });
}

void FragmentedPacketsList::MakeRoom() {
    size_t pieces = 0;
    for (const auto& [id, partial] : m_fragmentsForPacketId) pieces += partial.Fragments.Stored();
    // With m_maxFragments at 100, up to 200 pieces may wait. An empty map ends the loop, because
    // pieces is then 0.
    while (m_fragmentsForPacketId.size() > MAX_PARTIAL_PACKETS || pieces > 2u * m_maxFragments) {
        const auto oldest = std::ranges::min_element(
            m_fragmentsForPacketId, {}, [](const auto& p_partial) { return p_partial.second.LastPieceTime; });
        pieces -= oldest->second.Fragments.Stored();
        m_fragmentsForPacketId.erase(oldest);
    }
}

}
