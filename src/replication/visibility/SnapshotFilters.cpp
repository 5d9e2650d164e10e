/*
 * Decides which entities of the mirror each client may see. Init turns the mirror's changes into
 * notes by place: the limits, the areas in the grid, and sets that tell which entities need a
 * closer look. ViewerOf collects the same kind of facts about a player, and VisibleTo compares the
 * two. It starts from all living entities, removes the distant ones 64 at a time, and runs the
 * full test only where a limit, a faction or a landmark can change the result.
 */
#include "replication/visibility/SnapshotFilters.h"

#include <algorithm>

#include "core/base/NetworkOptimizationOptions.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/realm/Markers.h"
#include "data/realm/Tracking.h"
#include "data/world/Factions.h"
#include "data/world/Teams.h"

namespace Drovix::Networking::Snapshots {

using Drovix::Serialization::ForEachBit;
using Drovix::Serialization::NO_PLACE;
using Tracking::WorldPointIdentified;

/// None when the entity lacks the component.
template <class TComponent, class T>
static std::optional<T> FieldOf(const GameEntity& p_entity, T TComponent::*p_field) {
    const auto* component = p_entity.TryGet<TComponent>();
    return component ? std::optional(component->*p_field) : std::nullopt;
}

void SnapshotFilters::Init() {
    m_limits.resize(m_mirror.Entities().size());
    for (const auto& [place, living, hasOnlyMoved] : m_mirror.Changes()) {
        if (!living)
            Forget(place);
        else if (hasOnlyMoved)
            NoteArea(place, *living);
        else
            Note(place, *living);
    }
    // This needs a second pass, as the first one notes the ids of new entities. Forget leaves the
    // old id in m_limits, so the children of an entity that is gone are found too.
    for (const Mirror::Change& change : m_mirror.Changes())
        NoteAreasBelow(m_limits[change.Where].Id, m_limits[change.Where].Id);
}

SnapshotFilters::Limits SnapshotFilters::LimitsOf(const GameEntity& p_entity) const {
    Limits limits;
    limits.Id = p_entity.Get<Id>().Value;
    limits.IsPrivateToServer = p_entity.Is<PrivateToServer>();
    limits.IsMarker = p_entity.Has<Markers::Marker>();
    limits.ClientId = FieldOf(p_entity, &PrivateToClient::ClientId);
    limits.PlayerId = FieldOf(p_entity, &PrivateToPlayer::PlayerId);
    limits.TeamId = FieldOf(p_entity, &PrivateToTeam::TeamId);
    limits.FactionId = FieldOf(p_entity, &PrivateToFaction::FactionId);
    limits.IdentifiedByTeam = FieldOf(p_entity, &WorldPointIdentified::TeamId);
    limits.User = p_entity.TryShare<PrivateToUser>();
    // Membership takes back one point in IsIgnored. For a player entity that is private to a
    // client or player, this would cancel that very limit and show it to the whole faction.
    if (p_entity.Is<Players::Player>() && !limits.ClientId && !limits.PlayerId)
        limits.MemberOfFaction = FieldOf(p_entity, &Factions::FactionRef::FactionId);
    if (!p_entity.Is<IgnoreCascadeDestroyFilter>()) limits.OwnerId = FieldOf(p_entity, &CascadeDestroyed::Dependency);
    // The owner may not be in the mirror yet. Its own Note then fills in the place.
    if (limits.OwnerId) limits.OwnerPlace = m_mirror.PlaceOf(*limits.OwnerId);
    return limits;
}

void SnapshotFilters::Note(Place p_place, const GameEntity& p_entity) {
    const Limits& limits = m_limits[p_place] = LimitsOf(p_entity);
    // MemberOfFaction is left out here, since it can't hide anything by itself. It matters only
    // against another limit, so it has a set of its own.
    m_limited.Set(p_place, limits.IsPrivateToServer || limits.IsMarker || limits.ClientId || limits.PlayerId ||
                               limits.TeamId || limits.FactionId || limits.IdentifiedByTeam || limits.User ||
                               limits.OwnerId);
    m_factionMembers.Set(p_place, limits.MemberOfFaction.has_value());
    NoteArea(p_place, p_entity);
    // The dependants are told only when the place becomes living, not at each later change.
    if (m_living.Has(p_place)) return;
    m_living.Set(p_place);
    // The dependants may have come into the mirror before their owner.
    for (const GameEntity& dependant : m_game.Find<Indices::CascadeDestroyed>(limits.Id))
        if (const Place place = dependant.Has<Id>() ? m_mirror.PlaceOf(dependant.Get<Id>().Value) : NO_PLACE;
            place != NO_PLACE)
            m_limits[place].OwnerPlace = p_place;
}

// The entry in m_limits stays behind. So check m_living before trusting an entry that is reached
// through a stored place, as IsOwnerIgnored does.
void SnapshotFilters::Forget(Place p_place) {
    m_areas.Remove(p_place);
    for (PlaceSet* set : {&m_living, &m_limited, &m_factionMembers}) set->Set(p_place, false);
}

void SnapshotFilters::NoteArea(Place p_place, const GameEntity& p_entity) {
    const auto* area = p_entity.TryGet<NetworkAreaOfInterest>();
    // Without a position there is no distance to measure, so such an entity leaves the grid and
    // distance no longer hides it.
    if (area && p_entity.Has<Transforms::Position>())
        m_areas.Put(p_place, {WorldTransformComputer::GetWorldPosition(&p_entity), area->Value, area->Is2D});
    else
        m_areas.Remove(p_place);
}

// Children move with their parent, although none of their own components changes. If parents form a circle, it can only
// lead back to the root.
void SnapshotFilters::NoteAreasBelow(uint32_t p_parent, uint32_t p_root) {
    for (const GameEntity& child : m_game.Find<Indices::Parent>(p_parent)) {
        const auto* id = child.TryGet<Id>();
        if (!id || id->Value == p_root) continue;
        if (child.Has<NetworkAreaOfInterest>())
            if (const Place place = m_mirror.PlaceOf(id->Value); place != NO_PLACE) NoteArea(place, child);
        // Goes on even below a child that has no area or isn't in the mirror, because a grandchild
        // may have an area that moved along.
        NoteAreasBelow(id->Value, p_root);
    }
}

SnapshotFilters::Viewer SnapshotFilters::ViewerOf(uint16_t p_clientId, const GameEntity& p_player) const {
    Viewer viewer;
    viewer.ClientId = p_clientId;
    viewer.PlayerId = p_player.Get<Id>().Value;
    viewer.PlayerPlace = m_mirror.PlaceOf(viewer.PlayerId);
    if (const auto* user = p_player.TryGet<Users::UserRef>(); user && user->UserID)
        viewer.User = p_player.Share<Users::UserRef>();
    viewer.TeamId = FieldOf(p_player, &Teams::TeamRef::TeamId);
    viewer.FactionId = FieldOf(p_player, &Factions::FactionRef::FactionId);
    viewer.MarkerId = FieldOf(p_player, &Markers::CurrentMarker::MarkerId);
    // Without a team there are no identified landmarks to collect.
    if (!viewer.TeamId) return viewer;
    for (const GameEntity& identified : m_game.Find<Indices::WorldPointIdentifiedTeamId>(*viewer.TeamId))
        if (const Place point = m_mirror.PlaceOf(identified.Get<WorldPointIdentified>().PointId); point != NO_PLACE)
            viewer.IdentifiedPoints.push_back(point);
    // IsIgnored looks these up with a binary search.
    std::ranges::sort(viewer.IdentifiedPoints);
    return viewer;
}

bool SnapshotFilters::IsIgnored(Place p_place, const Viewer& p_viewer, const PlaceSet& p_near) const {
    const Limits& limits = m_limits[p_place];
    // Markers are outside the point count, so nothing can make up for this. A viewer without a
    // current marker sees none.
    if (limits.IsMarker && p_viewer.MarkerId != limits.Id) return true;
    // For example, a distant player entity of the viewer's faction gets 1 - 1 = 0 points and is
    // visible. If it is also private to another team, it has 2 - 1 = 1 and is hidden, unless it is
    // an identified landmark.
    int against = limits.IsPrivateToServer;
    against += m_areas.All().Has(p_place) && !p_near.Has(p_place);
    against += limits.ClientId && *limits.ClientId != p_viewer.ClientId;
    against += limits.PlayerId && *limits.PlayerId != p_viewer.PlayerId;
    against += limits.User && (!p_viewer.User || limits.User->UserId != p_viewer.User->UserID);
    // A player without a team or a faction sees the entities of all teams and factions.
    against += limits.TeamId && p_viewer.TeamId && limits.TeamId != p_viewer.TeamId;
    against += limits.FactionId && p_viewer.FactionId && limits.FactionId != p_viewer.FactionId;
    // Unlike the team limit above, this one also counts against a viewer without a team, as an
    // empty TeamId differs from any value.
    against += limits.IdentifiedByTeam && limits.IdentifiedByTeam != p_viewer.TeamId;
    // The first test is needed because two empty optionals are equal: a viewer without a faction
    // would otherwise get a point back for every entity that has no MemberOfFaction.
    against -= limits.MemberOfFaction && limits.MemberOfFaction == p_viewer.FactionId;
    // A landmark makes up for one point only, so with two or more the search is skipped.
    return against > 1 || (against == 1 && !std::ranges::binary_search(p_viewer.IdentifiedPoints, p_place));
}

// Asks IsIgnored about the owner, not this method again, so the owner's own owner has no say.
bool SnapshotFilters::IsOwnerIgnored(Place p_place, const Viewer& p_viewer, const PlaceSet& p_near) const {
    const Limits& limits = m_limits[p_place];
    // Another entity may have the owner's place by now.
    return m_living.Has(limits.OwnerPlace) && limits.OwnerId == m_limits[limits.OwnerPlace].Id &&
           IsIgnored(limits.OwnerPlace, p_viewer, p_near);
}

SnapshotFilters::PlaceSet SnapshotFilters::VisibleTo(const Viewer& p_viewer) const {
    if (NetworkOptimizationOptions::DisableSnapFilters) return m_living;
    // For a player without an area this is empty, so all entities with an area count as far.
    const PlaceSet near = m_areas.Near(p_viewer.PlayerPlace);
    PlaceSet visible = m_living;
    const auto decide = [&](Place p_place) {
        visible.Set(p_place, !IsIgnored(p_place, p_viewer, near) && !IsOwnerIgnored(p_place, p_viewer, near));
    };
    for (size_t word = 0; word < visible.Words.size(); ++word) {
        // With areas at bits 1 and 2 and only bit 1 near, far is bit 2.
        const uint64_t far = m_areas.All().Word(word) & ~near.Word(word);
        visible.Words[word] &= ~far;
        // Being far is already one point, so a far entity stays hidden unless something takes a
        // point back. Hence far ones are decided again only for faction members, and the others
        // only if they have a further limit.
        ForEachBit((m_limited.Word(word) & ~far) | (m_factionMembers.Word(word) & far), word, decide);
    }
    // Landmarks may be far and have been removed above, although their one point is forgiven.
    for (const Place point : p_viewer.IdentifiedPoints) decide(point);
    return visible;
}

}
