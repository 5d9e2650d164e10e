#pragma once
#include <cstdint>
#include <optional>

#include "core/systems/Contexts.h"
#include "data/body/Controls.h"
#include "data/body/SpeedModifiers.h"
#include "data/meta/Modifiers.h"
#include "engine/Math.h"

namespace Drovix::Controls::ControlsUtility {

/// For a cause, such as aiming, the target has one modifier for walking and one for turning. This creates or ends them.
/// It is cheap enough for every tick, because correct modifiers stay.
void SetActive(Contexts& p_role, const Indices::ModifierKey& p_cause, Transforms::SpeedModifierData p_factors,
               bool p_isActive);

/// Degrees.
struct SwipeRotations {
    float Pitch = 0;  ///< of the head; positive looks down
    float Yaw = 0;    ///< of the body
};
/// None when there is no swipe, and when swipes don't turn the player.
std::optional<SwipeRotations> TryGetSwipeRotations(const GameEntity& p_player, Vector2 p_swipe);

/// The settings that a player gets who asks for these. Nobody becomes faster than the template of players allows. None
/// when a number makes no sense, and while that template is loading.
std::optional<MovedByJoystick> Allowed(const GameEntity& p_player, MovedByJoystick p_wanted);
std::optional<MovedBySwipe> Allowed(MovedBySwipe p_wanted);

/// The `MovedByJoystick` or the `MovedBySwipe` of the player's template, or null while it is loading.
template <class T>
const T* SettingsOfTemplate(const GameEntity& p_player);

}
