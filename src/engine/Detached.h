#pragma once
#include <future>
#include <thread>
#include <utility>

namespace Drovix::Engine {

/// Runs a function that may take long on a thread of its own. Nobody waits for it, not even the destructor of the
/// future, as with std::async, or the end of the process. So the function must own everything that it uses.
template <class TFunction>
auto StartDetached(TFunction p_function) {
    std::packaged_task<decltype(p_function())()> task(std::move(p_function));
    auto result = task.get_future();
    std::thread(std::move(task)).detach();
    return result;
}

}
