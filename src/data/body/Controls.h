// How the player's fingers move and turn the player.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>

#include "core/collections/Historic.h"
#include "core/math/Times.h"
#include "ecs/Component.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Controls {

/// The speeds that a modifier changes.
enum class EMoveDirection : int32_t { All = 0, Forward = 1, Backward = 2, Sideways = 3 };
VALUES(EMoveDirection, All, Forward, Backward, Sideways)

/// Can neither walk, jump nor shoot, but still look around.
struct Frozen {};
FIELDS(Frozen)

/// Speeds in metres per second.
struct MovedByJoystick {
    float ForwardSpeed = 0;
    float BackwardSpeed = 0;
    float SideSpeed = 0;
    std::optional<Drovix::Curve> Curve;  ///< from the stick's magnitude to a factor on the speed
    Times::Duration SmoothDuration;      ///< the stick is averaged over it
    bool InvertForward = false;
    bool InvertSide = false;
};
FIELDS(MovedByJoystick, ForwardSpeed, BackwardSpeed, SideSpeed, Curve, SmoothDuration, InvertForward, InvertSide)

struct MovedByJoystickBackup {
    Shared<MovedByJoystick> Backup;
};
FIELDS(MovedByJoystickBackup, Backup)

struct JoystickBuffer {
    std::shared_ptr<Collections::Historic<Vector2>> Buffer;
};
FIELDS(JoystickBuffer, Buffer)

struct MovedBySwipe {
    Vector2 RotationSpeeds;          ///< degrees of yaw and pitch per unit of swipe
    bool SquareValues = false;       ///< small swipes turn less
    Times::Duration SmoothDuration;  ///< the swipe is averaged over it
    float SwipeThreshold = 0;        ///< shorter swipes are not sent
    bool InvertHorizontal = false;
    bool InvertVertical = false;
};
FIELDS(MovedBySwipe, RotationSpeeds, SquareValues, SmoothDuration, SwipeThreshold, InvertHorizontal, InvertVertical)

struct MovedBySwipeBackup {
    Shared<MovedBySwipe> Backup;
};
FIELDS(MovedBySwipeBackup, Backup)

struct SwipeBuffer {
    std::shared_ptr<Collections::Historic<Vector2>> Buffer;
};
FIELDS(SwipeBuffer, Buffer)

struct BlockSwipeRotate {
    bool LockHorizontal = false;
    bool LockVertical = false;
};
FIELDS(BlockSwipeRotate, LockHorizontal, LockVertical)

/// A swipe of the player's own finger turns it in this tick.
struct Swipping {};
FIELDS(Swipping)

struct TouchInput {
    float TapThreshold = 0;
    float SwipeThreshold = 0;
    int32_t ReferenceDpi = 0;
    bool RecordFingers = false;
};
FIELDS(TouchInput, TapThreshold, SwipeThreshold, ReferenceDpi, RecordFingers)

struct TouchInputConfigComponent {
    AssetReference TouchInput;  ///< entity template
};
FIELDS(TouchInputConfigComponent, TouchInput)

IN_BACKUP(Frozen, MovedByJoystick, MovedBySwipe, BlockSwipeRotate, Swipping, TouchInput)

}

namespace Drovix::Controls::UI {

/// The stick on the screen.
struct Joystick {
    Vector2 Values;  ///< from the centre to the rim, 1 at most
};
FIELDS(Joystick, Values)

struct ControlsSettingsMenu {};
FIELDS(ControlsSettingsMenu)

}

namespace Drovix::Controls::UI::Inputs {

struct OpenControlsSettingsMenu {};
FIELDS(OpenControlsSettingsMenu)

}
