/*
 * Lets Peer be tested without sockets: Peer sends through this connection, and the test reads the
 * datagrams from Sent or feeds them back to a Peer.
 */
#pragma once
#include <cstdint>
#include <vector>

#include "net/transport/Peer.h"
#include "tests/net/transport/TestPackets.h"

namespace Drovix::Networking {

/// A connection without a network: keeps what it is told to send.
class TestPeer final : public IPeer {
public:
    explicit TestPeer(int32_t p_id = 1, EClientType p_type = EClientType::Server) : m_id(p_id), m_type(p_type) {}

    int32_t Id() const override { return m_id; }
    float Lifetime() const override { return 0; }
    EClientType ClientType() const override { return m_type; }
    // The same limit for both modes. The sizes expected in the tests of Peer are worked out from
    // it.
    int32_t GetMaxPayloadSize(PacketMode) const override { return 1000; }
    void Send(PacketMode, const Packet& p_packet) override { Sent.push_back(BytesOf(p_packet)); }
    void Disconnect() override {}

    std::vector<std::vector<uint8_t>> Sent;

private:
    int32_t m_id;
    EClientType m_type;
};

}
