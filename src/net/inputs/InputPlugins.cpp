#include "net/inputs/InputPlugins.h"

#include <algorithm>
#include <utility>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "data/net/ClientIds.h"
#include "data/net/Connections.h"
#include "engine/Clock.h"
#include "net/inputs/InputCodec.h"
#include "net/sessions/NetworkSetup.h"

namespace Drovix::Networking {

void AInputPlugin::InputReceived(Peer& p_peer, const Packet& p_packet) {
    const PacketInfos header = PacketInfos::Load(p_packet);
    const std::optional<InputOrigin> origin = m_peers->OriginOf(p_peer, header);
    if (!origin) return;
    std::optional<std::span<const uint8_t>> body = p_packet.Payload().subspan(PacketInfos::HEADER_SIZE);
    if (origin->Seal && NeedsSeal(header.DataKey)) body = OpenSeal(header, *body, *origin->Seal);
    if (!body) return;
    try {
        Receive(p_peer, *origin, header, *body);
    } catch (const BudgetExceeded&) {
        PutOut(p_peer, *origin);
        throw;
    } catch (const TooManyInputs& lost) {
        JDebug::LogWarning(std::string("Input lost: ") + lost.what());
    }
}

/// Behind a relay, the client loses its connection, and not the relay.
void AInputPlugin::PutOut(Peer& p_peer, InputOrigin p_origin) {
    if (p_origin.Relay == 0) return p_peer.Disconnect();
    // Its inputs are still on their way for a while, and the order may be lost.
    constexpr Pace ORDERS = {1, 2};
    if (m_orders.TryAdd(p_origin.ClientId, 1, ORDERS, Engine::SecondsSinceStart()))
        m_inputs->Create<ForceClientDisconnection>({p_origin.ClientId}, p_origin.Relay);
}

InputFlows::InputFlows(Contexts& p_role) : m_setup(p_role.ShareState<NetworkSetup>()) {}

/// Limits the inputs of each client, because an input costs a server's tick more than it costs its sender.
bool InputFlows::Count(Peer& p_peer, InputOrigin p_origin, size_t p_bytes) {
    if (!p_origin.IsClient()) return true;
    constexpr double BYTES_OF_USUAL_INPUT = 64;
    const double now = m_setup->Now(), amount = 1 + static_cast<double>(p_bytes) / BYTES_OF_USUAL_INPUT;
    if (p_origin.Relay == 0 ? !p_peer.Inputs.TryAdd(amount, OF_CLIENT, now)
                            : !m_behindRelays.TryAdd(p_origin.ClientId, amount, OF_CLIENT, now))
        throw BudgetExceeded(Format("More inputs than a player can make (ClientID=%d)", p_origin.ClientId));
    if (p_origin.Rights != ESender::Stranger || m_strangers.TryAdd(p_origin.ClientId, amount, HEARD_OF_STRANGER, now))
        return true;
    // An attacker sends 100,000 of them in a second. An exception or a line for each would keep this thread busy.
    constexpr Pace WARNINGS = {1, 1};
    if (m_warnings.TryAdd(p_origin.ClientId, 1, WARNINGS, now))
        JDebug::LogWarning(Format("Inputs lost: more than a login takes (ClientID=%d)", p_origin.ClientId));
    return false;
}

void InputFlows::Count(InputOrigin p_origin, uint16_t p_key, int p_repetitions) {
    constexpr double TICKS_A_SECOND = 30, SECONDS_OF_A_STALL = OF_CLIENT.AtOnce / OF_CLIENT.ASecond;
    const InputContract& contract = ContractOf(p_key);
    // A client doesn't know of the pause when the server asks it in every tick.
    const int pause = contract.AtReception ? 1 : std::max<int>(contract.PauseTicks, 1);
    const double aSecond = TICKS_A_SECOND * contract.PerTick * p_repetitions / pause;
    if (!m_types.TryAdd(ClientAndType(p_origin.ClientId, p_key), 1, {aSecond * SECONDS_OF_A_STALL, aSecond},
                        m_setup->Now()))
        RefuseAnother(p_origin, p_key, "comes too often");
}

void InputReceiver::Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header, std::span<const uint8_t> p_body) {
    if (!m_flows.Count(p_peer, p_origin, p_body.size())) return;
    m_inputs->ReceiveInput(p_origin, p_header, p_body);
}

void InputForwarder::Receive(Peer& p_peer, InputOrigin p_origin, PacketInfos p_header,
                             std::span<const uint8_t> p_body) {
    if (!m_flows.Count(p_peer, p_origin, p_body.size())) return;
    p_origin.Rights = ESender::AnyClient;
    // Only the server can check the seal.
    const size_t seal = NeedsSeal(p_header.DataKey) ? std::min(p_body.size(), SEAL_BYTES) : 0;
    if (!CheckSender(p_origin, p_header.DataKey, p_body.size() - seal)) return;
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
