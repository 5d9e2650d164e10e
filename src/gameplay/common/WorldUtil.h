// A player has two entities on a server: as a Game entity, which the simulation changes, and as a World entity, which
// the servers of a world share. Components that both contexts know are copied between the two. Main thread only.
#pragma once
#include <cstdint>
#include <optional>
#include <utility>

#include "core/systems/Contexts.h"

namespace Drovix::Worlds {

namespace WorldUtil {

/// None when the World context doesn't have the component.
std::optional<ComponentNumber> WorldNumberOf(ComponentNumber p_inGame);

/// Copies the components that both contexts have to the Game entity, and removes those that the World entity doesn't
/// have. This doesn't count as a change that must be copied back. Only World components whose bits are set are copied.
void ApplyTo(const WorldEntity& p_from, GameEntity& p_to, uint64_t p_components = ~uint64_t{0});
/// Copies to the World entity, but only the World components whose bits are set.
void ApplyTo(const GameEntity& p_from, WorldEntity& p_to, uint64_t p_changed);

}

/// While it lives, changes in that context are not marked for sending, because values that were received must not be
/// sent back.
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
