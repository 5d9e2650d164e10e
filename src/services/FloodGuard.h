// Hangs up on places that flood the services. gRPC takes memory for every call, also when the call is refused or when
// its caller gives it up at once, and for headers that never end. So limits for calls are not enough: without a login,
// one machine could fill the memory within a minute.
#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace Drovix::Services {

class FloodGuard {
public:
    struct Limits {
        /// How many refused calls a connection, and all connections of a place together, may make in a second. Clients
        /// wait before they try again, so not even a school with thousands of players comes near that.
        int Refused = 500, RefusedOfPlace = 5'000;
        /// The most bytes that all connections of a place together may have sent since their last calls.
        uint64_t IdleBytes = 64 << 20;
        /// The most connections of one place, and the most of all places together. A player has two connections. Each
        /// connection takes one of the files that this process may open, and some must be left for this machine. The
        /// 900 suit the usual limit of 1,024 files.
        size_t Connections = 2'500, AllConnections = 900;
    };

    /// p_placeOf says from where a peer calls (`PlaceOf`). This machine may send what it likes.
    FloodGuard(std::function<std::string(const std::string& p_peer)> p_placeOf, const Limits& p_limits)
        : m_placeOf(std::move(p_placeOf)), m_limits(p_limits) {}

    /// False when the place or all places have too many connections already. Any thread.
    bool Admits(int p_socket);
    /// A peer has begun a call, which was refused if its place has made too many. Any thread.
    void Note(const std::string& p_peer, bool p_isRefused);
    /// Looks at the connections to these ports. Call it once a second, always on the same thread.
    void Look(const std::deque<int>& p_ports);

private:
    const std::function<std::string(const std::string&)> m_placeOf;
    const Limits m_limits;
    std::mutex m_mutex;
    std::map<std::string, size_t> m_connections;  ///< by place
    size_t m_allConnections = 0;
    std::map<std::string, int> m_refusals;              ///< by peer, of those who have called since the last look
    std::map<std::string, uint64_t> m_bytesAtLastCall;  ///< by peer: how many it had sent until then
};

}
