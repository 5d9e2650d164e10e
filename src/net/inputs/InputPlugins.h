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
    /// A player makes some ten inputs in a tick, repetitions included, and a large input counts as several. All inputs
    /// of ten seconds may come at once: a connection doesn't live through a longer silence.
    static constexpr Pace OF_PLAYER = {3000, 900};
    /// A client that has not logged in only answers the server, which asks again.
    static constexpr Pace OF_STRANGER = {150, 330};

    explicit AInputPlugin(Contexts& p_role);

protected:
    virtual void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) = 0;
    /// False for an input that gets lost, because its client sends too many. A relay counts the inputs of its own
    /// clients, so the server behind it doesn't. There is no common limit for an address, or one of its strangers could
    /// use it up.
    [[nodiscard]] bool Count(Peer& p_peer, InputOrigin p_origin, uint16_t p_key, size_t p_bytes) const;

    const std::shared_ptr<NetworkPeerResolver> m_peers;
    const std::shared_ptr<InputService> m_inputs;

private:
    void InputReceived(Peer& p_peer, const Packet& p_packet) final;

    const std::shared_ptr<NetworkSetup> m_setup;
};

/// Keeps received inputs for this role.
class InputReceiver final : public AInputPlugin {
    using AInputPlugin::AInputPlugin;
    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;
};

/// A relay passes the inputs of its clients on, but only to the server. It writes the client's id into them as the
/// relay itself knows it. Only the server knows who has logged in, and how often an input may come.
class InputForwarder final : public AInputPlugin {
    using AInputPlugin::AInputPlugin;
    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;
};

/// A relay keeps the server's inputs that are for the relay itself, and passes the others on to its clients.
class RelayClientInputReceiver final : public AInputPlugin {
    using AInputPlugin::AInputPlugin;
    void Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) override;
};

}
