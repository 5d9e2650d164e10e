// The input and the result of the character controller, which moves a player's body.
#pragma once
#include <cmath>

#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Controls {

struct PlayerController {
    float SlopeLimit = 0;       ///< degrees
    float StepOffset = 0;       ///< climbed without a jump
    float SkinWidth = 0;        ///< of the collision shape
    float MinMoveDistance = 0;  ///< shorter moves are ignored
    float JumpVelocity = 0;
    float Gravity = 0;                   ///< negative pulls down
    float GroundedVerticalVelocity = 0;  ///< presses the player to the ground while standing
    float AirControl = 0;                ///< 0 to 1: how much the joystick steers a jump
};
FIELDS(PlayerController, SlopeLimit, StepOffset, SkinWidth, MinMoveDistance, JumpVelocity, Gravity,
       GroundedVerticalVelocity, AirControl)
COMPONENT(PlayerController, .Game = {.Number = 317, .Changed = 628}, .Key = 104, .InBackup = true)

struct PlayerControllerGrounded {};
FIELDS(PlayerControllerGrounded)
COMPONENT(PlayerControllerGrounded, .Game = {.Number = 318, .Changed = 626, .Removed = 627}, .Key = 105,
          .InBackup = true)

/// The speed of the last move, in the frame of the parent.
struct PlayerControllerVelocity {
    Vector3 Velocity;
};
FIELDS(PlayerControllerVelocity, Velocity)
COMPONENT(PlayerControllerVelocity, .Game = {320}, .Key = 106, .InBackup = true)
/// Watchers only need to know whether the player jumps or falls.
inline PlayerControllerVelocity ForWatchers(const PlayerControllerVelocity& p_velocity) {
    const float rise = p_velocity.Velocity.Y;
    return {{0, std::abs(rise) > 1 ? std::copysign(2.f, rise) : 0, 0}};
}

/// The movement that the player wants in this tick, in the player's own frame.
struct PlayerControllerMovement {
    Vector3 Movement;
    bool IsJumping = false;
};
FIELDS(PlayerControllerMovement, Movement, IsJumping)
COMPONENT(PlayerControllerMovement, .Game = {319}, .InBackup = true)

/// The place where the physics step left the player.
struct PlayerControllerMoved {
    Vector3 Position;
    bool IsGrounded = false;
    Vector3 Velocity;
};
FIELDS(PlayerControllerMoved, Position, IsGrounded, Velocity)
COMPONENT(PlayerControllerMoved, .Commands = {77})

struct Jump {};
FIELDS(Jump)
COMPONENT(Jump, .Commands = {74}, .Key = 103)
INPUT(Jump, .From = Player, .PerTick = 4, .Bytes = 16)

}
