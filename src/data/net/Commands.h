// Components of every command: its target and its source; and the two inputs that players send in every tick.
#pragma once
#include <cstdint>
#include <optional>

#include "core/types/InputContract.h"
#include "core/types/OwnForm.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Commands {

/// The player that the command acts for.
struct CommandTarget {
    uint32_t TargetID = 0;
};
FIELDS(CommandTarget, TargetID)
COMPONENT(CommandTarget, .Commands = {66})

struct NetworkCommandSource {
    uint16_t SourceID = 0;  ///< client id
};
FIELDS(NetworkCommandSource, SourceID)
COMPONENT(NetworkCommandSource, .Commands = {67})

}

namespace Drovix::Controls {

struct JoystickPosition {
    Vector2 Joystick;
};
FIELDS(JoystickPosition, Joystick)
COMPONENT(JoystickPosition, .Commands = {73}, .Key = 54)
INPUT(JoystickPosition, .From = Player, .PerTick = 8, .Bytes = 32)

struct Swipe {
    Vector2 Values;            ///< fractions of the screen's shorter side, 0.2 at most
    bool UserCreated = false;  ///< by a finger, not by the aim assist
};
FIELDS(Swipe, Values, UserCreated)
COMPONENT(Swipe, .Commands = {78}, .Key = 50)
INPUT(Swipe, .From = Player, .PerTick = 8, .Bytes = 32)

OWN_FORM(JoystickPosition, InInput)
OWN_FORM(Swipe, InInput)

}

namespace Drovix::Networking {

/// The inputs of one tick that travel together, with one field for each type.
struct PlayerMovements {
    std::optional<Controls::Swipe> Swipe;
    std::optional<Controls::JoystickPosition> JoystickPosition;
};
FIELDS(PlayerMovements, Swipe, JoystickPosition)
COMPONENT(PlayerMovements, .Key = 364)
INPUT(PlayerMovements, .From = Player, .PerTick = 8, .Bytes = 64)

WIRE_CLASS(PlayerMovements)
OWN_FORM(PlayerMovements, InInput)

}
