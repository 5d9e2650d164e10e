// On the server, a team knows a landmark after one of its members has been near it.
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/Timers.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Players.h"
#include "data/combat/Holdables.h"
#include "data/net/Connections.h"
#include "data/realm/Tracking.h"
#include "data/world/Teams.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Tracking {

using Inputs::IdentifyPoint;
using Networking::NetworkAreaOfInterest;
using Players::Player;
using Teams::TeamRef;
using Transforms::Position;
using WorldTransformComputer::GetWorldPosition;

// Gives a point an area of interest that reaches as far as the larger of two distances: the one at
// which a team forgets it and the one up to which its pin is visible.
struct AreaOfInterestRangeUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<WorldPoint, IdentificationPoint>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(GameEntity& p_point) {
        const float forgotten = p_point.Get<IdentificationPoint>().UnidentificationDistance;
        // Such a point isn't forgotten by distance, and its area stays as it is.
        if (forgotten <= 0) return;
        // Forgotten at 80 and with pins visible up to 120, the point gets a radius of 120.
        const float radius = std::max(forgotten, p_point.Get<WorldPoint>().PinVisibilityDistances.Max);
        const auto* area = p_point.TryGet<NetworkAreaOfInterest>();
        // An area that already has this radius isn't replaced, so nothing that watches the
        // component is woken for it.
        if (!area || std::abs(area->Value - radius) >= 0.001f) p_point.Replace<NetworkAreaOfInterest>({radius, true});
    }
};

// Compares each player with all points that have a position, and sends a command for those in
// reach that the team doesn't know yet. It creates no knowledge itself; that is left to
// IdentifyPointHandler.
struct ProximityIdentifier : DrovSystem {
    static constexpr auto Whom = AllOf<Player, TeamRef>();
    void Initialize() { m_points = Game().GetGroup(AllOf<IdentificationPoint, Position>()); }

    void Update(GameEntity& p_player) {
        const Vector3 place = GetWorldPosition(&p_player);
        for (const GameEntity& point : m_points) {
            // A player exactly at the distance still counts as near.
            if (Distance(place, point.Get<Position>().Value) > point.Get<IdentificationPoint>().IdentificationDistance)
                continue;
            const uint32_t id = point.Get<Id>().Value;
            // Knowledge belongs to a pair of point and team, so one member is enough for all. Two
            // members who arrive together can both send a command, and the handler deals with the
            // second.
            if (!Game().Find<Indices::WorldPointIdentified>({id, p_player.Get<TeamRef>().TeamId}))
                CreateCommand<IdentifyPoint>(Role(), {id}, p_player.Get<Id>().Value);
        }
    }

private:
    GroupOf<In::Game> m_points;
};

struct IdentifyPointHandler : CommandHandler<IdentifyPoint, {.NeedCommandTarget = true}> {
    void Handle(const IdentifyPoint& p_identify, const Command& p_command) override {
        const auto* team = p_command.Target().TryGet<TeamRef>();
        const GameEntity* point = Game().Find<Indices::Id>(p_identify.PointId);
        // The player may have lost the team, or the point may have gone, between the command and
        // its handling.
        if (!team || !point || !point->Has<IdentificationPoint>()) return;
        if (GameEntity* known = Game().Find<Indices::WorldPointIdentified>({p_identify.PointId, team->TeamId}))
            return Times::RemoveTimer(*known);  // its lifetime starts again

        const auto& rules = point->Get<IdentificationPoint>();
        // Knowledge is an entity of its own, so each team can forget the same point at a different
        // time.
        GameEntity& knowledge = Game().CreateEntity();
        knowledge.Add<WorldPointIdentified>({p_identify.PointId, team->TeamId});
        // Without a positive lifetime, no timer ends the knowledge.
        if (rules.IdentificationLifetime.Ticks > 0) knowledge.Add<Times::Lifetime>({rules.IdentificationLifetime});
        // The limit must lie beyond the distance at which the point is identified. Otherwise a
        // member standing between the two would make the team forget the point and learn it again
        // over and over. With 20 for identifying, a limit of 30 is used and one of 15 is ignored.
        if (rules.UnidentificationDistance > std::max(rules.IdentificationDistance, 0.0f))
            knowledge.Add<IdentificationMaxDistance>({rules.UnidentificationDistance});
    }
};

// Ends knowledge whose point or team no longer exists, since nothing else ties its life to them.
struct WorldPointIdentifiedCleaner : DrovSystem {
    static constexpr auto Whom = AllOf<WorldPointIdentified>();

    void Update(GameEntity& p_knowledge) {
        const auto [point, team] = p_knowledge.Get<WorldPointIdentified>();
        if (!Game().Find<Indices::Id>(point) || !Game().Find<Indices::Id>(team)) p_knowledge.Set<Destroyed>(true);
    }
};

// Ends knowledge when no member of the team is closer to the point than the limit. One member in
// reach keeps it for the whole team, and a team without players loses it.
struct IdentificationMaxDistanceChecker : DrovSystem {
    static constexpr auto Whom = AllOf<WorldPointIdentified, IdentificationMaxDistance>();

    void Update(GameEntity& p_knowledge) {
        const auto [point, team] = p_knowledge.Get<WorldPointIdentified>();
        const Vector3 place = GetWorldPosition(Game().Find<Indices::Id>(point));
        for (const GameEntity& member : Game().Find<Indices::PlayersByTeam>(team))
            if (Distance(GetWorldPosition(&member), place) < p_knowledge.Get<IdentificationMaxDistance>().Value) return;
        p_knowledge.Set<Destroyed>(true);
    }
};

// Creates a map for a player who has none. It looks for an existing one by owner and template, so
// running again makes no second map.
struct MapCreator : DrovSystem {
    static constexpr auto Whom = AllOf<Player>();
    // The template of the map comes from this configuration, so no player is handled before it is
    // there.
    bool IsReady() { return Config().HasUnique<TrackingConfigComponent>(); }

    void Update(GameEntity& p_player) {
        // Read once and then kept; just the owner changes from player to player.
        if (m_key.TemplateKey.empty())
            m_key.TemplateKey = View(Config().Unique<TrackingConfigComponent>().HoldableMapTemplate.RuntimeKey());
        m_key.OwnerId = p_player.Get<Id>().Value;
        if (Game().Find<Indices::HoldableToolOfOwner>(m_key)) return;
        GameEntity& map = Game().CreateEntity();
        map.Add<Templates::EntityTemplateInstance>({m_key.TemplateKey});
        map.Add<Holdables::HoldableToolOwner>({m_key.OwnerId});
        map.Add<CascadeDestroyed>({m_key.OwnerId});
    }

private:
    Indices::HoldableToolKey m_key;
};

}

SCHEDULED(Tracking::AreaOfInterestRangeUpdater)
SCHEDULED(Tracking::ProximityIdentifier)
SCHEDULED(Tracking::IdentifyPointHandler)
SCHEDULED(Tracking::WorldPointIdentifiedCleaner)
SCHEDULED(Tracking::IdentificationMaxDistanceChecker)
SCHEDULED(Tracking::MapCreator)
