// Where received inputs enter a role. These run on the transport's thread, and so touch no entity.
#pragma once
#include <memory>
#include <span>

#include "core/systems/Contexts.h"
#include "net/inputs/InputService.h"
#include "net/transport/Plugin.h"

namespace Drovix::Networking {

/// Finds out who made an input, and drops it when that is nobody.
class AInputPlugin : public PluginInput {
public:
    explicit AInputPlugin(Contexts& p_role) : m_peers(p_role.NetworkPeerResolver), m_inputs(p_role.Inputs) {}

protected:
    virtual void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) = 0;

    const std::shared_ptr<NetworkPeerResolver> m_peers;
    const std::shared_ptr<InputService> m_inputs;

private:
    void InputReceived(Peer& p_peer, const Packet& p_packet) final;
};

/// Keeps them for this role.
class InputReceiver final : public AInputPlugin {
    using AInputPlugin::AInputPlugin;
    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;
};

/// A relay passes those of its clients to the server, and to nobody else, in the name that it knows them by.
class InputForwarder final : public AInputPlugin {
    using AInputPlugin::AInputPlugin;
    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;
};

/// A relay keeps those of its server that are for itself, and passes the others down.
class RelayClientInputReceiver final : public AInputPlugin {
    using AInputPlugin::AInputPlugin;
    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;
};

}
