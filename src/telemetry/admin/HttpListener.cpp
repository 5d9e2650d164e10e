#include "telemetry/admin/HttpListener.h"

#include <poll.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <string_view>
#include <system_error>

#include "engine/Clock.h"
#include "net/transport/BusiestAddress.h"

namespace Drovix::Networking {

using Engine::SecondsSinceStart;

namespace {

/// This machine has as many places again, so that its operator always gets an answer.
constexpr size_t MAX_CONNECTIONS = 32, MAX_REQUEST_BYTES = 8 * 1024;
constexpr int CALLS_IN_A_ROW = 64;
constexpr double SECONDS_TO_ASK = 2, SECONDS_TO_ANSWER = 5, SECONDS_TO_HANG_UP = 1;
/// The time for callers on the server's own machine: the main thread may be busy, and a snapshot of the heap large.
constexpr double SECONDS_TO_ANSWER_OPERATOR = 60;
/// The most for one address. This machine has no limit.
constexpr Pace CALLS = {50, 10};

[[noreturn]] void ThrowLastError(const char* p_what) {
    throw std::system_error(errno, std::generic_category(), p_what);
}

Socket Listen(uint16_t p_port) {
    constexpr int ON = 1, BACKLOG = 64, BUFFER_BYTES = 16 * 1024;
    Socket listener(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    // Without this option, the connections of a server that has just ended would keep its port busy for a minute.
    setsockopt(listener.Handle(), SOL_SOCKET, SO_REUSEADDR, &ON, sizeof ON);
    setsockopt(listener.Handle(), SOL_SOCKET, SO_RCVBUF, &BUFFER_BYTES, sizeof BUFFER_BYTES);
    Bind(listener, MakeEndpoint(INADDR_ANY, p_port));
    if (listen(listener.Handle(), BACKLOG) != 0) ThrowLastError("No listening");
    return listener;
}

/// Takes the text up to the separator, and the separator, from the front.
std::string_view Take(std::string_view& p_text, std::string_view p_separator) {
    const size_t end = std::min(p_text.find(p_separator), p_text.size());
    const std::string_view part = p_text.substr(0, end);
    p_text.remove_prefix(std::min(end + p_separator.size(), p_text.size()));
    return part;
}

HttpListener::Request Parse(std::string_view p_head) {
    constexpr std::string_view RANGE = "range:";
    std::string_view first = Take(p_head, "\r\n");
    HttpListener::Request request;
    request.Method = Take(first, " ");
    request.Target = Take(first, " ");
    while (!p_head.empty()) {
        const std::string_view line = Take(p_head, "\r\n");
        const bool isRange = std::ranges::equal(line.substr(0, RANGE.size()), RANGE, {}, [](unsigned char p_letter) {
            return static_cast<char>(std::tolower(p_letter));
        });
        if (isRange) request.Range = line.substr(std::min(line.find_first_not_of(" \t", RANGE.size()), line.size()));
    }
    return request;
}

const char* TextOf(int p_status) {
    switch (p_status) {
        case 200:
            return "OK";
        case 206:
            return "Partial Content";
        case 404:
            return "Not Found";
        case 416:
            return "Range Not Satisfiable";
        default:
            return "Internal Server Error";
    }
}

std::string BytesOf(const HttpListener::Answer& p_answer) {
    return "HTTP/1.1 " + std::to_string(p_answer.Status) + " " + TextOf(p_answer.Status) +
           "\r\nContent-Type: " + p_answer.Type + "\r\nContent-Length: " + std::to_string(p_answer.Body.size()) +
           "\r\nConnection: close\r\n" + p_answer.Headers + "\r\n" + p_answer.Body;
}

}

HttpListener::HttpListener(uint16_t p_port, Handler p_handler)
    : m_handler(std::move(p_handler)), m_listener(Listen(p_port)), m_thread([this] { Run(); }) {}

HttpListener::~HttpListener() {
    m_stop.Set();
    m_thread.join();
}

void HttpListener::Run() {
    // Floods of requests shall not take a processor from the server's ticks. On Linux, this counts for one thread.
    constexpr int LESS_URGENT = 10;
    setpriority(PRIO_PROCESS, 0, LESS_URGENT);
    std::vector<pollfd> handles;
    while (true) {
        Wait(handles);
        if (handles[0].revents) return;
        size_t i = 2;
        std::erase_if(m_connections, [&](Connection& p_one) { return !Serve(p_one, handles[i++].revents != 0); });
        for (int calls = 0; handles[1].revents && calls < CALLS_IN_A_ROW && Accept();) ++calls;
    }
}

/// Fills in the handles: of the stop, of the listener, then one for each connection.
void HttpListener::Wait(std::vector<pollfd>& p_handles) const {
    constexpr int WAIT_MS = 200, WAIT_FOR_ANSWER_MS = 5;
    int wait = WAIT_MS;
    p_handles.assign({{m_stop.Handle(), POLLIN, 0}, {m_listener.Handle(), POLLIN, 0}});
    for (const Connection& connection : m_connections) {
        // A caller who waits for an answer is not read. Otherwise, the bytes that still come would wake this thread.
        p_handles.push_back({connection.Awaited ? -1 : connection.Socket.Handle(),
                             static_cast<short>(connection.IsSending() ? POLLOUT : POLLIN), 0});
        if (connection.Awaited) wait = WAIT_FOR_ANSWER_MS;
    }
    poll(p_handles.data(), p_handles.size(), wait);
}

/// False when nobody calls.
bool HttpListener::Accept() {
    Endpoint caller{};
    socklen_t size = sizeof caller;
    Socket socket(
        accept4(m_listener.Handle(), reinterpret_cast<sockaddr*>(&caller), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (!socket) {
        // Usually the process has no free file handle at the moment. The caller goes on waiting.
        if (errno == EMFILE || errno == ENFILE) Engine::SleepFor(std::chrono::milliseconds(10));
        return false;
    }
    const double now = SecondsSinceStart();
    const uint32_t address = AddressOf(caller);
    if (address != LOOPBACK && !m_calls.TryAdd(address, 1, CALLS, now)) return true;
    MakeRoomFor(address);
    m_connections.push_back({std::move(socket), address, now + SECONDS_TO_ASK});
    return true;
}

/// When all places are taken, it closes the oldest connection of the address that has most of them.
void HttpListener::MakeRoomFor(uint32_t p_address) {
    std::vector<std::list<Connection>::iterator> rivals;
    for (auto connection = m_connections.begin(); connection != m_connections.end(); ++connection)
        if ((connection->Address == LOOPBACK) == (p_address == LOOPBACK)) rivals.push_back(connection);
    if (rivals.size() < MAX_CONNECTIONS) return;
    m_connections.erase(*FirstOfBusiest(rivals, [](const auto& p_rival) { return p_rival->Address; }));
}

bool HttpListener::Serve(Connection& p_connection, bool p_isReady) const {
    if (SecondsSinceStart() > p_connection.Deadline) return false;
    if (p_connection.Awaited) {
        if (p_connection.Awaited->wait_for(std::chrono::seconds(0)) != std::future_status::ready) return true;
        p_connection.ToSend = BytesOf(p_connection.Awaited->get());
        p_connection.Awaited.reset();
        return Send(p_connection);
    }
    return !p_isReady || (p_connection.IsSending() ? Send(p_connection) : Read(p_connection));
}

bool HttpListener::Read(Connection& p_connection) const {
    char bytes[2048];
    const ssize_t count = recv(p_connection.Socket.Handle(), bytes, sizeof bytes, 0);
    if (count <= 0) return count < 0 && (errno == EAGAIN || errno == EINTR);
    // If we closed a connection with unread bytes, the caller could lose the answer.
    if (p_connection.IsAnswered()) return true;
    std::string& received = p_connection.Received;
    received.append(bytes, count);
    const size_t end = received.find("\r\n\r\n");
    if (end == std::string::npos) return received.size() < MAX_REQUEST_BYTES;
    Request request = Parse(std::string_view(received).substr(0, end));
    request.IsFromThisMachine = p_connection.Address == LOOPBACK;
    p_connection.Awaited = m_handler(request);
    p_connection.Deadline =
        SecondsSinceStart() + (request.IsFromThisMachine ? SECONDS_TO_ANSWER_OPERATOR : SECONDS_TO_ANSWER);
    return true;
}

bool HttpListener::Send(Connection& p_connection) {
    while (p_connection.IsSending()) {
        const ssize_t count = send(p_connection.Socket.Handle(), p_connection.ToSend.data() + p_connection.Sent,
                                   p_connection.ToSend.size() - p_connection.Sent, MSG_NOSIGNAL);
        if (count < 0) return errno == EAGAIN || errno == EINTR;
        p_connection.Sent += count;
    }
    shutdown(p_connection.Socket.Handle(), SHUT_WR);
    p_connection.Deadline = SecondsSinceStart() + SECONDS_TO_HANG_UP;
    return true;
}

}
