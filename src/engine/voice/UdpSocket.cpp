/*
 * Wraps a non-blocking UDP socket whose addresses are plain byte strings. Resolve turns text into
 * such a string, and Receive gives the sender in the same form, so an answer can go straight back
 * through Send. Only the lookup of a name and a Receive with a waiting time can block.
 */
#include "engine/voice/UdpSocket.h"

#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstring>
#include <system_error>

#include "engine/voice/VoicePackets.h"

namespace Drovix::Voip {

// Copies the bytes into storage that is aligned for any address family; bytes beyond its size are
// dropped and the rest stays zero.
static sockaddr_storage Unpack(const Address& p_address) {
    sockaddr_storage storage{};
    std::memcpy(&storage, p_address.data(), std::min(p_address.size(), sizeof storage));
    return storage;
}

Address UdpSocket::Resolve(const std::string& p_endPoint) {
    // The last colon separates the port, as IPv6 hosts contain colons too: "[::1]:7000" gives the
    // host "::1" and the port "7000".
    const size_t colon = p_endPoint.rfind(':');
    std::string host = p_endPoint.substr(0, colon);
    std::erase_if(host, [](char p_letter) { return p_letter == '[' || p_letter == ']'; });
    const addrinfo wanted{.ai_flags = AI_NUMERICSERV, .ai_socktype = SOCK_DGRAM};
    addrinfo* found = nullptr;
    if (const int error = getaddrinfo(host.c_str(), p_endPoint.c_str() + (colon + 1), &wanted, &found))
        throw std::runtime_error("\"" + p_endPoint + "\" is no HOST:PORT: " + gai_strerror(error));
    // IPv4 comes first: a service that listens on all interfaces listens only for IPv4.
    const addrinfo* chosen = found;
    while (chosen->ai_family != AF_INET && chosen->ai_next) chosen = chosen->ai_next;
    // The bytes are copied before the list that holds them is freed.
    Address address(reinterpret_cast<const char*>(chosen->ai_addr), chosen->ai_addrlen);
    freeaddrinfo(found);
    return address;
}

UdpSocket::UdpSocket(const Address& p_like)
    : m_file(socket(Unpack(p_like).ss_family, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
    if (m_file < 0) throw std::system_error(errno, std::generic_category(), "no socket");
}

UdpSocket::~UdpSocket() { close(m_file); }

// The system's choice for port 0 is known only after binding, so the address is read back from the
// socket.
int UdpSocket::Bind(const Address& p_local) {
    sockaddr_storage local = Unpack(p_local);
    auto size = static_cast<socklen_t>(p_local.size());
    if (bind(m_file, reinterpret_cast<sockaddr*>(&local), size) != 0 ||
        getsockname(m_file, reinterpret_cast<sockaddr*>(&local), &size) != 0)
        throw std::system_error(errno, std::generic_category(), "the port cannot be opened");
    sockaddr_in start;  // the port has the same place in both families
    std::memcpy(&start, &local, sizeof start);
    return ntohs(start.sin_port);
}

void UdpSocket::Send(const Address& p_to, std::string_view p_datagram) const {
    const sockaddr_storage to = Unpack(p_to);
    sendto(m_file, p_datagram.data(), p_datagram.size(), 0, reinterpret_cast<const sockaddr*>(&to),
           static_cast<socklen_t>(p_to.size()));
}

std::optional<UdpSocket::Datagram> UdpSocket::Receive(int p_waitMilliseconds) const {
    pollfd awaited{m_file, POLLIN};
    // The result isn't needed: after a timeout the socket has nothing to read, and recvfrom
    // returns at once with an error.
    if (p_waitMilliseconds > 0) poll(&awaited, 1, p_waitMilliseconds);
    char bytes[MAX_DATAGRAM];
    sockaddr_storage from{};
    socklen_t fromSize = sizeof from;
    const ssize_t size = recvfrom(m_file, bytes, sizeof bytes, 0, reinterpret_cast<sockaddr*>(&from), &fromSize);
    // An empty datagram has size 0 and is still returned; only a failed read, such as when nothing
    // has arrived, gives nothing.
    if (size < 0) return std::nullopt;
    return Datagram{{reinterpret_cast<const char*>(&from), fromSize}, {bytes, static_cast<size_t>(size)}};
}

}
