#pragma once
#include <optional>

#include "core/math/Times.h"
#include "core/systems/Contexts.h"

namespace Drovix::EpisodeUtil {

/// How long the match has been exploring; none in its other phases and without a match.
std::optional<Times::Duration> TryGetTimeInExploration(Contexts& p_contexts);

}
