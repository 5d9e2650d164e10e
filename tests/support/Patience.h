// Waits for what other threads and processes do.
#pragma once
#include <chrono>
#include <functional>

namespace Drovix {

/// Takes steps until the condition holds. The limit only ends a test that is stuck: on a busy machine the test must not
/// fail.
[[nodiscard]] inline bool StepUntil(const std::function<bool()>& p_isSo, const std::function<void()>& p_step) {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::minutes(3);
    for (; !p_isSo(); p_step())
        if (std::chrono::steady_clock::now() > limit) return false;
    return true;
}

}
