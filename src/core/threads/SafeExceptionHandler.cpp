/*
 * Keeps exceptions from other code in one queue under a mutex and rethrows them from the update
 * hooks of a fixed set of components. Each hook takes the oldest one, so a burst spreads over
 * several frames instead of losing all but the first.
 */
#include "core/threads/SafeExceptionHandler.h"

#include <deque>
#include <mutex>
#include <utility>

#include "engine/Failure.h"
#include "engine/Object.h"

namespace Drovix {

namespace {

std::mutex g_mutex;
std::deque<std::exception_ptr> g_exceptions;  // guarded by g_mutex

std::exception_ptr TakeFirst() {
    const std::lock_guard lock(g_mutex);
    if (g_exceptions.empty()) return nullptr;
    // Moved out under the lock, so the caller rethrows without holding it; an empty queue gives
    // null.
    std::exception_ptr first = std::move(g_exceptions.front());
    g_exceptions.pop_front();
    return first;
}

/// An exception ends the hook that it leaves, so each one needs a thrower of its own.
class SafeExceptionThrower final : public Engine::Component {
    void OnUpdate() override {
        if (const std::exception_ptr exception = TakeFirst()) std::rethrow_exception(exception);
    }
};

}

void SafeExceptionHandler::Initialize() {
    for (int i = 0; i < NB_THROWERS; ++i) {
        Engine::Object& object = Engine::Object::Create("SafeExceptionThrower");
        object.KeepAcrossScenes();
        object.Add<SafeExceptionThrower>();
    }
}

void SafeExceptionHandler::Add(std::exception_ptr p_exception) {
    Engine::Place::Note(p_exception);
    const std::lock_guard lock(g_mutex);
    if (g_exceptions.size() < MOST_WAITING) g_exceptions.push_back(std::move(p_exception));
}

}
