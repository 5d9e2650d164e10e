// A player lives twice on a server: as a Game entity, which the simulation changes, and as a World entity, which the
// servers of a world share. Components that both contexts know are copied between the two. Main thread only.
#pragma once
#include <cstdint>
#include <optional>
#include <utility>

#include "core/systems/Contexts.h"

namespace Drovix::Worlds {

namespace WorldUtil {

/// None for a component that the World context does not know.
std::optional<ComponentNumber> WorldNumberOf(ComponentNumber p_inGame);

/// Of the components that both contexts know, the Game entity then has exactly those of the World entity. This does
/// not count as a change that must be copied back.
void ApplyTo(const WorldEntity& p_from, GameEntity& p_to);
/// The same the other way, for the World components whose bits are set.
void ApplyTo(const GameEntity& p_from, WorldEntity& p_to, uint64_t p_changed);

}

/// While one lives, changes in that context are not marked for passing on: what was received must not echo.
template <class TContext>
class MarkingDisabler {
public:
    MarkingDisabler() = default;
    ~MarkingDisabler() { s_isDisabled = m_wasDisabled; }
    MarkingDisabler(const MarkingDisabler&) = delete;
    MarkingDisabler& operator=(const MarkingDisabler&) = delete;

    static bool IsDisabled() { return s_isDisabled; }

private:
    static inline bool s_isDisabled = false;
    const bool m_wasDisabled = std::exchange(s_isDisabled, true);
};

using GameMarkingDisabler = MarkingDisabler<In::Game>;    ///< Game to World
using WorldMarkingDisabler = MarkingDisabler<In::World>;  ///< World to the other servers

}
