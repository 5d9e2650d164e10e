// Buttons to take an item, to use it and to put it away. They only send inputs.
#include "core/components/AssetComponents.h"
#include "data/combat/Aiming.h"
#include "data/combat/Attacks.h"
#include "data/combat/CombatUI.h"
#include "data/combat/Health.h"
#include "data/realm/Tracking.h"
#include "engine/input/Touches.h"
#include "presentation/combat/Controls.h"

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
        DrovButtonBase& focus = ButtonIn(*this, "Focus");
        Listen(focus.OnClick, this, &HoldableOverlayView::FocusToogleButton);
        Listen(focus.OnFingerDown, this, &HoldableOverlayView::FocusHoldButton<true>);
        Listen(focus.OnFingerUp, this, &HoldableOverlayView::FocusHoldButton<false>);
        Listen(ButtonIn(*this, "Drop").OnClick, this, &HoldableOverlayView::Drop);
    }

    void OnChanged(GameEntity& p_item, const Holdable&) override {
        const bool hasButton =
            Behaviour() == FocusToggleButton || Behaviour() == EHoldableFocusBehaviour::FocusHoldButton;
        GroupIn(*this, "FocusSlot").Display(hasButton);
        // There is no "Drop" for a weapon, because the player would get it back at once, or for the camera, because its
        // menu has its own button.
        GroupIn(*this, "Drop").Display(GetHoldableToolType(p_item) != EHoldableTool::Weapon && !p_item.Has<Polaroid>());
        UpdateFocusIcon();
    }
    void OnChanged(GameEntity&, const HoldableInFocus&) override { UpdateFocusIcon(); }
    void OnRemoved(GameEntity&, Removed<HoldableInFocus>) override { UpdateFocusIcon(); }

    void UpdateFocusIcon() {
        if (const auto* item = Entity().TryGet<Holdable>())
            Named<Image>(Owner(), "Focus/Icon").SetSprite(IsInFocus() ? item->StopFocusIcon : item->FocusIcon);
    }

    void FocusToogleButton() {
        if (Behaviour() != FocusToggleButton || m_nextAvailableClickTick >= Now()) return;
        m_nextAvailableClickTick = Now() + Get().ButtonClickCooldown.Ticks;
        Role().Inputs->Create<Inputs::ToggleHoldableFocus>();
    }
    template <bool IS_DOWN>
    void FocusHoldButton() {
        if (Behaviour() != EHoldableFocusBehaviour::FocusHoldButton) return;
        m_letGoTick = IS_DOWN ? std::nullopt : std::optional(Now());
        if (IsInFocus() != IS_DOWN) Role().Inputs->Create<Inputs::ToggleHoldableFocus>();
    }
    /// If an input is lost, the server corrects the client only later, and until then the weapon would fire by itself.
    void OnUpdate() override {
        constexpr uint32_t ROUND_TRIP = 15, LATEST_CORRECTION = 60;
        if (!IsLinked() || !m_letGoTick || Now() < *m_letGoTick + ROUND_TRIP) return;
        if (Now() > *m_letGoTick + LATEST_CORRECTION)
            m_letGoTick.reset();
        else if (IsInFocus())
            FocusHoldButton<false>();
    }
    void Drop() { Role().Inputs->Create<Inputs::DropHoldable>(); }

    bool IsInFocus() const { return Entity().Is<HoldableInFocus>(); }
    EHoldableFocusBehaviour Behaviour() const {
        return Entity().Has<Holdable>() ? Entity().Get<Holdable>().FocusBehaviour : NoFocus;
    }

    uint32_t m_nextAvailableClickTick = 0;
    std::optional<uint32_t> m_letGoTick;
};

struct UnusableSettings {
    AssetReference UnusableSfx;
};
FIELDS(UnusableSettings, UnusableSfx)

class HoldableUnusableView final : public GameView<UnusableSettings, HoldableUnusable> {
    void Initialize() override { Engine::Touches::OnFingerDown += {this, &HoldableUnusableView::FingerDown}; }
    void OnUnlinked() override { Engine::Touches::OnFingerDown -= {this, &HoldableUnusableView::FingerDown}; }

    void OnChanged(GameEntity&, const HoldableUnusable&) override { Offer(false); }
    void OnRemoved(GameEntity&, Removed<HoldableUnusable>) override { Offer(true); }
    void Offer(bool p_isUsable) {
        GroupIn(*this, "Focus").SetAlpha(p_isUsable ? 1 : 0.33f);
        ButtonIn(*this, "Focus").SetInteractable(p_isUsable, false);
    }

    void FingerDown(Engine::Finger& p_finger) {
        if (Entity().Is<HoldableUnusable>() && p_finger.StartElement.Get() == &Part(Owner(), "Focus"))
            PlaySound(Get().UnusableSfx);
    }
};

static void UseOrDropTool(Contexts& p_role, const AssetReference& p_tool) {
    const GameEntity* player = p_role.game.UniqueEntity<LocalPlayer>();
    if (!player) return;
    const GameEntity* held = LocalItem(p_role.game);
    const auto* made = held ? held->TryGet<Templates::EntityTemplateInstance>() : nullptr;
    if (made && made->Id == p_tool.RuntimeKey())
        p_role.Inputs->Create<Inputs::DropHoldable>();
    else
        p_role.Inputs->Create<Inputs::GrabHoldableTool>({p_tool.RuntimeKey()});
}

struct ToolButtonSettings {
    PartName Button;
    AssetReference ToolEntityTemplate;
    Times::Duration Cooldown{15};
};
FIELDS(ToolButtonSettings, Button, ToolEntityTemplate, Cooldown)

class GrabHoldableToolButtonView final : public UIView<ToolButtonSettings> {
    void OnAwake() override {
        m_button = FindPart<DrovButtonBase>(Owner(), Get().Button);
        if (!m_button) return JDebug::LogError("Button is null for " + Owner().Name());
        Listen(m_button->OnClick, this, &GrabHoldableToolButtonView::Click);
    }

    void Click() {
        UseOrDropTool(Role(), Get().ToolEntityTemplate);
        m_button->SetInteractable(false, false);
        Later(Get().Cooldown.Seconds(), [this] { m_button->SetInteractable(true); });
    }

    /// A player who carries an item that is no tool can't take a tool.
    void OnUpdate() override {
        if (!m_button || !Player()) return;
        const GameEntity* held = LocalItem(Game());
        if (held && held->Has<Templates::EntityTemplateLoading>()) return;
        Named<Image>(m_button->Owner(), "Icon").SetAlpha(!held || held->Is<HoldableTool>() ? 1 : 0.33f);
    }

    Ref<DrovButtonBase> m_button;
};

struct ToolInUseSettings {
    PartName Slot;  ///< the object around the button, with a canvas group and the image that gets the colours
    EHoldableTool HoldableTool = EHoldableTool::None;
    Color InUseColor, DisabledColor;
};
FIELDS(ToolInUseSettings, Slot, HoldableTool, InUseColor, DisabledColor)

class HoldableToolButtonInUseView final : public UIView<ToolInUseSettings> {
    void OnAwake() override { m_baseColor = Rim().GetColor(); }
    void OnUpdate() override {
        if (!Player()) return;
        const bool isDown = Player()->Has<Combat::Damages::KnockedOut>();
        const GameEntity* held = LocalItem(Game());
        const bool isInUse = held && GetHoldableToolType(*held) == Get().HoldableTool;
        GroupIn(*this, Get().Slot).SetInteractable(!isDown);
        Rim().SetColor(isDown ? Get().DisabledColor : isInUse ? Get().InUseColor : m_baseColor);
    }
    Image& Rim() const { return Named<Image>(Owner(), Get().Slot); }

    Color m_baseColor;
};

struct PolaroidButtonSettings {
    AssetReference ToolEntityTemplate;
};
FIELDS(PolaroidButtonSettings, ToolEntityTemplate)

class PolaroidButtonView final : public UIView<PolaroidButtonSettings> {
    void OnAwake() override { Listen(Toggle().OnClick, this, &PolaroidButtonView::Click); }
    void Click() { UseOrDropTool(Role(), Get().ToolEntityTemplate); }
    void OnUpdate() override {
        if (IsLinked()) Toggle().UpdateState(Role().uI.Is<UI::PolaroidMenu>());
    }
    DrovButtonToggle& Toggle() const { return Named<DrovButtonToggle>(Owner(), "Camera"); }
};

}

LISTED(Holdables::HoldableOverlayView)
LISTED(Holdables::HoldableUnusableView)
LISTED(Holdables::GrabHoldableToolButtonView)
LISTED(Holdables::HoldableToolButtonInUseView)
LISTED(Holdables::PolaroidButtonView)
