/*
 * Opens TCP sockets for a list of addresses, then lets one thread poll them all and hand each
 * accepted connection, with the socket it came through, to a callback. The constructor does all
 * the binding, so the ports are known before Start. After that the list of sockets stays
 * unchanged, so the thread reads it without a lock.
 */
#include "services/Listener.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>
#include <stdexcept>

#include "services/RareLog.h"

namespace Drovix::Services {

static int PortOfListener(int p_socket) {
    sockaddr_in6 own{};
    socklen_t size = sizeof own;
    getsockname(p_socket, reinterpret_cast<sockaddr*>(&own), &size);
    return ntohs(own.sin6_port);  // at the same place for both families
}

// The other constructor has ended before this one begins. So the destructor closes the sockets even if an address
// fails.
Listener::Listener(const std::vector<std::string>& p_addresses) : Listener() {
    for (const std::string& address : p_addresses) {
        // The last colon counts, because IPv6 has colons of its own: "[::1]:50051" gives "[::1]"
        // and "50051". getaddrinfo wants the host without brackets.
        const size_t colon = address.rfind(':');
        std::string host = address.substr(0, colon);
        std::erase_if(host, [](char p_letter) { return p_letter == '[' || p_letter == ']'; });
        const size_t before = m_sockets.size();
        int problem = 0;
        // "::" also takes IPv4, but some machines have no IPv6.
        for (const std::string& name : host == "0.0.0.0" ? std::vector<std::string>{"::", host} : std::vector{host}) {
            if (m_sockets.size() > before) break;
            const addrinfo wanted{.ai_flags = AI_NUMERICSERV, .ai_socktype = SOCK_STREAM};
            addrinfo* found = nullptr;
            const int error = getaddrinfo(name.c_str(), address.c_str() + (colon + 1), &wanted, &found);
            const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> all(found, &freeaddrinfo);
            if (error != 0) throw std::runtime_error("Cannot listen on " + address + ": " + gai_strerror(error));
            // One failure is tolerated as long as another address opens. With port 0, if the first
            // socket gets 40000, the others ask for 40000 too.
            for (const addrinfo* one = found; one; one = one->ai_next)
                if (!Open(*one, m_sockets.size() > before ? m_ports.back() : 0)) problem = errno;
        }
        if (m_sockets.size() == before)
            throw std::runtime_error("Cannot listen on " + address + ": " + std::strerror(problem));
    }
}

Listener::~Listener() {
    // Assigning an empty thread stops and joins the old one. This must come before the closing, or
    // the thread could poll numbers that are closed or already belong to other files.
    m_thread = {};
    for (const int socket : m_sockets) close(socket);
}

/// A name can stand for several addresses. Then p_port is the port that the first of them has got.
bool Listener::Open(const addrinfo& p_address, int p_port) {
    sockaddr_storage address{};
    std::memcpy(&address, p_address.ai_addr, p_address.ai_addrlen);
    if (p_port != 0) reinterpret_cast<sockaddr_in6&>(address).sin6_port = htons(p_port);
    const int file = socket(p_address.ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (file < 0) return false;
    const int yes = 1, no = 0;
    setsockopt(file, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    if (p_address.ai_family == AF_INET6) setsockopt(file, IPPROTO_IPV6, IPV6_V6ONLY, &no, sizeof no);
    if (bind(file, reinterpret_cast<const sockaddr*>(&address), p_address.ai_addrlen) != 0 ||
        listen(file, SOMAXCONN) != 0) {
        // close may change errno, which the constructor reads after a failure.
        const int problem = errno;
        close(file);
        errno = problem;
        return false;
    }
    m_sockets.push_back(file);
    // Only the first socket of an address comes with 0, even when the address names a fixed port.
    // So m_ports gets one entry per address, not per socket.
    if (p_port == 0) m_ports.push_back(PortOfListener(file));
    return true;
}

void Listener::Start(std::function<void(int, int)> p_take) {
    m_thread = std::jthread([this, take = std::move(p_take)](const std::stop_token& p_stop) {
        while (!p_stop.stop_requested()) Accept(take);
    });
}

void Listener::Accept(const std::function<void(int, int)>& p_take) const {
    constexpr int LONGEST_MS = 50;
    std::vector<pollfd> listeners;
    for (const int socket : m_sockets) listeners.push_back({socket, POLLIN, 0});
    // The time limit lets the thread notice a stop request when nobody connects.
    if (poll(listeners.data(), listeners.size(), LONGEST_MS) <= 0) return;
    for (const pollfd& listener : listeners) {
        if (!listener.revents) continue;
        // The caller may be gone since poll. A socket that doesn't block then returns an error
        // instead of holding up the thread.
        const int caller = accept4(listener.fd, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
        if (caller >= 0) {
            const int yes = 1;
            setsockopt(caller, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
            p_take(listener.fd, caller);
        } else if (errno == EMFILE || errno == ENFILE || errno == ENOMEM || errno == ENOBUFS) {
            LogRarely(Engine::ELogLevel::Warning, "accept",
                      std::string("No new connection can be accepted: ") + std::strerror(errno));
            // The connection is still queued, so the next poll would return at once and the loop
            // would spin.
            poll(nullptr, 0, LONGEST_MS);
        }
    }
}

}
