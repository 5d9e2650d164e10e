#pragma once
#include "replication/mirror/SnapshotData.h"
#include "replication/snapshots/SnapshotFormat.h"

namespace Drovix::Networking::Snapshots {

/// Writes the snapshot for one connection. The mirror knows when each component has changed. So an older snapshot can
/// be the reference without a copy of its entities: its tick, and the set of its entities, are enough.
class SnapshotDiffFilter {
public:
    using PlaceSet = Drovix::Serialization::PlaceSet;

    struct Request {
        const PlaceSet& Visible;
        const PlaceSet* Reference;  ///< null for a full snapshot
        uint32_t RefTick;
        uint32_t PlayerId;  ///< 0 for a relay, which gets everything as it is
    };
    /// New entities are written complete, vanished ones get the flag NotInSnapshot, and others only have their changes.
    /// The mirror must be encoded.
    std::optional<Packet> Write(const SnapshotData& p_mirror, const Request& p_request);

private:
    /// The part of one entity that this connection gets.
    struct Share {
        const ComponentMarks& Components;
        bool IsExact;

        std::string_view BytesOf(const Drovix::Serialization::MirroredComponent& p_component) const;
    };
    void ListEntities(const SnapshotData& p_mirror, const Request& p_request);
    void WriteWhole(const Drovix::Serialization::MirroredEntity& p_entity, const Share& p_share);
    void WriteChanges(const Drovix::Serialization::MirroredEntity& p_entity, const Share& p_share, uint32_t p_refTick);

    Drovix::Serialization::Binary::SnapshotWriter m_writer;
    std::vector<uint64_t> m_listed;  ///< id above, place below
};

}
