/*
 * Reads the phase and the time spent in exploration from the one Episode of a game context, and
 * returns a default or an empty result where there is none.
 */
#include "gameplay/common/EpisodeUtil.h"

#include "core/life/TimeHelpers.h"

namespace Drovix {

Episodes::EPhase EpisodeUtil::PhaseOf(GameContext& p_game) {
    return p_game.UniqueOrDefault<Episodes::Episode>().CurrentPhase;
}

std::optional<Times::Duration> EpisodeUtil::TryGetTimeInExploration(Contexts& p_contexts) {
    using namespace Episodes;
    const GameEntity* match = p_contexts.game.UniqueEntity<Episode>();
    if (!match || match->Get<Episode>().CurrentPhase != EPhase::Exploration) return std::nullopt;
    const auto* timer = match->TryGet<Times::Timer>();
    // A match without a timer gives no value, rather than zero.
    return timer ? std::optional(TimeHelpers::GetElapsed(*timer, p_contexts)) : std::nullopt;
}

}
