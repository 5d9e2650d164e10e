// Carries out `Damage` commands. On the server the target loses health; on a client they only give feedback for one
// tick.
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/combat/Blocking.h"
#include "data/combat/Health.h"
#include "data/telemetry/AdminCommands.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "net/sessions/ClientFilters.h"

namespace Drovix::Combat::Damages {

/// A refused command is removed at once, so that even regeneration and revival, which also see destroyed commands,
/// don't notice it.
struct ADamageChecker : CommandHandler<Damage, {.DestroyBehaviour = EDestroyBehaviour::None}> {
    void Handle(const Damage& p_damage, const Command& p_command) final {
        const GameEntity* target = Game().Find<Indices::Id>(p_damage.TargetId);
        if (target && Refuses(p_damage, *target)) Commands().Destroy(p_command.Entity);
    }
    virtual bool Refuses(const Damage& p_damage, const GameEntity& p_target) const = 0;
};

struct FriendlyFireChecker : ADamageChecker {
    bool Refuses(const Damage& p_damage, const GameEntity& p_target) const override {
        const GameEntity* attacker = Game().Find<Indices::Id>(p_damage.AttackerId);
        return attacker && CombatUtility::AreOfOneFaction(*attacker, p_target);
    }
};

struct ImmortalDamageChecker : ADamageChecker {
    bool Refuses(const Damage&, const GameEntity& p_target) const override { return p_target.Has<Immortal>(); }
};

struct ServerDamageHandler : CommandHandler<Damage> {
    void Handle(const Damage& p_damage, const Command& p_command) override {
        const auto& [attackerId, targetId, tick, raw, parts, position, direction] = p_damage;
        GameEntity* target = Game().Find<Indices::Id>(targetId);
        if (!target || !target->Has<CurrentHealth>()) return;
        const auto* blocked = p_command.Entity.TryGet<Weapon::BlockedDamage>();
        const float value = CombatUtility::GetReceivedDamage(*target, {blocked ? raw - blocked->Value : raw, parts});
        const float before = target->Get<CurrentHealth>().Value;
        if (!(value > 0) || before <= 0) return;

        const float health = std::max(before - value, 0.f);
        target->Replace<CurrentHealth>({health});
        target->Replace<LastDamageReceived>({attackerId});
        // Behaviour trees and card conditions read it in the next tick.
        target->Replace<DamageTaken>({value, parts, position, direction, blocked ? 1.f : 0.f, attackerId});
        if (GameEntity* attacker = Game().Find<Indices::Id>(attackerId); attacker && health == 0)
            attacker->Replace<LastTargetKnockedOut>({TimeHelpers::Now(Role()), targetId});
        CreateInput<DamageValidated>(Role(), {attackerId, targetId, value, parts, position, direction, health == 0},
                                     Role().State<Networking::ClientFilters>().GetClientsInAreaOfInterest(targetId));
    }
};

struct AdminKillHandler : CommandHandler<Debugging::Inputs::AdminKill, {.NeedCommandTarget = true}> {
    void Handle(const Debugging::Inputs::AdminKill& p_kill, const Command&) override {
        GameEntity* target = Game().Find<Indices::Id>(p_kill.EntityId);
        if (!target) return JDebug::LogError(Format("Cannot find entity with id '%u'", p_kill.EntityId));
        if (!target->Has<CurrentHealth>())
            return JDebug::LogError(
                Format("There is no CurrentHealth component on entity with id '%u'", p_kill.EntityId));
        if (target->Get<CurrentHealth>().Value <= 0) return;
        target->Replace<CurrentHealth>({0});
        // Without this, the knock-out would count for the last attacker, even if that hit was long ago.
        target->Replace<LastDamageReceived>({0});
    }
};

/// True when the target already shows a hit of the local player, and this one is somebody else's. Others may hit the
/// same target in the same tick, but the player's own hit has a marker and a number, so it stays.
static bool IsBehindOwnHit(GameContext& p_client, const GameEntity& p_target, uint32_t p_shown, uint32_t p_attacker) {
    const GameEntity* player = LocalPlayerOf(p_client);
    return player && player != &p_target && p_shown == player->Get<Id>().Value && p_attacker != p_shown;
}

/// A command stays for a while, so that neither a replay nor the server's report shows its hit again.
struct ClientDamageHandler : ActiveCommandHandler<Damage, 20> {
    void Handle(const Damage& p_damage, const Command&) override {
        GameEntity* target = Game().Find<Indices::Id>(p_damage.TargetId);
        if (!target || !target->Has<CurrentHealth>()) return;
        const uint32_t shown = target->GetOrDefault<DamageTaken>().InstigatorRef;
        if (IsBehindOwnHit(Game(), *target, shown, p_damage.AttackerId)) return;
        const float value = CombatUtility::GetReceivedDamage(*target, {p_damage.Value, p_damage.HitParts});
        const bool isBlocked =
            target->Has<Weapon::Blocking>() || WeaponUtil::IsBlocking(WeaponUtil::GetCurrentWeapon(Game(), *target));
        target->Replace<DamageTaken>({std::max(value, 0.f), p_damage.HitParts, p_damage.Position, p_damage.Direction,
                                      isBlocked ? 1.f : 0.f, p_damage.AttackerId});
    }
};

struct DamageValidatedHandler : CommandHandler<DamageValidated> {
    void Handle(const DamageValidated& p_damage, const Command&) override {
        const auto& [attackerId, targetId, value, parts, position, direction, isKnockOut] = p_damage;
        GameEntity* target = Game().Find<Indices::Id>(targetId);
        if (!target || !target->Has<CurrentHealth>()) return;
        const uint32_t shown = target->GetOrDefault<DamageRegistered>().AttackerId;
        if (!IsBehindOwnHit(Game(), *target, shown, attackerId))
            target->Replace<DamageRegistered>({attackerId, targetId, value, parts, position, direction, isKnockOut});
    }
};

struct DamageTakenCleanup : AComponentRemover<GameEntity, DamageTaken> {
    static constexpr auto Whom = AllOf<DamageTaken>();
};

struct DamageValidatedCleanup : AComponentRemover<GameEntity, DamageRegistered> {
    static constexpr auto Whom = AllOf<DamageRegistered>();
};

}

SCHEDULED(Combat::Damages::FriendlyFireChecker)
SCHEDULED(Combat::Damages::ImmortalDamageChecker)
SCHEDULED(Combat::Damages::ServerDamageHandler)
SCHEDULED(Combat::Damages::AdminKillHandler)
SCHEDULED(Combat::Damages::ClientDamageHandler)
SCHEDULED(Combat::Damages::DamageValidatedHandler)
SCHEDULED(Combat::Damages::DamageTakenCleanup)
SCHEDULED(Combat::Damages::DamageValidatedCleanup)
