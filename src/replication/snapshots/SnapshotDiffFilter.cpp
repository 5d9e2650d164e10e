/*
 * Builds one connection's datagram in two passes. ListEntities compares the visible places with
 * the reference and the ticks, and lists what appeared, vanished or changed; Write then goes
 * through that list by ascending id and encodes each entity. Changes that several connections
 * share are kept in m_known until the mirror's state number moves on. The list, the writer and
 * that store are overwritten from call to call, so an object serves one thread at a time.
 */
#include "replication/snapshots/SnapshotDiffFilter.h"

#include <algorithm>

#include "replication/SyncComponents.h"

namespace Drovix::Networking::Snapshots {

using namespace Drovix::Serialization;

std::optional<Packet> SnapshotDiffFilter::Write(const SnapshotData& p_mirror, const Request& p_request) {
    // Encoded once, since it's the same for each vanished entity. It must be a copy, because
    // EncodeComponent's view ends with the thread's next call.
    static const std::string VANISHED(
        Binary::EncodeComponent(NUMBER<In::Game, NotInSnapshot>, MakeComponent<NotInSnapshot>({})));
    const SyncComponents& sync = SyncComponents::OfGame();
    const bool isForRelay = p_request.PlayerId == 0;

    ListEntities(p_mirror, p_request);
    KnownChanges& known = KnownSince(p_mirror, p_request.RefTick, isForRelay);
    // The number of entities stands before them, so the list must be complete by now. Without a
    // reference the tick is written as 0, even if the request names one.
    m_writer.Begin(p_mirror.Tick(), p_request.Reference ? p_request.RefTick : 0, m_listed.size());
    for (const uint64_t listed : m_listed) {
        const auto place = static_cast<Place>(listed);
        const MirroredEntity& entity = p_mirror.Entities()[place];
        const Share share{isForRelay ? sync.All : sync.Public, isForRelay || entity.PredictedBy == p_request.PlayerId};
        m_writer.BeginEntity(entity.Id);
        // A listed place that isn't visible comes from the reference, so the client still has that
        // entity.
        if (!p_request.Visible.Has(place))
            m_writer.Add(VANISHED);
        else if (!p_request.Reference || !p_request.Reference->Has(place))
            WriteWhole(entity, share);
        else
            m_writer.Add(
                ChangesOf(entity, share, known, isForRelay || !share.IsExact ? &known.Pieces[place] : nullptr));
        m_writer.EndEntity();
    }
    return m_writer.End();
}

SnapshotDiffFilter::KnownChanges& SnapshotDiffFilter::KnownSince(const SnapshotData& p_mirror, uint32_t p_refTick,
                                                                 bool p_isForRelay) {
    // Ticks 300 and 304 share slot 0 and displace each other, which only costs encoding again.
    KnownChanges& known = m_known[p_refTick % m_known.size()];
    const uint64_t state = p_mirror.StateNumber();
    if (known.StateNumber == state && known.RefTick == p_refTick && known.IsForRelay == p_isForRelay) return known;
    known.StateNumber = state;
    known.RefTick = p_refTick;
    known.IsForRelay = p_isForRelay;
    known.Bytes.clear();
    known.Pieces.assign(p_mirror.Entities().size(), {});
    return known;
}

// The view points into p_known.Bytes and ends with the next append, so Write copies it at once.
// Pieces hold offsets because the string may move as it grows.
std::string_view SnapshotDiffFilter::ChangesOf(const MirroredEntity& p_entity, const Share& p_share,
                                               KnownChanges& p_known, KnownChanges::Piece* p_piece) {
    KnownChanges::Piece piece = p_piece ? *p_piece : KnownChanges::Piece();
    // Changes that came out empty also have size 0, and are simply worked out again.
    if (piece.Size == 0) {
        piece.Start = p_known.Bytes.size();
        WriteChanges(p_entity, p_share, p_known.RefTick, p_known.Bytes);
        piece.Size = p_known.Bytes.size() - piece.Start;
        if (p_piece) *p_piece = piece;
    }
    return std::string_view(p_known.Bytes).substr(piece.Start, piece.Size);
}

void SnapshotDiffFilter::ListEntities(const SnapshotData& p_mirror, const Request& p_request) {
    const std::span<const MirroredEntity> entities = p_mirror.Entities();
    // Sorting these numbers sorts by id: id 7 at place 3 becomes 7 * 2^32 + 3. The cast to Place
    // in Write gets the 3 back.
    const auto list = [&](Place p_place) { m_listed.push_back(uint64_t{entities[p_place].Id} << 32 | p_place); };
    const auto isExact = [&](const MirroredEntity& p_entity) {
        return p_request.PlayerId == 0 || p_entity.PredictedBy == p_request.PlayerId;
    };
    m_listed.clear();
    for (size_t word = 0; word * 64 < entities.size(); ++word) {
        const uint64_t now = p_request.Visible.Word(word);
        const uint64_t then = p_request.Reference ? p_request.Reference->Word(word) : 0;
        uint64_t changed = 0;
        ForEachBit(now & then, word, [&](Place p_place) {
            const MirroredEntity& entity = entities[p_place];
            // A change that only the predictor can see must not list the entity for watchers.
            const uint32_t tick = isExact(entity) ? entity.ModificationTick : entity.TickForWatchers;
            changed |= uint64_t{tick > p_request.RefTick} << p_place % 64;
        });
        // With now 0110 and then 0011, the XOR gives 0101: one appeared, one vanished. An entity
        // in both sets is listed only through its changed bit.
        ForEachBit((now ^ then) | changed, word, list);
    }
    // The format stores each id as the distance from the one before, so the order must be by id,
    // not by place.
    if (!std::ranges::is_sorted(m_listed)) std::ranges::sort(m_listed);
}

std::string_view SnapshotDiffFilter::Share::BytesOf(const MirroredComponent& p_component) const {
    return IsExact || !p_component.ForWatchers ? p_component.Encoded : p_component.ForWatchers->Encoded;
}

// Components without a value are left out: a receiver that lacks the entity has nothing to remove.
void SnapshotDiffFilter::WriteWhole(const MirroredEntity& p_entity, const Share& p_share) {
    for (const MirroredComponent& component : p_entity.Components)
        if (component.Value && p_share.Components[component.Number]) m_writer.Add(p_share.BytesOf(component));
}

void SnapshotDiffFilter::WriteChanges(const MirroredEntity& p_entity, const Share& p_share, uint32_t p_refTick,
                                      std::string& p_to) {
    constexpr ComponentNumber REMOVED = NUMBER<In::Game, RemovedComponents>;
    RemovedComponents removed;
    // A client that has stopped predicting the entity still has components that watchers never get. They must be
    // removed.
    const bool hasNewWatcher = !p_share.IsExact && p_entity.PredictorTick > p_refTick;
    // Compares with the ticks that fit the share, as ListEntities does for whole entities.
    const auto isNew = [&](size_t p_index) {
        return (p_share.IsExact ? p_entity.Components[p_index].ModificationTick : p_entity.TicksForWatchers[p_index]) >
               p_refTick;
    };
    for (size_t i = 0; i < p_entity.Components.size(); ++i)
        if ((isNew(i) && !p_entity.Components[i].Value) ||
            (hasNewWatcher && IsForPredictorOnly(p_entity.Components[i].Number)))
            removed.Indices.Add(p_entity.Components[i].Number);

    // The list of removed components is a component itself, and stands at its own number among the others.
    bool isListDue = !removed.Indices.empty();
    // The exchange lets the list be written only once, before its content is moved away.
    const auto writeList = [&] {
        if (std::exchange(isListDue, false))
            p_to.append(Binary::EncodeComponent(REMOVED, MakeComponent(std::move(removed))));
    };
    for (size_t i = 0; i < p_entity.Components.size(); ++i) {
        if (!isNew(i)) continue;
        const MirroredComponent& component = p_entity.Components[i];
        if (!component.Value || !p_share.Components[component.Number]) continue;
        if (component.Number > REMOVED) writeList();
        p_to.append(p_share.BytesOf(component));
    }
    // Still due when no component with a higher number was written.
    writeList();
}

}
