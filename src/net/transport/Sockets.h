// The system's IPv4 sockets, as small values.
#pragma once
#include <netinet/in.h>

#include <cstdint>
#include <optional>
#include <string>
#include <utility>

namespace Drovix::Networking {

/// An address with its port, both in the order of the network.
using Endpoint = sockaddr_in;

constexpr uint32_t LOOPBACK = INADDR_LOOPBACK;
/// The TCP bridge calls the game from an address of this machine that stands for the caller's, 127.128.0.0 and up. So
/// the game can tell callers from each other, and from other processes of this machine. A stand-in stands for itself.
constexpr uint32_t StandInFor(uint32_t p_caller) {
    constexpr uint32_t FIRST = 0x7F800000, COUNT = 0x007FFFFF;
    return p_caller - FIRST < COUNT ? p_caller : FIRST + (p_caller * 0x9E3779B1u >> 8) % COUNT;
}
/// The same number for all connections of an address, over UDP and through the bridge. 0: this machine.
constexpr uint32_t CallerAt(uint32_t p_address) { return p_address == LOOPBACK ? 0 : StandInFor(p_address); }

Endpoint MakeEndpoint(uint32_t p_address, uint16_t p_port);
std::string ToString(const Endpoint& p_endpoint);  ///< "127.0.0.1:7000"
inline uint32_t AddressOf(const Endpoint& p_endpoint) { return ntohl(p_endpoint.sin_addr.s_addr); }
inline uint16_t PortOf(const Endpoint& p_endpoint) { return ntohs(p_endpoint.sin_port); }

/// A host name or a numeric address. Blocks while the system asks its name servers.
std::optional<Endpoint> Resolve(const std::string& p_host, uint16_t p_port);

/// Closes its handle. None of its operations blocks.
class Socket {
public:
    Socket() = default;
    explicit Socket(int p_handle) : m_handle(p_handle) {}
    Socket(Socket&& p_other) noexcept : m_handle(std::exchange(p_other.m_handle, -1)) {}
    Socket& operator=(Socket&& p_other) noexcept {
        std::swap(m_handle, p_other.m_handle);
        return *this;
    }
    ~Socket();

    int Handle() const { return m_handle; }
    explicit operator bool() const { return m_handle >= 0; }
    Endpoint LocalEndpoint() const;

private:
    int m_handle = -1;
};

/// p_type is SOCK_STREAM or SOCK_DGRAM. The socket gets large buffers. Throws std::system_error, like Bind.
Socket OpenSocket(int p_type);
void Bind(const Socket& p_socket, const Endpoint& p_endpoint);
/// From now on, the system drops datagrams without content. The UDP library takes one for the end of what has come, so
/// strangers could keep it from reading on.
void DropEmptyDatagrams(int p_udpHandle);

/// Ends another thread's wait in `poll`.
class WakeSignal {
public:
    WakeSignal();

    int Handle() const { return m_read.Handle(); }  ///< readable while the signal is set
    void Set();
    void Clear();

private:
    Socket m_read;
    Socket m_write;
};

}
