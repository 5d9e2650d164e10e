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

InputFlows::InputFlows(Contexts& p_role) : m_setup(p_role.ShareState<NetworkSetup>()) {}

bool InputFlows::TryCount(Flow& p_flow, double p_inARow, double p_aSecond) const {
    const double now = m_setup->Now();
    p_flow.InARow = std::max(p_flow.InARow - (now - std::exchange(p_flow.Time, now)) * p_aSecond, 0.0);
    if (p_flow.InARow >= p_inARow) return false;
    ++p_flow.InARow;
    return true;
}

/// Limits the inputs of each client, because an input costs a server's tick more than it costs its sender.
void InputFlows::Count(InputOrigin p_origin) {
    if (p_origin.IsClient() && !TryCount(m_clients[p_origin.ClientId], MAX_IN_A_ROW, MAX_A_SECOND))
        throw InputRefused(Format("More inputs than a player can make (ClientID=%d)", p_origin.ClientId));
}

void InputFlows::Count(InputOrigin p_origin, uint16_t p_key, int p_repetitions) {
    constexpr double TICKS_A_SECOND = 30, SECONDS_OF_A_STALL = MAX_IN_A_ROW / MAX_A_SECOND;
    const InputContract& contract = ContractOf(p_key);
    const double aSecond = TICKS_A_SECOND * contract.PerTick * p_repetitions / std::max<int>(contract.PauseTicks, 1);
    Flow& flow = m_types[ClientAndType(p_origin.ClientId, p_key)];
    if (!TryCount(flow, aSecond * SECONDS_OF_A_STALL, aSecond)) Refuse(p_origin, p_key, "comes too often");
}

void InputReceiver::Receive(Peer&, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) {
    m_flows.Count(p_origin);
    m_inputs->ReceiveInput(p_origin, p_header, p_body);
}

void InputForwarder::Receive(Peer&, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) {
    m_flows.Count(p_origin);
    p_origin.Rights = ESender::AnyClient;
    if (!CheckSender(p_origin, p_header.DataKey, p_body.size())) return;
    m_flows.Count(p_origin, p_header.DataKey, m_inputs->Repetitions());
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
