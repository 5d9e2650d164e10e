// Shows and plays a hit on its target, and shows the places where players regain health.
#include "core/assets/AssetsExtensions.h"
#include "core/localization/NumberText.h"
#include "data/combat/CombatUI.h"
#include "data/combat/Health.h"
#include "engine/devices/Haptics.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/combat/Effects.h"
#include "presentation/ui/pins/Pins.h"

namespace Drovix::Combat::Damages {

using namespace CombatViews;

/// The attackers whose hits a view shows. Hits of the environment have no attacker.
enum class EScope : int32_t { All, Entities, Environment, LocalPlayer };
VALUES(EScope, All, Entities, Environment, LocalPlayer)

static bool IsInScope(EScope p_scope, uint32_t p_attacker, const GameEntity* p_localPlayer) {
    if (p_scope == EScope::LocalPlayer) return p_localPlayer && p_localPlayer->Get<Id>().Value == p_attacker;
    return p_scope == EScope::All || (p_scope == EScope::Entities) == (p_attacker != 0);
}

struct DamageTakenSettings {
    EScope Scope = EScope::All;
    Times::Duration Delay;
    ObjectReference HitEffect, CriticalHitEffect;
    AssetReference HitSfx, CriticalHitSfx, BlockedHitSfx;
    // Used on the local player, instead of the members above.
    Effects::Roll Shake;
    AssetReference TakeHitSfx, HurtSfx;
};
FIELDS(DamageTakenSettings, Scope, Delay, HitEffect, CriticalHitEffect, HitSfx, CriticalHitSfx, BlockedHitSfx, Shake,
       TakeHitSfx, HurtSfx)

class DamageTakenView final : public GameView<DamageTakenSettings, DamageTaken, DamageRegistered> {
    void Initialize() override {
        for (const auto& effect : {Get().HitEffect, Get().CriticalHitEffect}) Effects::Preload(effect.RuntimeKey());
    }
    void OnChanged(GameEntity&, const DamageTaken& p_hit) override {
        if (IsInScope(Get().Scope, p_hit.InstigatorRef, Player()))
            Later(Get().Delay.Seconds(), [this, p_hit] { React(p_hit); });
    }

    void OnChanged(GameEntity& p_victim, const DamageRegistered& p_hit) override {
        // A hit that the client has not predicted is shown with what the server says.
        if (CombatUtility::Contains(p_victim.GetOrDefault<DamageTaken>().HitParts, EHitPart::Critical)) return;
        if (Player() && IsInScope(Get().Scope, p_hit.AttackerId, Player()) &&
            CombatUtility::IsCriticalHitOf(Player()->Get<Id>().Value, p_hit))
            ShowHit({.HitParts = p_hit.HitParts, .Position = p_hit.Position, .Direction = p_hit.Direction});
    }

    void React(const DamageTaken& p_hit) {
        const bool isLocal = Entity().Is<LocalPlayer>(), didNothing = p_hit.Value == p_hit.DamageBlocked;
        if (isLocal) {
            Engine::Haptics::Pulse(Engine::Haptics::EPulse::Medium);
            Effects::ShakeCamera(Role(), Get().Shake);
        }
        if (!didNothing) isLocal ? Suffer(p_hit) : ShowHit(p_hit);
        if (didNothing || p_hit.DamageBlocked > 0) PlaySound(Get().BlockedHitSfx, p_hit.Position);
    }

    void ShowHit(const DamageTaken& p_hit) const {
        const bool isCritical = CombatUtility::Contains(p_hit.HitParts, EHitPart::Critical);
        // Figures are larger than their colliders in some places, and would hide the flash.
        const Vector3 before = p_hit.Position - p_hit.Direction.Normalized() * 0.3f;
        Effects::Play(isCritical ? Get().CriticalHitEffect : Get().HitEffect, before);
        PlaySound(isCritical ? Get().CriticalHitSfx : Get().HitSfx, p_hit.Position);
    }

    void Suffer(const DamageTaken& p_hit) {
        constexpr float HURT_DELAY = 0.33f;
        const GameEntity* attacker = Game().Find<Indices::Id>(p_hit.InstigatorRef);
        const GameEntity* weapon = attacker ? WeaponUtil::GetCurrentWeapon(Game(), *attacker) : nullptr;
        const auto* feedback = weapon ? weapon->TryGet<Weapon::WeaponFeedback>() : nullptr;
        PlaySound(feedback ? feedback->HitSound : Get().TakeHitSfx, p_hit.Position);
        Later(HURT_DELAY, [this] { PlaySound(Get().HurtSfx); });
    }
};

struct DamageNumberSettings {
    EScope Scope = EScope::All;
    AssetReference TooltipTemplate;
};
FIELDS(DamageNumberSettings, Scope, TooltipTemplate)

/// A number floats up from each hit that the server has confirmed.
class DamageRegisteredView final : public GameView<DamageNumberSettings, DamageRegistered> {
    void Initialize() override { Effects::Preload(Get().TooltipTemplate.RuntimeKey()); }
    void OnChanged(GameEntity& p_victim, const DamageRegistered& p_hit) override {
        if (p_victim.Is<LocalPlayer>() || !Get().TooltipTemplate || !IsInScope(Get().Scope, p_hit.AttackerId, Player()))
            return;
        UIEntity& number = AddEntityTemplateInstance(Role().uI.CreateEntity(), Get().TooltipTemplate);
        number.Add<Pins::PinText>({Localization::NumberText(std::lround(p_hit.Value))});
        number.Add<UI::DamageTooltip>({p_hit.HitParts});
        Pins::MovePin(number, p_hit.Position);
    }
};

struct KnockOutSoundSettings {
    AssetReference Sound;
};
FIELDS(KnockOutSoundSettings, Sound)

class LastTargetKnockedOutView final : public GameView<KnockOutSoundSettings, LastTargetKnockedOut> {
    /// An entity that has just come into sight may have knocked somebody out long ago. No sound is played for that.
    void Initialize() override {
        if (const auto* old = Entity().TryGet<LastTargetKnockedOut>()) m_lastTick = old->Tick;
    }
    void OnChanged(GameEntity& p_attacker, const LastTargetKnockedOut& p_last) override {
        if (!p_attacker.Has<KnockedOut>() && std::exchange(m_lastTick, p_last.Tick) != p_last.Tick)
            PlaySound(Get().Sound, Owner().WorldPosition());
    }
    uint32_t m_lastTick = 0;
};

/// Scales its part "Visuals", which has a radius of 1, to the size of the area.
class HealthRegenerationAreaView final : public ViewOf<GameEntity, HealthRegenerationArea> {
    void OnChanged(GameEntity&, const HealthRegenerationArea& p_area) override {
        m_visuals->SetActive(true);
        m_visuals->SetLocalScale({p_area.Radius, m_visuals->LocalScale().Y, p_area.Radius});
    }
    void OnRemoved(GameEntity&, Removed<HealthRegenerationArea>) override { m_visuals->SetActive(false); }

    Part<Object> m_visuals{*this, "Visuals"};
};

}

LISTED(Combat::Damages::DamageTakenView)
LISTED(Combat::Damages::DamageRegisteredView)
LISTED(Combat::Damages::LastTargetKnockedOutView)
LISTED(Combat::Damages::HealthRegenerationAreaView)
