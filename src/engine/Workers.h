#pragma once
#include <cstddef>
#include <functional>

namespace Drovix::Engine {

/// Calls p_work for each number below p_count, on several threads at once, and returns when all calls are done. So a
/// call may change only what belongs to its number, and it must not throw. For short work that a picture waits for.
/// Main thread only.
void ForEachAtOnce(size_t p_count, const std::function<void(size_t)>& p_work);

}
