#pragma once
#include <optional>

#include "core/math/Times.h"
#include "core/systems/Contexts.h"
#include "data/world/Episodes.h"

namespace Drovix::EpisodeUtil {

/// `None` also where there is no episode: on a server of the hub, and before the opening hours are known.
Episodes::EPhase PhaseOf(GameContext& p_game);

/// How long the exploration has lasted. None in other phases, and without a match.
std::optional<Times::Duration> TryGetTimeInExploration(Contexts& p_contexts);

/// True from the end of the player's match until the player leaves its results.
inline bool IsMatchOver(const GameEntity& p_player) {
    return p_player.Has<Episodes::EpisodeGameOver>() || p_player.Has<Episodes::EpisodeResults>();
}

}
