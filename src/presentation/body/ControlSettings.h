// The player's settings in the menu of the controls, as the device keeps them. Main thread only.
#pragma once
#include <array>
#include <bitset>
#include <optional>

#include "data/body/Controls.h"
#include "engine/Fields.h"

namespace Drovix::Controls {

/// The names of the menu's rows.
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
constexpr size_t SETTING_COUNT = static_cast<size_t>(ESetting::SlingshotFov) + 1;

/// A client has it as its State. Systems apply the settings to each player and weapon that the client gets.
class ControlSettings {
public:
    ControlSettings();
    ~ControlSettings() { Save(); }
    ControlSettings(const ControlSettings&) = delete;
    ControlSettings& operator=(const ControlSettings&) = delete;

    /// The value as a slider shows it. None for a setting that the player has never changed: such a setting follows the
    /// game's.
    std::optional<float> Find(ESetting p_setting) const { return m_values[static_cast<size_t>(p_setting)]; }
    void Set(ESetting p_setting, float p_value);
    /// Call it once a tick. Writes what has changed to the device, when no slider moves any more.
    void SaveAtRest();

    // Both return the settings with the player's own values in place of the game's.
    MovedByJoystick Applied(MovedByJoystick p_settings) const;
    MovedBySwipe Applied(MovedBySwipe p_settings) const;

private:
    void Save();
    template <class T>
    void Apply(ESetting p_setting, T& p_value) const {
        if (const auto value = Find(p_setting)) p_value = static_cast<T>(*value);
    }

    std::array<std::optional<float>, SETTING_COUNT> m_values;
    std::bitset<SETTING_COUNT> m_unsaved;
    int32_t m_restingTicks = 0;
};

}
