#include "replication/mirror/SnapshotData.h"

#include "ecs/catalogue/Numbers.h"
#include "replication/SyncComponents.h"
#include "replication/snapshots/SnapshotFormat.h"

namespace Drovix::Networking::Snapshots {

using namespace Drovix::Serialization;

static ComponentMarks& MarksOf(const GameEntity& p_entity) {
    return *p_entity.Get<SyncComponentsModified>().ChangedComponents;
}

SnapshotData::SnapshotData(GameContext& p_game)
    : AGameContextData(p_game, {SyncComponents::OfGame().All, NUMBER<In::Game, SyncComponentsModified>, MarksOf}) {}

void SnapshotData::QueueChangesForEncoding() {
    for (const Change& change : Changes()) m_unencoded.Set(change.Where);
}

void SnapshotData::EncodeChanges() {
    const std::lock_guard lock(m_encoding);
    for (size_t word = 0; word < m_unencoded.Words.size(); ++word) {
        ForEachBit(m_unencoded.Words[word], word, [&](Place p_place) {
            if (p_place >= m_entities.size()) return;  // from before a rebuild
            for (MirroredComponent& component : m_entities[p_place].Components)
                if (component.Value && component.Encoded.empty())
                    component.Encoded = Binary::EncodeComponent(component.Number, component.Value);
        });
    }
    m_unencoded.Words.clear();
}

}
