/*
 * Limits connections by counting them per place and cuts off those that send too much. Admits
 * counts a new socket on arrival, and Note collects calls by peer name between two looks. Look
 * then walks the open descriptors of this process, matches each socket to the noted calls through
 * its peer name, recounts the connections and hangs up on floods. The mutex guards the counts and
 * refusals that the three methods share.
 */
#include "services/FloodGuard.h"

#include <arpa/inet.h>
#include <linux/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <filesystem>
#include <utility>

#include "services/RareLog.h"

namespace Drovix::Services {

static std::string HostOf(int p_family, const void* p_address) {
    char host[INET6_ADDRSTRLEN] = {};
    return inet_ntop(p_family, p_address, host, sizeof host);
}

/// gRPC's name for the other end; empty when there is none.
static std::string PeerOf(int p_socket) {
    sockaddr_in6 v6{};
    socklen_t size = sizeof v6;
    if (getpeername(p_socket, reinterpret_cast<sockaddr*>(&v6), &size) != 0) return "";
    const std::string port = ":" + std::to_string(ntohs(v6.sin6_port));  // at the same place for both families
    if (v6.sin6_family == AF_INET)
        return "ipv4:" + HostOf(AF_INET, &reinterpret_cast<sockaddr_in&>(v6).sin_addr) + port;
    if (IN6_IS_ADDR_V4MAPPED(&v6.sin6_addr)) return "ipv4:" + HostOf(AF_INET, v6.sin6_addr.s6_addr + 12) + port;
    return "ipv6:%5B" + HostOf(AF_INET6, &v6.sin6_addr) + "%5D" + port;
}

/// The own port of a connection; 0 when p_socket is no socket of the network.
static int PortOf(int p_socket) {
    sockaddr_in6 own{};
    socklen_t size = sizeof own;
    if (getsockname(p_socket, reinterpret_cast<sockaddr*>(&own), &size) != 0) return 0;
    return own.sin6_family == AF_INET || own.sin6_family == AF_INET6 ? ntohs(own.sin6_port) : 0;
}

/// Ends the connection and drops all that waits in it. gRPC would still read that after a usual end.
static void HangUp(int p_socket) {
    const sockaddr nobody{.sa_family = AF_UNSPEC, .sa_data = {}};
    // The descriptor stays open, since gRPC still holds it. Closing it here could let its number
    // go to another file.
    connect(p_socket, &nobody, sizeof nobody);
}

bool FloodGuard::Admits(int p_socket) {
    const std::string peer = PeerOf(p_socket), place = peer.empty() ? "" : m_placeOf(peer);
    // Look skips sockets without a place too, so they never enter the counts.
    if (place.empty()) return true;
    const std::lock_guard lock(m_mutex);
    if (m_allConnections >= m_limits.AllConnections || m_connections[place] >= m_limits.Connections) {
        LogRarely(Engine::ELogLevel::Warning, "connections",
                  "Refused a connection from " + place + ", which has " + std::to_string(m_connections[place]) +
                      " of all " + std::to_string(m_allConnections));
        return false;
    }
    ++m_connections[place];
    ++m_allConnections;
    return true;
}

void FloodGuard::Note(const std::string& p_peer, bool p_isRefused) {
    const std::lock_guard lock(m_mutex);
    // An accepted call adds 0 but still creates the entry, which tells Look that the peer has
    // called.
    m_refusals[p_peer] += p_isRefused;
}

void FloodGuard::Look(const std::deque<int>& p_ports) {
    struct Connection {
        int Socket, Refused;
    };
    struct Place {
        std::vector<Connection> Connections;
        int Refused = 0;
        uint64_t IdleBytes = 0;
    };
    std::map<std::string, int> refusals;
    {
        const std::lock_guard lock(m_mutex);
        // Taking the map out keeps the lock short. Calls noted during the walk count for the next
        // look.
        refusals.swap(m_refusals);
    }
    std::map<std::string, Place> places;
    // Only peers found in this walk are stored again, so closed connections drop out.
    const std::map<std::string, uint64_t> known = std::exchange(m_bytesAtLastCall, {});
    std::error_code error;
    for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd", error)) {
        const int socket = std::stoi(file.path().filename());
        if (std::ranges::count(p_ports, PortOf(socket)) == 0) continue;
        const std::string peer = PeerOf(socket), name = peer.empty() ? "" : m_placeOf(peer);
        tcp_info info{};
        socklen_t size = sizeof info;
        if (name.empty() || getsockopt(socket, IPPROTO_TCP, TCP_INFO, &info, &size) != 0) continue;
        const auto calls = refusals.find(peer);
        const auto before = known.find(peer);
        uint64_t& bytes = m_bytesAtLastCall[peer];
        if (calls != refusals.end())
            bytes = info.tcpi_bytes_received;
        else if (before != known.end())
            bytes = std::min<uint64_t>(before->second, info.tcpi_bytes_received);
        const int refused = calls != refusals.end() ? calls->second : 0;
        Place& place = places[name];
        place.Connections.push_back({socket, refused});
        place.Refused += refused;
        place.IdleBytes += info.tcpi_bytes_received - bytes;
    }
    {
        const std::lock_guard lock(m_mutex);
        m_connections.clear();
        m_allConnections = 0;
        // Admits only adds, so this recount is what frees the room of closed connections.
        for (const auto& [name, place] : places) m_allConnections += m_connections[name] = place.Connections.size();
    }
    for (const auto& [name, place] : places) {
        // Eleven connections with 460 refusals each make 5,060, so by default all are cut off,
        // though none exceeds its own 500.
        const bool isFlood = place.Refused > m_limits.RefusedOfPlace || place.IdleBytes > m_limits.IdleBytes;
        for (const auto& [socket, refused] : place.Connections) {
            if (!isFlood && refused <= m_limits.Refused) continue;
            HangUp(socket);
            LogRarely(Engine::ELogLevel::Warning, "flood", "Hung up on " + name + ", which floods the services");
        }
    }
}

}
