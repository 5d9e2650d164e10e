// Health bars, and the effects of hits on the local player's screen.
#include "data/combat/CombatUI.h"
#include "data/combat/Health.h"
#include "data/world/Episodes.h"
#include "gameplay/common/EpisodeUtil.h"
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
        Get().DisplayText ? m_health->SetProgress(share, current, maximum) : m_health->SetProgress(share);
        m_healthGroup->SetAlpha(Get().HideWhenFull && current >= maximum ? 0 : 1);
    }

    Part<Drovix::UI::ProgressBar> m_health{*this, "Health"};
    Part<CanvasGroup> m_healthGroup{*this, "Health"};
};

struct HitOverlaySettings {
    Times::Duration Delay;
    float OverlayDuration = 2;
};
FIELDS(HitOverlaySettings, Delay, OverlayDuration)

/// Shows red borders, and an arc on the side from which the hit came. A menu has no arc: it would lie on the cards, and
/// the player can't turn meanwhile.
class HitOverlayView final : public GameView<HitOverlaySettings, DamageTaken, KnockedOut, Episodes::EpisodeGameOver> {
    void OnChanged(GameEntity& p_victim, const DamageTaken& p_hit) override {
        if (!p_victim.Is<LocalPlayer>() || std::abs(p_hit.Value - p_hit.DamageBlocked) < 0.001f) return;
        Later(Get().Delay.Seconds(), [this, direction = p_hit.Direction] { Show(direction); });
    }
    /// The arc would lie on the words that tell the player of the knock-out.
    void OnChanged(GameEntity&, const KnockedOut&) override { HideArc(); }
    void OnRemoved(GameEntity&, Removed<KnockedOut>) override {}
    /// The last hit would redden the closing scene.
    void OnChanged(GameEntity&, const Episodes::EpisodeGameOver&) override { Hide(); }
    void OnRemoved(GameEntity&, Removed<Episodes::EpisodeGameOver>) override {}
    void OnUnlinked() override {
        if (Anchor().IsAlive()) Hide();
    }

    void Show(Vector3 p_direction) {
        if (IsMatchOver()) return;
        m_borders->Show();
        if (m_arc && !Entity().Has<KnockedOut>() && p_direction.SqrLength() >= 1e-10f) {
            m_directionAngle = std::atan2(p_direction.X, -p_direction.Z) * RADIANS_TO_DEGREES;
            m_arc->Show();
        }
        m_hiding.Start(Engine::CallAfter(Get().OverlayDuration, [this] { Hide(); }));
    }
    void Hide() {
        m_borders->Hide();
        HideArc();
    }
    void HideArc() const {
        if (m_arc) m_arc->Hide();
    }
    bool IsMatchOver() const { return IsLinked() && EpisodeUtil::IsMatchOver(Entity()); }

    /// Between two ticks, the camera has its present turn only after the updates.
    void OnLateUpdate() override {
        const Engine::Camera* eyes = Cameras::PlayerCamera::Instance.Get();
        if (!eyes || !m_hitIndicator || !m_hitIndicator->IsVisible()) return;
        const float yaw = eyes->Owner().WorldRotation().EulerAngles().Y;
        m_hitIndicator->Owner().SetLocalRotation(Quaternion::FromAxisAngle(FORWARD, yaw + m_directionAngle));
    }

    Part<Drovix::UI::DisplayBehaviour> m_borders{*this, "HitBorders"};
    OptionalPart<Drovix::UI::DisplayBehaviour> m_arc{*this, "HitIndicator"};
    OptionalPart<CanvasGroup> m_hitIndicator{*this, "HitIndicator"};
    Views::LinkedRoutine m_hiding{*this};  // each hit starts it again
    float m_directionAngle = 0;
};

/// Shows its object only while a menu is open. Without it, a player in a match would not see that somebody attacks.
class InMenuOfMatchView final : public ViewOf<GameEntity> {
    void OnUpdate() override {
        const bool isInMatch = IsLinked() && Entity().Is<Episodes::InExploration>();
        m_group->SetAlpha(isInMatch && Drovix::UI::IsMenuOpen(Role().uI) ? 1 : 0);
    }

    Part<CanvasGroup> m_group{*this};
};

class ImmortalIndicatorView final : public ViewOf<GameEntity, Immortal> {
    void OnChanged(GameEntity&, const Immortal&) override { Show(1); }
    void OnRemoved(GameEntity&, Removed<Immortal>) override { Show(0); }
    void Show(float p_alpha) { m_immortal->SetAlpha(p_alpha); }

    Part<CanvasGroup> m_immortal{*this, "Immortal"};
};

class DeathOverlayView final : public ViewOf<GameEntity, Alive> {
    void OnAwake() override { m_initialColor = m_background->GetColor(); }
    void OnChanged(GameEntity&, const Alive&) override {
        m_deathAnim.Kill();
        m_death->SetAlpha(0);
    }
    void OnRemoved(GameEntity& p_player, Removed<Alive>) override {
        // A player without health has not died, but only just arrived.
        if (!p_player.Has<CurrentHealth>()) return;
        m_background->SetColor(m_initialColor);
        m_deathAnim = Tween::Sequence()
                          .AppendInterval(0.125f)
                          .Append(TweenAlpha(*m_death, 1, 0.125f))
                          .Append(TweenColor(*m_background, {0.1f, 0.1f, 0.1f, 1}, 3));
    }

    Part<Image> m_background{*this, "Death"};
    Part<CanvasGroup> m_death{*this, "Death"};
    Color m_initialColor;
    RunningTween m_deathAnim;
};

struct KOFeedbackSettings {
    float AppearDuration = 0.25f, IntervalDuration = 0.05f, DisappearDuration = 0.25f;
};
FIELDS(KOFeedbackSettings, AppearDuration, IntervalDuration, DisappearDuration)

class KOFeedbackOverlayView final : public UIView<KOFeedbackSettings, UI::PlayKOFeedback> {
    void OnChanged(UIEntity&, const UI::PlayKOFeedback&) override {
        m_badge->SetAlpha(1);
        m_sequence =
            Tween::Sequence()
                .AppendInterval(0.2f)
                .Append(TweenScale(m_badge->Owner(), ONE, Get().AppearDuration).From(Vector3{}).Ease(EEase::OutBack))
                .AppendInterval(Get().IntervalDuration)
                .Append(TweenAlpha(*m_badge, 0, Get().DisappearDuration))
                .Join(TweenScale(m_badge->Owner(), ONE / 2, Get().DisappearDuration / 2));
    }
    Part<CanvasGroup> m_badge{*this, "Badge"};
    RunningTween m_sequence;
};

struct DamageTooltipSettings {
    float AppearDuration = 0.25f, DisappearDuration = 0.25f;
    Vector2 Drift;                 ///< moves the number away from the crosshair
    EHitPartMask SpecialParts{9};  ///< head and back
    Color BaseDamageColor = Engine::WHITE, SpecialDamageColor = Engine::Rgb(0xffeb04), CriticalDamageColor{1, 0, 0, 1};
};
FIELDS(DamageTooltipSettings, AppearDuration, DisappearDuration, Drift, SpecialParts, BaseDamageColor,
       SpecialDamageColor, CriticalDamageColor)

/// State of a client's role. The numbers of a burst move to the right and to the left in turn. Side by side, two hits
/// of 9 would read as 99.
struct SideOfNumbers {
    float Last = -1;
};

class DamageTooltipView final : public UIView<DamageTooltipSettings, UI::DamageTooltip> {
    void OnChanged(UIEntity& p_pin, const UI::DamageTooltip& p_hit) override {
        const DamageTooltipSettings& look = Get();
        const bool isCritical = CombatUtility::Contains(p_hit.HitParts, EHitPart::Critical);
        const bool isSpecial = static_cast<int32_t>(p_hit.HitParts) & static_cast<int32_t>(look.SpecialParts);
        m_text->SetColor(isCritical  ? look.CriticalDamageColor
                         : isSpecial ? look.SpecialDamageColor
                                     : look.BaseDamageColor);
        m_critical->SetEnabled(isCritical);
        float& side = Role().State<SideOfNumbers>().Last;
        side = -side;
        const Vector2 start = m_number->AnchoredPosition();
        m_number->SetAnchoredPosition({start.X * side, start.Y});
        const Vector2 drift{look.Drift.X * side, look.Drift.Y};
        Tween::Sequence()
            .Append(TweenScale(m_number->Owner(), ONE, look.AppearDuration).From(Vector3{}).Ease(EEase::OutBack))
            .Append(TweenScale(m_number->Owner(), {}, look.DisappearDuration).Ease(EEase::InBack))
            .Insert(0, TweenAnchoredPosition(*m_number, drift, look.AppearDuration + look.DisappearDuration))
            .OnComplete([pin = EntityHandle(p_pin)] {
                if (pin) pin.Get()->Set<Destroyed>(true);
            });
    }

    Part<Label> m_text{*this, "Text"};
    Part<Image> m_critical{*this, "Critical"};
    Part<RectTransform> m_number{*this, "Number"};
};

}

LISTED(Combat::Damages::CurrentHealthBarView)
LISTED(Combat::Damages::HitOverlayView)
LISTED(Combat::Damages::InMenuOfMatchView)
LISTED(Combat::Damages::ImmortalIndicatorView)
LISTED(Combat::Damages::DeathOverlayView)
LISTED(Combat::Damages::KOFeedbackOverlayView)
LISTED(Combat::Damages::DamageTooltipView)
