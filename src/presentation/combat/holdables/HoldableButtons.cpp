// Buttons to take an item, to use it and to put it away. They only send inputs.
#include "core/components/AssetComponents.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Attacks.h"
#include "data/combat/CombatUI.h"
#include "data/combat/Health.h"
#include "data/realm/Tracking.h"
#include "data/replication/Snapshots.h"
#include "engine/Loop.h"
#include "engine/input/Input.h"
#include "engine/input/Touches.h"
#include "presentation/combat/Controls.h"
#include "presentation/ui/elements/Displayables.h"

namespace Drovix::Holdables {

using namespace CombatViews;
using enum EHoldableFocusBehaviour;

enum class EHoldableTool : int32_t { None = 0, Map = 1, Weapon = 2, Polaroid = 5, Radio = 6 };
VALUES(EHoldableTool, None, Map, Weapon, Polaroid, Radio)

static EHoldableTool GetHoldableToolType(const GameEntity& p_item) {
    using namespace Combat::Weapon;
    if (p_item.Is<Tracking::Map>()) return EHoldableTool::Map;
    if (p_item.Has<WeaponRange>() || p_item.Has<WeaponMelee>()) return EHoldableTool::Weapon;
    if (p_item.Has<Polaroid>()) return EHoldableTool::Polaroid;
    return p_item.Is<WalkieTalkie>() ? EHoldableTool::Radio : EHoldableTool::None;
}

struct HoldableOverlaySettings {
    Times::Duration ButtonClickCooldown;
};
FIELDS(HoldableOverlaySettings, ButtonClickCooldown)

class HoldableOverlayView final : public GameView<HoldableOverlaySettings, Holdable, HoldableInFocus> {
    void OnAwake() override {
        Listen(m_focus->OnClick, this, &HoldableOverlayView::ToggleFocus);
        Listen(m_focus->OnFingerDown, this, &HoldableOverlayView::HoldFocus<true>);
        Listen(m_focus->OnFingerUp, this, &HoldableOverlayView::HoldFocus<false>);
        Listen(m_drop->OnClick, this, &HoldableOverlayView::Drop);
    }

    void OnChanged(GameEntity& p_item, const Holdable&) override {
        const bool hasButton =
            Behaviour() == FocusToggleButton || Behaviour() == EHoldableFocusBehaviour::FocusHoldButton;
        m_focusSlot->Display(hasButton);
        // There is no "Drop" for a weapon, because the player would get it back at once. The screens of the camera and
        // the map have buttons of their own.
        const EHoldableTool tool = GetHoldableToolType(p_item);
        m_dropGroup->Display(tool == EHoldableTool::None || tool == EHoldableTool::Radio);
        UpdateFocusIcon();
    }
    void OnChanged(GameEntity&, const HoldableInFocus&) override { UpdateFocusIcon(); }
    void OnRemoved(GameEntity&, Removed<HoldableInFocus>) override { UpdateFocusIcon(); }

    void UpdateFocusIcon() {
        if (const auto* item = Entity().TryGet<Holdable>())
            m_focusIcon->SetSprite(IsInFocus() ? item->StopFocusIcon : item->FocusIcon);
    }

    void ToggleFocus() {
        if (Behaviour() != FocusToggleButton || Engine::GameTime() < m_nextClickTime) return;
        m_nextClickTime = Engine::GameTime() + Get().ButtonClickCooldown.Seconds();
        CreateInput<Inputs::ToggleHoldableFocus>(Role());
    }
    template <bool IS_DOWN>
    void HoldFocus() {
        if (Behaviour() != EHoldableFocusBehaviour::FocusHoldButton) return;
        m_isHeld = IS_DOWN;
        m_pressedTick = Now();
        m_letGoTick = IS_DOWN ? std::nullopt : std::optional(Now());
        m_letGoItem = Entity().Get<Id>().Value;
        if (IsInFocus() == IS_DOWN) return;
        // Another window has taken the focus, so nobody has let go of the string.
        if (!IS_DOWN && !Engine::Input::HasFocus()) return CancelShot();
        CreateInput<Inputs::ToggleHoldableFocus>(Role());
        if (FiresAtOnce(IS_DOWN)) RequestAttack(Role(), &Entity());
    }
    /// True when the button must also ask for the shot: the weapon itself would ask only after the tick that raises or
    /// lowers it.
    bool FiresAtOnce(bool p_isDown) const {
        using namespace Combat::Weapon;
        const auto* mode = Entity().TryGet<WeaponRangeShootMode>();
        const auto* hold = Entity().TryGet<HoldAttackSettings>();
        if (!mode || Entity().Has<WeaponReloading>()) return false;
        return p_isDown ? mode->ShootMode == ERangeWeaponShootMode::Hold && hold && hold->Delay.Ticks < 0
                        : mode->ShootMode == ERangeWeaponShootMode::Release;
    }
    /// Repeats an input that was lost. The server corrects the client only later, and until then the weapon would fire
    /// by itself.
    void OnUpdate() override {
        constexpr uint32_t LATEST_CORRECTION = 60;
        if (IsLinked()) StopBehindMenu();
        // If the press was lost, a rifle would stay silent until the next one.
        const bool isSilent = IsLinked() && m_isHeld && !IsInFocus() && Now() >= m_pressedTick + ROUND_TRIP;
        if (isSilent && FiresAtOnce(true) && !Drovix::UI::IsMenuOpen(Role().uI)) return HoldFocus<true>();
        if (!IsLinked() || !m_letGoTick || Now() < *m_letGoTick + ROUND_TRIP) return;
        if (!IsNewTick()) return;
        if (IsInFocus() && Behaviour() == EHoldableFocusBehaviour::FocusHoldButton)
            // The server may already have had the next weapon when the button was let go. Nobody has aimed that one.
            m_letGoItem == Entity().Get<Id>().Value ? HoldFocus<false>() : CancelShot();
        else if (Game().UniqueOrDefault<Networking::Snapshots::LastSnapshotAppliedTick>().Value >
                 *m_letGoTick + LATEST_CORRECTION)
            m_letGoTick.reset();  // not by the clock: without a connection, no correction can come
    }
    /// A button that is still held must be pressed again for the next weapon, and for the same one after a revival.
    void OnUnlinked() override { m_isHeld = false; }
    /// A key or another finger may open a menu while the button is held. Nobody can aim behind it.
    void StopBehindMenu() {
        if (!m_isHeld || !IsInFocus() || !Entity().Has<Combat::Weapon::WeaponRange>()) return;
        if (!Drovix::UI::IsMenuOpen(Role().uI)) return;
        m_isHeld = false;
        m_letGoTick = Now();
        m_letGoItem = 0;  // if this input is lost, the shot is cancelled again, and not released
        CancelShot();
    }
    void CancelShot() {
        if (Entity().Has<Combat::Weapon::WeaponRange>())
            CreateInput<Combat::Weapon::Input::CancelWeaponRangeCharging>(Role());
        else
            CreateInput<Inputs::ToggleHoldableFocus>(Role());
    }
    void Drop() { CreateInput<Inputs::DropHoldable>(Role()); }

    bool IsInFocus() const { return Entity().Is<HoldableInFocus>(); }
    EHoldableFocusBehaviour Behaviour() const { return Entity().GetOrDefault<Holdable>().FocusBehaviour; }

    Part<Image> m_focusIcon{*this, "Focus/Icon"};
    Part<DrovButtonBase> m_focus{*this, "Focus"};
    Part<DrovButtonBase> m_drop{*this, "Drop"};
    Part<CanvasGroup> m_focusSlot{*this, "FocusSlot"};
    Part<CanvasGroup> m_dropGroup{*this, "Drop"};
    double m_nextClickTime = 0;  // not a tick: the next server's clock may be hours behind
    bool m_isHeld = false;
    uint32_t m_pressedTick = 0;
    std::optional<uint32_t> m_letGoTick;
    uint32_t m_letGoItem = 0;  // the item in the hand at that moment
};

struct UnusableSettings {
    AssetReference UnusableSfx;
};
FIELDS(UnusableSettings, UnusableSfx)

class HoldableUnusableView final : public GameView<UnusableSettings, HoldableUnusable> {
    void Initialize() override {
        WhileLinked(Engine::Touches::OnFingerDown.Subscribe(this, &HoldableUnusableView::FingerDown));
    }

    void OnChanged(GameEntity&, const HoldableUnusable&) override { Offer(false); }
    void OnRemoved(GameEntity&, Removed<HoldableUnusable>) override { Offer(true); }
    void Offer(bool p_isUsable) {
        m_focusGroup->SetAlpha(p_isUsable ? 1 : 0.33f);
        m_focusButton->SetInteractable(p_isUsable, false);
    }

    void FingerDown(Engine::Finger& p_finger) {
        if (Entity().Is<HoldableUnusable>() && p_finger.StartElement.Get() == m_focus.Get())
            PlaySound(Get().UnusableSfx);
    }

    Part<Object> m_focus{*this, "Focus"};
    Part<CanvasGroup> m_focusGroup{*this, "Focus"};
    Part<DrovButtonBase> m_focusButton{*this, "Focus"};
};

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
    if (held && held->Has<Templates::EntityTemplateLoading>()) return;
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
        m_button->SetInteractable(false, false);
        Later(Get().Cooldown.Seconds(), [this] { m_button->SetInteractable(true); });
    }

    void OnUpdate() override {
        if (Player()) ShowWhetherToTake(Game(), *m_icon);
    }

    Part<DrovButtonBase> m_button{*this, &Settings::Button};
    Part<Image> m_icon{*this, [this] { return Get().Button + "/Icon"; }};
};

struct ToolInUseSettings {
    PartName Slot;  ///< the object around the button, with a canvas group and the image that gets the colours
    EHoldableTool HoldableTool = EHoldableTool::None;
    Color InUseColor, DisabledColor;
};
FIELDS(ToolInUseSettings, Slot, HoldableTool, InUseColor, DisabledColor)

class HoldableToolButtonInUseView final : public UIView<ToolInUseSettings> {
    void OnAwake() override { m_baseColor = m_rim->GetColor(); }
    void OnUpdate() override {
        if (!Player()) return;
        const bool isDown = Player()->Has<Combat::Damages::KnockedOut>();
        const GameEntity* held = LocalItem(Game());
        const bool isInUse = held && GetHoldableToolType(*held) == Get().HoldableTool;
        m_slot->SetInteractable(!isDown);
        m_slot->SetAlpha(isDown ? 0.5f : 1);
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
