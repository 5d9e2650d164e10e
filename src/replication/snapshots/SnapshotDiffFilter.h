#pragma once
#include <array>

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
    static void WriteChanges(const Drovix::Serialization::MirroredEntity& p_entity, const Share& p_share,
                             uint32_t p_refTick, std::string& p_to);

    /// In a crowd, hundreds of clients get the same changes of an entity, because they have the same reference. So
    /// these bytes are kept until the mirror changes.
    struct KnownChanges {
        struct Piece {
            size_t Start = 0, Size = 0;
        };
        uint64_t StateNumber = 0;
        uint32_t RefTick = 0;
        bool IsForRelay = false;
        std::string Bytes;
        std::vector<Piece> Pieces;  ///< by place. The size is 0 until somebody has asked for it
    };
    KnownChanges& KnownSince(const SnapshotData& p_mirror, uint32_t p_refTick, bool p_isForRelay);
    /// p_piece is null when only this connection gets these changes.
    static std::string_view ChangesOf(const Drovix::Serialization::MirroredEntity& p_entity, const Share& p_share,
                                      KnownChanges& p_known, KnownChanges::Piece* p_piece);

    std::array<KnownChanges, 4> m_known;  ///< most clients have acknowledged one of the last snapshots
    Drovix::Serialization::Binary::SnapshotWriter m_writer;
    std::vector<uint64_t> m_listed;  ///< id above, place below
};

}
