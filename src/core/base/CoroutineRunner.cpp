/*
 * Gives code without a scene object per-frame events and delayed calls. A component on a kept
 * object owns the runner and passes the engine's hooks on to its listeners. Delayed calls are
 * small routines that wait first and then act.
 */
#include "core/base/CoroutineRunner.h"

#include "engine/Object.h"

namespace Drovix {

namespace {

class RunnerComponent final : public Engine::Component {
public:
    CoroutineRunner Runner;

private:
    void OnUpdate() override { Runner.OnUpdate.Invoke(); }
    void OnLateUpdate() override { Runner.OnLateUpdate.Invoke(); }
};

// The parameters are values because the routine outlives the call that starts it; references could
// dangle after the wait.
Engine::Routine CallLater(std::function<void()> p_action, float p_timeInSeconds) {
    co_await Engine::Seconds(p_timeInSeconds);
    p_action();
}

Engine::Routine RunLater(Engine::Routine p_coroutine, float p_timeInSeconds) {
    co_await Engine::Seconds(p_timeInSeconds);
    co_await p_coroutine;
}

}

CoroutineRunner& CoroutineRunner::Instance() {
    static Engine::Ref<RunnerComponent> instance;
    // A new runner starts without listeners, so those added to a destroyed one must be added
    // again.
    if (!instance) {
        Engine::Object& object = Engine::Object::Create("CoroutineRunner");
        object.KeepAcrossScenes();
        instance = object.Add<RunnerComponent>();
    }
    return instance->Runner;
}

JCoroutine CoroutineRunner::Invoke(std::function<void()> p_action, float p_timeInSeconds) {
    return JCoroutine(CallLater(std::move(p_action), p_timeInSeconds));
}

JCoroutine CoroutineRunner::Invoke(Engine::Routine p_coroutine, float p_timeInSeconds) {
    return JCoroutine(RunLater(std::move(p_coroutine), p_timeInSeconds));
}

}
