#pragma once
#include "replication/mirror/SnapshotData.h"
#include "replication/snapshots/SnapshotFormat.h"

namespace Drovix::Networking::Snapshots {

/// Writes what one connection is sent. The mirror knows when each component changed, so a snapshot that was sent
/// needs no copy of any entity to serve as a reference: its tick, and who was in it, say all.
class SnapshotDiffFilter {
public:
    using PlaceSet = Drovix::Serialization::PlaceSet;

    struct Request {
        const PlaceSet& Visible;
        const PlaceSet* Reference;  ///< null for a full snapshot
        uint32_t RefTick;
        uint32_t PlayerId;  ///< 0 for a relay, which gets everything as it is
    };
    /// New entities whole, vanished ones flagged NotInSnapshot, of the others what changed. The mirror is encoded.
    std::optional<Packet> Write(const SnapshotData& p_mirror, const Request& p_request);

private:
    /// Of one entity.
    struct Share {
        const ComponentMarks& Components;
        bool IsExact;

        std::string_view BytesOf(const Drovix::Serialization::MirroredComponent& p_component) const;
        uint32_t TickOf(const Drovix::Serialization::MirroredComponent& p_component) const;
    };
    void ListEntities(const SnapshotData& p_mirror, const Request& p_request);
    void WriteWhole(const Drovix::Serialization::MirroredEntity& p_entity, const Share& p_share);
    void WriteChanges(const Drovix::Serialization::MirroredEntity& p_entity, const Share& p_share, uint32_t p_refTick);

    Drovix::Serialization::Binary::SnapshotWriter m_writer;
    std::vector<uint64_t> m_listed;  ///< id above, place below
};

}
