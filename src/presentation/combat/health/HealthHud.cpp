// Health bars, and the effects of hits on the local player's screen.
#include "core/math/Random.h"
#include "data/combat/CombatUI.h"
#include "data/combat/Health.h"
#include "presentation/combat/Controls.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/widgets/ProgressBars.h"

namespace Drovix::Combat::Damages {

using namespace CombatViews;
using Engine::EEase;

struct HealthBarSettings {
    bool DisplayText = true;
    bool HideWhenFull = false;
};
FIELDS(HealthBarSettings, DisplayText, HideWhenFull)

/// Sets the bar "Health". A name label fades the parts around it by distance.
class CurrentHealthBarView final : public GameView<HealthBarSettings, CurrentHealth, Health> {
    void OnChanged(GameEntity&, const CurrentHealth&) override { Update(); }
    void OnChanged(GameEntity&, const Health&) override { Update(); }

    void Update() {
        if (!Entity().Has<CurrentHealth>() || !Entity().Has<Health>()) return;
        const float current = Entity().Get<CurrentHealth>().Value, maximum = Entity().Get<Health>().Value;
        const float share = maximum > 0 ? Clamp(current / maximum, 0, 1) : 0;
        auto& bar = Named<Drovix::UI::ProgressBar>(Owner(), "Health");
        Get().DisplayText ? bar.SetProgress(share, current, maximum) : bar.SetProgress(share);
        GroupIn(*this, "Health").SetAlpha(Get().HideWhenFull && current >= maximum ? 0 : 1);
    }
};

struct HitOverlaySettings {
    Times::Duration Delay;
    float OverlayDuration = 2;
};
FIELDS(HitOverlaySettings, Delay, OverlayDuration)

/// Shows red borders, and an arc on the side from which the hit came.
class HitOverlayView final : public GameView<HitOverlaySettings, DamageTaken> {
    void OnChanged(GameEntity& p_victim, const DamageTaken& p_hit) override {
        if (!p_victim.Is<LocalPlayer>() || std::abs(p_hit.Value - p_hit.DamageBlocked) < 0.001f) return;
        Later(Get().Delay.Seconds(), [this, direction = p_hit.Direction] { Show(direction); });
    }
    void OnUnlinked() override {
        if (Anchor().IsAlive()) Hide();
    }

    void Show(Vector3 p_direction) {
        Fading("HitBorders").Show();
        if (p_direction.SqrLength() >= 1e-10f) {
            m_directionAngle = std::atan2(p_direction.X, -p_direction.Z) * RADIANS_TO_DEGREES;
            Fading("HitIndicator").Show();
        }
        Later(Get().OverlayDuration, [this] { Hide(); });
    }
    void Hide() {
        Fading("HitBorders").Hide();
        Fading("HitIndicator").Hide();
    }

    void OnUpdate() override {
        const Engine::Camera* eyes = Cameras::PlayerCamera::Instance.Get();
        CanvasGroup& indicator = GroupIn(*this, "HitIndicator");
        if (!eyes || !indicator.IsVisible()) return;
        const float yaw = eyes->Owner().WorldRotation().EulerAngles().Y;
        indicator.Owner().SetLocalRotation(Quaternion::FromAxisAngle(FORWARD, yaw + m_directionAngle));
    }

    Drovix::UI::DisplayBehaviour& Fading(const char* p_part) const {
        return Named<Drovix::UI::DisplayBehaviour>(Owner(), p_part);
    }

    float m_directionAngle = 0;
};

class ImmortalIndicatorView final : public ViewOf<GameEntity, Immortal> {
    void OnChanged(GameEntity&, const Immortal&) override { Show(1); }
    void OnRemoved(GameEntity&, Removed<Immortal>) override { Show(0); }
    void Show(float p_alpha) {
        auto* indicator = FindPart<CanvasGroup>(Owner(), "Immortal");
        indicator ? indicator->SetAlpha(p_alpha) : JDebug::LogError("No immortal indicator");
    }
};

class DeathOverlayView final : public ViewOf<GameEntity, Alive> {
    void OnAwake() override { m_initialColor = Background().GetColor(); }
    void OnChanged(GameEntity&, const Alive&) override {
        m_deathAnim.Kill();
        GroupIn(*this, "Death").SetAlpha(0);
    }
    void OnRemoved(GameEntity& p_player, Removed<Alive>) override {
        // A player without health has only just arrived.
        if (!p_player.Has<CurrentHealth>()) return;
        m_deathAnim.Kill();
        Background().SetColor(m_initialColor);
        m_deathAnim = Tween::Sequence()
                          .AppendInterval(0.125f)
                          .Append(TweenAlpha(GroupIn(*this, "Death"), 1, 0.125f))
                          .Append(TweenColor(Background(), {0.1f, 0.1f, 0.1f, 1}, 3));
    }
    Image& Background() const { return Named<Image>(Owner(), "Death"); }

    Color m_initialColor;
    Tween m_deathAnim;
};

struct KOFeedbackSettings {
    float AppearDuration = 0.25f, IntervalDuration = 0.05f, DisappearDuration = 0.25f;
};
FIELDS(KOFeedbackSettings, AppearDuration, IntervalDuration, DisappearDuration)

class KOFeedbackOverlayView final : public UIView<KOFeedbackSettings, UI::PlayKOFeedback> {
    void OnChanged(UIEntity&, const UI::PlayKOFeedback&) override {
        CanvasGroup& badge = GroupIn(*this, "Badge");
        m_sequence.Kill();
        badge.SetAlpha(1);
        m_sequence =
            Tween::Sequence()
                .AppendInterval(0.2f)
                .Append(TweenScale(badge.Owner(), ONE, Get().AppearDuration).From(Vector3{}).Ease(EEase::OutBack))
                .AppendInterval(Get().IntervalDuration)
                .Append(TweenAlpha(badge, 0, Get().DisappearDuration))
                .Join(TweenScale(badge.Owner(), ONE / 2, Get().DisappearDuration / 2));
    }
    Tween m_sequence;
};

struct DamageTooltipSettings {
    float AppearDuration = 0.25f, DisappearDuration = 0.25f;
    Vector2 Drift;                 ///< moves the number away from the crosshair
    EHitPartMask SpecialParts{9};  ///< head and back
    Color BaseDamageColor = Engine::WHITE, SpecialDamageColor = Engine::Rgb(0xffeb04), CriticalDamageColor{1, 0, 0, 1};
};
FIELDS(DamageTooltipSettings, AppearDuration, DisappearDuration, Drift, SpecialParts, BaseDamageColor,
       SpecialDamageColor, CriticalDamageColor)

class DamageTooltipView final : public UIView<DamageTooltipSettings, UI::DamageTooltip> {
    void OnChanged(UIEntity& p_pin, const UI::DamageTooltip& p_hit) override {
        const DamageTooltipSettings& look = Get();
        const bool isCritical = CombatUtility::Contains(p_hit.HitParts, EHitPart::Critical);
        const bool isSpecial = static_cast<int32_t>(p_hit.HitParts) & static_cast<int32_t>(look.SpecialParts);
        Named<Label>(Owner(), "Text")
            .SetColor(isCritical  ? look.CriticalDamageColor
                      : isSpecial ? look.SpecialDamageColor
                                  : look.BaseDamageColor);
        Named<Image>(Owner(), "Critical").SetEnabled(isCritical);
        auto& number = Named<RectTransform>(Owner(), "Number");
        // Each number moves in its own direction. Otherwise the numbers of a burst would cover each other.
        const Vector2 drift = look.Drift + Random::InsideUnitCircle() * (look.Drift.Length() / 2);
        Tween::Sequence()
            .Append(TweenScale(number.Owner(), ONE, look.AppearDuration).From(Vector3{}).Ease(EEase::OutBack))
            .Append(TweenScale(number.Owner(), {}, look.DisappearDuration).Ease(EEase::InBack))
            .Insert(0, TweenAnchoredPosition(number, drift, look.AppearDuration + look.DisappearDuration))
            .OnComplete([pin = EntityHandle(p_pin)] {
                if (pin) pin.Get()->Set<Destroyed>(true);
            });
    }
};

}

LISTED(Combat::Damages::CurrentHealthBarView)
LISTED(Combat::Damages::HitOverlayView)
LISTED(Combat::Damages::ImmortalIndicatorView)
LISTED(Combat::Damages::DeathOverlayView)
LISTED(Combat::Damages::KOFeedbackOverlayView)
LISTED(Combat::Damages::DamageTooltipView)
