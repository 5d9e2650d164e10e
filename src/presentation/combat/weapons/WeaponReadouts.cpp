// The parts of a weapon's overlay: the crosshair with its markers, the magazine, and the ring during a reload.
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/CombatUI.h"
#include "presentation/combat/Controls.h"

namespace Drovix::Combat::Weapon {

using namespace CombatViews;
using AutoAttack::AutoAttackTarget;
using Damages::UI::DamageDealt;
using Engine::EEase;

class WeaponMagazineView final : public ViewOf<GameEntity, WeaponMagazine> {
    void Initialize() override { Part(Owner(), "Shots").SetActive(Entity().Has<WeaponMagazine>()); }
    void OnChanged(GameEntity&, const WeaponMagazine& p_magazine) override {
        Named<Label>(Owner(), "Shots").SetText(std::to_string(p_magazine.Current));
    }
};

class WeaponMagazineCapacityView final : public ViewOf<GameEntity, WeaponMagazineCapacity> {
    void Initialize() override {
        for (const char* part : {"Separator", "Capacity"})
            Part(Owner(), part).SetActive(Entity().Has<WeaponMagazine>());
    }
    void OnChanged(GameEntity&, const WeaponMagazineCapacity& p_capacity) override {
        Named<Label>(Owner(), "Capacity").SetText(std::to_string(p_capacity.Value));
    }
};

class ReloadWeaponView final : public ViewOf<GameEntity, WeaponReloading> {
    void OnChanged(GameEntity& p_weapon, const WeaponReloading&) override {
        if (Engine::GameTime() < m_nextStart || !p_weapon.Has<WeaponReloadDuration>()) return;
        const float seconds = p_weapon.Get<WeaponReloadDuration>().Value.Seconds();
        // Snapshots report the same reload again, so later reports are ignored for a while.
        m_nextStart = Engine::GameTime() + seconds * 1.05f;
        CanvasGroup& ring = GroupIn(*this, "ReloadRing");
        m_reloadSeq =
            Tween::Sequence()
                .Append(TweenFill(Named<Image>(ring.Owner(), "Fill"), 1, seconds).From(0.f).Ease(EEase::Linear))
                .Join(TweenAlpha(ring, 1, 0.2f).From(0.f).Ease(EEase::Linear))
                .Append(TweenAlpha(ring, 0, 0));
    }
    void OnRemoved(GameEntity&, Removed<WeaponReloading>) override { m_reloadSeq.Complete(); }

    Tween m_reloadSeq;
    double m_nextStart = 0;
};

struct CrosshairPulse {
    float EndScale = 1.25f, ScaleDuration = 0.15f, UnscaleDuration = 0.35f;
};
FIELDS(CrosshairPulse, EndScale, ScaleDuration, UnscaleDuration)

class WeaponAttackedView final : public UIView<CrosshairPulse, WeaponAttacked> {
    void OnChanged(UIEntity&, const WeaponAttacked&) override {
        Object& crosshair = Part(Owner(), "Crosshair");
        m_pulse.Kill();
        m_pulse = Tween::Sequence()
                      .Append(TweenScale(crosshair, ONE * Get().EndScale, Get().ScaleDuration))
                      .Append(TweenScale(crosshair, ONE, Get().UnscaleDuration));
    }
    Tween m_pulse;
};

struct AimingSettings {
    float FadeDuration = 0.2f;
};
FIELDS(AimingSettings, FadeDuration)

/// Shows the circle in which the weapon finds its target.
class AimingView final : public GameView<AimingSettings, WeaponAiming> {
    void OnChanged(GameEntity& p_weapon, const WeaponAiming&) override {
        if (const auto* help = p_weapon.TryGet<AutoAttack::AutoAttackSettings>()) {
            const float size = 2 * help->StartShootingDistance * Named<RectTransform>(Owner(), ".").Size().X;
            Named<RectTransform>(Owner(), "AimCircle").SetSize({size, size});
        }
        Fade(1);
    }
    void OnRemoved(GameEntity&, Removed<WeaponAiming>) override { Fade(0); }
    void Fade(float p_to) {
        m_fadeTween.Kill();
        m_fadeTween = TweenAlpha(GroupIn(*this, "AimCircle"), p_to, Get().FadeDuration);
    }
    Tween m_fadeTween;
};

class IronSightPositionView final : public ViewOf<GameEntity, WeaponRange> {
    void OnChanged(GameEntity&, const WeaponRange& p_range) override {
        PlaceAt(Named<RectTransform>(Owner(), "Sight"), {0.5f, p_range.IronSightHeight});
    }
};

class AutoAttackTargetView final : public ViewOf<GameEntity, AutoAttackTarget> {
    void OnChanged(GameEntity&, const AutoAttackTarget&) override { Part(Owner(), "OnTarget").SetActive(true); }
    void OnRemoved(GameEntity&, Removed<AutoAttackTarget>) override { Part(Owner(), "OnTarget").SetActive(false); }
};

struct HitMarkerSettings {
    float HitDuration = 0.5f, HitFadeDuration = 0.15f, HitScaleEnd = 0.1f;
    float CriticalAppearDuration = 0.5f, CriticalDisappearDuration = 0.5f, CriticalScaleEnd = 0.1f;
};
FIELDS(HitMarkerSettings, HitDuration, HitFadeDuration, HitScaleEnd, CriticalAppearDuration, CriticalDisappearDuration,
       CriticalScaleEnd)

class DamageDealtView final : public UIView<HitMarkerSettings, DamageDealt> {
    void OnChanged(UIEntity&, const DamageDealt& p_hits) override {
        if (CombatUtility::Contains(p_hits.HitParts, Damages::EHitPart::Critical))
            ShowCritical(GroupIn(*this, "CriticalMarker"));
        else
            ShowNormal(GroupIn(*this, "HitMarker"));
    }

    void ShowNormal(CanvasGroup& p_marker) {
        m_normal.Kill();
        m_normal = Tween::Sequence()
                       .Append(TweenScale(p_marker.Owner(), ONE * Get().HitScaleEnd, Get().HitDuration).From(ONE))
                       .Join(TweenAlpha(p_marker, 0.8f, Get().HitFadeDuration).From(0.1f))
                       .Append(TweenAlpha(p_marker, 0, 0));
    }

    void ShowCritical(CanvasGroup& p_marker) {
        m_critical.Kill();
        p_marker.Owner().SetLocalScale(ONE);
        m_critical =
            Tween::Sequence()
                .Append(TweenAlpha(p_marker, 1, Get().CriticalAppearDuration).From(0.1f))
                .AppendInterval(0.15f)
                .Append(TweenScale(p_marker.Owner(), ONE * Get().CriticalScaleEnd, Get().CriticalDisappearDuration))
                .AppendInterval(0.1f)
                .Append(TweenAlpha(p_marker, 0, Get().CriticalDisappearDuration));
    }

    Tween m_normal, m_critical;
};

}

LISTED(Combat::Weapon::WeaponMagazineView)
LISTED(Combat::Weapon::WeaponMagazineCapacityView)
LISTED(Combat::Weapon::ReloadWeaponView)
LISTED(Combat::Weapon::WeaponAttackedView)
LISTED(Combat::Weapon::AimingView)
LISTED(Combat::Weapon::IronSightPositionView)
LISTED(Combat::Weapon::AutoAttackTargetView)
LISTED(Combat::Weapon::DamageDealtView)
