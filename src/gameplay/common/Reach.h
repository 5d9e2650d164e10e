#pragma once
#include "core/math/Vectors.h"
#include "core/views/WorldTransformComputer.h"
#include "data/combat/Health.h"
#include "net/commands/CommandHandler.h"

namespace Drovix {

/// False for a player who is knocked out or dead, and without a player.
inline bool CanUseThings(const GameEntity* p_player) {
    return p_player && p_player->Is<Combat::Damages::Alive>() && !p_player->Has<Combat::Damages::KnockedOut>();
}

/// True when the player of a command may use that thing in the world: it is near, and the player is not knocked out.
/// Clients show a pin only then, but a manipulated one can send the id of anything. The distance is larger than the
/// pins allow, because of slow networks. A command of the server itself may use everything.
inline bool MayTouch(const Command& p_command, const GameEntity& p_thing) {
    using WorldTransformComputer::GetWorldPosition;
    constexpr float REACH = 8;
    if (!p_command.Source) return true;
    const GameEntity* player = p_command.TargetOrNull;
    return CanUseThings(player) && Distance(GetWorldPosition(player), GetWorldPosition(&p_thing)) <= REACH;
}

}
