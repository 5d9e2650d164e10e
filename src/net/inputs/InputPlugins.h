// The plugins through which received inputs enter a role. They run on the transport's thread, so they must not use
// entities.
#pragma once
#include <memory>
#include <span>

#include "core/base/Flow.h"
#include "core/systems/Contexts.h"
#include "net/inputs/InputCodec.h"
#include "net/inputs/InputService.h"
#include "net/transport/Plugin.h"

namespace Drovix::Networking {

struct NetworkSetup;

/// Finds out which client has made an input, and drops the input if it finds none.
class AInputPlugin : public PluginInput {
public:
    explicit AInputPlugin(Contexts& p_role)
        : m_peers(p_role.ShareState<NetworkPeerResolver>()), m_inputs(p_role.ShareState<InputService>()) {}

protected:
    virtual void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) = 0;

    const std::shared_ptr<NetworkPeerResolver> m_peers;
    const std::shared_ptr<InputService> m_inputs;

private:
    void InputReceived(Peer& p_peer, const Packet& p_packet) final;
    void PutOut(Peer& p_peer, InputOrigin p_origin);

    Flows m_orders;  ///< to relays, by client id
};

/// Limits how many inputs each client sends in a second, repetitions included. After a stall many may come at once.
class InputFlows {
public:
    /// A player makes some ten inputs in a tick, and a large input counts as several. So do the answers of a client
    /// that logs in. All inputs of ten seconds may come at once: a connection doesn't live through a longer silence.
    static constexpr Pace OF_CLIENT = {3000, 900};
    /// Inputs of a stranger beyond this get lost: the server asks again. There is no common limit for an address, or
    /// one of its strangers could use it up. It only has so many connections.
    static constexpr Pace HEARD_OF_STRANGER = {150, 330};

    explicit InputFlows(Contexts& p_role);

    /// False for an input that gets lost. Throws BudgetExceeded.
    [[nodiscard]] bool Count(Peer& p_peer, InputOrigin p_origin, size_t p_bytes);
    /// Counts the inputs of one type. Throws TooManyInputs when it comes more often than its contract allows.
    void Count(InputOrigin p_origin, uint16_t p_key, int p_repetitions);

private:
    const std::shared_ptr<NetworkSetup> m_setup;
    Flows m_behindRelays;  ///< by client id
    Flows m_strangers;     ///< by client id
    Flows m_warnings;      ///< about strangers, by client id
    Flows m_types;         ///< of each client
};

/// Keeps received inputs for this role.
class InputReceiver final : public AInputPlugin {
public:
    explicit InputReceiver(Contexts& p_role) : AInputPlugin(p_role), m_flows(p_role) {}

private:
    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;

    InputFlows m_flows;
};

/// A relay passes the inputs of its clients on, but only to the server. It writes the client's id into them as the
/// relay itself knows it. It holds them to their contract as far as it can: only the server knows who has logged in,
/// and which tick it is.
class InputForwarder final : public AInputPlugin {
public:
    explicit InputForwarder(Contexts& p_role) : AInputPlugin(p_role), m_flows(p_role) {}

private:
    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;

    InputFlows m_flows;
};

/// A relay keeps the server's inputs that are for the relay itself, and passes the others on to its clients.
class RelayClientInputReceiver final : public AInputPlugin {
    using AInputPlugin::AInputPlugin;
    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;
};

}
