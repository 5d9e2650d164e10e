// Runs the roles of the process, from start-up to shutdown.
#pragma once
#include <exception>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "core/Contexts.h"
#include "core/GameUpdate.h"
#include "core/MainFeature.h"
#include "core/StartupHooks.h"
#include "engine/Object.h"

namespace Drovix {

/// What a program is made of. The tables stand where everybody is known.
struct ProgramParts {
    std::span<const SystemRow> Schedule;
    std::span<const StartupRoutine> MainPreInit;  ///< before anything of the game exists; may take several frames
    std::span<const StartupHook> GameStarting;    ///< the game states exist, their systems do not
    std::span<const StartupHook> GameStopping;
    std::unique_ptr<Contexts> (*MakeContexts)(ETarget p_role);
    std::unique_ptr<IReconciliationController> (*MakeReconciliationController)(Contexts& p_contexts);
};

/// Calls an action in each frame.
class UpdateTrigger final : public Engine::Component {
public:
    JAction<> UpdateAction;

private:
    void OnUpdate() override { UpdateAction.Invoke(); }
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
    struct Role {
        std::unique_ptr<Contexts> State;
        std::unique_ptr<MainFeature> Systems;
    };

    void InitECS();
    void AddMainFeatures();
    void StartUpdate();
    void Update();
    void PreRenderExecute();
    void PostRenderExecute();
    void ForgetRoles();
    void LogTickRate();
    static void LogWithTime(const char* p_text);

    const ProgramParts m_parts;
    GameUpdate m_framerate;
    std::vector<Role> m_roles;  // server, relay, client
    Engine::Ref<UpdateTrigger> m_trigger;
    double m_nextTickRateLog = 0;  // seconds
};

}
