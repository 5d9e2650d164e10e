// The texts of pins, and the distances at which their parts are visible.
#include <algorithm>
#include <cmath>

#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/localization/LocalizedLabel.h"
#include "core/localization/NumberText.h"
#include "core/views/Listed.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Following.h"
#include "data/body/Players.h"
#include "data/combat/Aiming.h"
#include "data/realm/Tracking.h"
#include "data/ui/Elements.h"
#include "data/world/Episodes.h"
#include "engine/input/Screen.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Label.h"
#include "gameplay/combat/CombatUtility.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/pins/PinParts.h"
#include "presentation/ui/widgets/GradientImage.h"
#include "presentation/ui/widgets/Signs.h"

namespace Drovix::Pins {

using namespace Engine;
using Transforms::DistanceToLocalPlayer;

// Writes the names, levels, distances and timers of pins, and fades or scales their parts by
// distance. Several views wait for a changed component, while those that depend on aim, on places
// or on a running timer work in OnUpdate. PinLabelDistanceView also steers PinTextUserView: it
// permits the name, which then shows if it isn't empty. Distances go through Metres, which rounds
// to whole numbers, so 12.5 becomes "13m".
static std::string Metres(float p_distance) {
    return Localization::NumberText(std::to_string(std::lround(p_distance)) + "m");
}

// The parts are given by name, so one view serves templates of different shapes.
struct PinLabelSettings {
    std::vector<PartName> Images, GradientImages;  ///< the parts that take its colours
    /// Shown for enemies, or for everybody else. They differ in shape, because not everybody can tell red from green.
    std::vector<PartName> EnemyParts, OtherParts;
};
FIELDS(PinLabelSettings, Images, GradientImages, EnemyParts, OtherParts)

class PinLabelView final : public UIView<PinLabelSettings, PinLabel> {
    void OnChanged(UIEntity&, const PinLabel& p_label) override {
        // Tint keeps the alpha, so a new colour doesn't bring back a part that has been faded out.
        for (const std::string& part : Get().Images) Tint(PartOf<AGraphic>(Owner(), part), p_label.Color);
        for (const std::string& part : Get().GradientImages)
            PartOf<UI::GradientImage>(Owner(), part).SetPalette(p_label.Gradient);
        for (const std::string& part : Get().EnemyParts) PartOf<Object>(Owner(), part).SetActive(p_label.IsEnemy);
        for (const std::string& part : Get().OtherParts) PartOf<Object>(Owner(), part).SetActive(!p_label.IsEnemy);
        Fade(m_robot, p_label.IsMinion);
        Fade(m_player, !p_label.IsMinion);
    }

    OptionalPart<CanvasGroup> m_robot{*this, "Robot"}, m_player{*this, "Player"};
};

// A name shows when two conditions meet: it has a text, and PinLabelDistanceView has permitted it
// through SetCanBeVisible. m_canBeVisible starts as false, so a new pin doesn't flash its name
// before the distance is known.
class PinTextUserView final : public PinViewOf<PinText> {
public:
    bool HasText() const { return !m_userName->Text().empty(); }
    bool IsShown() const { return m_canBeVisible && HasText(); }
    void SetCanBeVisible(bool p_can) {
        // The caller repeats its answer at each update, so the label is touched on a change only.
        if (std::exchange(m_canBeVisible, p_can) != p_can) UpdateVisibility();
    }

private:
    void OnChanged(UIEntity&, const PinText& p_text) override {
        m_userName->SetPlainText(p_text.Text.value_or(""));
        // An empty text hides even a permitted name, so a new text can change the visibility too.
        UpdateVisibility();
    }
    /// An inactive name leaves its room in the row to the others. One that is only transparent would not.
    void UpdateVisibility() { m_userName->Owner().SetActive(IsShown()); }

    Part<Label> m_userName{*this, "UserName"};
    bool m_canBeVisible = false;
};

// A player without a current weapon isn't aiming.
static bool IsAiming(GameContext& p_game, const GameEntity& p_player) {
    const GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(p_game, p_player);
    return weapon && weapon->Is<Combat::Weapon::WeaponAiming>();
}

// With ends at 10, 20, 40 and 80, a player at 30 has a triangle. Once aimed at, the same player
// has a health bar too, because its limit moves from 20 to 40.
struct PinLabelRanges {
    float ExtremeCloseRange = 0, CloseRange = 0, MediumRange = 0, LongRange = 0;  ///< where each range ends
    float ScreenCenterRadius = 0;  ///< pixels of a screen that is 720 high
};
FIELDS(PinLabelRanges, ExtremeCloseRange, CloseRange, MediumRange, LongRange, ScreenCenterRadius)

/// Far players have a triangle, nearer ones a health bar, and the nearest ones their name. A player at whom you aim
/// counts as one range nearer.
class PinLabelDistanceView final : public UIView<PinLabelRanges, UI::Displayable> {
    void OnChanged(UIEntity&, const UI::Displayable& p_display) override {
        // Wakes the view after OnUpdate has switched it off for a hidden pin. Without this, the
        // parts would stay as they were when the pin comes back.
        if (p_display.IsVisible) SetEnabled(true);
    }
    void OnUpdate() override {
        if (!IsLinked()) return;
        if (!UI::IsDisplayed(&Entity())) return SetEnabled(false);  // most names of a crowd are hidden
        const GameEntity* player = Player();
        const auto* known = Entity().TryGet<DistanceToLocalPlayer>();
        // An unknown distance lies beyond every limit, so the triangle and the health bar are
        // hidden.
        const float distance = known ? known->Distance : INFINITY;
        // IsAimedBy reads the old m_isAimed before the new one is stored. Its wider radius for a
        // label already aimed at depends on that.
        const bool isAimed = m_isAimed = player && IsAimedBy(*player);
        // A pin without PinLabel is treated like a minion: no triangle, and a small bar.
        const bool isMinion = !Entity().Has<PinLabel>() || Entity().Get<PinLabel>().IsMinion;
        const PinLabelRanges& ends = Get();
        // The label of somebody who walks along a limit must not blink.
        const auto isWithin = [&](bool p_wasWithin, float p_end) { return distance < p_end + (p_wasWithin ? 2 : 0); };
        // The triangle has a far end but no near one, so it stays when the bar and the name join
        // it.
        Fade(m_triangle,
             !isMinion && isWithin(m_triangle && m_triangle->IsVisible(), isAimed ? ends.LongRange : ends.MediumRange));
        if (m_healthBar) {
            // The place of the viewer counts here, not that of the label's owner: in HQ, no bar
            // shows at any distance.
            m_healthBar->SetAlpha(!(player && player->Is<Episodes::InHQ>()) &&
                                  isWithin(m_healthBar->IsVisible(), isAimed ? ends.MediumRange : ends.CloseRange));
            // Side by side, the large bars of minions or of players far away would look like one.
            const bool isLarge = !isMinion && isWithin(m_isBarLarge, ends.ExtremeCloseRange);
            // The scale is set on a change only. As m_isBarLarge starts as true, the template must
            // hold the bar at full scale.
            if (std::exchange(m_isBarLarge, isLarge) != isLarge)
                m_healthBar->Owner().SetLocalScale(ONE * (isLarge ? 1 : 0.5f));
        }
        if (!m_name) return;
        // While its row is new, a name that already shows stays, whatever the distance.
        const bool wasShown = m_name->IsShown(), stays = wasShown && m_row && m_row->IsNew();
        m_name->SetCanBeVisible(stays || isWithin(wasShown, isAimed ? ends.CloseRange : ends.ExtremeCloseRange));
        // The small signs of others lie below the letters of a name.
        const bool isRead = m_name->IsShown() && m_row && m_row->HasRoom();
        // Siblings are drawn in their order, so the last one lies on top and index 0 lies below
        // the rest.
        if (std::exchange(m_isRead, isRead) != isRead) Owner().SetSiblingIndex(isRead ? SIZE_MAX : 0);
    }

    bool IsAimedBy(const GameEntity& p_player) const {
        if (!IsAiming(Role().game, p_player)) return false;
        // The place of a pin is taken as pixels of the screen here, so that it can be compared
        // with the screen's centre.
        const Vector3 place = Owner().WorldPosition();
        // A radius of 60 means 60 pixels at a height of 720 and 90 at 1080. Once aimed at, the
        // label keeps that state up to 108.
        return Vector2{place.X - Screen::Width() / 2.f, place.Y - Screen::Height() / 2.f}.Length() <
               Get().ScreenCenterRadius * Screen::Height() / 720 * (m_isAimed ? 1.2f : 1);  // recoil moves the place
    }

    OptionalPart<PinTextUserView> m_name{*this};
    OptionalPart<UI::Sign> m_row{*this, "Row"};
    OptionalPart<CanvasGroup> m_triangle{*this, "Triangle"}, m_healthBar{*this, "HealthBar"};
    bool m_isAimed = false, m_isBarLarge = true, m_isRead = false;
};

class PinLevelView final : public PinViewOf<PinLevel> {
    void OnChanged(UIEntity&, const PinLevel& p_level) override {
        // LabelView gives 0 to players outside exploration, so a level below 1 must leave nothing
        // on the pin.
        m_level->SetAlpha(p_level.Level >= 1);
        m_level->Owner().SetActive(p_level.Level >= 1);
        m_text->SetText(p_level.Level >= 1 ? std::to_string(p_level.Level) : "");
    }

    Part<CanvasGroup> m_level{*this, "Level"};
    Part<Label> m_text{*this, "Level/Text"};
};

class PinDistanceLabelView final : public PinViewOf<DistanceToLocalPlayer> {
    void OnChanged(UIEntity&, const DistanceToLocalPlayer& p_to) override { Write(Metres(p_to.Distance)); }
    // A pin that has lost its distance must not go on showing the last one.
    void OnRemoved(UIEntity&, Removed<DistanceToLocalPlayer>) override { Write(""); }
    void Write(const std::string& p_text) { m_distance->SetText(p_text); }

    Part<Label> m_distance{*this, "Distance"};
};

struct PinAimedAtSettings {
    Times::Duration FadeDuration{6}, DelayToHide{30};
};
FIELDS(PinAimedAtSettings, FadeDuration, DelayToHide)

/// Shows the landmark that the pin stands for, not the pin's own entity.
class PinDistanceAimedAtView final : public GameView<PinAimedAtSettings, Tracking::AimedAt> {
    // The text fades in without delay but waits for DelayToHide before it fades out, so a short
    // look away doesn't take it from the player.
    void OnChanged(GameEntity&, const Tracking::AimedAt&) override { Fade(1, 0); }
    void OnRemoved(GameEntity&, Removed<Tracking::AimedAt>) override { Fade(0, Get().DelayToHide.Seconds()); }
    void Fade(float p_to, float p_delay) {
        m_tween = Tween::Sequence()
                      .AppendInterval(p_delay)
                      .Append(TweenAlpha(*m_group, p_to, Get().FadeDuration.Seconds()))
                      .BoundTo(Owner());
    }

    void OnUpdate() override {
        using WorldTransformComputer::GetWorldPosition;
        const GameEntity* player = Player();
        // The number goes on changing during the delay and the fade, and rests once the group is
        // invisible.
        if (!player || !m_group->IsVisible()) return;
        m_distance->SetText(Metres(Distance(GetWorldPosition(player), GetWorldPosition(&Entity()))));
    }

    Part<Label> m_distance{*this, "Distance"};
    Part<CanvasGroup> m_group{*this, "Distance"};
    RunningTween m_tween;
};

// Blends between the full pin and its miniature as the distance grows. Without PinMiniaturization
// or without a distance, the pin has its full size.
class PinMiniaturizationView final : public PinViewOf<DistanceToLocalPlayer> {
    void OnChanged(UIEntity& p_pin, const DistanceToLocalPlayer& p_to) override {
        if (!p_pin.Has<PinMiniaturization>()) return SetTransition(0);
        const auto [from, to] = p_pin.Get<PinMiniaturization>().TransitionDistances;
        // From 20 to 40, a distance of 30 gives 0.5. If both ends are nearly equal, there is
        // nothing to divide by, so the share jumps from 0 to 1 beyond that end.
        SetTransition(std::abs(to - from) < 0.001f ? p_to.Distance > to
                                                   : Clamp((p_to.Distance - from) / (to - from), 0, 1));
    }
    void OnRemoved(UIEntity&, Removed<DistanceToLocalPlayer>) override { SetTransition(0); }

    void SetTransition(float p_share) {
        Fade(m_miniature, p_share);
        m_fullSize->SetAlpha(1 - p_share);
        // With the same ends of 20 and 40, the full pin takes input below 35, where the share
        // reaches 0.75.
        m_fullSize->SetInteractable(p_share < 0.75f);
        // At a share of 1, the scale is 0.01 and not 0. The alpha makes the part disappear.
        m_fullSize->Owner().SetLocalScale(ONE * (1 - 0.99f * p_share));
    }

    OptionalPart<CanvasGroup> m_miniature{*this, "Miniature"};
    Part<CanvasGroup> m_fullSize{*this, "FullSize"};
};

struct PinTimerSettings {
    float MaxRight = 162, MinRight = 1;  ///< how far the bar ends from its parent's right edge: empty, full
};
FIELDS(PinTimerSettings, MaxRight, MinRight)

class PinTimerProgressView final : public UIView<PinTimerSettings> {
    // Sets the bar at once, so the width from the template doesn't show until the first update.
    void Initialize() override { OnUpdate(); }
    void OnUpdate() override {
        if (!IsLinked()) return;
        const auto* caption = Entity().TryGet<PinProgression>();
        // The label is set for a new term only, since this runs at each update. Without
        // PinProgression, the present text stays.
        if (caption && caption->ProgressionTerm != m_action->Get().Term)
            m_action->SetLocalizedString(caption->ProgressionTerm);
        // The timer belongs to the game entity that the pin refers to, not to the pin. If either
        // is missing, done is 0 and the bar is empty.
        const GameEntity* timed = Role().game.Find<Indices::Id>(Entity().GetOrDefault<UI::GameEntityRef>().EntityId);
        const auto* timer = timed ? timed->TryGet<Times::Timer>() : nullptr;
        const float done = timer ? Clamp(TimeHelpers::GetNormalizedTime(*timer, Role()), 0, 1) : 0;
        // With 162 and 1, a timer that is half done gives 81. A finished one would give 0 and is
        // held at 1.
        m_fill->SetRight(std::max(Get().MaxRight * (1 - done), Get().MinRight));
    }

    Part<Localization::LocalizedLabel> m_action{*this, "Action"};
    Part<RectTransform> m_fill{*this, "Fill"};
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
