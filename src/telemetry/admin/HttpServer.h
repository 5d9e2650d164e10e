// Answers questions of operators over HTTP: / and /health from anywhere; /memory, /memorysnap and /ecs only from the
// server's own machine.
#pragma once
#include <cstdint>
#include <memory>

#include "engine/Component.h"

namespace Drovix {
class Contexts;
class GameRoles;
}

namespace Drovix::Networking {

/// Listens as long as it lives. A port that can't be opened is an error in the log, and the game runs on.
class HttpServer final : public Engine::Component {
public:
    static constexpr uint16_t PORT = 8090;

    /// The role must live longer than the server. Port 0 takes any free port.
    HttpServer(Contexts& p_role, uint16_t p_port);
    ~HttpServer() override;
    uint16_t Port() const;  ///< 0 when it doesn't listen

    /// A hook for the start of the game. A process with a server has one until that role ends. DROVIX_ADMIN_PORT names
    /// another port.
    static void Start(const GameRoles& p_roles);

private:
    class Listener;
    void OnUpdate() override;

    const std::unique_ptr<Listener> m_listener;
};

}
