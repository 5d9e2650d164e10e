// Shots that arrive at once. For a player's shot, the server takes the shooter's present place, but tests the hit
// against the places where the player's client saw the others. So there are two steps. Shots of NPCs and bots are
// tested against the present.
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Holdables.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Combat::Weapon {

using Holdables::HoldableOwner;
using Holdables::HoldableUtil::GetHolder;
using Networking::Snapshots::Authority;

static constexpr const char* NO_HOLDER = "Cannot find player for this weapon";

static void Fire(Contexts& p_role, GameEntity& p_weapon, const GameEntity& p_shooter, const HitscanShoot& p_shot) {
    if (!p_weapon.Has<WeaponHitscan>() || !p_weapon.Has<WeaponDamage>()) return;
    const auto& [origin, direction, range] = p_shot;
    const auto result = CombatUtility::Shoot(p_role, p_shooter, p_weapon.Get<WeaponDamage>(),
                                             p_weapon.TryGet<WeaponAoe>(), {origin, direction}, range);
    const uint32_t endTick = TimeHelpers::Now(p_role) + p_weapon.Get<WeaponHitscan>().TrailLifetime.Ticks;
    p_weapon.Replace<HitscanShootTrail>(
        {origin, result.Hit ? result.Hit->Point : origin + direction * range, result.Collided, endTick});
}

struct HitscanRangeAttackHandler : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponAttack, WeaponRange, WeaponHitscan, HoldableOwner, Authority>();

    void Update(GameEntity& p_weapon) {
        const GameEntity* shooter = GetHolder(Game(), p_weapon);
        if (!shooter) return JDebug::LogError(NO_HOLDER);
        const WeaponRange range = *WeaponUtil::GetWeaponRange(p_weapon, Game());
        const auto [origin, direction] = CombatUtility::GetShootInfo(Role(), *shooter, p_weapon, range);
        p_weapon.Replace<WeaponLastShoot>({TimeHelpers::Now(Role())});
        const HitscanShoot shot{origin, direction, range.Range};
        if (shooter->Has<AI::BehaviourTree>())
            Fire(Role(), p_weapon, *shooter, shot);
        else
            CreateCommand<HitscanShoot>(Role(), shot, p_weapon.Get<Id>().Value);
    }
};

struct HitscanShootHandler
    : CommandHandler<HitscanShoot, {.NeedCommandTarget = true, .AutoConvertInputToCommand = false}> {
    void Handle(const HitscanShoot& p_shot, const Command& p_command) override {
        GameEntity& weapon = p_command.Target();
        if (const GameEntity* shooter = GetHolder(Game(), weapon)) Fire(Role(), weapon, *shooter, p_shot);
    }
};

struct HitscanShootTrailRemover : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponRange, WeaponHitscan, HitscanShootTrail, HoldableOwner, Authority>();

    void Update(GameEntity& p_weapon) {
        if (!GetHolder(Game(), p_weapon)) return JDebug::LogError(NO_HOLDER);
        if (TimeHelpers::Now(Role()) >= p_weapon.Get<HitscanShootTrail>().EndTick) p_weapon.Remove<HitscanShootTrail>();
    }
};

}

SCHEDULED(Combat::Weapon::HitscanRangeAttackHandler)
SCHEDULED(Combat::Weapon::HitscanShootHandler)
SCHEDULED(Combat::Weapon::HitscanShootTrailRemover)
