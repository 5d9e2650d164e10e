// The roles of one match in one process, with all their systems and joined by them: no sockets, no sleep, time by hand.
//
//     TestMatch match;                                // a server and a client
//     match.Wires.Delay = 0.05;
//     match.Connect();
//     CreateInput<Jump>(match.Client());
//     match.RunTicks(10);
//
//     using enum ETarget;
//     TestMatch match({Server, Client, Relay, Client, Client});    // clients after a relay stand behind it
//
// Several matches may live side by side. They share the engine, as the roles of one do: its frames, scenes and log.
#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <vector>

#include "app/Program.h"
#include "core/assets/Config.h"
#include "core/loop/GameUpdate.h"
#include "core/threads/IOThreadPool.h"
#include "engine/Log.h"
#include "engine/Loop.h"
#include "tests/support/TestWires.h"

namespace Drovix {

class TestMatch {
    struct SharedEngine;
    const std::shared_ptr<SharedEngine> m_engine;

public:
    /// With the configurations of the game, or with others: {} for none, and then nobody connects. The server listens
    /// and the clients call at once, unless the test changes their `NetworkSetup` before the first tick. With the
    /// option `BackupPath`, a server has the world of that file, and saves it at its end.
    explicit TestMatch(std::vector<ETarget> p_roles = {ETarget::Server, ETarget::Client},
                       const std::vector<AnyComponent>& p_configs = ConfigsOfGame());
    ~TestMatch();

    /// The game's configurations, but without a realm, which takes a second to build. The first call in a process loads
    /// the content.
    static const std::vector<AnyComponent>& ConfigsOfGame();
    static const std::vector<AnyComponent>& ConfigsWithRealm();
    /// Switches the screens of a first start on or off. They wait for a person, so neither list above has them.
    static std::vector<AnyComponent> WithOnboarding(std::vector<AnyComponent> p_configs, bool p_hasIt = true);
    /// Switches cinematics, hints and instructions on or off. They take time and cover the screen, so neither list
    /// above has them.
    static std::vector<AnyComponent> WithGuidance(std::vector<AnyComponent> p_configs, bool p_hasIt = true);

    Contexts& Server() { return Find(ETarget::Server, 0); }
    Contexts& Relay(int p_index = 0) { return Find(ETarget::Relay, p_index); }
    Contexts& Client(int p_index = 0) { return Find(ETarget::Client, p_index); }
    /// Adds a role that starts late, as if it had stood last in the list.
    Contexts& Add(ETarget p_role);

    void RunTicks(int p_ticks = 1);
    /// Runs until the condition holds. False when it still doesn't after p_maxTicks.
    [[nodiscard]] bool RunUntil(const std::function<bool()>& p_isSo, int p_maxTicks = 300);
    /// Runs until the server knows every client, and each client has measured the delay and runs far enough ahead.
    void Connect();

    /// Connects, and the client is that user from now on, as after a login that a backend has confirmed.
    void LogIn(int p_client, const std::string& p_userId);

    /// The id that the server has given to the client; 0 while it has none.
    uint16_t ClientId(int p_client = 0);
    /// The server's entity of that client; null while it has none.
    NetworkEntity* Connection(int p_client = 0);
    /// The client hangs up, and calls again after three seconds.
    void Disconnect(int p_client = 0);

    /// The errors in the log, one a line. Exceptions of handlers are among them.
    std::string Errors() const;

    Engine::LogCapture& Log;
    TestWires Wires;
    /// Clients run only in each n-th tick. With 30, a long match whose client does nothing takes a third less time.
    int ClientsRunEvery = 1;

private:
    static const std::vector<AnyComponent>& AuthoredConfigs();
    Contexts& Find(ETarget p_role, int p_index);
    Contexts& AddState(ETarget p_role);

    std::optional<GameRoles> m_roles;
    std::vector<Contexts*> m_states;
    int64_t m_tick = 0;
    int32_t m_lastPort = 0;  // of the server or relay that new clients call
};

}
