// Runs the roles of the process, from start-up to shutdown.
#pragma once
#include <exception>
#include <optional>
#include <span>

#include "core/loop/GameRoles.h"
#include "core/loop/GameUpdate.h"
#include "engine/Object.h"

namespace Drovix {

/// Calls an action in each frame.
class UpdateTrigger final : public Engine::Component {
public:
    JAction<> UpdateAction;

private:
    void OnUpdate() override { UpdateAction.InvokeOrThrow(); }
};

/// The process has one. Main thread only.
class GameRunner {
public:
    /// Builds each role and starts the loop.
    explicit GameRunner(const ProgramParts& p_parts);
    GameRunner(const GameRunner&) = delete;
    GameRunner& operator=(const GameRunner&) = delete;

    void Dispose();

    /// Sleeps until the next frame is due. Call it right before the devices are read.
    void AwaitFrame();

    /// Called with every exception that leaves a frame of the loop.
    static inline JAction<std::exception_ptr> OnUpdateException;

private:
    void StartUpdate();
    void Update();
    void LogTickRate();
    static void LogWithTime(const char* p_text);

    const std::span<const StartupHook> m_stoppingHooks;
    GameUpdate m_framerate;
    std::optional<GameRoles> m_roles;  // none after Dispose
    JSubscription m_updates;
    std::exception_ptr m_failure;
    double m_nextTickRateLog = 0;  // seconds
};

}
