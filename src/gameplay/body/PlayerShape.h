#pragma once
#include "core/systems/Contexts.h"
#include "engine/physics/CharacterController.h"

namespace Drovix::Controls {

/// The shape with which a character controller moves the player, when the player's collider has that radius and height.
/// Ask for it before each use of the controller, which still has the shape of its last move. A new controller has none,
/// and in a replay the last move was that of a later tick.
Engine::CharacterControllerSettings ShapeOf(Contexts& p_role, const GameEntity& p_player, float p_radius,
                                            float p_height);

}
