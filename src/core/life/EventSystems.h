#pragma once
#include "core/systems/Contexts.h"
#include "ecs/events/EventSystem.h"

namespace Drovix {

/// `role.State<MatchEvents>()`: the change events of the match. They are delivered at the end of a tick, unless
/// something needs them earlier.
struct MatchEvents {
    explicit MatchEvents(Contexts& p_role) : All(p_role.game) {}
    ChangeEvents All;
};

}
