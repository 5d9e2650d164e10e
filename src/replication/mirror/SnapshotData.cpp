#include "replication/mirror/SnapshotData.h"

#include "ecs/catalogue/Numbers.h"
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
    for (const Change& change : Changes()) {
        m_unencoded.Set(change.Where);
        if (change.Living && !change.HasOnlyMoved) NotePredictor(m_entities[change.Where], *change.Living);
    }
}

void SnapshotData::NotePredictor(MirroredEntity& p_mirrored, const GameEntity& p_living) const {
    const auto* predicted = p_living.TryGet<Predicted>();
    const uint32_t player = predicted ? predicted->PlayerId : 0;
    if (std::exchange(p_mirrored.PredictedBy, player) == player || player == 0) return;
    // That client has what watchers get.
    for (MirroredComponent& component : p_mirrored.Components)
        if (component.Value && ForWatchers(component.Number, component.Value))
            component.ModificationTick = p_mirrored.ModificationTick = Tick();
}

static void Encode(MirroredComponent& p_component) {
    if (!p_component.Value) return p_component.ForWatchers.reset();
    if (!p_component.Encoded.empty()) return;
    p_component.Encoded = Binary::EncodeComponent(p_component.Number, p_component.Value);
    const AnyComponent watched = ForWatchers(p_component.Number, p_component.Value);
    if (!watched) return;
    if (!p_component.ForWatchers) p_component.ForWatchers = std::make_unique<WatchedComponent>();
    auto& [encoded, tick] = *p_component.ForWatchers;
    const std::string_view bytes = Binary::EncodeComponent(p_component.Number, watched);
    if (bytes == encoded) return;
    encoded = bytes;
    tick = p_component.ModificationTick;
}

void SnapshotData::EncodeChanges() {
    const std::lock_guard lock(m_encoding);
    for (size_t word = 0; word < m_unencoded.Words.size(); ++word) {
        ForEachBit(m_unencoded.Words[word], word, [&](Place p_place) {
            if (p_place >= m_entities.size()) return;  // from before a rebuild
            for (MirroredComponent& component : m_entities[p_place].Components) Encode(component);
        });
    }
    m_unencoded.Words.clear();
}

}
