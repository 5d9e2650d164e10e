#pragma once
#include <optional>

#include "core/Contexts.h"
#include "core/Times.h"

namespace Drovix::EpisodeUtil {

/// How long the match has been exploring; none in its other phases and without a match.
std::optional<Times::Duration> TryGetTimeInExploration(Contexts& p_contexts);

}
