// Feeds any bytes to the code that reads datagrams of peers and strangers.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>

#include "net/transport/AddressProof.h"
#include "net/transport/FrameReader.h"
#include "net/transport/Plugin.h"
#include "net/transport/UdpDatagrams.h"
#include "tests/net/transport/TestPeer.h"

using namespace Drovix::Networking;

namespace {

class Reader final : public PluginInput {
    void InputReceived(Peer&, const Packet& p_packet) override { (void)PacketInfos::Load(p_packet); }
};

/// As in the network manager, a datagram that throws is dropped.
void Receive(Peer& p_peer, Plugin& p_plugin, std::span<const uint8_t> p_bytes) {
    try {
        if (const auto whole = p_peer.MessageReceived(MakePacket(p_bytes))) p_plugin.MessageReceived(p_peer, *whole);
    } catch (const std::exception&) {
    }
}

void ReadStream(std::span<const uint8_t> p_stream, size_t p_part, const auto& p_onDatagram) {
    Udp::FrameReader reader;
    while (!p_stream.empty()) {
        const std::span<uint8_t> room = reader.FreeRoom();
        if (room.empty()) std::abort();  // nothing could ever come again
        const auto part = p_stream.first(std::min({p_part, room.size(), p_stream.size()}));
        std::ranges::copy(part, room.begin());
        reader.Advance(part.size());
        p_stream = p_stream.subspan(part.size());
        while (const auto datagram = reader.Next()) p_onDatagram(*datagram);
        if (!reader.Compact()) return;
    }
}

}

/// The first byte chooses the peer and how the stream is cut; the rest is the stream, and its frames are datagrams.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* p_data, size_t p_size) {
    if (p_size == 0) return 0;
    Peer peer(std::make_shared<TestPeer>(1, p_data[0] % 2 ? EClientType::Client : EClientType::Relay));
    Reader plugin;
    ReadStream({p_data + 1, p_size - 1}, 1 + p_data[0] * 8, [&](std::span<const uint8_t> p_datagram) {
        if (!p_datagram.empty()) Receive(peer, plugin, p_datagram);
        (void)Udp::ReadSender(p_datagram);
        (void)Udp::ReadConnectRequest(p_datagram);
        (void)Udp::Challenge::Read(p_datagram);
        (void)Udp::CountMessages(p_datagram, 7, 64);
    });
    return 0;
}
