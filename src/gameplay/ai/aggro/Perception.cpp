// The senses of NPCs: is a player near, which entities do they see, are they afraid?
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/math/Vectors.h"
#include "core/systems/DynamicGroupCacheData.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/AIState.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/realm/Realms.h"
#include "data/world/Factions.h"
#include "data/world/Teams.h"
#include "gameplay/ai/aggro/AIMemory.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::AI::Aggro {

using namespace Combat::Damages;
using namespace WorldTransformComputer;
using Factions::FactionRef;
using Realms::GridPosition;
using Teams::TeamRef;
using Transforms::Position;

// Marks NPCs that have a player near. AIEnabler and AIDisabler turn the mark into Inactive, which
// takes an NPC out of the groups that look around and choose targets.
struct PlayerProximityComputer : DrovSystem {
    static constexpr auto Whom = AllOf<CheckPlayerProximity, GridPosition>();

    void Initialize() {
        m_players.emplace(Game(), AllOf<Players::Player, GridPosition>(), &PlaceOf, ECacheUpdate::Everything);
    }

    void UpdateAll(GameEntities p_npcs) {
        m_players->Update();
        for (GameEntity* npc : p_npcs) {
            const auto [metres, tiles] = npc->Get<CheckPlayerProximity>();
            const Place own = PlaceOf(*npc);
            // The entity of a robot that has fallen stays until the match ends. It would see, follow and attack.
            const bool hasFallen = !npc->Is<Alive>() && !npc->Has<KnockedOut>();
            // A player must be within both limits. With 2 tiles and 30 metres, a player 3 cells
            // away is not near, even at 10 metres, because 9 > 4. Without players any_of is false,
            // so the NPCs become inactive.
            npc->Set<PlayerInProximity>(
                !hasFallen && std::ranges::any_of(m_players->Elements(), [&](const Place& p_player) {
                    return Vector2Util::SqrDistance(own.Cell, p_player.Cell) <= tiles * tiles &&
                           Vector3Util::SqrDistance(own.InWorld, p_player.InWorld) <= metres * metres;
                }));
        }
    }

private:
    struct Place {
        Vector2 Cell;
        Vector3 InWorld;
    };
    static Place PlaceOf(const GameEntity& p_entity) {
        const Vector2Int cell = p_entity.Get<GridPosition>().Position;
        return {{static_cast<float>(cell.X), static_cast<float>(cell.Y)}, GetWorldPosition(&p_entity)};
    }

    std::optional<DynamicGroupCacheData<GameEntity, Place>> m_players;
};

struct AIEnabler : DrovSystem {
    static constexpr auto Whom = AllOf<CheckPlayerProximity, PlayerInProximity, Inactive>();
    void Update(GameEntity& p_npc) { p_npc.Set<Inactive>(false); }
};

// A fallen robot also ends up here, because it doesn't get the mark.
struct AIDisabler : DrovSystem {
    static constexpr auto Whom = AllOf<CheckPlayerProximity>().NoneOf<PlayerInProximity, Inactive>();
    void Update(GameEntity& p_npc) { p_npc.Set<Inactive>(true); }
};

// Fear puts the NPC into DEFENSE, which the distributors leave alone: they act on IDLE, SUPPORT
// and ATTACK. When it ends, IDLE lets them choose a target again.
struct FearCommandHandler : CommandHandler<Fear, {.NeedCommandTarget = true, .AutoConvertInputToCommand = false}> {
    void Handle(const Fear& p_fear, const Command& p_command) override {
        p_command.Target().Replace<AIState>({p_fear.Value ? EAIState::DEFENSE : EAIState::IDLE});
    }
};

// Finds which targets the active NPCs see in this tick. AIEventsCleaner deletes the VisibleBy
// entities, so a sight that lasts is found anew, and one that ends needs no removal here.
struct TargetVisibilityUpdater : DrovSystem {
    void Initialize() {
        m_watchers = Game().GetGroup(AllOf<TeamRef, Vision, BehaviourTree>().NoneOf<Inactive>());
        m_targets.emplace(Game(), AllOf<Health, TeamRef, Position, Alive>().NoneOf<KnockedOut>(), &DataOf,
                          ECacheUpdate::Everything);
    }

    void Execute() {
        // Before the early return, or the sightings of the last tick would stay when no watcher is
        // left.
        Role().State<AIMemory>().Sightings.clear();
        if (m_watchers.empty()) return;
        m_targets->Update();
        for (const GameEntity& npc : m_watchers) LookAround(npc);
    }

private:
    struct TargetData {
        uint32_t Id = 0, TeamId = 0;
        uint32_t FactionId = 0;  ///< 0: none
        Vector3 BodyPosition;
    };
    static TargetData DataOf(const GameEntity& p_entity) {
        return {p_entity.Get<Id>().Value, p_entity.Get<TeamRef>().TeamId, p_entity.GetOrDefault<FactionRef>().FactionId,
                GetWorldPosition(&p_entity) + UP};
    }

    // The ray comes last because it costs the most, and this runs for each pair of watcher and
    // target.
    void LookAround(const GameEntity& p_npc) {
        const TargetData own = DataOf(p_npc);
        const auto [range, angle, closeRadius] = p_npc.Get<Vision>();
        const auto [place, rotation] = GetWorldTransform(&p_npc);
        for (const TargetData& target : m_targets->Elements()) {
            // Faction 0 unites nobody: two entities without a faction are enemies when their teams
            // differ.
            if (target.TeamId == own.TeamId || (own.FactionId != 0 && target.FactionId == own.FactionId)) continue;
            const Vector3 way = target.BodyPosition - place;
            if (way.SqrLength() > range * range || !IsWithinLeash(p_npc, target.BodyPosition)) continue;
            // Within closeRadius the NPC notices targets behind it too. With an angle of 60 and a
            // radius of 3, one straight behind is seen at 2 metres but not at 5, as 180 > 60.
            if (way.SqrLength() > closeRadius * closeRadius && Angle(rotation * FORWARD, way) > angle) continue;
            if (Game().Find<Indices::VisibleBy>({own.Id, target.Id})) continue;
            const Vector3 eyes = place + Combat::CombatUtility::GetEyesOffset(Role(), p_npc);
            const LayerMask obstacles = Config().Unique<Physics::LayersConfigComponent>().ObstacleLayers;
            const Vector3 sight = target.BodyPosition - eyes;
            // The ray ends at the target, so an obstacle behind it doesn't hide it.
            if (DrovPhysics(Role()).Raycast(eyes, sight, sight.Length(), {obstacles})) continue;
            CreateRecord(Game(), VisibleBy{own.Id, target.Id}).Add<CascadeDestroyed>({target.Id});
            // This copy outlives the entity until the next Execute, for what runs earlier in the
            // tick than this system.
            Role().State<AIMemory>().Sightings.push_back({own.Id, target.Id});
        }
    }

    bool IsWithinLeash(const GameEntity& p_npc, Vector3 p_place) {
        const auto* home = p_npc.TryGet<SpawnPosition>();
        // A home equal to `Vector3()` counts as not set, and sight then has no leash.
        if (!home || AreEqual(home->Value, Vector3())) return true;
        // Height doesn't count. A target exactly at the limit is out, as in
        // AwayFromSpawnAggroScoreRemover, so it doesn't get a score by sight just to lose it
        // there.
        return Vector2Util::ToVector2XZ(p_place - home->Value).Length() <
               Config().Unique<AggroConfigComponent>().OutOfRangeDistance;
    }

    GroupOf<In::Game> m_watchers;
    std::optional<DynamicGroupCacheData<GameEntity, TargetData>> m_targets;
};

}

SCHEDULED(AI::Aggro::PlayerProximityComputer)
SCHEDULED(AI::Aggro::AIEnabler)
SCHEDULED(AI::Aggro::AIDisabler)
SCHEDULED(AI::Aggro::FearCommandHandler)
SCHEDULED(AI::Aggro::TargetVisibilityUpdater)
