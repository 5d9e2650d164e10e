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
#include "data/realm/Tracking.h"
#include "data/ui/Elements.h"
#include "data/world/Episodes.h"
#include "engine/input/Screen.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Label.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/pins/PinParts.h"
#include "presentation/ui/pins/Pins.h"
#include "presentation/ui/widgets/GradientImage.h"
#include "presentation/ui/widgets/ShownNames.h"

namespace Drovix::Pins {

using namespace Engine;
using Transforms::DistanceToLocalPlayer;

static std::string Metres(float p_distance) {
    return Localization::NumberText(std::to_string(std::lround(p_distance)) + "m");
}

struct PinLabelSettings {
    std::vector<PartName> Images, GradientImages;  ///< the parts that take its colours
    /// Shown for enemies, or for everybody else. They differ in shape, because not everybody can tell red from green.
    std::vector<PartName> EnemyParts, OtherParts;
};
FIELDS(PinLabelSettings, Images, GradientImages, EnemyParts, OtherParts)

class PinLabelView final : public UIView<PinLabelSettings, PinLabel> {
    void OnChanged(UIEntity&, const PinLabel& p_label) override {
        for (const std::string& part : Get().Images) Tint(PartOf<AGraphic>(Owner(), part), p_label.Color);
        for (const std::string& part : Get().GradientImages)
            PartOf<UI::GradientImage>(Owner(), part).SetPalette(p_label.Gradient);
        for (const std::string& part : Get().EnemyParts) PartOf<Object>(Owner(), part).SetActive(p_label.IsEnemy);
        for (const std::string& part : Get().OtherParts) PartOf<Object>(Owner(), part).SetActive(!p_label.IsEnemy);
        Fade(m_robot, p_label.IsMinion);
        Fade(m_player, !p_label.IsMinion);
        // Minions fight side by side: larger bars would lie on each other and look like one.
        if (m_healthBar) m_healthBar->SetLocalScale(ONE * (p_label.IsMinion ? 0.5f : 1));
    }

    OptionalPart<CanvasGroup> m_robot{*this, "Robot"}, m_player{*this, "Player"};
    OptionalPart<Object> m_healthBar{*this, "HealthBar"};
};

class PinTextUserView final : public PinViewOf<PinText> {
public:
    bool HasText() const { return !m_userName->Text().empty(); }
    bool IsShown() const { return m_canBeVisible && HasText(); }
    /// The width of the name on the screen, in pixels.
    float Width() const { return m_userName->Preferred(0) * m_userName->Owner().WorldScale().X; }
    void SetCanBeVisible(bool p_can) {
        if (std::exchange(m_canBeVisible, p_can) != p_can) UpdateVisibility();
    }

private:
    void OnChanged(UIEntity&, const PinText& p_text) override {
        m_userName->SetPlainText(p_text.Text.value_or(""));
        UpdateVisibility();
    }
    /// An inactive name leaves its room in the row to the others. One that is only transparent would not.
    void UpdateVisibility() { m_userName->Owner().SetActive(IsShown()); }

    Part<Label> m_userName{*this, "UserName"};
    bool m_canBeVisible = false;
};

static bool IsAiming(GameContext& p_game, const GameEntity& p_player) {
    const GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(p_game, p_player);
    return weapon && weapon->Is<Combat::Weapon::WeaponAiming>();
}

struct PinLabelRanges {
    float ExtremeCloseRange = 0, CloseRange = 0, MediumRange = 0, LongRange = 0;  ///< where each range ends
    float ScreenCenterRadius = 0;  ///< pixels of a screen that is 720 high
};
FIELDS(PinLabelRanges, ExtremeCloseRange, CloseRange, MediumRange, LongRange, ScreenCenterRadius)

/// Far players have a triangle, nearer ones a health bar, and the nearest ones their name. A player at whom you aim
/// counts as one range nearer. If names would cover each other, only the nearest is shown.
class PinLabelDistanceView final : public UIView<PinLabelRanges, UI::Displayable> {
    void OnChanged(UIEntity&, const UI::Displayable& p_display) override {
        if (!p_display.IsVisible) return;
        SetEnabled(true);
        // The small signs of others lie below the letters of a name.
        if (m_name && !m_name->IsShown()) Owner().SetSiblingIndex(0);
    }
    void OnUpdate() override {
        if (!IsLinked()) return;
        const GameEntity* player = Player();
        m_isInHQ = player && player->Is<Episodes::InHQ>();
        const bool isDisplayed = UI::IsDisplayed(&Entity());
        if (!isDisplayed || !m_body->IsActive()) {  // a button may lie on the body
            if (m_isInHQ) m_names.MakeWay();        // in a fight, the name must come back at once
            if (m_name) m_name->SetCanBeVisible(false);
            return SetEnabled(isDisplayed);  // most names of a crowd are hidden
        }
        const auto* known = Entity().TryGet<DistanceToLocalPlayer>();
        const float distance = known ? known->Distance : INFINITY;
        const bool isAimed = m_isAimed = player && IsAimedBy(*player);
        const bool isPerson = Entity().Has<PinLabel>() && !Entity().Get<PinLabel>().IsMinion;
        const PinLabelRanges& ends = Get();
        // The label of somebody who walks along a limit must not blink.
        const auto isWithin = [&](const OptionalPart<CanvasGroup>& p_part, float p_end) {
            return distance < p_end + (p_part && p_part->IsVisible() ? 2 : 0);
        };
        Fade(m_triangle, isPerson && isWithin(m_triangle, isAimed ? ends.LongRange : ends.MediumRange));
        const bool hasBar =
            m_healthBar && !m_isInHQ && isWithin(m_healthBar, isAimed ? ends.MediumRange : ends.CloseRange);
        const bool hasRoom =
            !m_name || UpdateName(distance, isAimed ? ends.CloseRange : ends.ExtremeCloseRange, isPerson, hasBar);
        // Without its name, the bar of a friend would lie on the name of another one.
        Fade(m_healthBar, hasBar && (hasRoom || !IsOfFriend()));
    }

    /// From afar only the player's level is shown, which takes no width. Returns false while another name is there.
    bool UpdateName(float p_distance, float p_range, bool p_isPerson, bool p_hasBar) {
        const bool wasShown = m_name->IsShown(), stays = wasShown && m_isInHQ && m_names.IsNew();
        const bool isNear = stays || p_distance < p_range + (wasShown ? 2 : 0);
        const float scale = Owner().WorldScale().X;
        const Rect pin = m_rect->WorldRect();
        // The name is at the top of the pin, and the health bar or the triangle below it.
        constexpr float LEVEL = 40, BAR = 104;
        const float width = isNear ? m_name->Width() + (12 + LEVEL) * scale : LEVEL * scale;
        const Vector2 size{std::max(width, p_hasBar ? BAR * scale : 0), p_hasBar || isNear ? pin.Height : 30 * scale};
        const Vector2 place{CenterOf(pin).X - size.X / 2, pin.YMax() - size.Y};
        const UI::ShownNames::Name own{this, p_distance, RectAt(place, size)};
        const bool hasRoom = (!isNear && !p_isPerson) || m_names.HaveRoomFor(own);
        const bool mayShow = isNear && hasRoom && m_name->HasText() && (wasShown || MayAppear(own, scale)) &&
                             IsWhole(own.Place, wasShown ? 10 * scale : 0);
        m_name->SetCanBeVisible((stays || mayShow) && m_names.Admit(own, m_isInHQ));
        if (m_isInHQ && wasShown && !m_name->IsShown()) m_names.MakeWay();
        if (!wasShown && m_name->IsShown()) {
            Owner().SetSiblingIndex(SIZE_MAX);
            if (m_isInHQ) KeepSteady(Entity());
        }
        Fade(m_level, stays || hasRoom);
        return hasRoom;
    }
    /// The people of a crowd walk: a name appears only where no other is close, so that it needn't make way at once.
    bool MayAppear(UI::ShownNames::Name p_name, float p_scale) {
        const float margin = m_isInHQ ? 60 * p_scale : 0;
        p_name.Place.X -= margin;
        p_name.Place.Width += 2 * margin;
        return m_names->HasRoomFor(p_name);
    }
    /// At the edge of the screen, a part of a name would read like another name. The level before it may be cut a
    /// little.
    static bool IsWhole(const Rect& p_name, float p_tolerance) {
        return p_name.X >= -p_tolerance && p_name.XMax() <= Screen::Width() + p_tolerance;
    }

    bool IsAimedBy(const GameEntity& p_player) const {
        if (!IsAiming(Role().game, p_player)) return false;
        const Vector3 place = Owner().WorldPosition();
        return Vector2{place.X - Screen::Width() / 2.f, place.Y - Screen::Height() / 2.f}.Length() <
               Get().ScreenCenterRadius * Screen::Height() / 720 * (m_isAimed ? 1.2f : 1);  // recoil moves the place
    }
    /// False for robots, who are nobody's friends.
    bool IsOfFriend() const {
        const GameEntity* owner = Role().game.Find<Indices::Id>(Entity().GetOrDefault<UI::GameEntityRef>().EntityId);
        return owner && owner->Is<Players::Player>() && !Entity().GetOrDefault<PinLabel>().IsEnemy;
    }

    UI::NamesBeside m_names{*this};
    Part<RectTransform> m_rect{*this};
    OptionalPart<PinTextUserView> m_name{*this};
    Part<Object> m_body{*this, "Body"};
    OptionalPart<CanvasGroup> m_triangle{*this, "Triangle"}, m_healthBar{*this, "HealthBar"}, m_level{*this, "Level"};
    bool m_isInHQ = false, m_isAimed = false;
};

/// Hides the sign of a landmark while somebody's name is at the same place on the screen. While the player shoots, the
/// sign is faint at the crosshair.
class PinBehindNamesView final : public PinViewOf<> {
    void OnUpdate() override {
        const float alpha = AlphaWhileAiming(Role().game, *m_rect);
        m_sign->SetAlpha(m_names.HaveRoomFor({this, INFINITY, m_rect->WorldRect()}) ? alpha : 0);
    }
    UI::NamesBeside m_names{*this};
    Part<RectTransform> m_rect{*this};
    Part<CanvasGroup> m_sign{*this, "Sign"};
};

/// When two such pins are at the same place on the screen, only the nearer one is shown. Names make room for it.
class PinBeforeNamesView final : public PinViewOf<> {
    void OnUpdate() override {
        const auto* to = IsLinked() ? Entity().TryGet<DistanceToLocalPlayer>() : nullptr;
        if (!to || !UI::IsDisplayed(&Entity())) return;
        constexpr double BEFORE_ALL_NAMES = -1000;
        const Rect pin = m_rect->WorldRect();  // its sides are empty
        const Rect area = RectAt({pin.X + pin.Width / 4, pin.Y}, {pin.Width / 2, pin.Height});
        const UI::ShownNames::Name own{this, BEFORE_ALL_NAMES + to->Distance, area};
        m_sign->SetAlpha(m_names.MayShow(own) ? 1 : 0);
    }

    UI::NamesBeside m_names{*this};
    Part<RectTransform> m_rect{*this};
    Part<CanvasGroup> m_sign{*this, "Sign"};
};

class PinLevelView final : public PinViewOf<PinLevel> {
    void OnChanged(UIEntity&, const PinLevel& p_level) override {
        m_level->SetAlpha(p_level.Level >= 1);
        m_level->Owner().SetActive(p_level.Level >= 1);
        m_text->SetText(p_level.Level >= 1 ? std::to_string(p_level.Level) : "");
    }

    Part<CanvasGroup> m_level{*this, "Level"};
    Part<Label> m_text{*this, "Level/Text"};
};

/// Friends often lie side by side. Only the nearest distance is shown then, since two would be unreadable.
class PinDistanceLabelView final : public PinViewOf<DistanceToLocalPlayer> {
    void OnChanged(UIEntity&, const DistanceToLocalPlayer& p_to) override { Write(Metres(p_to.Distance)); }
    void OnRemoved(UIEntity&, Removed<DistanceToLocalPlayer>) override { Write(""); }
    void Write(const std::string& p_text) { m_distance->SetText(p_text); }

    void OnUpdate() override {
        const auto* to = IsLinked() ? Entity().TryGet<DistanceToLocalPlayer>() : nullptr;
        if (!to || !UI::IsDisplayed(&Entity())) return;
        const Vector3 place = m_distance->Owner().WorldPosition();
        const Vector2 size = Vector2{60, 24} * m_distance->Owner().WorldScale().X;
        const UI::ShownNames::Name own{this, to->Distance, RectAt(Vector2{place.X, place.Y} - size / 2, size)};
        m_distance->SetEnabled(m_distance->Owner().IsActiveInScene() && m_names.MayShow(own));
    }

    Part<Label> m_distance{*this, "Distance"};
    UI::NamesBeside m_names{*this};
};

struct PinAimedAtSettings {
    Times::Duration FadeDuration{6}, DelayToHide{30};
};
FIELDS(PinAimedAtSettings, FadeDuration, DelayToHide)

/// Shows the landmark that the pin stands for, not the pin's own entity.
class PinDistanceAimedAtView final : public GameView<PinAimedAtSettings, Tracking::AimedAt> {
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
        if (!player || !m_group->IsVisible()) return;
        m_distance->SetText(Metres(Distance(GetWorldPosition(player), GetWorldPosition(&Entity()))));
    }

    Part<Label> m_distance{*this, "Distance"};
    Part<CanvasGroup> m_group{*this, "Distance"};
    RunningTween m_tween;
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
        Fade(m_miniature, p_share);
        m_fullSize->SetAlpha(1 - p_share);
        m_fullSize->SetInteractable(p_share < 0.75f);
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
    void Initialize() override { OnUpdate(); }
    void OnUpdate() override {
        if (!IsLinked()) return;
        const auto* caption = Entity().TryGet<PinProgression>();
        if (caption && caption->ProgressionTerm != m_action->Get().Term)
            m_action->SetLocalizedString(caption->ProgressionTerm);
        const GameEntity* timed = Role().game.Find<Indices::Id>(Entity().GetOrDefault<UI::GameEntityRef>().EntityId);
        const auto* timer = timed ? timed->TryGet<Times::Timer>() : nullptr;
        const float done = timer ? Clamp(TimeHelpers::GetNormalizedTime(*timer, Role()), 0, 1) : 0;
        m_fill->SetRight(std::max(Get().MaxRight * (1 - done), Get().MinRight));
    }

    Part<Localization::LocalizedLabel> m_action{*this, "Action"};
    Part<RectTransform> m_fill{*this, "Fill"};
};

}

LISTED(Pins::PinLabelView)
LISTED(Pins::PinTextUserView)
LISTED(Pins::PinLabelDistanceView)
LISTED(Pins::PinBehindNamesView)
LISTED(Pins::PinBeforeNamesView)
LISTED(Pins::PinLevelView)
LISTED(Pins::PinDistanceLabelView)
LISTED(Pins::PinDistanceAimedAtView)
LISTED(Pins::PinMiniaturizationView)
LISTED(Pins::PinTimerProgressView)
