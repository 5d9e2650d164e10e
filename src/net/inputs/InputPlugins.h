// Where received inputs enter a role. These run on the transport's thread, and so touch no entity.
#pragma once
#include <memory>
#include <span>
#include <unordered_map>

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
public:
    /// What one client may send, repetitions included: a player makes some ten datagrams in a tick, and more at once
    /// only after a stall.
    static constexpr double MAX_IN_A_ROW = 3000, MAX_A_SECOND = 900;

    explicit InputReceiver(Contexts& p_role) : AInputPlugin(p_role), m_setup(p_role.NetworkSetup) {}

private:
    struct Flow {
        double InARow = 0;
        double Time = 0;  ///< of the last one
    };

    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;
    void Count(InputOrigin p_origin);

    const std::shared_ptr<NetworkSetup> m_setup;
    std::unordered_map<uint16_t, Flow> m_flows;  ///< by client id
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
