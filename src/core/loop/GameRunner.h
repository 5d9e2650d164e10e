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

/// One for the process. Main thread only.
class GameRunner {
public:
    /// Builds each role and starts the loop.
    explicit GameRunner(const ProgramParts& p_parts);
    /// After Dispose, or after a failed start.
    ~GameRunner();
    GameRunner(const GameRunner&) = delete;
    GameRunner& operator=(const GameRunner&) = delete;

    void Dispose();

    // The game states of the roles; null when the process doesn't play the role.
    static inline Contexts* ServerContexts = nullptr;
    static inline Contexts* RelayContexts = nullptr;
    static inline Contexts* ClientContexts = nullptr;
    static inline bool MultiContexts = false;  ///< the process plays at least two roles
    /// Hears of every exception that leaves a frame of the loop.
    static inline JAction<std::exception_ptr> OnUpdateException;

private:
    void StartUpdate();
    void StopUpdate();
    void Update();
    void LogTickRate();
    static void LogWithTime(const char* p_text);

    const std::span<const StartupHook> m_stoppingHooks;
    GameUpdate m_framerate;
    std::optional<GameRoles> m_roles;  // none after Dispose
    Engine::Ref<UpdateTrigger> m_trigger;
    double m_nextTickRateLog = 0;  // seconds
};

}
