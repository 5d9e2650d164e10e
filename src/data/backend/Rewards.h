// Rewards of a match, until the backend has counted them.
#pragma once
#include <cstdint>

#include "core/base/Guid.h"
#include "data/world/Episodes.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Episodes {

/// Stands on a player and names the match that the player plays, also after a restart. A player who comes back into a
/// running match plays another one, with a reward of its own.
struct MatchId {
    Guid Value;
    EpisodeResults Results;  ///< from the verdict on
};
FIELDS(MatchId, Value, Results)
COMPONENT(MatchId, .Game = {707}, .InBackup = true)

}

namespace Drovix::DB {

/// Stands on an entity of its own, from which a server that was restarted asks for the reward again. The key is the
/// same for the same user and match, so that the backend counts it only once. It has money or points, never both: the
/// second would count as a repetition.
struct UnpaidReward {
    Text Key;
    Text UserId;
    int32_t Money = 0;
    int32_t Points = 0;
};
FIELDS(UnpaidReward, Key, UserId, Money, Points)
COMPONENT(UnpaidReward, .Game = {708}, .InBackup = true)

}
