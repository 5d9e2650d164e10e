/*
 * Wraps the system calls for IPv4 sockets, host names and a pipe that wakes a polling thread.
 * Addresses and ports come in as host-order numbers and are turned into network order when an
 * endpoint is made. Failures to open, bind or create the pipe throw with the system's error
 * number, while a failed name lookup gives an empty result.
 */
#include "net/transport/Sockets.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <linux/filter.h>
#include <netdb.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

#include "engine/Log.h"

namespace Drovix::Networking {

namespace {

[[noreturn]] void ThrowLastError(const std::string& p_text) {
    throw std::system_error(errno, std::generic_category(), p_text);
}

}

Endpoint MakeEndpoint(uint32_t p_address, uint16_t p_port) {
    Endpoint endpoint{};
    endpoint.sin_family = AF_INET;
    endpoint.sin_addr.s_addr = htonl(p_address);
    endpoint.sin_port = htons(p_port);
    return endpoint;
}

std::string ToString(const Endpoint& p_endpoint) {
    char text[INET_ADDRSTRLEN] = {};
    inet_ntop(AF_INET, &p_endpoint.sin_addr, text, sizeof(text));
    return std::string(text) + ":" + std::to_string(PortOf(p_endpoint));
}

std::optional<Endpoint> Resolve(const std::string& p_host, uint16_t p_port) {
    addrinfo hints{};
    hints.ai_family = AF_INET;
    hints.ai_socktype = SOCK_DGRAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(p_host.c_str(), nullptr, &hints, &found) != 0) return std::nullopt;
    // The cast holds because the hints admit only IPv4. Of several addresses the first is taken,
    // and it must be copied before the list is freed.
    Endpoint endpoint = *reinterpret_cast<const Endpoint*>(found->ai_addr);
    freeaddrinfo(found);
    endpoint.sin_port = htons(p_port);
    return endpoint;
}

Socket::~Socket() {
    if (m_handle >= 0) close(m_handle);
}

// After binding to port 0, this tells which port the system has chosen.
Endpoint Socket::LocalEndpoint() const {
    Endpoint endpoint{};
    socklen_t size = sizeof(endpoint);
    getsockname(m_handle, reinterpret_cast<sockaddr*>(&endpoint), &size);
    return endpoint;
}

Socket OpenSocket(int p_type) {
    Socket socket(::socket(AF_INET, p_type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    if (!socket) ThrowLastError("No socket");
    // The buffer can hold a burst of snapshots while the thread is busy.
    const int size = 1 << 20;
    setsockopt(socket.Handle(), SOL_SOCKET, SO_RCVBUF, &size, sizeof(size));
    setsockopt(socket.Handle(), SOL_SOCKET, SO_SNDBUF, &size, sizeof(size));
    return socket;
}

void Bind(const Socket& p_socket, const Endpoint& p_endpoint) {
    if (bind(p_socket.Handle(), reinterpret_cast<const sockaddr*>(&p_endpoint), sizeof(p_endpoint)) != 0)
        ThrowLastError("No listening on " + ToString(p_endpoint));
}

void DropEmptyDatagrams(int p_udpHandle) {
    // For the filter, a datagram begins with its UDP header.
    constexpr uint32_t HEADER_SIZE = 8, EVERYTHING = UINT32_MAX;
    // Loads the length and compares it with 8. A datagram with one byte of content has 9 and is
    // kept whole; an empty one has 8, so the jump skips a step and returns 0, which drops it.
    sock_filter steps[] = {BPF_STMT(BPF_LD | BPF_W | BPF_LEN, 0),
                           BPF_JUMP(BPF_JMP | BPF_JGT | BPF_K, HEADER_SIZE, 0, 1),
                           BPF_STMT(BPF_RET | BPF_K, EVERYTHING), BPF_STMT(BPF_RET | BPF_K, 0)};
    const sock_fprog filter{std::size(steps), steps};
    if (setsockopt(p_udpHandle, SOL_SOCKET, SO_ATTACH_FILTER, &filter, sizeof filter) != 0)
        Engine::WriteLog(Engine::ELogLevel::Warning,
                         "Datagrams without content can't be filtered: strangers can slow this port down");
}

WakeSignal::WakeSignal() {
    int handles[2];
    if (pipe2(handles, O_NONBLOCK | O_CLOEXEC) != 0) ThrowLastError("No pipe");
    // Assignment swaps handles, so the temporary is left with -1 and closes nothing.
    m_read = Socket(handles[0]);
    m_write = Socket(handles[1]);
}

void WakeSignal::Set() {
    // If the pipe is full, the signal is set already.
    [[maybe_unused]] const ssize_t written = write(m_write.Handle(), "", 1);
}

void WakeSignal::Clear() {
    char bytes[64];
    // A full read may have left more bytes, so it tries again. A short read, or the error of an
    // empty non-blocking pipe, ends the loop. Many calls of Set are thus cleared at once.
    while (read(m_read.Handle(), bytes, sizeof(bytes)) == sizeof(bytes)) {
    }
}

}
