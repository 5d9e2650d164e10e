// Accepts connections for gRPC. By itself, gRPC would stop listening for ever as soon as the process has no file left
// for a new connection.
#pragma once
#include <deque>
#include <functional>
#include <string>
#include <thread>
#include <vector>

struct addrinfo;

namespace Drovix::Services {

class Listener {
public:
    /// Listens at once on all of these, "HOST:PORT"; port 0 takes a free one. Throws a std::runtime_error.
    explicit Listener(const std::vector<std::string>& p_addresses);
    ~Listener();

    const std::deque<int>& Ports() const { return m_ports; }  ///< in the order of the addresses
    /// From now on, hands over each connection on a thread of its own. The function closes the socket.
    void Start(std::function<void(int p_listener, int p_socket)> p_take);

private:
    Listener() = default;
    bool Open(const addrinfo& p_address, int p_port);
    void Accept(const std::function<void(int, int)>& p_take) const;

    std::vector<int> m_sockets;
    std::deque<int> m_ports;
    std::jthread m_thread;
};

}
