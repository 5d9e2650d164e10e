#pragma once
#include <cstdint>
#include <optional>

#include "core/systems/Contexts.h"
#include "data/body/SpeedModifiers.h"
#include "data/meta/Modifiers.h"
#include "engine/Math.h"

namespace Drovix::Controls::ControlsUtility {

/// Keeps one modifier of the target's speed and one of its turning for that cause, or ends them. Cheap to call every
/// tick: those that are right stay.
void SetActive(Contexts& p_role, const Indices::ModifierKey& p_cause, Transforms::SpeedModifierData p_factors,
               bool p_isActive);

/// Degrees.
struct SwipeRotations {
    float Pitch = 0;  ///< of the head; positive looks down
    float Yaw = 0;    ///< of the body
};
/// None for no swipe, and for a player whom swipes don't turn.
std::optional<SwipeRotations> TryGetSwipeRotations(const GameEntity& p_player, Vector2 p_swipe);

}
