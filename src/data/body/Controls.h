// How the player's fingers move and turn the player.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>

#include "core/collections/Historic.h"
#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/Component.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Controls {

/// The speeds that a modifier changes.
enum class EMoveDirection : int32_t { All = 0, Forward = 1, Backward = 2, Sideways = 3 };
VALUES(EMoveDirection, All, Forward, Backward, Sideways)

/// The player can neither walk, jump nor shoot, but can still look around.
struct Frozen {};
FIELDS(Frozen)
COMPONENT(Frozen, .Game = {312}, .Key = 51, .InBackup = true)

/// Speeds in metres per second.
struct MovedByJoystick {
    float ForwardSpeed = 0;
    float BackwardSpeed = 0;
    float SideSpeed = 0;
    std::optional<Drovix::Curve> Curve;  ///< from the stick's magnitude to a factor on the speed
    Times::Duration SmoothDuration;      ///< the stick's values of this time are averaged
    bool InvertForward = false;
    bool InvertSide = false;
};
FIELDS(MovedByJoystick, ForwardSpeed, BackwardSpeed, SideSpeed, Curve, SmoothDuration, InvertForward, InvertSide)
COMPONENT(MovedByJoystick, .Commands = {75}, .Game = {315}, .Key = 53, .InBackup = true)
INPUT(MovedByJoystick, .From = Player, .PerTick = 8, .Bytes = 512)

struct MovedByJoystickBackup {
    Shared<MovedByJoystick> Backup;
};
FIELDS(MovedByJoystickBackup, Backup)
COMPONENT(MovedByJoystickBackup, .Modifiers = {36})

struct JoystickBuffer {
    std::shared_ptr<Collections::Historic<Vector2>> Buffer;
};
FIELDS(JoystickBuffer, Buffer)
COMPONENT(JoystickBuffer, .Game = {313})

struct MovedBySwipe {
    Vector2 RotationSpeeds;          ///< degrees of yaw and pitch per unit of swipe
    bool SquareValues = false;       ///< small swipes turn less
    Times::Duration SmoothDuration;  ///< the swipes of this time are averaged
    float SwipeThreshold = 0;        ///< shorter swipes are not sent
    bool InvertHorizontal = false;
    bool InvertVertical = false;
};
FIELDS(MovedBySwipe, RotationSpeeds, SquareValues, SmoothDuration, SwipeThreshold, InvertHorizontal, InvertVertical)
COMPONENT(MovedBySwipe, .Commands = {76}, .Game = {316}, .Key = 55, .InBackup = true)
INPUT(MovedBySwipe, .From = Player, .PerTick = 8, .Bytes = 64)

struct MovedBySwipeBackup {
    Shared<MovedBySwipe> Backup;
};
FIELDS(MovedBySwipeBackup, Backup)
COMPONENT(MovedBySwipeBackup, .Modifiers = {37})

struct SwipeBuffer {
    std::shared_ptr<Collections::Historic<Vector2>> Buffer;
};
FIELDS(SwipeBuffer, Buffer)
COMPONENT(SwipeBuffer, .Game = {321})

struct BlockSwipeRotate {
    bool LockHorizontal = false;
    bool LockVertical = false;
};
FIELDS(BlockSwipeRotate, LockHorizontal, LockVertical)
COMPONENT(BlockSwipeRotate, .Game = {311}, .Key = 56, .InBackup = true)

/// A swipe of the player's own finger turns it in this tick.
struct Swipping {};
FIELDS(Swipping)
COMPONENT(Swipping, .Game = {322}, .InBackup = true)

struct TouchInput {
    float TapThreshold = 0;
    float SwipeThreshold = 0;
    int32_t ReferenceDpi = 0;
    bool RecordFingers = false;
};
FIELDS(TouchInput, TapThreshold, SwipeThreshold, ReferenceDpi, RecordFingers)
COMPONENT(TouchInput, .Game = {314}, .IsUnique = true, .InBackup = true)

struct TouchInputConfigComponent {
    AssetReference TouchInput;  ///< entity template
};
FIELDS(TouchInputConfigComponent, TouchInput)
COMPONENT(TouchInputConfigComponent, .Config = {22}, .IsUnique = true)

}

namespace Drovix::Controls::UI {

/// The stick on the screen.
struct Joystick {
    Vector2 Values;  ///< from the centre to the rim, 1 at most
};
FIELDS(Joystick, Values)
COMPONENT(Joystick, .UI = {63}, .IsUnique = true)

struct ControlsSettingsMenu {};
FIELDS(ControlsSettingsMenu)
COMPONENT(ControlsSettingsMenu, .UI = {62}, .IsUnique = true)

}

namespace Drovix::Controls::UI::Inputs {

struct OpenControlsSettingsMenu {};
FIELDS(OpenControlsSettingsMenu)
COMPONENT(OpenControlsSettingsMenu, .Commands = {79})

}

namespace Drovix::Indices {

struct MovedByJoystick : ManyByRule<uint16_t, In::Game> {};
struct MovedBySwipe : ManyByRule<uint16_t, In::Game> {};

}
