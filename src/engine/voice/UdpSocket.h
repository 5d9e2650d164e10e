// Sends and receives datagrams. Waits only if asked to. Any thread.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace Drovix::Voip {

/// The bytes of a socket address. They can be compared, and have no other use.
using Address = std::string;

class UdpSocket {
public:
    /// Takes "HOST:PORT". Waits until the name has been looked up. Throws a std::runtime_error.
    static Address Resolve(const std::string& p_endPoint);

    /// Makes a socket that can talk to addresses of the same family as p_like. This and Bind throw a std::system_error.
    explicit UdpSocket(const Address& p_like);
    ~UdpSocket();
    UdpSocket(const UdpSocket&) = delete;
    UdpSocket& operator=(const UdpSocket&) = delete;

    /// Returns the port. For port 0 the system chooses a free one.
    int Bind(const Address& p_local);
    /// The datagram is lost when the system can't take it.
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
