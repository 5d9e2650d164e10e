#pragma once
#include <cstdint>
#include <functional>

#include "engine/Provided.h"

namespace Drovix::Worlds::ClockAPI {

/// Whole seconds of Unix time.
extern Provided<std::function<int64_t()>> GetTimestamp;

}
