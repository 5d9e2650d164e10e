#pragma once
#include <string_view>

#include "ecs/Component.h"
#include "ecs/Fwd.h"

namespace Drovix::Assets {

/// The number of a component whose type only content knows; NO_NUMBER when that context doesn't have it.
ComponentNumber NumberIn(std::string_view p_context, const AnyComponent& p_component);

}
