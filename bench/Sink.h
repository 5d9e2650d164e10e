#pragma once
#include <atomic>

#include "net/transport/Peer.h"

namespace Drovix::Networking {

/// The end of a connection that only counts what it is sent. Any thread.
struct Sink final : IPeer {
    int32_t Id() const override { return 1; }
    float Lifetime() const override { return 0; }
    EClientType ClientType() const override { return EClientType::Client; }
    int32_t GetMaxPayloadSize(PacketMode) const override { return INT32_MAX; }
    void Send(PacketMode, const Packet& p_packet) override {
        Bytes += p_packet.Size();
        ++Packets;
    }
    void Disconnect() override {}

    std::atomic<int64_t> Bytes = 0;
    std::atomic<int> Packets = 0;
};

}
