/*
 * Takes each received input from its packet to the InputService of the role. InputReceived finds
 * the origin, opens the seal if it has the key, and calls the Receive of the concrete plugin,
 * which keeps the input or forwards it. Inputs that come from clients are first charged to the
 * peer's budget in Count. The header is passed by value, so a plugin can rewrite its route.
 */
#include "net/inputs/InputPlugins.h"

#include <algorithm>

#include "data/net/ClientIds.h"
#include "net/inputs/InputCodec.h"
#include "net/sessions/NetworkSetup.h"

namespace Drovix::Networking {

AInputPlugin::AInputPlugin(Contexts& p_role)
    : m_peers(p_role.ShareState<NetworkPeerResolver>()),
      m_inputs(p_role.ShareState<InputService>()),
      m_setup(p_role.ShareState<NetworkSetup>()) {}

void AInputPlugin::InputReceived(Peer& p_peer, const Packet& p_packet) {
    const PacketInfos header = PacketInfos::Load(p_packet);
    const std::optional<InputOrigin> origin = m_peers->OriginOf(p_peer, header);
    if (!origin) return;
    std::optional<std::span<const uint8_t>> body = p_packet.Payload().subspan(PacketInfos::HEADER_SIZE);
    // Without a key for this origin, the body goes on whole, with any seal still at its end. A
    // seal that doesn't match leaves no body, and the input is dropped.
    if (origin->Seal && NeedsSeal(header.DataKey)) body = OpenSeal(header, *body, *origin->Seal);
    if (body) Receive(p_peer, *origin, header, *body);
}

bool AInputPlugin::Count(Peer& p_peer, InputOrigin p_origin, uint16_t p_key, size_t p_bytes) const {
    if (!IsPlayer(p_peer.ClientType())) return true;
    constexpr double BYTES_OF_USUAL_INPUT = 64;
    // An empty body costs 1, one of 64 bytes costs 2, and one of 640 bytes costs 11.
    const double amount = 1 + static_cast<double>(p_bytes) / BYTES_OF_USUAL_INPUT;
    const Pace pace = p_origin.Rights == ESender::Stranger ? OF_STRANGER : OF_PLAYER;
    if (p_peer.Inputs.TryAdd(amount, pace, m_setup->Now())) return true;
    m_inputs->NoteLoss(p_origin, p_key, "is one of too many inputs");
    return false;
}

void InputReceiver::Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) {
    if (Count(p_peer, p_origin, p_header.DataKey, p_body.size())) m_inputs->ReceiveInput(p_origin, p_header, p_body);
}

void InputForwarder::Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header,
                             std::span<const uint8_t> p_body) {
    if (!Count(p_peer, p_origin, p_header.DataKey, p_body.size())) return;
    // Count needs the real rights to choose the pace, so they are replaced only after it. From
    // here on, CheckSender passes every type that some client may send, and throws for the others.
    p_origin.Rights = ESender::AnyClient;
    // Only the server can check the seal.
    const size_t seal = NeedsSeal(p_header.DataKey) ? std::min(p_body.size(), SEAL_BYTES) : 0;
    // The size limit is meant for the body alone: 108 bytes with a seal count as 100.
    if (!CheckSender(p_origin, p_header.DataKey, p_body.size() - seal)) return;
    // The seal covers neither of these two fields, so it still matches after the change.
    p_header.SourceId = p_origin.ClientId;
    p_header.UserData = static_cast<uint8_t>(p_origin.Type);
    m_inputs->Forward(p_origin.ClientId, SERVER_ID, p_header, p_body);
}

void RelayClientInputReceiver::Receive(Peer&, InputOrigin p_origin, PacketInfos p_header,
                                       std::span<const uint8_t> p_body) {
    const uint16_t ownId = m_peers->OwnClientId;
    // While the relay's own id is 0, there is nothing to compare the target with, and it keeps
    // every input.
    if (ownId == 0 || ownId == p_header.TargetId) {
        m_inputs->ReceiveInput(p_origin, p_header, p_body);
    } else {
        m_inputs->Forward(p_origin.ClientId, p_header.TargetId, p_header, p_body);
    }
}

}
