// Plugins: with them the game listens to its connections.
#pragma once
#include <cstdint>
#include <optional>
#include <set>

#include "net/transport/Peer.h"

namespace Drovix::Networking {

/// `MessageReceived` runs on the transport's thread, everything else on the main thread. A plugin must copy what it
/// wants to keep, because the datagram is destroyed after the last plugin has returned.
class Plugin {
public:
    virtual ~Plugin() = default;

    virtual void MessageReceived(Peer&, const Packet&) {}
    virtual void ConnectionClosed(Peer&) {}
    virtual void NewConnection(const std::shared_ptr<Peer>&) {}
    /// Once a tick, after the events of the connections.
    virtual void Update() {}
    /// Called when the manager stops, perhaps twice.
    virtual void Stop() {}
};

/// A plugin that gets only the datagrams with one tag.
class TaggedMessagePlugin : public Plugin {
public:
    static constexpr uint8_t TAG_NOT_SET = 255;  ///< takes none

    explicit TaggedMessagePlugin(uint8_t p_tag) : m_tag(p_tag) {}

    void MessageReceived(Peer& p_peer, const Packet& p_packet) override {
        if (m_tag != TAG_NOT_SET && m_tag == p_packet.Tag()) MessageReceivedWithTag(p_peer, p_packet);
    }

protected:
    virtual void MessageReceivedWithTag(Peer&, const Packet&) {}

private:
    uint8_t m_tag;
};

/// A plugin that gets inputs, of all types or of some. Fill both sets before the manager starts.
class PluginInput : public TaggedMessagePlugin {
public:
    PluginInput() : TaggedMessagePlugin(static_cast<uint8_t>(InternalTag::InputMessage)) {}

    std::optional<std::set<uint16_t>> IncludeDataType;  ///< data keys; none: all
    std::optional<std::set<uint16_t>> ExcludeDataType;  ///< wins over the other

protected:
    void MessageReceivedWithTag(Peer& p_peer, const Packet& p_packet) override {
        const uint16_t key = PacketInfos::PacketDataKey(p_packet);
        if (ExcludeDataType && ExcludeDataType->contains(key)) return;
        if (!IncludeDataType || IncludeDataType->contains(key)) InputReceived(p_peer, p_packet);
    }
    virtual void InputReceived(Peer&, const Packet&) {}
};

}
