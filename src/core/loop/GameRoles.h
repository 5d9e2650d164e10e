#pragma once
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "core/loop/MainFeature.h"
#include "core/loop/StartupHooks.h"
#include "core/systems/Contexts.h"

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

/// The game states of a process and their systems, always in the order server, relay, client. While it lives, everybody
/// finds the states in GameRunner. Main thread only.
class GameRoles {
public:
    /// The states alone.
    GameRoles(const ProgramParts& p_parts, ETarget p_roles);
    ~GameRoles();
    GameRoles(const GameRoles&) = delete;
    GameRoles& operator=(const GameRoles&) = delete;

    /// One more role, for matches of several clients in a test. It has its turn after the others.
    Contexts& Add(ETarget p_role);
    /// For the roles that have no systems yet.
    void AddMainFeatures();
    /// GameRunner names these roles again: of several of a kind the first, or the one whose turn it is.
    void MakeCurrent() const;

    void Execute();      ///< one tick of each
    void PostExecute();  ///< sends what it produced
    /// Ends the systems, then empties the states. What fails is logged, and the rest still ends.
    void TearDown();

private:
    struct Role {
        std::unique_ptr<Contexts> State;
        std::unique_ptr<MainFeature> Systems;
    };

    void ForEachRole(const std::function<void(Role&)>& p_step);

    const ProgramParts m_parts;
    std::vector<Role> m_roles;
};

/// For the steps of a shutdown: a failure is logged and the next step runs, since others have threads and connections
/// that must end too.
void EndStep(const std::function<void()>& p_step);

}
