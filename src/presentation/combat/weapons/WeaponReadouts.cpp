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

/// Hidden for a weapon without a magazine. A new weapon may get its magazine after this view, with a later snapshot.
class WeaponMagazineView final : public ViewOf<GameEntity, WeaponMagazine> {
    void Initialize() override { m_shots->Owner().SetActive(false); }
    void OnChanged(GameEntity&, const WeaponMagazine& p_magazine) override {
        m_shots->Owner().SetActive(true);
        m_shots->SetText(std::to_string(p_magazine.Current));
    }

    Part<Label> m_shots{*this, "Shots"};
};

// The number and its visibility come from different components, which may arrive in either order.
// A capacity without a magazine is written to a label that stays hidden.
class WeaponMagazineCapacityView final : public ViewOf<GameEntity, WeaponMagazineCapacity, WeaponMagazine> {
    void Initialize() override { Show(false); }
    void OnChanged(GameEntity&, const WeaponMagazine&) override { Show(true); }
    void Show(bool p_hasMagazine) {
        m_separator->SetActive(p_hasMagazine);
        m_capacity->Owner().SetActive(p_hasMagazine);
    }
    void OnChanged(GameEntity&, const WeaponMagazineCapacity& p_capacity) override {
        m_capacity->SetText(std::to_string(p_capacity.Value));
    }

    Part<Object> m_separator{*this, "Separator"};
    Part<Label> m_capacity{*this, "Capacity"};
};

class ReloadWeaponView final : public ViewOf<GameEntity, WeaponReloading> {
    void OnChanged(GameEntity& p_weapon, const WeaponReloading& p_reload) override {
        // When the player comes back from the map, a part of the reload may be over.
        const float seconds = Times::Duration::Between(Now(), p_reload.EndTick).Seconds();
        // The time left is zero or less when the end tick has already passed, and then no ring is
        // started.
        if (Engine::GameTime() < m_nextStart || !p_weapon.Has<WeaponReloadDuration>() || seconds <= 0) return;
        // For a reload of 2 seconds with 0.5 left, done is 1 - 0.5 / 2 = 0.75, so the fill runs
        // from three quarters to full in the remaining half second.
        const float done = 1 - seconds / p_weapon.Get<WeaponReloadDuration>().Value.Seconds();
        // Snapshots report the same reload again, so later reports are ignored for a while.
        m_nextStart = Engine::GameTime() + seconds * 1.05f;
        // The fill and the fade of the ring start together. The last step takes no time and hides
        // the ring when the fill is done.
        m_reloadSeq = Tween::Sequence()
                          .Append(TweenFill(*m_reloadFill, 1, seconds).From(done).Ease(EEase::Linear))
                          .Join(TweenAlpha(*m_reloadRing, 1, 0.2f).From(0.f).Ease(EEase::Linear))
                          .Append(TweenAlpha(*m_reloadRing, 0, 0));
    }
    // A reload that ends early completes the sequence, whose last step hides the ring.
    void OnRemoved(GameEntity&, Removed<WeaponReloading>) override { m_reloadSeq.Complete(); }

    Part<CanvasGroup> m_reloadRing{*this, "ReloadRing"};
    Part<Image> m_reloadFill{*this, "ReloadRing/Fill"};
    RunningTween m_reloadSeq;
    // In game time. With 2 seconds left at the start of a ring, the next one can start after 2.1
    // seconds.
    double m_nextStart = 0;
};

struct CrosshairPulse {
    float EndScale = 1.25f, ScaleDuration = 0.15f, UnscaleDuration = 0.35f;
};
FIELDS(CrosshairPulse, EndScale, ScaleDuration, UnscaleDuration)

class WeaponAttackedView final : public UIView<CrosshairPulse, WeaponAttacked> {
    /// The crosshair and its markers lie behind the pins: a player looks straight at a pin to use it.
    void Initialize() override { Engine::Ensure<Engine::Canvas>(*m_sight).SetSortingOrder(-1); }
    void OnChanged(UIEntity&, const WeaponAttacked&) override {
        // WeaponAttackedAdder sets the flag that leads here. The first step has no From, so a new
        // pulse grows from whatever scale the crosshair has at that moment.
        m_pulse = Tween::Sequence()
                      .Append(TweenScale(*m_crosshair, ONE * Get().EndScale, Get().ScaleDuration))
                      .Append(TweenScale(*m_crosshair, ONE, Get().UnscaleDuration));
    }
    Part<Object> m_sight{*this, "Sight"}, m_crosshair{*this, "Crosshair"};
    RunningTween m_pulse;
};

struct AimingSettings {
    float FadeDuration = 0.2f;
};
FIELDS(AimingSettings, FadeDuration)

/// Shows the circle in which the weapon finds its target.
class AimingView final : public GameView<AimingSettings, WeaponAiming> {
    void OnChanged(GameEntity& p_weapon, const WeaponAiming&) override {
        if (const auto* help = p_weapon.TryGet<AutoAttack::AutoAttackSettings>()) {
            // StartShootingDistance acts as a radius, measured as a part of this view's width. At
            // 0.1 and a width of 1000 the circle is 2 * 0.1 * 1000 = 200 across. The width serves
            // for both sides, so the circle stays round on any screen shape.
            const float size = 2 * help->StartShootingDistance * m_rect->Size().X;
            m_aimCircle->SetSize({size, size});
        }
        Fade(1);
    }
    void OnRemoved(GameEntity&, Removed<WeaponAiming>) override { Fade(0); }
    // There is no From, so aiming again in the middle of a fade goes on from the present alpha and
    // does not jump.
    void Fade(float p_to) { m_fadeTween = TweenAlpha(*m_aimCircleGroup, p_to, Get().FadeDuration); }
    Part<RectTransform> m_rect{*this};
    Part<RectTransform> m_aimCircle{*this, "AimCircle"};
    Part<CanvasGroup> m_aimCircleGroup{*this, "AimCircle"};
    RunningTween m_fadeTween;
};

class IronSightPositionView final : public ViewOf<GameEntity, WeaponRange> {
    void OnChanged(GameEntity&, const WeaponRange& p_range) override {
        // Only the height differs between weapons; the horizontal value stays at 0.5.
        PlaceAt(*m_sight, {0.5f, p_range.IronSightHeight});
    }

    Part<RectTransform> m_sight{*this, "Sight"};
};

class AutoAttackTargetView final : public ViewOf<GameEntity, AutoAttackTarget> {
    void OnChanged(GameEntity&, const AutoAttackTarget&) override { m_onTarget->SetActive(true); }
    void OnRemoved(GameEntity&, Removed<AutoAttackTarget>) override { m_onTarget->SetActive(false); }

    Part<Object> m_onTarget{*this, "OnTarget"};
};

struct HitMarkerSettings {
    float HitDuration = 0.5f, HitFadeDuration = 0.15f, HitScaleEnd = 0.1f;
    float CriticalAppearDuration = 0.5f, CriticalDisappearDuration = 0.5f, CriticalScaleEnd = 0.1f;
};
FIELDS(HitMarkerSettings, HitDuration, HitFadeDuration, HitScaleEnd, CriticalAppearDuration, CriticalDisappearDuration,
       CriticalScaleEnd)

class DamageDealtView final : public UIView<HitMarkerSettings, DamageDealt> {
    void OnChanged(UIEntity&, const DamageDealt& p_hits) override {
        // One critical part among the hits is enough, and the normal marker is then left out for
        // the whole report.
        if (CombatUtility::Contains(p_hits.HitParts, Damages::EHitPart::Critical))
            ShowCritical(*m_criticalMarker);
        else
            ShowNormal(*m_hitMarker);
    }

    void ShowNormal(CanvasGroup& p_marker) {
        // With the defaults the alpha reaches 0.8 after 0.15 seconds, while the scale goes from 1
        // to 0.1 in 0.5 seconds. Then the marker vanishes at once.
        m_normal = Tween::Sequence()
                       .Append(TweenScale(p_marker.Owner(), ONE * Get().HitScaleEnd, Get().HitDuration).From(ONE))
                       .Join(TweenAlpha(p_marker, 0.8f, Get().HitFadeDuration).From(0.1f))
                       .Append(TweenAlpha(p_marker, 0, 0));
    }

    void ShowCritical(CanvasGroup& p_marker) {
        // A finished run leaves the scale at CriticalScaleEnd, and the scale step below has no
        // From, so the full size has to be set first.
        p_marker.Owner().SetLocalScale(ONE);
        // With the defaults this takes 0.5 + 0.15 + 0.5 + 0.1 + 0.5 = 1.75 seconds.
        // CriticalDisappearDuration counts twice, for the shrinking and for the fade after it.
        m_critical =
            Tween::Sequence()
                .Append(TweenAlpha(p_marker, 1, Get().CriticalAppearDuration).From(0.1f))
                .AppendInterval(0.15f)
                .Append(TweenScale(p_marker.Owner(), ONE * Get().CriticalScaleEnd, Get().CriticalDisappearDuration))
                .AppendInterval(0.1f)
                .Append(TweenAlpha(p_marker, 0, Get().CriticalDisappearDuration));
    }

    Part<CanvasGroup> m_criticalMarker{*this, "CriticalMarker"};
    Part<CanvasGroup> m_hitMarker{*this, "HitMarker"};
    // Held apart, so a normal hit does not take the place of a critical marker that is still
    // running.
    RunningTween m_normal, m_critical;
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
