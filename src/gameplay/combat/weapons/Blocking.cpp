// A weapon blocks with its own health. Blocking and hits reduce that health, and it comes back after a pause.
#include "data/combat/Blocking.h"

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/combat/Health.h"
#include "data/replication/Snapshots.h"
#include "gameplay/combat/weapons/WeaponHandler.h"

namespace Drovix::Combat::Weapon::Input {

/// When the weapon has less health than a block needs, it ignores even the end of the block. It then blocks until no
/// health is left.
struct BlockHandler : AWeaponHandler<Blocking> {
    void HandleFor(GameEntity& p_weapon, const Blocking& p_wanted) override {
        // An input that asks for the state the weapon already has changes nothing.
        if (p_weapon.Is<BlockUsable>() && WeaponUtil::IsBlocking(&p_weapon) != p_wanted.IsBlocking)
            p_weapon.Replace<Weapon::Blocking>({p_wanted.IsBlocking});
    }
};

}

namespace Drovix::Combat::Weapon::Block {

using Damages::CurrentHealth;
using Damages::Health;
using WeaponUtil::IsBlocking;

static float HealthOf(const GameEntity& p_weapon) { return p_weapon.Get<CurrentHealth>().Value; }
// True while the weapon isn't blocking and its health differs from the full value. The exact
// comparison of floats works because BlockRegenerationApplier ends on precisely the value of
// Health.
static bool NeedsRest(const GameEntity& p_weapon) {
    return !IsBlocking(&p_weapon) && HealthOf(p_weapon) != p_weapon.Get<Health>().Value;
}

struct BlockUsableChecker : DrovSystem {
    static constexpr auto Whom = AllOf<BlockActivation, CurrentHealth>();

    void Update(GameEntity& p_weapon) {
        const float required = p_weapon.Get<BlockActivation>().RequiredHealth;
        // At exactly the required health the flag keeps its last value. With 20 required, a fall
        // from 25 to 20 leaves it true, and a rise from 15 to 20 leaves it false.
        if (HealthOf(p_weapon) != required) p_weapon.Set<BlockUsable>(HealthOf(p_weapon) > required);
    }
};

// A block that begins during the pause or the recovery costs nothing until
// BlockRegenerationStopper has removed both marks.
struct BlockHealthConsumer : DrovSystem {
    static constexpr auto Whom =
        AllOf<Blocking, BlockConsumption, CurrentHealth>().NoneOf<BlockRegenerating, BlockCoolingDown>();

    void Update(GameEntity& p_weapon) {
        if (!IsBlocking(&p_weapon)) return;
        // With 10 health per second and a Dt of 0.05, one update costs 0.5.
        const float cost = p_weapon.Get<BlockConsumption>().HealthPerSecond * Game().Unique<Times::Time>().Dt;
        p_weapon.Replace<CurrentHealth>({std::max(HealthOf(p_weapon) - cost, 0.f)});
    }
};

struct BlockStopper : DrovSystem {
    static constexpr auto Whom = AllOf<Blocking, CurrentHealth>();

    // Writes Blocking directly, because BlockHandler would refuse to end a block while BlockUsable
    // is false.
    void Update(GameEntity& p_weapon) {
        // A weapon that was put away during a block doesn't hear the button any more, and would block until no health
        // is left.
        const bool isOver = HealthOf(p_weapon) <= 0 || !Holdables::HoldableUtil::GetHolder(Game(), p_weapon);
        if (IsBlocking(&p_weapon) && isOver) p_weapon.Replace<Blocking>({false});
    }
};

// Starts the pause before the recovery. The timer entity and the weapon keep each other's id.
// BlockCoolingDown also takes the weapon out of this matcher, or each update would create another
// timer.
struct BlockRegenerationCooldownStarter : DrovSystem {
    static constexpr auto Whom = AllOf<Blocking, BlockRegenerationCooldown, CurrentHealth, Health>()
                                     .NoneOf<BlockRegenerating, BlockCoolingDown>();

    void Update(GameEntity& p_weapon) {
        if (!NeedsRest(p_weapon)) return;
        GameEntity& timer = Game().CreateEntity();
        timer.Add<BlockRegenerationTimer>({p_weapon.Get<Id>().Value});
        timer.Add<Times::Timer>({TimeHelpers::Now(Role()), p_weapon.Get<BlockRegenerationCooldown>().Value});
        timer.Set<Networking::Snapshots::PrivateToServer>(true);
        p_weapon.Add<BlockCoolingDown>({timer.Get<Id>().Value});
    }
};

struct BlockRegenerationStarter : DrovSystem {
    static constexpr auto Whom = AllOf<BlockRegenerationTimer, Times::TimerFinished>();

    void Update(GameEntity& p_timer) {
        // Comes before the search for the weapon, so that the timer goes away even when its weapon
        // no longer exists.
        p_timer.Set<Destroyed>(true);
        GameEntity* weapon = Game().Find<Indices::Id>(p_timer.Get<BlockRegenerationTimer>().EntityId);
        if (!weapon) return;
        weapon->TryRemove<BlockCoolingDown>();
        // Without this mark, a weapon that has just lost BlockCoolingDown would match
        // BlockRegenerationCooldownStarter again and begin another pause.
        weapon->Set<BlockRegenerating>(true);
    }
};

// Ends the pause or the recovery when the weapon blocks again or is full. After an interrupted
// pause, the next one has its full length, because it gets a new timer.
struct BlockRegenerationStopper : DrovSystem {
    static constexpr auto Whom = AllOf<CurrentHealth, Health>().AnyOf<BlockRegenerating, BlockCoolingDown>();

    void Update(GameEntity& p_weapon) {
        if (NeedsRest(p_weapon)) return;
        p_weapon.Set<BlockRegenerating>(false);
        if (!p_weapon.Has<BlockCoolingDown>()) return;
        // A timer left behind could still finish and set BlockRegenerating during a later block.
        // Its id must be read before BlockCoolingDown is removed.
        if (GameEntity* timer = Game().Find<Indices::Id>(p_weapon.Get<BlockCoolingDown>().TimerId))
            timer->Set<Destroyed>(true);
        p_weapon.Remove<BlockCoolingDown>();
    }
};

struct BlockRegenerationApplier : DrovSystem {
    static constexpr auto Whom = AllOf<BlockRegenerating, BlockRegeneration, CurrentHealth, Health>();

    void Update(GameEntity& p_weapon) {
        const float gain = p_weapon.Get<BlockRegeneration>().HealthPerSecond * Game().Unique<Times::Time>().Dt;
        // The last step lands exactly on the full value: 99.8 plus 0.5 gives 100 when Health is
        // 100.
        p_weapon.Replace<CurrentHealth>({std::min(p_weapon.Get<Health>().Value, HealthOf(p_weapon) + gain)});
    }
};

/// Blocks hits from every side. It runs before other systems refuse or reduce the hit.
struct BlockDamageAbsorber
    : CommandHandler<Damages::Damage, {.IncludeDestroyed = true, .DestroyBehaviour = EDestroyBehaviour::None}> {
    void Handle(const Damages::Damage& p_damage, const Command& p_command) override {
        const GameEntity* target = Game().Find<Indices::Id>(p_damage.TargetId);
        if (!target) return JDebug::LogError(Format("Cannot find entity [%u]", p_damage.TargetId));
        GameEntity* weapon = WeaponUtil::GetCurrentWeapon(Game(), *target);
        if (!weapon && target->Has<CurrentWeapon>())
            JDebug::Log(Format("Cannot find weapon [%u]", target->Get<CurrentWeapon>().WeaponId));
        // The weapon may still be null here, so IsBlocking has to come first and must be false for
        // null. Hits with an AttackerId of 0 aren't blocked.
        if (!IsBlocking(weapon) || p_damage.AttackerId == 0 || !weapon->Has<CurrentHealth>()) return;
        // The weapon takes at most the health it has left. With 30 health and a hit of 50, it
        // drops to 0 and BlockedDamage holds 30, while the damage in the command stays at 50.
        const float blocked = std::min(HealthOf(*weapon), p_damage.Value);
        weapon->Replace<CurrentHealth>({HealthOf(*weapon) - blocked});
        p_command.Entity.Replace<BlockedDamage>({blocked});
    }
};

}

SCHEDULED(Combat::Weapon::Input::BlockHandler)
SCHEDULED(Combat::Weapon::Block::BlockUsableChecker)
SCHEDULED(Combat::Weapon::Block::BlockHealthConsumer)
SCHEDULED(Combat::Weapon::Block::BlockStopper)
SCHEDULED(Combat::Weapon::Block::BlockRegenerationCooldownStarter)
SCHEDULED(Combat::Weapon::Block::BlockRegenerationStarter)
SCHEDULED(Combat::Weapon::Block::BlockRegenerationStopper)
SCHEDULED(Combat::Weapon::Block::BlockRegenerationApplier)
SCHEDULED(Combat::Weapon::Block::BlockDamageAbsorber)
