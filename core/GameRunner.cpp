/*
 * Builds the state and systems of each role that the process plays, then ticks them from an object
 * that is updated in each frame. The constructor keeps a fixed order: states, start hooks,
 * systems, loop. A frame passes from the trigger through Update to the framerate, which is given
 * the callbacks that execute the systems and tell the states. Dispose undoes this in steps, and
 * ForgetRoles clears the static pointers on every way out.
 */
#include "core/GameRunner.h"

#include <ranges>

#include "core/Format.h"
#include "core/JDebug.h"
#include "engine/Clock.h"

namespace Drovix {

static int32_t TickRateOfProcess() { return CLIOptions::IsRelay() ? 60 : 30; }

void GameRunner::LogWithTime(const char* p_text) { JDebug::Log(Format("[%.1f] %s", Engine::SecondsSinceStart(), p_text)); }

GameRunner::GameRunner(const ProgramParts& p_parts)
    : m_parts(p_parts), m_framerate(TickRateOfProcess(), 5 * TickRateOfProcess()) {
    LogWithTime("GameRunner Starting");
    try {
        InitECS();
        LogWithTime("Invoke OnGameStarting");
        InvokeHooks(m_parts.GameStarting);
        LogWithTime("Add Main Features");
        AddMainFeatures();
        LogWithTime("Start Update");
        StartUpdate();
    } catch (...) {
        // The destructor doesn't run for an object whose constructor throws, so the static
        // pointers must be cleared here.
        ForgetRoles();
        throw;
    }
    LogWithTime("GameRunner Started");
}

GameRunner::~GameRunner() { ForgetRoles(); }

void GameRunner::InitECS() {
    struct RoleSlot {
        ETarget Target;
        // A reference to the static pointer itself, so that the loop below can fill whichever one
        // belongs to the role.
        Contexts*& State;
    };
    for (const RoleSlot& slot : {RoleSlot{ETarget::Server, ServerContexts}, RoleSlot{ETarget::Relay, RelayContexts},
                                 RoleSlot{ETarget::Client, ClientContexts}}) {
        if (!Overlaps(CLIOptions::Target(), slot.Target)) continue;
        m_roles.push_back({m_parts.MakeContexts(slot.Target), nullptr});
        slot.State = m_roles.back().State.get();
    }
    MultiContexts = m_roles.size() > 1;
}

void GameRunner::AddMainFeatures() {
    for (Role& role : m_roles)
        role.Systems = std::make_unique<MainFeature>(*role.State, m_parts.Schedule,
                                                     m_parts.MakeReconciliationController(*role.State));
}

void GameRunner::StartUpdate() {
    Engine::Object& object = Engine::Object::Create("[Main Update]");
    object.KeepAcrossScenes();
    object.SetSiblingIndex(2);
    m_trigger = object.Add<UpdateTrigger>();
    m_trigger->UpdateAction += {this, &GameRunner::Update};
}

void GameRunner::Update() {
    try {
        m_framerate.FrameUpdate([this] { PreRenderExecute(); }, [this] { PostRenderExecute(); });
        LogTickRate();
    } catch (...) {
        // Listeners hear of the exception first; then it goes on to the caller of the frame.
        OnUpdateException.Invoke(std::current_exception());
        throw;
    }
}

void GameRunner::LogTickRate() {
    // The history is full for the first time after five seconds.
    constexpr double FIRST = 5, INTERVAL = 60;
    const double now = Engine::SecondsSinceStart();
    // Zero means that no log is planned yet. If the first call comes at second 8, the first line
    // is due at 13 and the next a minute after it.
    if (m_nextTickRateLog == 0) m_nextTickRateLog = now + FIRST;
    if (now < m_nextTickRateLog) return;
    m_nextTickRateLog = now + INTERVAL;
    JDebug::Log(Format("%.2f ticks a second, %.2f ms each", m_framerate.Stats.AvgTickRate(),
                       m_framerate.Stats.AvgPreRenderDuration()));
}

void GameRunner::PreRenderExecute() {
    for (Role& role : m_roles) role.Systems->Execute();
}

void GameRunner::PostRenderExecute() {
    for (Role& role : m_roles) role.State->OnPostRenderExecution.Invoke();
}

void GameRunner::Dispose() {
    // First: the next frame must not tick systems that were torn down.
    if (m_trigger) m_trigger->UpdateAction -= {this, &GameRunner::Update};
    JDebug::Log("GameRunner Stopping");
    InvokeHooks(m_parts.GameStopping);
    // All systems are torn down before any state is reset, so that they still find the states of
    // every role.
    for (Role& role : m_roles) role.Systems->TearDown();
    for (Role& role : m_roles | std::views::reverse) role.State->Reset();
    ForgetRoles();
    JDebug::Log("GameRunner Stopped");
}

void GameRunner::ForgetRoles() {
    // Repeated here because a failed start and the destructor come this way without Dispose. The
    // trigger is unset if the start failed before StartUpdate.
    if (m_trigger) m_trigger->UpdateAction -= {this, &GameRunner::Update};
    ServerContexts = RelayContexts = ClientContexts = nullptr;
    MultiContexts = false;
    // Systems before states: their groups and collectors belong to these.
    for (Role& role : m_roles) role.Systems.reset();
    m_roles.clear();
}

}
