/*
 * Builds the roles, drives them frame by frame and shuts them down. The constructor makes the
 * states, runs the starting hooks, adds the systems and only then subscribes Update. In a frame,
 * AwaitFrame sends the results of the last tick and sleeps, then Update lets the pacer decide
 * whether to tick. Dispose goes the other way: updates, hooks, systems, states.
 */
#include "core/loop/GameRunner.h"

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "engine/Clock.h"
#include "engine/ShownPoses.h"
#include "engine/devices/Display.h"

namespace Drovix {

static int32_t TickRateOfProcess() { return CLIOptions::IsRelay() ? 60 : 30; }

void GameRunner::LogWithTime(const char* p_text) {
    JDebug::Log(Format("[%.1f] %s", Engine::SecondsSinceStart(), p_text));
}

// The history holds five seconds of ticks: 150 entries at 30 ticks a second, 300 at 60.
GameRunner::GameRunner(const ProgramParts& p_parts)
    : m_stoppingHooks(p_parts.GameStopping), m_framerate(TickRateOfProcess(), 5 * TickRateOfProcess()) {
    LogWithTime("GameRunner Starting");
    m_roles.emplace(p_parts, CLIOptions::Target());
    LogWithTime("Invoke OnGameStarting");
    InvokeHooks(p_parts.GameStarting, *m_roles);
    LogWithTime("Add Main Features");
    m_roles->AddMainFeatures();
    LogWithTime("Start Update");
    StartUpdate();
    LogWithTime("GameRunner Started");
}

void GameRunner::StartUpdate() {
    Engine::Object& object = Engine::Object::Create("[Main Update]");
    object.KeepAcrossScenes();
    object.SetSiblingIndex(2);
    m_updates = object.Add<UpdateTrigger>().UpdateAction.Subscribe(this, &GameRunner::Update);
}

void GameRunner::AwaitFrame() {
    try {
        m_framerate.PicturesASecond = Engine::Display::PicturesASecond();
        m_framerate.AwaitFrame([this] { m_roles->PostExecute(); });
    } catch (...) {
        m_failure = std::current_exception();  // the engine reports it in the next frame, as it does for ticks
    }
}

void GameRunner::Update() {
    try {
        // The exchange clears the failure before it is thrown, so it is reported once and the
        // frame after this one can tick again.
        if (m_failure) std::rethrow_exception(std::exchange(m_failure, nullptr));
        Engine::ShownPoses::AreBetweenTicks = m_framerate.DrawsBetweenTicks();
        m_framerate.FrameUpdate([this] { m_roles->Execute(); }, [this] { m_roles->PostExecute(); });
        // Must follow FrameUpdate, which moves the start of the tick that ShownShare measures
        // from.
        Engine::ShownPoses::Show(m_framerate.ShownShare());
        LogTickRate();
    } catch (...) {
        OnUpdateException.Invoke(std::current_exception());
        throw;
    }
}

void GameRunner::LogTickRate() {
    // The history is full for the first time after five seconds.
    constexpr double FIRST = 5, INTERVAL = 60;
    const double now = Engine::SecondsSinceStart();
    // Zero means that no time is set yet. If the first call comes at 2 s, the first line is due at
    // 7 s and the next one 60 s after that line was written.
    if (m_nextTickRateLog == 0) m_nextTickRateLog = now + FIRST;
    if (now < m_nextTickRateLog) return;
    m_nextTickRateLog = now + INTERVAL;
    JDebug::Log(Format("%.2f ticks a second, %.2f ms each", m_framerate.Stats.AvgTickRate(),
                       m_framerate.Stats.AvgPreRenderDuration()));
}

void GameRunner::Dispose() {
    // This comes first: the next frame must not tick systems that were torn down.
    m_updates.Stop();
    JDebug::Log("GameRunner Stopping");
    // The hooks run while the roles still have their states and systems.
    EndStep([this] { InvokeHooks(m_stoppingHooks, *m_roles); });
    m_roles->TearDown();
    // AwaitFrame and Update use the roles without a check, so neither may run after this.
    m_roles.reset();
    JDebug::Log("GameRunner Stopped");
}

}
