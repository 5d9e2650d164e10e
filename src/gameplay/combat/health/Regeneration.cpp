// Health comes back slowly in some areas of a realm, and at once outside of a match.
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Geometry.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/world/Episodes.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Combat::Damages {

using Players::Player;
using Transforms::Position;

// Restores health in two ways: step by step inside regeneration areas, and in full outside of
// exploration or in the HQ. For the slow way, players inside an area are marked, the starter
// stores the current tick in `RegeneratingHealth`, and the applier adds health once the delay
// since that tick is over. The stoppers remove the component, so a new start has to wait for the
// whole delay again. Starter and applier share this tolerant comparison, so that they agree on
// when health is full.
static bool IsUnhurt(const GameEntity& p_entity) {
    return MathExtension::Approximately(p_entity.Get<CurrentHealth>().Value, p_entity.Get<Health>().Value);
}

struct InHealthRegenerationAreaUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Player, Position>();

    void Initialize() { m_areas = Game().GetGroup(AllOf<HealthRegenerationArea, Position>()); }
    void Update(GameEntity& p_player) {
        p_player.Set<InHealthRegenerationArea>(IsInOne(p_player.Get<Position>().Value));
    }

private:
    bool IsInOne(Vector3 p_place) const {
        for (const GameEntity& area : m_areas) {
            const float radius = area.Get<HealthRegenerationArea>().Radius;
            // Squares spare the root. With a radius of 5, a distance of 4.9 is inside (24.01 <
            // 25), and exactly 5 is outside.
            if ((p_place - area.Get<Position>().Value).SqrLength() < radius * radius) return true;
        }
        return false;
    }

    GroupOf<In::Game> m_areas;
};

struct HealthRegenerationStarter : DrovSystem {
    static constexpr auto Whom = AllOf<Health, CurrentHealth, HealthRegeneration, Alive, InHealthRegenerationArea>()
                                     .NoneOf<KnockedOut, RegeneratingHealth, HealthRegenerationIsBlock>();

    void Update(GameEntity& p_entity) {
        // The delay counts from the first update in which a hurt entity meets all conditions, not
        // from entering the area.
        if (!IsUnhurt(p_entity)) p_entity.Add<RegeneratingHealth>({TimeHelpers::Now(Role())});
    }
};

// `DamageTakenReviveCanceller` handles the same commands, so this handler must not use them up.
struct HealthRegenerationStopperOnDamage
    : CommandHandler<Damage, {.IncludeDestroyed = true, .DestroyBehaviour = EDestroyBehaviour::None}> {
    void Handle(const Damage& p_damage, const Command&) override {
        GameEntity* target = Game().Find<Indices::Id>(p_damage.TargetId);
        if (target) target->TryRemove<RegeneratingHealth>();
    }
};

struct HealthRegenerationStopperOnKO : DrovSystem {
    static constexpr auto Whom = AllOf<RegeneratingHealth>();

    void Update(GameEntity& p_entity) {
        // The applier doesn't check for a knock-out itself. If it went on, the first bit of health
        // would make `KnockedOutRemover` end the knock-out like a revival.
        if (!p_entity.Is<Alive>() || p_entity.Has<KnockedOut>()) p_entity.Remove<RegeneratingHealth>();
    }
};

struct HealthRegenerationStopperOutOfArea : AComponentRemover<GameEntity, RegeneratingHealth> {
    static constexpr auto Whom = AllOf<RegeneratingHealth>().NoneOf<InHealthRegenerationArea>();
};

struct HealthRegenerationApplier : DrovSystem {
    static constexpr auto Whom = AllOf<Health, CurrentHealth, HealthRegeneration, RegeneratingHealth>();

    void Update(GameEntity& p_entity) {
        if (IsUnhurt(p_entity)) return p_entity.Remove<RegeneratingHealth>();
        const auto [perSecond, delay] = p_entity.Get<HealthRegeneration>();
        const auto elapsed =
            Times::Duration::Between(p_entity.Get<RegeneratingHealth>().StartTick, TimeHelpers::Now(Role()));
        // With a delay of 0, the second test never holds; the first one still keeps the starting
        // tick from healing.
        if (elapsed.Ticks == 0 || elapsed < delay) return;
        const float health = p_entity.Get<CurrentHealth>().Value + Game().Unique<Times::Time>().Dt * perSecond;
        // At 5 per second and a `Dt` of 0.05, each update adds 0.25. From 99.9 of 100, the clamp
        // gives 100, not 100.15.
        p_entity.Replace<CurrentHealth>({Clamp(health, 0, p_entity.Get<Health>().Value)});
    }
};

// The derived types only choose the players. Filling `CurrentHealth` also ends a knock-out or
// death, through the systems that watch it.
struct AHealthRestorer : DrovSystem {
    void Update(GameEntity& p_player) { p_player.ReplaceIfDifferent<CurrentHealth>({p_player.Get<Health>().Value}); }
};

struct OutOfExplorationHealthRestorer : AHealthRestorer {
    static constexpr auto Whom =
        AllOf<Player, CurrentHealth, Health, Networking::Snapshots::Authority>().NoneOf<Episodes::InExploration>();
};

struct InHQHealthRestorer : AHealthRestorer {
    static constexpr auto Whom = AllOf<Player, CurrentHealth, Health, Episodes::InHQ>();
};

}

SCHEDULED(Combat::Damages::InHealthRegenerationAreaUpdater)
SCHEDULED(Combat::Damages::HealthRegenerationStarter)
SCHEDULED(Combat::Damages::HealthRegenerationStopperOnDamage)
SCHEDULED(Combat::Damages::HealthRegenerationStopperOnKO)
SCHEDULED(Combat::Damages::HealthRegenerationStopperOutOfArea)
SCHEDULED(Combat::Damages::HealthRegenerationApplier)
SCHEDULED(Combat::Damages::OutOfExplorationHealthRestorer)
SCHEDULED(Combat::Damages::InHQHealthRestorer)
