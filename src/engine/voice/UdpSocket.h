// Datagrams, without ever waiting for them unless asked to. Any thread.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace Drovix::Voip {

/// The bytes of a socket address: comparable, and of no other use.
using Address = std::string;

class UdpSocket {
public:
    /// "HOST:PORT". Waits for the name to be looked up. Throws a std::runtime_error.
    static Address Resolve(const std::string& p_endPoint);

    /// For talking to addresses of that kind. Throws a std::system_error, as Bind does.
    explicit UdpSocket(const Address& p_like);
    ~UdpSocket();
    UdpSocket(const UdpSocket&) = delete;
    UdpSocket& operator=(const UdpSocket&) = delete;

    /// Gives the port, which is a free one for 0.
    int Bind(const Address& p_local);
    /// Lost when the system can't take it.
    void Send(const Address& p_to, std::string_view p_datagram) const;
    struct Datagram {
        Address From;
        std::string Bytes;
    };
    std::optional<Datagram> Receive(int p_waitMilliseconds = 0) const;

private:
    const int m_file;
};

}
