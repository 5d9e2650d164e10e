// A small HTTP server. Its port may stand open to the internet: requests have limits on size and time, and connections
// on their number. Each connection carries one request.
#pragma once
#include <functional>
#include <future>
#include <list>
#include <optional>
#include <string>
#include <thread>

#include "core/base/Flow.h"
#include "net/transport/Sockets.h"

struct pollfd;

namespace Drovix::Networking {

/// Runs on a thread of its own.
class HttpListener {
public:
    struct Request {
        std::string Method;
        std::string Target;
        std::string Range;  ///< the value of that header
        bool IsFromThisMachine = false;
    };
    struct Answer {
        int Status = 200;
        std::string Type;
        std::string Body;
        std::string Headers = {};  ///< more of them, each with its line end
    };
    /// Called on the listener's thread. The answer may come later, from another thread.
    using Handler = std::function<std::future<Answer>(const Request&)>;

    /// Port 0 takes any free one. Throws std::system_error when the port can't be opened.
    HttpListener(uint16_t p_port, Handler p_handler);
    /// Waits for nobody: open connections are closed.
    ~HttpListener();
    uint16_t Port() const { return PortOf(m_listener.LocalEndpoint()); }

private:
    struct Connection {
        Networking::Socket Socket;
        uint32_t Address;
        double Deadline;
        std::string Received = {};
        std::optional<std::future<Answer>> Awaited = {};
        std::string ToSend = {};
        size_t Sent = 0;

        bool IsSending() const { return Sent < ToSend.size(); }
        bool IsAnswered() const { return !ToSend.empty() && !IsSending(); }
    };

    void Run();
    void Wait(std::vector<pollfd>& p_handles) const;
    bool Accept();
    void MakeRoomFor(uint32_t p_address);
    // False when the connection is over.
    bool Serve(Connection& p_connection, bool p_isReady) const;
    bool Read(Connection& p_connection) const;
    static bool Send(Connection& p_connection);

    const Handler m_handler;
    Socket m_listener;
    std::list<Connection> m_connections;
    Flows m_calls;  ///< by address
    WakeSignal m_stop;
    std::thread m_thread;
};

}
