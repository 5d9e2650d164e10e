// A bridge for callers whose network blocks UDP. It carries the datagrams of each caller inside a TCP connection.
// Neither the UDP library nor the game notices the difference.
#pragma once
#include <array>
#include <cstdint>
#include <list>
#include <memory>
#include <thread>
#include <vector>

#include "net/transport/AddressProof.h"
#include "net/transport/FrameReader.h"
#include "net/transport/Sockets.h"

struct pollfd;

namespace Drovix::Networking::Udp {

/// Runs on a thread of its own from its construction until `Close`. The constructors throw std::system_error,
/// when the port is taken for example.
class UdpNetWrapper {
public:
    /// For a listener: accepts callers on the TCP port, and passes their datagrams to the UDP port of this machine.
    /// When somebody must make room for a new caller, it is never one of p_players.
    UdpNetWrapper(uint16_t p_tcpPort, uint16_t p_udpPort, uint16_t p_maxPerAddress = AddressLimit::DEFAULT,
                  std::shared_ptr<const KnownPlayers> p_players = std::make_shared<KnownPlayers>());
    /// For a caller: passes the datagrams that the UDP library sends to the local port on to the server. 0: any port.
    UdpNetWrapper(uint16_t p_localPort, const Endpoint& p_server);
    ~UdpNetWrapper() { Close(); }

    /// The place that a caller's UDP library calls instead of the server.
    const Endpoint& LocalEndpoint() const { return m_local; }

    void Close();

private:
    /// One bridged caller.
    struct ClientData {
        Socket Tcp;
        Socket Udp;
        /// A caller's bridge waits for the first datagram of the UDP library, which tells it the library's port.
        bool IsStarted = false;
        uint32_t Address = 0;
        double CalledAt = 0;
        double LastTcpBytes = 0;
        double Deadline = 0;  ///< until then the game must have answered; a challenge doesn't count
        Flow Datagrams = {};  ///< of a listener's client
        FrameReader FromTcp = {};
        std::array<uint8_t, 1500> FromUdp = {};  ///< room for the length, then the datagram
        size_t FrameSize = 0;                    ///< of the frame on its way to TCP
        size_t FrameSent = 0;

        bool IsSending() const { return FrameSent < FrameSize; }
    };

    void Run();
    void Wait(std::vector<pollfd>& p_handles);
    void Accept();
    bool MakeRoomFor(const Endpoint& p_caller);
    ClientData MakeBridgeFor(Socket p_tcp, uint32_t p_address) const;

    // False when the connection is over.
    bool Serve(ClientData& p_client, const pollfd& p_tcp, const pollfd& p_udp) const;
    bool TryAgain(ClientData& p_client) const;
    bool ReadTcp(ClientData& p_client) const;
    bool ReadUdp(ClientData& p_client) const;
    bool MeetLibrary(ClientData& p_client, const Endpoint& p_library) const;
    static bool SendFrame(ClientData& p_client);

    Socket m_listener;
    Endpoint m_target{};  ///< a listener's UDP port, or a caller's server
    Endpoint m_local{};   ///< of a caller's bridge
    std::list<ClientData> m_clients;
    AddressLimit m_limit{0};
    std::shared_ptr<const KnownPlayers> m_players;
    double m_nextAccept = 0;
    WakeSignal m_stop;
    std::thread m_thread;
};

}
