/*
 * Runs a frame in a fixed order, and empties the scenes between uses. The clock moves before the
 * first hook, so all steps of a frame see the same time. Objects are removed after the last step,
 * when no loop over them is running.
 */
#include "engine/Loop.h"

#include <stdexcept>

#include "engine/Failure.h"
#include "engine/Log.h"
#include "engine/MainThread.h"
#include "engine/ObjectTable.h"
#include "engine/RoutineState.h"
#include "engine/animation/Animator.h"
#include "engine/input/Input.h"
#include "engine/tweens/Tween.h"
#include "engine/ui/controls/Control.h"

namespace Drovix::Engine {

// A double, because a float is too coarse after about three days: from 262144 seconds on, its
// steps are 1/32 of a second, longer than a frame at 60 per second.
static double g_gameTime = 0;
static float g_frameSeconds = 0;
static uint64_t g_frameCount = 0;

void RunFrame(double p_seconds) {
    AssertMainThread();
    if (DestroyLater::IsAsked()) throw std::logic_error("RunFrame: called by a hook or a routine of a scene");
    ObjectTable& objects = ObjectTable::Instance();
    {
        const DestroyLater later;
        g_gameTime += p_seconds;
        g_frameSeconds = static_cast<float>(p_seconds);
        ++g_frameCount;
        Input::BeginFrame();
        objects.StartAndUpdate();
        UpdateControls();
        StepTweens(g_frameSeconds);
        StepRoutines();
        StepAnimators(g_frameSeconds);
        objects.LateUpdate();
        UpdateCanvases();
    }
    objects.RemoveDestroyed();
}

double GameTime() { return g_gameTime; }
float FrameSeconds() { return g_frameSeconds; }
uint64_t FrameCount() { return g_frameCount; }

void UnloadScene() {
    AssertMainThread();
    const DestroyLater later;
    // A list of its own, as unloading may change the one in the table. The templates stay.
    std::vector<Ref<Scene>> scenes;
    for (const auto& scene : ObjectTable::Instance().Scenes())
        if (scene.get() != &Scene::Templates()) scenes.emplace_back(*scene);
    for (const Ref<Scene>& scene : scenes) scene->Unload();
}

void ClearScenes() {
    AssertMainThread();
    ObjectTable& objects = ObjectTable::Instance();
    ForgetFailures();
    // The last hooks may create new objects and routines, so this needs several rounds. There is a limit, so that the
    // program ends even if some hook always creates more.
    for (int round = 0; round < 10; ++round) {
        StopRoutines();
        KillAllTweens();
        objects.MarkAllDestroyed();
        UnloadScene();
        objects.RemoveDestroyed();
        // If a caller further up still holds a DestroyLater, one round is all.
        if (DestroyLater::IsAsked() || (!objects.HasObjects() && !AreRoutinesRunning())) return;
    }
    WriteLog(ELogLevel::Error, "ClearScenes: objects or routines come back whenever they are destroyed");
}

}
