// Cores, turrets and the waves of minions. They are created for a match, and destroyed at its end.
#include "core/assets/AssetsExtensions.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Random.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "data/ai/Arena.h"
#include "data/combat/Health.h"
#include "data/realm/Realms.h"
#include "data/world/Factions.h"
#include "data/world/Teams.h"
#include "gameplay/ai/arena/ArenaUtil.h"

namespace Drovix::Arena {

using namespace Combat::Damages;
using Episodes::EPhase;
using EpisodeUtil::PhaseOf;
using Times::Duration;
using Transforms::Position;

static bool HasRealm(GameContext& p_game) { return p_game.HasUnique<Realms::CurrentRealm>(); }

// Sets only the place and the faction. The caller adds Core, Turret or Minion, and by that mark
// the destroyers below find the element again.
static GameEntity& Spawn(GameContext& p_game, const ObjectReference& p_template, Vector3 p_place, uint32_t p_faction) {
    GameEntity& element = AddEntityTemplateInstance(p_game.CreateEntity(), p_template);
    element.Add<Position>({p_place});
    element.Add<Factions::FactionRef>({p_faction});
    return element;
}

// Clears what is left once no phase runs. ArenaElementsCreator works only during the exploration,
// so the two never answer to the same phase.
struct ArenaElementsDestroyer : DrovSystem {
    static constexpr auto Whom = AnyOf<Core, Turret, Minion>();
    bool IsReady() { return PhaseOf(Game()) == EPhase::None; }
    void Update(GameEntity& p_element) { p_element.Set<Destroyed>(true); }
};

struct ArenaKOElementsDestroyer : DrovSystem {
    // In ticks. An element knocked out at tick 1000 is left alone at 1089, where the difference is
    // 89, and goes at 1090.
    static constexpr uint32_t KO_DURATION = 90;
    static constexpr auto Whom = AllOf<KnockedOut>().AnyOf<Core, Turret, Minion>();
    // A core that is already marked as destroyed no longer counts here, which is how Update knows
    // that the one before it is the last.
    void Initialize() { m_cores = Game().GetGroup(AllOf<Core>().NoneOf<Destroyed>()); }
    void Update(GameEntity& p_element) {
        if (TimeHelpers::Now(Role()) - p_element.Get<KnockedOut>().StartTick < KO_DURATION) return;
        // Both cores may have fallen, but a match without any would never end.
        if (!p_element.Is<Core>() || m_cores.size() > 1) p_element.Set<Destroyed>(true);
    }

private:
    GroupOf<In::Game> m_cores;
};

struct ArenaElementsCreator : DrovSystem {
    // Destroyed buildings aren't excluded. As long as one of an old match still exists, the
    // creator waits, so the buildings of two matches don't mix.
    void Initialize() { m_buildings = Game().GetGroup(AnyOf<Core, Turret>()); }

    void Execute() {
        // The empty group is what makes this run once per match: the first building that appears
        // stops it.
        if (PhaseOf(Game()) != EPhase::Exploration || !m_buildings.empty() || !HasRealm(Game())) return;
        const auto factions = FindFactions(Game());
        // Nothing has been created at this point, so the next tick simply tries again.
        if (!factions) return;
        for (const uint32_t faction : *factions) SpawnBuildings(faction);
        // If the same side always began, the length of matches would decide who wins, and people change it.
        Game().UniqueEntity<Episodes::Episode>()->Set<FixersAttackFirst>(Random::Integer(0, 2) == 1);
    }

private:
    // Needs a core spawner for the faction. Without one the side gets no turrets either, while a
    // missing turret spawner costs only the turret of that lane.
    void SpawnBuildings(uint32_t p_faction) {
        const auto& config = Config().Unique<ArenaConfigComponent>();
        const GameEntity* base = Game().Find<Indices::CoreSpawner>(p_faction);
        if (!base) return JDebug::LogError(Format("Core spawner not found for faction %u", p_faction));
        Spawn(Game(), config.CoreTemplate, base->Get<Position>().Value, p_faction).Set<Core>(true);
        for (uint8_t lane = 0; lane < LANES_COUNT; ++lane) {
            if (const GameEntity* spawner = Game().Find<Indices::TurretSpawner>({lane, p_faction}))
                Spawn(Game(), config.TurretTemplate, spawner->Get<Position>().Value, p_faction).Add<Turret>({lane});
            else
                JDebug::LogError(Format("Turret spawner not found for faction %u (Lane %d)", p_faction, lane));
        }
    }

    GroupOf<In::Game> m_buildings;
};

// Keeps the time of the next wave on the episode entity, so the system itself holds no state
// between ticks.
struct ArenaMinionsWaveCreator : DrovSystem {
    void Execute() {
        const auto exploring = EpisodeUtil::TryGetTimeInExploration(Role());
        if (!exploring || !HasRealm(Game())) return;
        const auto& config = Config().Unique<ArenaConfigComponent>();
        const uint32_t now = TimeHelpers::Now(Role());
        GameEntity& episode = *Game().UniqueEntity<Episodes::Episode>();
        const auto* next = episode.TryGet<NextMinionWave>();
        // Before the first wave there is no NextMinionWave, and only the delay since the start of
        // the exploration counts. Later the stored tick decides.
        if (*exploring < config.FirstWaveDelay || (next && now < next->Tick)) return;
        const auto factions = FindFactions(Game());
        if (!factions) return;
        // Set only after the factions were found, or a failed attempt would cost a whole interval.
        // It counts from now: a wave at tick 1000 with an interval of 900 ticks puts the next one
        // at 1900.
        episode.Replace<NextMinionWave>({now + config.MinionWaveInterval.Ticks});
        for (const uint32_t faction : *factions)
            for (uint8_t lane = 0; lane < LANES_COUNT; ++lane)
                CreateWave(config, faction, lane, faction == factions->back());
    }

private:
    // Creates the minions of one faction on one lane. A missing lane or spawner is logged and
    // skips just this group; the other lanes still get theirs.
    void CreateWave(const ArenaConfigComponent& p_config, uint32_t p_faction, uint8_t p_lane, bool p_isBackwards) {
        const GameEntity* lane = Game().Find<Indices::Lane>(p_lane);
        if (!lane) return JDebug::LogError(Format("Lane not found (LaneIndex:%d)", p_lane));
        const GameEntity* spawner = Game().Find<Indices::MinionSpawner>({p_lane, p_faction});
        if (!spawner)
            return JDebug::LogError(Format("Minion spawner not found (LaneIndex:%d, FactionId:%u)", p_lane, p_faction));

        const std::vector<Vector3>& waypoints = lane->Get<Lane>().Waypoints;
        // A copy, because the lane entity serves both factions. With waypoints A, B, C the first
        // faction walks A, B, C and the second, after the reversal, C, B, A.
        Minion way{{waypoints.begin(), waypoints.end()}};
        if (p_isBackwards) std::ranges::reverse(way.Waypoints);
        for (int n = 0; n < p_config.NbRangeMinionsPerWave + p_config.NbMeleeMinionsPerWave; ++n) {
            // Ranged minions come first. With 2 ranged and 3 melee minions, n = 0 and 1 are
            // ranged, and 2 to 4 are melee.
            const bool isRanged = n < p_config.NbRangeMinionsPerWave;
            // Scatters the minions up to 2 units around the spawner on the ground plane, so that
            // they don't all start in one spot.
            const Vector3 offset = 2 * Vector2Util::ToVector3XZ(Random::InsideUnitCircle());
            GameEntity& minion = Spawn(Game(), isRanged ? p_config.RangeMinionTemplate : p_config.MeleeMinionTemplate,
                                       spawner->Get<Position>().Value + offset, p_faction);
            // The name depends on the faction alone, so its minions of all lanes and waves share
            // it: faction 7 gives "Minions_7".
            minion.Add<Teams::TeamNameRef>({Format("Minions_%u", p_faction)});
            minion.Add(way);
        }
    }
};

struct BuildingInDangerRemover : DrovSystem {
    static constexpr auto Whom = AllOf<BuildingInDanger>();
    void Update(GameEntity& p_building) {
        // The end tick itself no longer counts as danger: with an EndTick of 1150 the mark goes at
        // tick 1150.
        if (p_building.Get<BuildingInDanger>().EndTick <= TimeHelpers::Now(Role()))
            p_building.Remove<BuildingInDanger>();
    }
};

struct BuildingInDangerAdder : DrovSystem {
    static constexpr auto Whom = AllOf<CurrentHealth, Health>().AnyOf<Turret, Core>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(GameEntity& p_building) {
        // A building at full health, such as one just created, isn't in danger.
        if (p_building.Get<CurrentHealth>().Value == p_building.Get<Health>().Value) return;
        const Duration length = Config().Unique<ArenaConfigComponent>().BuildingInDangerDuration;
        // Replacing starts the time anew, so repeated damage prolongs the danger. With a duration
        // of 150 ticks, a hit at 1000 gives 1150, and another at 1100 moves the end to 1250.
        p_building.Replace<BuildingInDanger>({TimeHelpers::Now(Role()) + length.Ticks});
    }
};

}

SCHEDULED(Arena::ArenaElementsDestroyer)
SCHEDULED(Arena::ArenaKOElementsDestroyer)
SCHEDULED(Arena::ArenaElementsCreator)
SCHEDULED(Arena::ArenaMinionsWaveCreator)
SCHEDULED(Arena::BuildingInDangerRemover)
SCHEDULED(Arena::BuildingInDangerAdder)
