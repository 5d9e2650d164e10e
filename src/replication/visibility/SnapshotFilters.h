#pragma once
#include <optional>
#include <vector>

#include "data/world/Users.h"
#include "replication/mirror/GameContextData.h"
#include "replication/visibility/AreaOfInterestFilter.h"

namespace Drovix::Networking::Snapshots {

/// The entities of the mirror that a client may see. The main thread notes what limits each entity when that changes;
/// workers then answer for one client each, from these notes alone.
///
/// Each limit that a client doesn't meet counts one point against an entity. One point is taken back if the entity is a
/// landmark that the client's team has identified, and one if it is a member of the client's faction. An entity with
/// points left is hidden. So are the entities that are destroyed with it, but not those that depend on them in turn.
class SnapshotFilters {
public:
    using Place = Drovix::Serialization::Place;
    using PlaceSet = Drovix::Serialization::PlaceSet;
    using Mirror = Drovix::Serialization::AGameContextData;

    /// The facts about a client that the limits need.
    struct Viewer {
        uint16_t ClientId = 0;
        uint32_t PlayerId = 0;
        Place PlayerPlace = Drovix::Serialization::NO_PLACE;
        Shared<Users::UserRef> User;  ///< null without an account
        std::optional<uint32_t> TeamId, FactionId, MarkerId;
        Engine::PooledVector<Place> IdentifiedPoints;  ///< ascending
    };

    SnapshotFilters(GameContext& p_game, const Mirror& p_mirror) : m_game(p_game), m_mirror(p_mirror) {}

    /// Call it on the main thread, right after each update of the mirror. After a rebuild, make new filters.
    void Init();
    /// Main thread.
    Viewer ViewerOf(uint16_t p_clientId, const GameEntity& p_player) const;

    /// Any thread, until the next Init.
    PlaceSet VisibleTo(const Viewer& p_viewer) const;
    const PlaceSet& Everything() const { return m_living; }

private:
    struct Limits {
        uint32_t Id = 0;
        bool IsPrivateToServer = false;
        bool IsMarker = false;
        std::optional<int32_t> ClientId;
        std::optional<uint32_t> PlayerId, TeamId, FactionId;
        std::optional<uint32_t> IdentifiedByTeam;
        std::optional<uint32_t> MemberOfFaction;
        std::optional<uint32_t> OwnerId;
        Place OwnerPlace = Drovix::Serialization::NO_PLACE;
        Shared<PrivateToUser> User;
    };

    Limits LimitsOf(const GameEntity& p_entity) const;
    void Note(Place p_place, const GameEntity& p_entity);
    void Forget(Place p_place);
    void NoteArea(Place p_place, const GameEntity& p_entity);
    void NoteAreasBelow(uint32_t p_parent, uint32_t p_root);

    bool IsIgnored(Place p_place, const Viewer& p_viewer, const PlaceSet& p_near) const;
    bool IsOwnerIgnored(Place p_place, const Viewer& p_viewer, const PlaceSet& p_near) const;

    GameContext& m_game;
    const Mirror& m_mirror;
    AreaOfInterestFilter m_areas;
    std::vector<Limits> m_limits;  ///< by place
    PlaceSet m_living;
    PlaceSet m_limited;  ///< by more than an area
    PlaceSet m_factionMembers;
};

}
