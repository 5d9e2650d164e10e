/*
 * Keeps lists of the standing robots, players and arena buildings of a role, and answers searches
 * for opponents from them. PlayerBotsCachedDataSystem refreshes the lists, and the searches only
 * read them, so what moves after a refresh is found at its old place until the next one. The lists
 * hold copies of id, faction and place, which is why a search ends with an id or a new lookup by
 * id. The tests of visibility don't use the lists, but cast a ray through the physics of the role.
 */
#include "gameplay/ai/bots/PlayerBotUtility.h"

#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/math/Vectors.h"
#include "core/systems/DynamicGroupCacheData.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/ai/AIState.h"
#include "data/ai/Arena.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/world/Factions.h"
#include "gameplay/combat/CombatUtility.h"

namespace Drovix::AI {
namespace {

using namespace Combat::Damages;
using Factions::FactionRef;
using Transforms::Position;

struct TargetData {
    uint32_t Id = 0;
    // Empty for an entity without a faction. Such an entity is nobody's friend in the searches
    // below.
    std::optional<uint32_t> FactionId;
    Vector3 Place;
};

TargetData DataOf(const GameEntity& p_entity) {
    const auto* faction = p_entity.TryGet<FactionRef>();
    return {p_entity.Get<Id>().Value, faction ? std::optional(faction->FactionId) : std::nullopt,
            p_entity.GetOrDefault<Position>().Value};
}

struct PlayerBotsCachedData {
    using Targets = DynamicGroupCacheData<GameEntity, TargetData>;
    // What is knocked out drops out of all three lists, so no search returns it as a target.
    static constexpr auto STANDING = AllOf<Position, Alive>().NoneOf<KnockedOut>();

    // Players and robots move in nearly every tick, so following their changes would cost more than reading them all
    // again.
    explicit PlayerBotsCachedData(Contexts& p_role)
        : RobotsAlive(p_role.game, STANDING.AllOf<Soldier>().NoneOf<Inactive>(), DataOf, ECacheUpdate::Everything),
          PlayersAlive(p_role.game, STANDING.AllOf<Players::Player, FactionRef>(), DataOf, ECacheUpdate::Everything),
          ArenaElementsAlive(p_role.game, STANDING.AllOf<FactionRef>().AnyOf<Arena::Turret, Arena::Core>(), DataOf,
                             ECacheUpdate::Changes) {}

    // The structured bindings below depend on this order. All three have the same type, so
    // swapping them would compile and silently mix up the kinds.
    Targets RobotsAlive, PlayersAlive, ArenaElementsAlive;
};
}

struct PlayerBotsCachedDataSystem : DrovSystem {
    void Execute() {
        auto& [robots, players, buildings] = Role().State<PlayerBotsCachedData>();
        for (auto* targets : {&robots, &players, &buildings}) targets->Update();
    }
};

std::vector<uint32_t> PlayerBotUtility::GetThreatsInRange(Contexts& p_role, Vector3 p_place, uint32_t p_faction,
                                                          float p_range) {
    // Expects the lists to be refreshed already; it doesn't update them itself.
    const PlayerBotsCachedData& cache = p_role.State<PlayerBotsCachedData>();
    std::vector<uint32_t> threats;
    for (const auto* targets : {&cache.PlayersAlive, &cache.RobotsAlive})
        for (const TargetData& target : targets->Elements())
            if (target.FactionId != p_faction && Vector3Util::SqrDistance(p_place, target.Place) <= p_range * p_range)
                threats.push_back(target.Id);
    // In the order of the lists, players before robots, and not sorted by distance.
    return threats;
}

GameEntity* PlayerBotUtility::GetClosestEntityInRange(Contexts& p_role, const GameEntity& p_searcher,
                                                      Combat::ETargetSearchPriority p_priority, float p_range) {
    using enum Combat::ETargetSearchPriority;
    const auto& [robots, players, buildings] = p_role.State<PlayerBotsCachedData>();
    const auto order = p_priority == Players         ? std::array{&players, &robots, &buildings}
                       : p_priority == ArenaElements ? std::array{&buildings, &robots, &players}
                                                     : std::array{&robots, &players, &buildings};
    // The searcher is read now, while its targets come from the lists.
    const TargetData own = DataOf(p_searcher);
    uint32_t closest = 0;
    // Distances are compared as squares, which saves the roots; limits are squared to match.
    float least = INFINITY;
    for (const auto* targets : order) {
        const bool isCapped = targets == &buildings && p_priority != Any;
        // A bot that prefers one kind shouldn't cross the map for a building: with a range of 50
        // the limit for buildings is 20, so squares from 400 on are refused. With Any, buildings
        // get the full range.
        const float limit = isCapped ? std::min(p_range, ARENA_ELEMENTS_DISTANCE) : p_range;
        for (const TargetData& target : targets->Elements()) {
            // The searcher may be in the lists itself. If it has no faction, everyone else is a
            // possible target.
            if (target.Id == own.Id || (own.FactionId && target.FactionId == own.FactionId)) continue;
            const float distance = Vector3Util::SqrDistance(own.Place, target.Place);
            if (distance >= least || (limit > 0 && distance >= limit * limit)) continue;
            least = distance;
            closest = target.Id;
        }
        // With a preference, the first list that has a hit decides: a player at 15 beats a robot
        // at 5 when players are preferred. With Any, least carries over from list to list, so the
        // nearest of all wins.
        if (closest != 0 && p_priority != Any) break;
    }
    // An id of 0 means that nothing was found, so no real entity may have it.
    return closest != 0 ? p_role.game.Find<Indices::Id>(closest) : nullptr;
}

bool PlayerBotUtility::IsClear(Contexts& p_role, Vector3 p_from, Vector3 p_to, LayerMask p_obstacles) {
    // Only the layers in p_obstacles block the line, and only up to p_to; what lies behind doesn't
    // count.
    return !DrovPhysics(p_role).Raycast(p_from, p_to - p_from, Distance(p_from, p_to), {p_obstacles});
}

bool PlayerBotUtility::IsTargetVisible(Contexts& p_role, const GameEntity& p_entity, const GameEntity& p_target,
                                       LayerMask p_obstacles) {
    using Combat::CombatUtility::GetEyesWorldPosition;
    return IsClear(p_role, GetEyesWorldPosition(p_role, p_entity), GetEyesWorldPosition(p_role, p_target), p_obstacles);
}

}

SCHEDULED(AI::PlayerBotsCachedDataSystem)
