// How the local player turns. The picture shows each motion of the hand at once, and the next tick takes the same
// motion.
#pragma once
#include "core/systems/Contexts.h"
#include "gameplay/body/ControlsUtility.h"

namespace Drovix::Controls {

/// State of a client.
struct Looking {
    Vector2 Rest;                               ///< the part of a quick turn for which one tick had no room
    ControlsUtility::SwipeRotations ByTicks{};  ///< how far the swipes of the ticks since the last picture turn
};

/// How far the swipes would turn the player if the next tick began now.
ControlsUtility::SwipeRotations ComingTurn(Contexts& p_role, const GameEntity& p_player);

}
