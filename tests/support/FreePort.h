// Ports of this machine, for tests and tools that start servers.
#pragma once
#include <sys/un.h>

#include <cstring>
#include <deque>
#include <stdexcept>
#include <system_error>

#include "net/transport/Sockets.h"

namespace Drovix {

/// A port that is free for UDP and TCP. No process gets it again from here until this one has ended, or has taken a
/// hundred others: a server may be killed and need its port once more. The system itself only hands out higher ports.
/// Main thread only.
inline uint16_t FreePort() {
    using namespace Networking;
    constexpr uint16_t FIRST = 20000, COUNT = 12000;
    constexpr size_t MOST_CLAIMS = 100;
    static std::deque<Socket> s_claims;
    static uint16_t s_last = 0;
    for (int tries = 0; tries < COUNT; ++tries) {
        s_last = (s_last + 1) % COUNT;
        const uint16_t port = FIRST + s_last;
        // The name begins with a zero, so it is no file, and is free again as soon as its socket has closed.
        sockaddr_un name{AF_UNIX, {}};
        std::strcpy(name.sun_path + 1, ("marrowvale-port-" + std::to_string(port)).c_str());
        Socket claim(socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0));
        if (!claim) throw std::system_error(errno, std::generic_category(), "No port can be claimed");
        if (bind(claim.Handle(), reinterpret_cast<const sockaddr*>(&name), sizeof name) != 0) continue;
        try {
            for (const int type : {SOCK_DGRAM, SOCK_STREAM}) Bind(OpenSocket(type), MakeEndpoint(INADDR_ANY, port));
        } catch (const std::system_error&) {
            continue;  // another program has it
        }
        s_claims.push_back(std::move(claim));
        if (s_claims.size() > MOST_CLAIMS) s_claims.pop_front();
        return port;
    }
    throw std::runtime_error("No port is free");
}

}
