/*
 * Keeps the encoded bytes of mirrored components, with a second form for watchers where theirs
 * differ. After an update, QueueChangesForEncoding marks the changed places and notes new
 * predictors. EncodeChanges later goes through these marks under a lock and encodes the components
 * that have no bytes yet. Marks from several updates add up until then.
 */
#include "replication/mirror/SnapshotData.h"

#include "replication/SyncComponents.h"
#include "replication/snapshots/ForWatchers.h"
#include "replication/snapshots/SnapshotFormat.h"

namespace Drovix::Networking::Snapshots {

using namespace Drovix::Serialization;

static ComponentMarks& MarksOf(const GameEntity& p_entity) {
    return *p_entity.Get<SyncComponentsModified>().ChangedComponents;
}

SnapshotData::SnapshotData(GameContext& p_game)
    : AGameContextData(p_game, {SyncComponents::OfGame().All, NUMBER<In::Game, SyncComponentsModified>, MarksOf}) {}

void SnapshotData::QueueChangesForEncoding() {
    static uint64_t s_lastNumber = 0;
    m_stateNumber = ++s_lastNumber;
    for (const Change& change : Changes()) {
        m_unencoded.Set(change.Where);
        // A change that only moved the entity can't have touched Predicted, so the lookup is
        // skipped.
        if (change.Living && !change.HasOnlyMoved) NotePredictor(m_entities[change.Where], *change.Living);
    }
}

void SnapshotData::NotePredictor(MirroredEntity& p_mirrored, const GameEntity& p_living) const {
    const uint32_t player = p_living.GetOrDefault<Predicted>().PlayerId;
    if (std::exchange(p_mirrored.PredictedBy, player) == player) return;
    p_mirrored.PredictorTick = Tick();
    if (player == 0) return;
    // The client that predicts the entity from now on still has the watchers' values.
    for (MirroredComponent& component : p_mirrored.Components)
        if (component.ForWatchers) component.ModificationTick = p_mirrored.ModificationTick = Tick();
}

void SnapshotData::Encode(MirroredComponent& p_component, EWatchedPlace p_place) const {
    // Watchers that have never got the component needn't hear of its removal.
    if (!p_component.Value && p_component.ForWatchers && p_component.ForWatchers->Encoded.empty()) return;
    // Without an entry of their own, watchers go by the component's ModificationTick again, as
    // TickForWatchers shows.
    if (!p_component.Value) return p_component.ForWatchers.reset();
    if (!p_component.Encoded.empty()) return;
    p_component.Encoded = Binary::EncodeComponent(p_component.Number, p_component.Value);
    const std::optional<AnyComponent> watched = ForWatchers(p_place, p_component.Number, p_component.Value);
    // Once watchers have their own entry it stays, even when both values are equal again, because
    // its tick says when their bytes last changed.
    if (!watched && !p_component.ForWatchers) return;
    if (!p_component.ForWatchers) p_component.ForWatchers = std::make_unique<WatchedComponent>();
    auto& [encoded, tick] = *p_component.ForWatchers;
    const std::string_view bytes = !watched   ? p_component.Encoded
                                   : *watched ? Binary::EncodeComponent(p_component.Number, *watched)
                                              : "";
    if (bytes == encoded) return;
    encoded = bytes;
    tick = Tick();
}

/// An item that is picked up or dropped is encoded differently from then on.
void SnapshotData::NotePlace(MirroredEntity& p_entity) {
    const EWatchedPlace place = WatchedPlaceOf(p_entity);
    if (std::exchange(p_entity.WatchedPlace, place) == place) return;
    // The watchers' bytes stay, so that Encode can compare them and raise their tick only where
    // the new place gives different ones.
    for (MirroredComponent& component : p_entity.Components) component.Encoded.clear();
}

void SnapshotData::EncodeChanges() {
    const std::lock_guard lock(m_encoding);
    for (size_t word = 0; word < m_unencoded.Words.size(); ++word) {
        ForEachBit(m_unencoded.Words[word], word, [&](Place p_place) {
            if (p_place >= m_entities.size()) return;  // from before a rebuild
            MirroredEntity& entity = m_entities[p_place];
            // Must come before Encode, which skips components that still have bytes.
            NotePlace(entity);
            entity.TickForWatchers = 0;
            entity.TicksForWatchers.clear();
            for (MirroredComponent& component : entity.Components) {
                Encode(component, entity.WatchedPlace);
                entity.TicksForWatchers.push_back(component.TickForWatchers());
                // The newest component decides: ticks of 40, 0 and 75 give 75.
                entity.TickForWatchers = std::max(entity.TickForWatchers, entity.TicksForWatchers.back());
            }
        });
    }
    // Still under the lock, so a worker that waited for it finds no marks and has nothing to do.
    m_unencoded.Words.clear();
}

}
