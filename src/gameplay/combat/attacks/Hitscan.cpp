// Shots that arrive at once.
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Holdables.h"
#include "gameplay/body/Rewind.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Combat::Weapon {

using Holdables::HoldableOwner;
using Holdables::HoldableUtil::GetHolder;
using Networking::Snapshots::Authority;

static constexpr const char* NO_HOLDER = "Cannot find player for this weapon";

// The first half of a shot: it fixes the line of fire and sends it as a command.
// HitscanShootHandler then finds the hit and sets the trail, which HitscanShootTrailRemover takes
// away.
struct HitscanRangeAttackHandler : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponAttack, WeaponRange, WeaponHitscan, HoldableOwner, Authority>();

    void Update(GameEntity& p_weapon) {
        const GameEntity* shooter = GetHolder(Game(), p_weapon);
        if (!shooter) return JDebug::LogError(NO_HOLDER);
        const WeaponRange range = *WeaponUtil::GetWeaponRange(p_weapon, Game());
        const auto [origin, direction] = CombatUtility::GetShootInfo(Role(), *shooter, p_weapon, range);
        p_weapon.Replace<WeaponLastShoot>({TimeHelpers::Now(Role())});
        // The weapon is the command's target. The handler needs it to find the shooter, the damage
        // and the trail's lifetime, since the command itself carries just the line and its range.
        CreateCommand<HitscanShoot>(Role(), {origin, direction, range.Range}, p_weapon.Get<Id>().Value);
    }
};

struct HitscanShootHandler
    : CommandHandler<HitscanShoot, {.NeedCommandTarget = true, .AutoConvertInputToCommand = false}> {
    void Handle(const HitscanShoot& p_shot, const Command& p_command) override {
        // NeedCommandTarget lets this line use the target without a check.
        GameEntity& weapon = p_command.Target();
        const GameEntity* shooter = GetHolder(Game(), weapon);
        // Commands aren't filtered by Whom, so the components are checked here. The attack handler
        // doesn't ask for WeaponDamage: a weapon without it sets its last shot but hits nothing.
        if (!shooter || !weapon.Has<WeaponHitscan>() || !weapon.Has<WeaponDamage>()) return;
        const auto& [origin, direction, range] = p_shot;
        // The age is taken when the command is handled, for a target as the shooter's picture
        // showed it.
        const auto result =
            CombatUtility::Shoot(Role(), *shooter, Transforms::AgeSeenBy(Role(), *shooter, Transforms::EAim::AtPicture),
                                 weapon.Get<WeaponDamage>(), weapon.TryGet<WeaponAoe>(), {origin, direction}, range);
        // At tick 100 with a lifetime of 5 ticks, the trail ends at tick 105.
        const uint32_t endTick = TimeHelpers::Now(Role()) + weapon.Get<WeaponHitscan>().TrailLifetime.Ticks;
        // A miss draws the trail to the full range. Replace lets a quick second shot take over the
        // trail and its end tick, so a weapon has one trail at a time.
        weapon.Replace<HitscanShootTrail>(
            {origin, result.Hit ? result.Hit->Point : origin + direction * range, result.Collided, endTick});
    }
};

struct HitscanShootTrailRemover : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponRange, WeaponHitscan, HitscanShootTrail, HoldableOwner, Authority>();

    void Update(GameEntity& p_weapon) {
        if (!GetHolder(Game(), p_weapon)) return JDebug::LogError(NO_HOLDER);
        // The comparison also holds for later ticks, so a trail is removed even if its exact end
        // tick was skipped.
        if (TimeHelpers::Now(Role()) >= p_weapon.Get<HitscanShootTrail>().EndTick) p_weapon.Remove<HitscanShootTrail>();
    }
};

}

SCHEDULED(Combat::Weapon::HitscanRangeAttackHandler)
SCHEDULED(Combat::Weapon::HitscanShootHandler)
SCHEDULED(Combat::Weapon::HitscanShootTrailRemover)
