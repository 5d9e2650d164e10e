#include "presentation/body/ControlSettings.h"

#include <cmath>

#include "core/components/Components.h"
#include "core/device/KeyStore.h"
#include "core/math/Numbers.h"
#include "core/systems/Scheduled.h"
#include "data/body/CameraConfigs.h"
#include "data/body/Cameras.h"
#include "data/body/Players.h"
#include "data/combat/Aiming.h"
#include "data/combat/Holdables.h"
#include "data/combat/Weapons.h"
#include "engine/Equality.h"
#include "gameplay/body/ControlsUtility.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "net/inputs/InputService.h"
#include "net/inputs/Wish.h"

namespace Drovix::Controls {

using enum ESetting;
using ControlsUtility::Allowed;
using ControlsUtility::SettingsOfTemplate;
using Modifiers::ModifierHelpers::GetUnmodified;

static std::string KeyOf(size_t p_setting) { return "Controls." + std::string(NameOf(ESetting(p_setting))); }

ControlSettings::ControlSettings() {
    for (size_t i = 0; i < SETTING_COUNT; ++i)
        if (SettingsStore::HasKey(KeyOf(i))) m_values[i] = SettingsStore::GetFloat(KeyOf(i));
}

void ControlSettings::Set(ESetting p_setting, float p_value) {
    m_values[static_cast<size_t>(p_setting)] = p_value;
    m_unsaved.set(static_cast<size_t>(p_setting));
    m_restingTicks = 0;
}

void ControlSettings::SaveAtRest() {
    constexpr int32_t REST = 15;
    if (m_unsaved.any() && ++m_restingTicks > REST) Save();
}

void ControlSettings::Save() {
    for (size_t i = 0; m_unsaved.any() && i < SETTING_COUNT; ++i)
        if (m_unsaved[i]) SettingsStore::SetFloat(KeyOf(i), *m_values[i]);
    m_unsaved.reset();
}

MovedByJoystick ControlSettings::Applied(MovedByJoystick p_settings) const {
    Apply(ForwardSpeed, p_settings.ForwardSpeed);
    Apply(BackwardSpeed, p_settings.BackwardSpeed);
    Apply(SideSpeed, p_settings.SideSpeed);
    if (const auto ticks = Find(JoystickSmoothing)) p_settings.SmoothDuration = {ToInteger<int32_t>(*ticks)};
    return p_settings;
}

MovedBySwipe ControlSettings::Applied(MovedBySwipe p_settings) const {
    Apply(XRotationSpeed, p_settings.RotationSpeeds.X);
    Apply(YRotationSpeed, p_settings.RotationSpeeds.Y);
    if (const auto ticks = Find(RotationSmoothing)) p_settings.SmoothDuration = {ToInteger<int32_t>(*ticks)};
    if (const auto exponent = Find(SwipeThreshold)) p_settings.SwipeThreshold = std::pow(10.f, *exponent);
    return p_settings;
}

/// The server gives each player the settings of the template, also a player who was away for long. This system asks the
/// server for the player's own settings, so that server and prediction use the same values. All other settings in the
/// request come from the template. The present ones may already be changed by a card that this client has not loaded
/// yet. The server would take such values for the player's wish, and change them by the card again and again, until the
/// player could no longer move.
struct ControlSettingsApplier : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer, MovedByJoystick, MovedBySwipe>();

    void Update(GameEntity& p_player) {
        auto& settings = Role().State<ControlSettings>();
        settings.SaveAtRest();
        const auto* usualStick = SettingsOfTemplate<MovedByJoystick>(p_player);
        const auto* usualSwipe = SettingsOfTemplate<MovedBySwipe>(p_player);
        if (!usualStick || !usualSwipe) return;
        const auto stick = GetUnmodified<MovedByJoystick>(Role(), p_player);
        MovedByJoystick wanted = settings.Applied(*usualStick);
        wanted.InvertForward = stick->InvertForward;  // as the instant camera needs it
        wanted.InvertSide = stick->InvertSide;
        Ask(p_player, m_stick, *stick, Allowed(p_player, settings.Applied(*stick)),
            Allowed(p_player, std::move(wanted)));
        const auto swipe = GetUnmodified<MovedBySwipe>(Role(), p_player);
        Ask(p_player, m_swipe, *swipe, Allowed(settings.Applied(*swipe)), Allowed(settings.Applied(*usualSwipe)));
    }

private:
    /// p_fitting is like p_present, but has the player's own settings.
    template <class T>
    void Ask(GameEntity& p_player, Networking::Wish& p_wish, const T& p_present, const std::optional<T>& p_fitting,
             const std::optional<T>& p_wanted) {
        if (!p_fitting || !p_wanted) return;
        if (p_wish.MustSend(Role(), p_player, true, AreEqual(p_present, *p_fitting))) CreateInput(Role(), *p_wanted);
    }

    Networking::Wish m_stick, m_swipe;
};

/// The fields of view concern nobody else, so they stay on the client.
struct FieldsOfViewApplier : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer>();
    static constexpr float NARROWEST = 10, WIDEST = 120;  // with other values, players would no longer find the menu

    bool IsReady() { return Config().HasUnique<Cameras::FPSCameraConfigComponent>(); }

    void Update(GameEntity& p_player) {
        const ControlSettings& settings = Role().State<ControlSettings>();
        if (const auto fov = settings.Find(DefaultFov)) {
            auto camera = Config().Unique<Cameras::FPSCameraConfigComponent>();
            camera.Fov = Clamp(*fov, NARROWEST, WIDEST);
            Config().ReplaceUniqueIfDifferent(std::move(camera));
        }
        const auto aiming = settings.Find(SlingshotFov);
        if (!aiming) return;
        for (GameEntity& tool : Game().Find<Indices::HoldableToolOwner>(p_player.Get<Id>().Value)) {
            if (!tool.Has<Combat::Weapon::WeaponRange>() || !tool.Has<Cameras::CustomFoV>()) continue;
            Cameras::CustomFoV view = *GetUnmodified<Cameras::CustomFoV>(Role(), tool);
            const float wanted = Clamp(*aiming, NARROWEST, WIDEST);
            if (std::exchange(view.Value, wanted) == wanted) continue;
            Modifiers::ModifierHelpers::SetUnmodified(Role(), tool, view);
        }
    }
};

}

SCHEDULED(Controls::ControlSettingsApplier)
SCHEDULED(Controls::FieldsOfViewApplier)
