/*
 * Stores inputs in frames by tick, together with the ids received and a count for each client and
 * type. Three totals span all frames and must change along with them: the set of received ids, the
 * bytes of each client and the list of spare frames. Inputs enter through Add and their ids
 * through MarkReceived. Frames leave through Release, which takes their share off the totals and
 * keeps the emptied frame for FrameOf to use again.
 */
#include "net/inputs/Frames.h"

#include <algorithm>

namespace Drovix::Networking {

Tally::Entry& Tally::Find(uint32_t p_number) {
    constexpr uint32_t SPREAD = 2654435769;  // neighbours land far from each other
    const size_t mask = m_entries.size() - 1;
    // The mask works only because the size is a power of two. The search below ends because Add
    // keeps at least half of the entries free. The table must not be empty.
    size_t place = (p_number * SPREAD >> 12) & mask;
    while (m_entries[place].Times > 0 && m_entries[place].Number != p_number) place = (place + 1) & mask;
    return m_entries[place];
}

void Tally::Add(uint32_t p_number) {
    // With 16 entries, the eighth number still fits (2 * 8 = 16), and the ninth doubles the table
    // to 32. Each entry must then be placed anew, because its place depends on the size.
    if (2 * (m_used + 1) > m_entries.size()) {
        const std::vector<Entry> before =
            std::exchange(m_entries, std::vector<Entry>(std::max<size_t>(16, 2 * m_entries.size())));
        for (const Entry& entry : before)
            if (entry.Times > 0) Find(entry.Number) = entry;
    }
    Entry& entry = Find(p_number);
    m_used += entry.Times == 0;
    entry.Number = p_number;
    ++entry.Times;
}

void Tally::Clear() {
    std::ranges::fill(m_entries, Entry());
    m_used = 0;
}

Frames::Frame& Frames::FrameOf(uint32_t p_tick) {
    if (const auto found = m_frames.find(p_tick); found != m_frames.end()) return found->second;
    if (m_spare.empty()) return m_frames[p_tick];
    // A map node taken out earlier gets a new key and goes back in, with the memory that its
    // vectors have grown. Release has emptied it, so nothing old shows up.
    ByTick::node_type spare = std::move(m_spare.back());
    m_spare.pop_back();
    spare.key() = p_tick;
    return m_frames.insert(std::move(spare)).position->second;
}

void Frames::Add(uint32_t p_tick, InputRecord p_input) {
    // An input with Bytes above 0 must have a Source, which is read here unchecked.
    if (p_input.Bytes > 0) m_bytesFrom[*p_input.Source] += p_input.Bytes;
    FrameOf(p_tick).Inputs.push_back(std::move(p_input));
}

uint32_t Frames::BytesFrom(uint16_t p_source) const {
    const auto found = m_bytesFrom.find(p_source);
    return found == m_bytesFrom.end() ? 0 : found->second;
}

void Frames::Forget(const InputRecord& p_input) {
    if (p_input.Bytes > 0) m_bytesFrom[*p_input.Source] -= p_input.Bytes;
}

std::span<InputRecord> Frames::Of(uint32_t p_tick) {
    const auto found = m_frames.find(p_tick);
    return found == m_frames.end() ? std::span<InputRecord>() : found->second.Inputs;
}

void Frames::MarkReceived(uint32_t p_tick, uint64_t p_uniqueId, uint32_t p_clientAndType) {
    Frame& frame = FrameOf(p_tick);
    frame.ReceivedIds.push_back(p_uniqueId);
    m_received.insert(p_uniqueId);
    frame.ByClientAndType.Add(p_clientAndType);
}

uint32_t Frames::FirstWithRoom(const InputContract& p_contract, uint32_t p_tick, uint32_t p_clientAndType) {
    const uint32_t pause = std::max<uint32_t>(p_contract.PauseTicks, 1);
    // Frames closer than the pause on either side matter. With PauseTicks 5, PerTick 1 and p_tick
    // 100, the search starts at 96. A full frame 98 moves p_tick to 103, and the search then goes
    // on up to 107. The min keeps the subtraction from wrapping below 0.
    auto frame = m_frames.upper_bound(p_tick - std::min(p_tick, pause));
    for (; frame != m_frames.end() && frame->first < p_tick + pause; ++frame)
        if (frame->second.ByClientAndType.Count(p_clientAndType) >= p_contract.PerTick) p_tick = frame->first + pause;
    return p_tick;
}

void Frames::MoveUnoffered(uint32_t p_first, uint32_t p_due, ESimulationOrder p_phase, uint32_t p_to) {
    // Collected first and added at the end, because Add may put an input into a frame that the
    // loop has yet to visit, or is just going through.
    std::vector<std::pair<uint32_t, InputRecord>> moved;
    for (auto frame = m_frames.lower_bound(p_first); frame != m_frames.end(); ++frame) {
        std::vector<InputRecord>& inputs = frame->second.Inputs;
        for (InputRecord& input : inputs)
            if (!input.WasOffered(p_phase)) {
                Forget(input);
                // With p_due 100 and p_to 110, an input of tick 98 goes to 110 and one of tick 103
                // to 113. Its bytes were taken off just before, and Add counts them again.
                moved.emplace_back(p_to + (std::max(frame->first, p_due) - p_due), std::move(input));
            }
        std::erase_if(inputs, [](const InputRecord& p_input) { return !p_input.Data; });
    }
    for (auto& [tick, input] : moved) Add(tick, std::move(input));
}

void Frames::MoveIds(uint32_t p_first, uint64_t p_last, uint32_t p_to) {
    // p_to must lie within p_first and p_last, or its own ids would be appended to themselves and
    // then cleared. The shared set doesn't change, but the ids now survive when the outer frames
    // are released.
    std::vector<uint64_t>& kept = FrameOf(p_to).ReceivedIds;
    for (auto& [tick, frame] : m_frames) {
        if (tick >= p_first && tick <= p_last) continue;
        kept.insert(kept.end(), frame.ReceivedIds.begin(), frame.ReceivedIds.end());
        frame.ReceivedIds.clear();
    }
}

void Frames::RemoveFrom(uint16_t p_source) {
    for (auto& [tick, frame] : m_frames)
        std::erase_if(frame.Inputs, [&](const InputRecord& p_input) { return p_input.Source == p_source; });
    // The whole entry goes at once, so the single inputs need no Forget. Received ids and counts
    // stay until their frames are released.
    m_bytesFrom.erase(p_source);
}

void Frames::Release(ByTick::iterator p_frame) {
    Frame& frame = p_frame->second;
    // Must happen before the frame's own list is cleared, as nothing else tells which ids of the
    // shared set belong to it.
    for (const uint64_t id : frame.ReceivedIds) m_received.erase(id);
    frame.ReceivedIds.clear();
    frame.ByClientAndType.Clear();
    for (const InputRecord& input : frame.Inputs) Forget(input);
    frame.Inputs.clear();
    m_spare.push_back(m_frames.extract(p_frame));
}

void Frames::KeepOnly(uint32_t p_first, uint64_t p_last) {
    while (!m_frames.empty() && m_frames.begin()->first < p_first) Release(m_frames.begin());
    while (!m_frames.empty() && m_frames.rbegin()->first > p_last) Release(std::prev(m_frames.end()));
}

void Frames::Clear() {
    while (!m_frames.empty()) Release(m_frames.begin());
}

}
