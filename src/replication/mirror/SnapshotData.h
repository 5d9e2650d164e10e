#pragma once
#include <mutex>

#include "replication/mirror/GameContextData.h"

namespace Drovix::Networking::Snapshots {

/// The mirror from which snapshots are made. It also keeps the bytes of each component, so that a value is encoded only
/// once for all clients and all snapshots.
class SnapshotData final : public Serialization::AGameContextData {
public:
    explicit SnapshotData(GameContext& p_game);

    /// Call it after each update or rebuild.
    void QueueChangesForEncoding();
    /// Each worker calls it before it reads the mirror: the first one does the work, the others wait for it.
    void EncodeChanges();
    /// No two states of any mirrors have the same number.
    uint64_t StateNumber() const { return m_stateNumber; }

private:
    void NotePredictor(Serialization::MirroredEntity& p_mirrored, const GameEntity& p_living) const;
    static void NotePlace(Serialization::MirroredEntity& p_entity);
    void Encode(Serialization::MirroredComponent& p_component, EWatchedPlace p_place) const;

    uint64_t m_stateNumber = 0;
    std::mutex m_encoding;
    Serialization::PlaceSet m_unencoded;
};

}
