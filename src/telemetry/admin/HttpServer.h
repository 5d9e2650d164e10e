// What operators can ask a server over HTTP: / and /health from anywhere; /memory, /memorysnap and /ecs from its own
// machine only.
#pragma once
#include <cstdint>
#include <memory>

#include "engine/Component.h"

namespace Drovix {
class Contexts;
}

namespace Drovix::Networking {

/// Listens while it lives. A port that can't be opened is an error in the log, and the game runs on.
class HttpServer final : public Engine::Component {
public:
    static constexpr uint16_t PORT = 8090;

    /// The role outlives it. Port 0 is any free one.
    HttpServer(Contexts& p_role, uint16_t p_port);
    ~HttpServer() override;
    uint16_t Port() const;  ///< 0 when it doesn't listen

    // Hooks of the game's start and end, for a process with a server. DROVIX_ADMIN_PORT names another port.
    static void Start();
    static void Stop();

private:
    class Listener;
    void OnUpdate() override;

    const std::unique_ptr<Listener> m_listener;
};

}
