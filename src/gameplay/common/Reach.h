#pragma once
#include "core/math/Vectors.h"
#include "core/views/WorldTransformComputer.h"
#include "net/commands/CommandHandler.h"

namespace Drovix {

/// Whether the player of a command is near enough to use that thing. Clients show a pin only there, but a manipulated
/// one can send the id of anything. The distance is larger than the pins allow, because of slow networks.
inline bool IsInReach(const Command& p_command, const GameEntity& p_thing) {
    using WorldTransformComputer::GetWorldPosition;
    constexpr float REACH = 8;
    return !p_command.Source || (p_command.TargetOrNull && Distance(GetWorldPosition(p_command.TargetOrNull),
                                                                    GetWorldPosition(&p_thing)) <= REACH);
}

}
