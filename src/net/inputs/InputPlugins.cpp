#include "net/inputs/InputPlugins.h"

#include <algorithm>
#include <utility>

#include "core/base/Format.h"
#include "data/net/ClientIds.h"
#include "net/inputs/InputCodec.h"
#include "net/sessions/NetworkSetup.h"

namespace Drovix::Networking {

void AInputPlugin::InputReceived(Peer& p_peer, const Packet& p_packet) {
    const PacketInfos header = PacketInfos::Load(p_packet);
    if (const std::optional<InputOrigin> origin = m_peers->OriginOf(p_peer, header))
        Receive(p_peer, *origin, header, p_packet.Payload().subspan(PacketInfos::HEADER_SIZE));
}

/// Limits the inputs of each client, because an input costs a server's tick more than it costs its sender.
void InputReceiver::Count(InputOrigin p_origin) {
    if (p_origin.Type != EClientType::Client && p_origin.Type != EClientType::Bot) return;
    Flow& flow = m_flows[p_origin.ClientId];
    const double now = m_setup->Now();
    flow.InARow = std::max(flow.InARow - (now - std::exchange(flow.Time, now)) * MAX_A_SECOND, 0.0);
    if (flow.InARow >= MAX_IN_A_ROW)
        throw InputRefused(Format("More inputs than a player can make (ClientID=%d)", p_origin.ClientId));
    ++flow.InARow;
}

void InputReceiver::Receive(Peer&, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) {
    Count(p_origin);
    m_inputs->ReceiveInput(p_origin, p_header, p_body);
}

void InputForwarder::Receive(Peer&, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) {
    CheckSender(p_origin, p_header.DataKey, p_body.size());
    p_header.SourceId = p_origin.ClientId;
    p_header.UserData = static_cast<uint8_t>(p_origin.Type);
    m_inputs->Forward(p_origin.ClientId, SERVER_ID, p_header, p_body);
}

void RelayClientInputReceiver::Receive(Peer&, InputOrigin p_origin, PacketInfos p_header,
                                       std::span<const uint8_t> p_body) {
    const uint16_t ownId = m_peers->OwnClientId;
    if (ownId == 0 || ownId == p_header.TargetId) {
        m_inputs->ReceiveInput(p_origin, p_header, p_body);
    } else {
        m_inputs->Forward(p_origin.ClientId, p_header.TargetId, p_header, p_body);
    }
}

}
