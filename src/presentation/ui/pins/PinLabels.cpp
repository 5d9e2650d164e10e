// The texts of pins, and the distances at which their parts are visible.
#include <algorithm>
#include <cmath>

#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/LocalizedLabel.h"
#include "core/views/Listed.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Following.h"
#include "data/body/Players.h"
#include "data/combat/Aiming.h"
#include "data/combat/Weapons.h"
#include "data/realm/Tracking.h"
#include "data/ui/Elements.h"
#include "data/world/Episodes.h"
#include "engine/input/Screen.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Label.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/pins/PinParts.h"
#include "presentation/ui/widgets/GradientImage.h"

namespace Drovix::Pins {

using namespace Engine;
using Players::LocalPlayer;
using Transforms::DistanceToLocalPlayer;

static std::string Metres(float p_distance) { return std::to_string(std::lround(p_distance)) + "m"; }

struct PinLabelSettings {
    std::vector<PartName> Images, GradientImages;  ///< the parts that take its colours
};
FIELDS(PinLabelSettings, Images, GradientImages)

class PinLabelView final : public ComponentWith<PinLabelSettings, PinViewOf<PinLabel>> {
    void OnChanged(UIEntity&, const PinLabel& p_label) override {
        for (const std::string& part : Get().Images) TintPart(Owner(), part, p_label.Color);
        for (const std::string& part : Get().GradientImages)
            Named<UI::GradientImage>(Owner(), part).SetPalette(p_label.Gradient);
        FadePart(Owner(), "Robot", p_label.IsMinion);
        FadePart(Owner(), "Player", !p_label.IsMinion);
    }
};

/// A hidden part leaves its room in a row to the others. A part that is only transparent would not.
static void ShowPart(Object& p_pin, std::string_view p_part, bool p_shows) {
    FadePart(p_pin, p_part, p_shows);
    if (Object* part = FindPart(p_pin, p_part)) part->SetActive(p_shows);
}

class PinTextUserView final : public PinViewOf<PinText> {
public:
    bool IsShown() const { return m_canBeVisible && !UserName().Text().empty(); }
    /// The width of the name on the screen, in pixels.
    float Width() const { return UserName().Preferred(0) * UserName().Owner().WorldScale().X; }
    void SetCanBeVisible(bool p_can) {
        if (std::exchange(m_canBeVisible, p_can) != p_can) UpdateVisibility();
    }

private:
    void OnChanged(UIEntity&, const PinText& p_text) override {
        UserName().SetPlainText(p_text.Text.value_or(""));
        UpdateVisibility();
    }
    void UpdateVisibility() { ShowPart(Owner(), "UserName", IsShown()); }
    Label& UserName() const { return Named<Label>(Owner(), "UserName"); }

    bool m_canBeVisible = true;
};

struct PinLabelRanges {
    float ExtremeCloseRange = 0, CloseRange = 0, MediumRange = 0, LongRange = 0;  ///< where each range ends
    float ScreenCenterRadius = 0;                                                 ///< pixels
};
FIELDS(PinLabelRanges, ExtremeCloseRange, CloseRange, MediumRange, LongRange, ScreenCenterRadius)

/// Far players have a triangle, nearer ones a health bar, and the nearest ones their name. A player at whom you aim
/// counts as one range nearer. If names would cover each other, only the nearest is shown.
class PinLabelDistanceView final : public ComponentWith<PinLabelRanges, Views::ObjectView<UIEntity>> {
    void OnUpdate() override {
        if (!IsLinked()) return;
        const auto* known = Entity().TryGet<DistanceToLocalPlayer>();
        const float distance = known ? known->Distance : INFINITY;
        const GameEntity* player = Role().game.UniqueEntity<LocalPlayer>();
        const bool isAimed = player && IsAimedBy(*player), isInHQ = player && player->Is<Episodes::InHQ>();
        const bool isPerson = Entity().Has<PinLabel>() && !Entity().Get<PinLabel>().IsMinion;
        const PinLabelRanges& ends = Get();
        FadePart(Owner(), "Triangle", isPerson && distance < (isAimed ? ends.LongRange : ends.MediumRange));
        FadePart(Owner(), "HealthBar", !isInHQ && distance < (isAimed ? ends.MediumRange : ends.CloseRange));
        if (auto* name = Owner().Find<PinTextUserView>()) {
            const bool isNear = distance < (isAimed ? ends.CloseRange : ends.ExtremeCloseRange);
            const bool isBehind = (isNear || isPerson) && IsBehindName(isNear ? name->Width() : 0, distance);
            name->SetCanBeVisible(isNear && !isBehind);
            FadePart(Owner(), "Level", !isBehind);
        }
    }

    /// True when a nearer name would cover a text of this width. It is 0 for players whose name isn't shown, only their
    /// level.
    bool IsBehindName(float p_width, float p_distance) const {
        return Owner().Parent() && std::ranges::any_of(Owner().Parent()->Children(), [&](const Object* p_other) {
                   const auto* nearer = p_other->Find<PinLabelDistanceView>();
                   const auto* name =
                       nearer && nearer != this && nearer->IsLinked() ? p_other->Find<PinTextUserView>() : nullptr;
                   if (!name || !name->IsShown() || !UI::IsDisplayed(&nearer->Entity())) return false;
                   const auto* to = nearer->Entity().TryGet<DistanceToLocalPlayer>();
                   const Vector3 apart = p_other->WorldPosition() - Owner().WorldPosition();
                   const float scale = Owner().WorldScale().X;
                   return to && to->Distance < p_distance && std::abs(apart.Y) < 30 * scale &&
                          std::abs(apart.X) < (p_width + name->Width()) / 2 + 40 * scale;
               });
    }

    bool IsAimedBy(const GameEntity& p_player) const {
        const auto* held = p_player.TryGet<Combat::Weapon::CurrentWeapon>();
        const GameEntity* weapon = held ? Role().game.Find<Indices::Id>(held->WeaponId) : nullptr;
        if (!weapon || !weapon->Is<Combat::Weapon::WeaponAiming>()) return false;
        const Vector3 place = Owner().WorldPosition();
        return Vector2{place.X - Screen::Width() / 2.f, place.Y - Screen::Height() / 2.f}.Length() <
               Get().ScreenCenterRadius;
    }
};

class PinLevelView final : public PinViewOf<PinLevel> {
    void OnChanged(UIEntity&, const PinLevel& p_level) override {
        ShowPart(Owner(), "Level", p_level.Level >= 1);
        Named<Label>(Owner(), "Level/Text").SetText(p_level.Level >= 1 ? std::to_string(p_level.Level) : "");
    }
};

class PinDistanceLabelView final : public PinViewOf<DistanceToLocalPlayer> {
    void OnChanged(UIEntity&, const DistanceToLocalPlayer& p_to) override { Write(Metres(p_to.Distance)); }
    void OnRemoved(UIEntity&, Removed<DistanceToLocalPlayer>) override { Write(""); }
    void Write(const std::string& p_text) { Named<Label>(Owner(), "Distance").SetText(p_text); }
};

struct PinAimedAtSettings {
    Times::Duration FadeDuration{6}, DelayToHide{30};
};
FIELDS(PinAimedAtSettings, FadeDuration, DelayToHide)

/// Shows the landmark that the pin stands for, not the pin's own entity.
class PinDistanceAimedAtView final
    : public ComponentWith<PinAimedAtSettings, Views::ReactiveObjectView<GameEntity, Tracking::AimedAt>> {
    void OnChanged(GameEntity&, const Tracking::AimedAt&) override { Fade(1, 0); }
    void OnRemoved(GameEntity&, Removed<Tracking::AimedAt>) override { Fade(0, Get().DelayToHide.Seconds()); }
    void Fade(float p_to, float p_delay) {
        m_tween.Kill();
        m_tween = Tween::Sequence()
                      .AppendInterval(p_delay)
                      .Append(TweenAlpha(Group(), p_to, Get().FadeDuration.Seconds()))
                      .BoundTo(Owner());
    }

    void OnUpdate() override {
        using WorldTransformComputer::GetWorldPosition;
        const GameEntity* player = IsLinked() ? Role().game.UniqueEntity<LocalPlayer>() : nullptr;
        if (!player || !Group().IsVisible()) return;
        Named<Label>(Owner(), "Distance")
            .SetText(Metres(Distance(GetWorldPosition(player), GetWorldPosition(&Entity()))));
    }
    CanvasGroup& Group() const { return Named<CanvasGroup>(Owner(), "Distance"); }

    Tween m_tween;
};

class PinMiniaturizationView final : public PinViewOf<DistanceToLocalPlayer> {
    void OnChanged(UIEntity& p_pin, const DistanceToLocalPlayer& p_to) override {
        if (!p_pin.Has<PinMiniaturization>()) return SetTransition(0);
        const auto [from, to] = p_pin.Get<PinMiniaturization>().TransitionDistances;
        SetTransition(std::abs(to - from) < 0.001f ? p_to.Distance > to
                                                   : Clamp((p_to.Distance - from) / (to - from), 0, 1));
    }
    void OnRemoved(UIEntity&, Removed<DistanceToLocalPlayer>) override { SetTransition(0); }

    void SetTransition(float p_share) {
        FadePart(Owner(), "Miniature", p_share);
        CanvasGroup& full = Named<CanvasGroup>(Owner(), "FullSize");
        full.SetAlpha(1 - p_share);
        full.SetInteractable(p_share < 0.75f);
        full.Owner().SetLocalScale(ONE * (1 - 0.99f * p_share));
    }
};

struct PinTimerSettings {
    float MaxRight = 108, MinRight = 1;  ///< how far the bar ends from its parent's right edge: empty, full
};
FIELDS(PinTimerSettings, MaxRight, MinRight)

class PinTimerProgressView final : public ComponentWith<PinTimerSettings, Views::ObjectView<UIEntity>> {
    void Initialize() override {
        if (const auto* caption = Entity().TryGet<PinProgression>())
            Named<Localization::LocalizedLabel>(Owner(), "Action").SetLocalizedString(caption->ProgressionTerm);
    }
    void OnUpdate() override {
        const auto* reference = IsLinked() ? Entity().TryGet<UI::GameEntityRef>() : nullptr;
        const GameEntity* timed = reference ? Role().game.Find<Indices::Id>(reference->EntityId) : nullptr;
        const auto* timer = timed ? timed->TryGet<Times::Timer>() : nullptr;
        const float done = timer ? Clamp(TimeHelpers::GetNormalizedTime(*timer, Role()), 0, 1) : 0;
        Named<RectTransform>(Owner(), "Fill").SetRight(std::max(Get().MaxRight * (1 - done), Get().MinRight));
    }
};

}

LISTED(Pins::PinLabelView)
LISTED(Pins::PinTextUserView)
LISTED(Pins::PinLabelDistanceView)
LISTED(Pins::PinLevelView)
LISTED(Pins::PinDistanceLabelView)
LISTED(Pins::PinDistanceAimedAtView)
LISTED(Pins::PinMiniaturizationView)
LISTED(Pins::PinTimerProgressView)
