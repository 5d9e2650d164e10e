// Buttons to take an item, to use it and to put it away. They only send inputs.
#include "core/components/AssetComponents.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Attacks.h"
#include "data/combat/CombatUI.h"
#include "data/combat/Health.h"
#include "data/realm/Tracking.h"
#include "engine/Loop.h"
#include "engine/input/Touches.h"
#include "presentation/combat/Controls.h"
#include "presentation/combat/HeldButton.h"

namespace Drovix::Holdables {

using namespace CombatViews;
using enum EHoldableFocusBehaviour;

// Turns taps and holds on the item buttons into inputs, and reads the look of those buttons back
// from entities. The overlay view follows one item: its focus button either toggles on a click or
// is polled as a hold, depending on the item's behaviour. The tool buttons share two helpers, one
// that chooses between taking and dropping a tool and one that fades the icon. Sorting an item
// into a kind of tool decides whether "Drop" is offered and which tool slot is highlighted.
enum class EHoldableTool : int32_t { None = 0, Map = 1, Weapon = 2, Polaroid = 5, Radio = 6 };
VALUES(EHoldableTool, None, Map, Weapon, Polaroid, Radio)

static EHoldableTool GetHoldableToolType(const GameEntity& p_item) {
    using namespace Combat::Weapon;
    // The first match wins, so a map that also had a weapon's component would still count as a
    // map.
    if (p_item.Is<Tracking::Map>()) return EHoldableTool::Map;
    if (p_item.Has<WeaponRange>() || p_item.Has<WeaponMelee>()) return EHoldableTool::Weapon;
    if (p_item.Has<Polaroid>()) return EHoldableTool::Polaroid;
    return p_item.Is<WalkieTalkie>() ? EHoldableTool::Radio : EHoldableTool::None;
}

struct HoldableOverlaySettings {
    // Limits only the toggle; a button that is held is not slowed by it.
    Times::Duration ButtonClickCooldown;
};
FIELDS(HoldableOverlaySettings, ButtonClickCooldown)

class HoldableOverlayView final : public GameView<HoldableOverlaySettings, Holdable, HoldableInFocus> {
    void OnAwake() override {
        Listen(m_focus->OnClick, this, &HoldableOverlayView::ToggleFocus);
        Listen(m_drop->OnClick, this, &HoldableOverlayView::Drop);
        Listen(m_cancel->OnClick, this, &HoldableOverlayView::CancelShot);
        // FollowHold runs on the hold's own signal and again in each update, because the focus can
        // also change without a touch.
        m_hold.Connect([this] { FollowHold(); });
    }
    // Without an entity FollowHold returns early and asks the hold nothing more, so the hold must
    // be ended here.
    void OnUnlinked() override { m_hold.Stop(); }
    void OnUpdate() override { FollowHold(); }

    void OnChanged(GameEntity& p_item, const Holdable&) override {
        const bool hasButton =
            Behaviour() == FocusToggleButton || Behaviour() == EHoldableFocusBehaviour::FocusHoldButton;
        m_focusSlot->Display(hasButton);
        // There is no "Drop" for a weapon, because the player would get it back at once. The screens of the camera and
        // the map have buttons of their own.
        const EHoldableTool tool = GetHoldableToolType(p_item);
        m_dropGroup->Display(tool == EHoldableTool::None || tool == EHoldableTool::Radio);
        // Needed here too, because a changed Holdable may bring other icons while the focus stays
        // as it was.
        UpdateFocusIcon();
    }
    void OnChanged(GameEntity&, const HoldableInFocus&) override { UpdateFocusIcon(); }
    void OnRemoved(GameEntity&, Removed<HoldableInFocus>) override { UpdateFocusIcon(); }

    void UpdateFocusIcon() {
        // The focus may be removed from an entity that has no Holdable; the icon then keeps its
        // last sprite.
        if (const auto* item = Entity().TryGet<Holdable>())
            m_focusIcon->SetSprite(IsInFocus() ? item->StopFocusIcon : item->FocusIcon);
    }

    void ToggleFocus() {
        // The same button also serves items that are held down, whose clicks must not toggle a
        // second time. With a cooldown of 0.5 s, a click at 10.0 blocks one at 10.3, which is
        // dropped and not queued, and one at 10.5 counts again.
        if (Behaviour() != FocusToggleButton || Engine::GameTime() < m_nextClickTime) return;
        m_nextClickTime = Engine::GameTime() + Get().ButtonClickCooldown.Seconds();
        CreateInput<Inputs::ToggleHoldableFocus>(Role());
    }
    void FollowHold() {
        using enum HeldButton::EInput;
        if (!IsLinked() || Behaviour() != EHoldableFocusBehaviour::FocusHoldButton) return;
        const auto input = m_hold.WhatToSend(Role(), Entity(), IsInFocus());
        if (input == None) return;
        // A ranged weapon gets its own cancel input and returns before the toggle and before
        // FiresAtOnce, so a weapon that shoots on release is not asked to shoot here. For other
        // items a cancel goes on to the toggle.
        if (input == Cancel && Entity().Has<Combat::Weapon::WeaponRange>())
            return CreateInput<Combat::Weapon::Input::CancelWeaponRangeCharging>(Role());
        CreateInput<Inputs::ToggleHoldableFocus>(Role());
        if (FiresAtOnce(input == Start)) RequestAttack(Role(), &Entity());
    }
    /// True when the button must also ask for the shot: the weapon itself would ask only after the tick that raises or
    /// lowers it.
    bool FiresAtOnce(bool p_isDown) const {
        using namespace Combat::Weapon;
        const auto* mode = Entity().TryGet<WeaponRangeShootMode>();
        const auto* hold = Entity().TryGet<HoldAttackSettings>();
        if (!mode || Entity().Has<WeaponReloading>()) return false;
        // On the way down, only the Hold mode with a negative delay qualifies: -1 tick asks for
        // the shot, 0 or 5 ticks do not. On the way up, only the Release mode does, whatever the
        // delay is.
        return p_isDown ? mode->ShootMode == ERangeWeaponShootMode::Hold && hold && hold->Delay.Ticks < 0
                        : mode->ShootMode == ERangeWeaponShootMode::Release;
    }
    // Ends the hold first and then evaluates it at once, so that the resulting input needn't wait
    // for the next update.
    void CancelShot() {
        m_hold.Stop();
        FollowHold();
    }
    void Drop() { CreateInput<Inputs::DropHoldable>(Role()); }

    bool IsInFocus() const { return Entity().Is<HoldableInFocus>(); }
    // Falls back to a default Holdable, so callers needn't check whether the component is there.
    EHoldableFocusBehaviour Behaviour() const { return Entity().GetOrDefault<Holdable>().FocusBehaviour; }

    Part<Image> m_focusIcon{*this, "Focus/Icon"};
    Part<DrovButtonBase> m_focus{*this, "Focus"}, m_drop{*this, "Drop"}, m_cancel{*this, "Cancel"};
    Part<CanvasGroup> m_focusSlot{*this, "FocusSlot"};
    // The same object as m_drop: the button reports the clicks, the group shows or hides it.
    Part<CanvasGroup> m_dropGroup{*this, "Drop"};
    // Shares its object with m_focus, which is why ToggleFocus and FollowHold each check the
    // behaviour before they send.
    HeldButton m_hold{*this, "Focus"};
    double m_nextClickTime = 0;  // not a tick: the next server's clock may be hours behind
};

struct UnusableSettings {
    AssetReference UnusableSfx;
};
FIELDS(UnusableSettings, UnusableSfx)

class HoldableUnusableView final : public GameView<UnusableSettings, HoldableUnusable> {
    void Initialize() override {
        // FingerDown reads the entity without checking the link, so the subscription must not
        // outlast it.
        WhileLinked(Engine::Touches::OnFingerDown.Subscribe(this, &HoldableUnusableView::FingerDown));
    }

    void OnChanged(GameEntity&, const HoldableUnusable&) override { Offer(false); }
    void OnRemoved(GameEntity&, Removed<HoldableUnusable>) override { Offer(true); }
    // Fades the button instead of hiding it, so that a finger can still land on it and get the
    // sound from FingerDown.
    void Offer(bool p_isUsable) {
        m_focusGroup->SetAlpha(p_isUsable ? 1 : 0.33f);
        m_focusButton->SetInteractable(p_isUsable, false);
    }

    void FingerDown(Engine::Finger& p_finger) {
        // Works on the raw touch, since Offer has made the button not interactable. Only a finger
        // that started on this very object counts, not one that slid onto it.
        if (Entity().Is<HoldableUnusable>() && p_finger.StartElement.Get() == m_focus.Get())
            PlaySound(Get().UnusableSfx);
    }

    Part<Object> m_focus{*this, "Focus"};
    Part<CanvasGroup> m_focusGroup{*this, "Focus"};
    Part<DrovButtonBase> m_focusButton{*this, "Focus"};
};

// Makes a tool button work both ways: it puts the tool away if that tool is in the hand, and
// otherwise asks for it. Tools are compared by the key of their template, so an item without a
// template instance counts as a different one.
static void UseOrDropTool(Contexts& p_role, const AssetReference& p_tool) {
    const GameEntity* player = LocalPlayerOf(p_role.game);
    if (!player) return;
    const GameEntity* held = LocalItem(p_role.game);
    const auto* made = held ? held->TryGet<Templates::EntityTemplateInstance>() : nullptr;
    if (made && made->Id == p_tool.RuntimeKey())
        CreateInput<Inputs::DropHoldable>(p_role);
    else
        CreateInput<Inputs::GrabHoldableTool>(p_role, {p_tool.RuntimeKey()});
}

/// A player who carries an item that is no tool can't take a tool. So its icon is faint.
static void ShowWhetherToTake(GameContext& p_game, Image& p_icon) {
    const GameEntity* held = LocalItem(p_game);
    // The item may not have its HoldableTool yet while its template loads, so the icon keeps its
    // present alpha until that is known.
    if (held && held->Has<Templates::EntityTemplateLoading>()) return;
    // Only the look changes; a click on a faint icon still creates its input.
    p_icon.SetAlpha(!held || held->Is<HoldableTool>() ? 1 : 0.33f);
}

struct ToolButtonSettings {
    PartName Button;
    AssetReference ToolEntityTemplate;
    Times::Duration Cooldown{15};
};
FIELDS(ToolButtonSettings, Button, ToolEntityTemplate, Cooldown)

class GrabHoldableToolButtonView final : public UIView<ToolButtonSettings> {
    void OnAwake() override { Listen(m_button->OnClick, this, &GrabHoldableToolButtonView::Click); }

    void Click() {
        UseOrDropTool(Role(), Get().ToolEntityTemplate);
        // Locks the button after either input, without waiting for an answer, so taking and
        // putting away are both spaced by Cooldown.
        m_button->SetInteractable(false, false);
        Later(Get().Cooldown.Seconds(), [this] { m_button->SetInteractable(true); });
    }

    void OnUpdate() override {
        if (Player()) ShowWhetherToTake(Game(), *m_icon);
    }

    Part<DrovButtonBase> m_button{*this, &Settings::Button};
    // The path depends on the settings, so a function builds it: the button "Map" has its icon at
    // "Map/Icon".
    Part<Image> m_icon{*this, [this] { return Get().Button + "/Icon"; }};
};

struct ToolInUseSettings {
    PartName Slot;  ///< the object around the button, with a canvas group and the image that gets the colours
    // With None, the slot would light up for a held item that is no tool, but not for an empty
    // hand.
    EHoldableTool HoldableTool = EHoldableTool::None;
    Color InUseColor, DisabledColor;
};
FIELDS(ToolInUseSettings, Slot, HoldableTool, InUseColor, DisabledColor)

class HoldableToolButtonInUseView final : public UIView<ToolInUseSettings> {
    // Must be read before the first update, which overwrites the colour of the image.
    void OnAwake() override { m_baseColor = m_rim->GetColor(); }
    void OnUpdate() override {
        if (!Player()) return;
        const bool isDown = Player()->Has<Combat::Damages::KnockedOut>();
        const GameEntity* held = LocalItem(Game());
        const bool isInUse = held && GetHoldableToolType(*held) == Get().HoldableTool;
        m_slot->SetInteractable(!isDown);
        m_slot->SetAlpha(isDown ? 0.5f : 1);
        // Being knocked out comes before being in use: a player who is down with the tool in hand
        // sees DisabledColor, not InUseColor.
        m_rim->SetColor(isDown ? Get().DisabledColor : isInUse ? Get().InUseColor : m_baseColor);
    }

    Part<Image> m_rim{*this, &Settings::Slot};
    Part<CanvasGroup> m_slot{*this, &Settings::Slot};
    Color m_baseColor;
};

struct PolaroidButtonSettings {
    AssetReference ToolEntityTemplate;
};
FIELDS(PolaroidButtonSettings, ToolEntityTemplate)

class PolaroidButtonView final : public UIView<PolaroidButtonSettings> {
    void OnAwake() override { Listen(m_toggle->OnClick, this, &PolaroidButtonView::Click); }
    void Click() { UseOrDropTool(Role(), Get().ToolEntityTemplate); }
    void OnUpdate() override {
        if (!IsLinked()) return;
        // The toggle follows the open menu and not the click, so it doesn't claim a camera that
        // never came.
        m_toggle->UpdateState(Role().uI.Is<UI::PolaroidMenu>());
        if (Player()) ShowWhetherToTake(Game(), *m_icon);
    }

    Part<DrovButtonToggle> m_toggle{*this, "Camera"};
    Part<Image> m_icon{*this, "Camera/Icon"};
};

}

LISTED(Holdables::HoldableOverlayView)
LISTED(Holdables::HoldableUnusableView)
LISTED(Holdables::GrabHoldableToolButtonView)
LISTED(Holdables::HoldableToolButtonInUseView)
LISTED(Holdables::PolaroidButtonView)
