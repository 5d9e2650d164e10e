// The player's body: what the character controller is told and what comes of it.
#pragma once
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

struct PlayerControllerGrounded {};
FIELDS(PlayerControllerGrounded)

/// Of the last move, in the frame of the parent.
struct PlayerControllerVelocity {
    Vector3 Velocity;
};
FIELDS(PlayerControllerVelocity, Velocity)

/// What the player wants to do in this tick, in its own frame.
struct PlayerControllerMovement {
    Vector3 Movement;
    bool IsJumping = false;
};
FIELDS(PlayerControllerMovement, Movement, IsJumping)

/// Where the physics step left the player.
struct PlayerControllerMoved {
    Vector3 Position;
    bool IsGrounded = false;
    Vector3 Velocity;
};
FIELDS(PlayerControllerMoved, Position, IsGrounded, Velocity)

struct Jump {};
FIELDS(Jump)

IN_BACKUP(PlayerController, PlayerControllerGrounded, PlayerControllerVelocity, PlayerControllerMovement)

}
