#pragma once
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "core/loop/MainFeature.h"
#include "core/loop/StartupHooks.h"
#include "core/systems/Contexts.h"

namespace Drovix {

/// The parts that a program is made of. The tables are in app/, which knows all features.
struct ProgramParts {
    std::span<const SystemRow> Schedule;
    std::span<const StartupRoutine> MainPreInit;  ///< before anything of the game exists; may take several frames
    std::span<const StartupHook> GameStarting;    ///< the game states exist, their systems do not
    std::span<const StartupHook> GameStopping;
    std::unique_ptr<Contexts> (*MakeContexts)(ETarget p_role);
    std::unique_ptr<IReconciliationController> (*MakeReconciliationController)(Contexts& p_contexts);
};

/// The game states of a process and their systems, always in the order server, relay, client. Main thread only.
class GameRoles {
public:
    /// Makes only the states, no systems.
    GameRoles(const ProgramParts& p_parts, ETarget p_roles);
    ~GameRoles();
    GameRoles(const GameRoles&) = delete;
    GameRoles& operator=(const GameRoles&) = delete;

    /// Adds a role, for tests with several clients. It runs after the others.
    Contexts& Add(ETarget p_role);
    /// Makes the systems of the roles that have none yet.
    void AddMainFeatures();
    /// The first role of that kind; null when the process doesn't play it.
    Contexts* Find(ETarget p_role) const;

    void Execute(ETarget p_roles = ETarget::All);      ///< one tick of each
    void PostExecute(ETarget p_roles = ETarget::All);  ///< sends what it produced
    /// Ends the systems, then empties the states. A failure is logged, and the rest still ends.
    void TearDown();

private:
    struct Role {
        std::unique_ptr<Contexts> State;
        std::unique_ptr<MainFeature> Systems;
    };

    const ProgramParts m_parts;
    std::vector<Role> m_roles;
};

/// Runs one step of a shutdown. When it fails, the log says so, and the caller goes on with the next step: others have
/// threads and connections that must end too.
void EndStep(const std::function<void()>& p_step);

}
