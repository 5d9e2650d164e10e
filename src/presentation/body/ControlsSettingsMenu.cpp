/*
 * Opens the menu of the controls and turns slider moves into settings of the player. A command
 * creates the menu's entity from a template, and the view fills its rows once the linked player
 * has both kinds of movement settings. From then on, a slider callback only marks its row in a
 * bitset. The next update renews the texts of the marked rows and hands their values to the
 * client's ControlSettings, which stores them on the device and has them applied by its own
 * systems. Rows, bits and settings share one numbering, that of ESetting.
 */
#include <array>
#include <bitset>
#include <cmath>

#include "core/assets/AssetsExtensions.h"
#include "core/base/Format.h"
#include "core/components/Components.h"
#include "core/localization/NumberText.h"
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
#include "gameplay/body/ControlsUtility.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "presentation/body/ControlSettings.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/SliderRow.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Controls::UI {

using Cameras::CustomFoV;
using Cameras::FPSCameraConfigComponent;
using Modifiers::ModifierHelpers::GetUnmodified;

struct ControlsSettingsMenuOpener : CommandHandler<Controls::UI::Inputs::OpenControlsSettingsMenu> {
    // Handle reads the menu's template from this config without a check, so commands must wait for
    // it.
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

/// Shows the local player's values without modifiers: a player who opens the menu while crouching must not save half
/// the speed.
class ControlsSettingsView final : public ViewOf<GameEntity> {
    using enum ESetting;

    void OnStart() override {
        m_back->OnClick.Always([this] {
            if (IsLinked()) CreateInput<Users::UI::Inputs::BackToPreviousMenu>(Role());
        });
        // The callback ignores the value it is given and marks the row. OnUpdate reads the slider
        // later, so several moves between two updates lead to one save.
        for (size_t i = 0; i < SETTING_COUNT; ++i)
            m_rows[i].Slider->OnValueChanged.Always([this, i](float) { m_changed.set(i); });
    }

    // Forgets what was shown and marked before, so that the next update with a usable player reads
    // all values anew.
    void Initialize() override {
        m_isFilled = false;
        m_changed.reset();
        m_slingshot = {};
    }

    // Filling comes before the check for changes, and sets no bits itself. While the player lacks
    // one of the two components, marked rows stay marked and wait.
    void OnUpdate() override {
        if (!IsLinked() || !Entity().Has<MovedByJoystick>() || !Entity().Has<MovedBySwipe>()) return;
        if (!std::exchange(m_isFilled, true)) Fill();
        // Tried again in each update until a tool is found, because the player may get the
        // slingshot after the menu has opened.
        if (!m_slingshot) FindSlingshot();
        if (m_changed.none()) return;
        for (size_t i = 0; i < SETTING_COUNT; ++i)
            if (m_changed[i]) RefreshText(ESetting(i));
        // Must follow the loop above, because it clears the bits that the loop reads.
        Save();
    }

    void Fill() {
        const auto stick = GetUnmodified<MovedByJoystick>(Role(), Entity());
        const auto swipe = GetUnmodified<MovedBySwipe>(Role(), Entity());
        // The template's speed is the upper end of the slider: with a ForwardSpeed of 5 there, the
        // player can choose 5 or less. The bounds are set before the values, so that these are
        // shown on the final scale. Without a template, the sliders keep their own bounds.
        if (const auto* fastest = ControlsUtility::SettingsOfTemplate<MovedByJoystick>(Entity())) {
            Limit(ForwardSpeed, fastest->ForwardSpeed);
            Limit(BackwardSpeed, fastest->BackwardSpeed);
            Limit(SideSpeed, fastest->SideSpeed);
        }
        Show(ForwardSpeed, stick->ForwardSpeed);
        Show(BackwardSpeed, stick->BackwardSpeed);
        Show(SideSpeed, stick->SideSpeed);
        // The slider works with floats, while the duration counts whole ticks.
        // ControlSettings::Applied converts the value back to an integer.
        Show(JoystickSmoothing, static_cast<float>(stick->SmoothDuration.Ticks));
        Show(XRotationSpeed, swipe->RotationSpeeds.X);
        Show(YRotationSpeed, swipe->RotationSpeeds.Y);
        Show(RotationSmoothing, static_cast<float>(swipe->SmoothDuration.Ticks));
        // The slider holds the exponent, not the threshold: 0.01 is shown as -2, and
        // ControlSettings::Applied makes 0.01 of it again with a power of 10. The threshold must
        // be above 0, since 0 has no finite logarithm.
        Show(SwipeThreshold, std::log10(swipe->SwipeThreshold));
        Show(DefaultFov, Role().config.Unique<FPSCameraConfigComponent>().Fov);
        // Gives the row a value even if the player holds no slingshot: the player's own, or else
        // the default of the component. FindSlingshot replaces it by the tool's value.
        Show(SlingshotFov, Role().State<ControlSettings>().Find(SlingshotFov).value_or(CustomFoV().Value));
    }

    // Takes the first tool of the player that has both a range and a view of its own, and stops
    // there. If there is none, the handle stays empty and the row keeps the value from Fill.
    void FindSlingshot() {
        for (GameEntity& tool : Role().game.Find<Indices::HoldableToolOwner>(Entity().Get<Id>().Value)) {
            if (!tool.Has<Combat::Weapon::WeaponRange>() || !tool.Has<CustomFoV>()) continue;
            m_slingshot = tool;
            return Show(SlingshotFov, GetUnmodified<CustomFoV>(Role(), tool)->Value);
        }
    }

    /// The settings are applied by the systems that also apply them to the next player and weapon.
    void Save() {
        // Set also restarts the count of resting ticks, so a slider in motion keeps delaying the
        // write to the device.
        auto& settings = Role().State<ControlSettings>();
        // Only marked rows are handed over. A setting that was never set stays empty in
        // ControlSettings and goes on following the game's value.
        for (size_t i = 0; i < SETTING_COUNT; ++i)
            if (m_changed[i]) settings.Set(ESetting(i), ValueOf(ESetting(i)));
        m_changed.reset();
    }

    // The order must be that of ESetting, because RowOf and the callbacks use the setting's number
    // as index. The name of the setting is also part of its key on the device, so renaming one
    // loses the value saved under the old name.
    Drovix::UI::SliderRows MakeRows() {
        Drovix::UI::SliderRows rows;
        for (size_t i = 0; i < SETTING_COUNT; ++i) rows.emplace_back(*this, std::string(NameOf(ESetting(i))));
        return rows;
    }
    const Drovix::UI::SliderRow& RowOf(ESetting p_row) const { return m_rows[static_cast<size_t>(p_row)]; }
    float ValueOf(ESetting p_row) const { return RowOf(p_row).Slider->Value(); }

    void Limit(ESetting p_row, float p_most) const {
        const auto& slider = RowOf(p_row).Slider;
        slider->SetBounds(slider->Get().Min, p_most);
    }

    // A set with notification would mark the row, and Save would then store the game's value as
    // the player's own choice. As no bit is set, the text has to be renewed here.
    void Show(ESetting p_row, float p_value) {
        RowOf(p_row).Slider->SetValueWithoutNotify(p_value);
        RefreshText(p_row);
    }

    // Shows three significant digits, so 3.14159 becomes 3.14. The swipe threshold appears as a
    // power instead: a slider at -2 reads 10⁻².
    void RefreshText(ESetting p_row) {
        const float value = ValueOf(p_row);
        RowOf(p_row).Value->SetText(p_row == SwipeThreshold ? "10" + Raised(ToInteger<int32_t>(value))
                                                            : Localization::NumberText(Format("%.3g", value)));
    }

    // Translates the decimal text sign by sign: -12 becomes ⁻¹². The table holds strings, because
    // a raised digit does not fit into one char.
    static std::string Raised(int32_t p_number) {
        constexpr const char* DIGITS[] = {"⁰", "¹", "²", "³", "⁴", "⁵", "⁶", "⁷", "⁸", "⁹"};
        std::string raised;
        for (const char sign : std::to_string(p_number)) raised += sign == '-' ? "⁻" : DIGITS[sign - '0'];
        return raised;
    }

    Drovix::UI::SliderRows m_rows = MakeRows();
    Part<Drovix::UI::DrovButtonBase> m_back{*this, "Back"};
    // Tells only whether the slingshot's row already shows the value of a real tool.
    EntityHandle<GameEntity> m_slingshot;
    // Without it, each update would put the sliders back to the present values while the player
    // drags them.
    bool m_isFilled = false;
    std::bitset<SETTING_COUNT> m_changed;
};

}

SCHEDULED(Controls::UI::ControlsSettingsMenuOpener)
LISTED(Controls::UI::ControlsSettingsView)
