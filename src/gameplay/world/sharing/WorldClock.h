#pragma once
#include <cstdint>
#include <functional>

namespace Drovix::Worlds::ClockAPI {

/// Whole seconds of Unix time. Tests that tick by hand bring their own.
extern std::function<int64_t()> GetTimestamp;

}
