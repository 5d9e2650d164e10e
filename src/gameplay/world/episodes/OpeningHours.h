#pragma once
#include "data/world/TimedSessions.h"
#include "ecs/ContextOf.h"

namespace Drovix::TimedSessions {

/// A world whose hours are not known yet is neither closed nor open.
inline bool IsClosed(GameContext& p_game) {
    const auto* session = p_game.TryUnique<TimedSession>();
    return session && session->State == ETimedSessionState::Closed;
}
inline bool IsOpen(GameContext& p_game) { return p_game.HasUnique<TimedSession>() && !IsClosed(p_game); }

}
