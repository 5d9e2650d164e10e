// Speeds and smoothing are sent to the server as inputs, so that server and prediction use the same values. Fields of
// view stay on the client.
#include <array>
#include <cmath>

#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/body/CameraConfigs.h"
#include "data/body/Cameras.h"
#include "data/body/Controls.h"
#include "data/combat/Aiming.h"
#include "data/combat/Attacks.h"
#include "data/combat/Holdables.h"
#include "data/combat/Weapons.h"
#include "data/ui/Menus.h"
#include "data/world/Users.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/Slider.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Controls::UI {

using Cameras::CustomFoV;
using Cameras::FPSCameraConfigComponent;
using Modifiers::ModifierHelpers::GetUnmodified;

struct ControlsSettingsMenuOpener : CommandHandler<Controls::UI::Inputs::OpenControlsSettingsMenu> {
    bool IsReady() override { return Config().HasUnique<Drovix::UI::MenuConfigComponent>(); }

    void Handle(const Controls::UI::Inputs::OpenControlsSettingsMenu&, const Command&) override {
        if (UI().Is<ControlsSettingsMenu>()) return;
        // The flag is set at once, because the template needs some ticks to load, and a second click must not open a
        // second menu.
        AddEntityTemplateInstance(UI().CreateEntity(),
                                  Config().Unique<Drovix::UI::MenuConfigComponent>().ControlsSettings)
            .Set<ControlsSettingsMenu>(true);
    }
};

/// The names of the menu's rows, each with a "Slider" and a "Value".
enum class ESetting : uint8_t {
    ForwardSpeed,
    BackwardSpeed,
    SideSpeed,
    JoystickSmoothing,
    XRotationSpeed,
    YRotationSpeed,
    RotationSmoothing,
    SwipeThreshold,
    DefaultFov,
    SlingshotFov
};
VALUES(ESetting, ForwardSpeed, BackwardSpeed, SideSpeed, JoystickSmoothing, XRotationSpeed, YRotationSpeed,
       RotationSmoothing, SwipeThreshold, DefaultFov, SlingshotFov)

/// Shows the local player's values without modifiers: a player who opens the menu while crouching must not save half
/// the speed.
class ControlsSettingsView final : public ViewOf<GameEntity> {
    using enum ESetting;
    static constexpr size_t COUNT = static_cast<size_t>(SlingshotFov) + 1;

    void OnStart() override {
        m_back->OnClick.Always([this] {
            if (IsLinked()) CreateInput<Users::UI::Inputs::BackToPreviousMenu>(Role());
        });
        for (size_t i = 0; i < COUNT; ++i)
            InRow<Engine::Slider>(ESetting(i), "Slider").OnValueChanged.Always([this](float) { m_isDirty = true; });
    }

    void Initialize() override {
        m_isFilled = m_isDirty = false;
        m_slingshot = {};
    }

    void OnUpdate() override {
        if (!IsLinked() || !Entity().Has<MovedByJoystick>() || !Entity().Has<MovedBySwipe>()) return;
        if (!std::exchange(m_isFilled, true)) Fill();
        if (!m_slingshot) FindSlingshot();
        if (!std::exchange(m_isDirty, false)) return;
        for (size_t i = 0; i < COUNT; ++i) RefreshText(ESetting(i));
        Save();
    }

    void Fill() {
        const auto stick = GetUnmodified<MovedByJoystick>(Role(), Entity());
        const auto swipe = GetUnmodified<MovedBySwipe>(Role(), Entity());
        Show(ForwardSpeed, stick->ForwardSpeed);
        Show(BackwardSpeed, stick->BackwardSpeed);
        Show(SideSpeed, stick->SideSpeed);
        Show(JoystickSmoothing, static_cast<float>(stick->SmoothDuration.Ticks));
        Show(XRotationSpeed, swipe->RotationSpeeds.X);
        Show(YRotationSpeed, swipe->RotationSpeeds.Y);
        Show(RotationSmoothing, static_cast<float>(swipe->SmoothDuration.Ticks));
        Show(SwipeThreshold, std::log10(swipe->SwipeThreshold));
        Show(DefaultFov, Role().config.Unique<FPSCameraConfigComponent>().Fov);
        Show(SlingshotFov, CustomFoV().Value);
    }

    void FindSlingshot() {
        for (GameEntity& tool : Role().game.Find<Indices::HoldableToolOwner>(Entity().Get<Id>().Value)) {
            if (!tool.Has<Combat::Weapon::WeaponRange>() || !tool.Has<CustomFoV>()) continue;
            m_slingshot = tool;
            return Show(SlingshotFov, GetUnmodified<CustomFoV>(Role(), tool)->Value);
        }
    }

    void Save() {
        MovedByJoystick stick = Entity().Get<MovedByJoystick>();
        stick.ForwardSpeed = ValueOf(ForwardSpeed);
        stick.BackwardSpeed = ValueOf(BackwardSpeed);
        stick.SideSpeed = ValueOf(SideSpeed);
        stick.SmoothDuration = {ToInteger<int32_t>(ValueOf(JoystickSmoothing))};
        CreateInput(Role(), std::move(stick));

        MovedBySwipe swipe = Entity().Get<MovedBySwipe>();
        swipe.RotationSpeeds = {ValueOf(XRotationSpeed), ValueOf(YRotationSpeed)};
        swipe.SmoothDuration = {ToInteger<int32_t>(ValueOf(RotationSmoothing))};
        swipe.SwipeThreshold = std::pow(10.f, ValueOf(SwipeThreshold));
        CreateInput(Role(), swipe);

        FPSCameraConfigComponent camera = Role().config.Unique<FPSCameraConfigComponent>();
        camera.Fov = ValueOf(DefaultFov);
        Role().config.ReplaceUnique(std::move(camera));
        if (GameEntity* tool = m_slingshot.Get()) {
            CustomFoV aiming = *GetUnmodified<CustomFoV>(Role(), *tool);
            aiming.Value = ValueOf(SlingshotFov);
            Modifiers::ModifierHelpers::SetUnmodified(Role(), *tool, aiming);
        }
    }

    template <class T>
    T& InRow(ESetting p_row, const char* p_name) const {
        return PartOf<T>(Owner(), std::string(NameOf(p_row)) + "/" + p_name);
    }
    float ValueOf(ESetting p_row) const { return InRow<Engine::Slider>(p_row, "Slider").Value(); }

    void Show(ESetting p_row, float p_value) {
        InRow<Engine::Slider>(p_row, "Slider").SetValueWithoutNotify(p_value);
        RefreshText(p_row);
    }

    void RefreshText(ESetting p_row) {
        const int32_t whole = ToInteger<int32_t>(ValueOf(p_row));
        InRow<Engine::Label>(p_row, "Value")
            .SetText(p_row == SwipeThreshold ? "10" + Raised(whole) : std::to_string(whole));
    }

    static std::string Raised(int32_t p_number) {
        constexpr const char* DIGITS[] = {"⁰", "¹", "²", "³", "⁴", "⁵", "⁶", "⁷", "⁸", "⁹"};
        std::string raised;
        for (const char sign : std::to_string(p_number)) raised += sign == '-' ? "⁻" : DIGITS[sign - '0'];
        return raised;
    }

    Part<Drovix::UI::DrovButtonBase> m_back{*this, "Back"};
    EntityHandle<GameEntity> m_slingshot;
    bool m_isFilled = false, m_isDirty = false;
};

}

SCHEDULED(Controls::UI::ControlsSettingsMenuOpener)
LISTED(Controls::UI::ControlsSettingsView)
