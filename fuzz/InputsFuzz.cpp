// Inputs from peers of every kind, from the datagram to the command.
#include <cstdlib>

#include "app/Program.h"
#include "core/types/TypeTable.h"
#include "data/net/ClientIds.h"
#include "data/net/Commands.h"
#include "engine/Log.h"
#include "net/commands/InputCommandInjector.h"
#include "net/inputs/InputCodec.h"
#include "net/inputs/InputPlugins.h"
#include "net/sessions/NetworkSetup.h"
#include "tests/net/transport/TestPeer.h"

using namespace Drovix;
using namespace Drovix::Networking;

namespace {

struct Listener {
    Listener() {
        for (const auto& [type, id] : {std::pair<EClientType, uint16_t>(EClientType::Client, 2),
                                       {EClientType::Relay, 3},
                                       {EClientType::Server, SERVER_ID}})
            Role->State<NetworkPeerResolver>().AddPeer(
                Peers.emplace_back(std::make_shared<Peer>(std::make_shared<TestPeer>(id, type))), id);
        Role->State<NetworkPeerResolver>().Lend(3, {101, 30000});
        Role->State<NetworkPeerResolver>().SetRights(2, UpTo(ESender::Privileged));
        // This clock runs so fast that no peer ever sends too much.
        Role->State<NetworkSetup>().Now = [seconds = 0.0]() mutable { return ++seconds; };
        for (ComponentNumber type = 0; type < Role->commands.ComponentPlaces(); ++type)
            Handlers.push_back(Role->State<InputCommandInjector>().RegisterHandler(type));
        for (const TypeRecord& type : AllTypes().All())
            if (type.Input.IsInput()) InputKeys.push_back(type.Key);
    }

    Engine::LogCapture Log;
    std::unique_ptr<Contexts> Role = PartsOfProgram().MakeContexts(ETarget::Server);
    InputReceiver Receiver{*Role};
    std::vector<std::shared_ptr<Peer>> Peers;
    std::vector<uint16_t> InputKeys;
    std::vector<HandlerRegistration> Handlers;
};

void Receive(Listener& p_listener, Peer& p_peer, const Packet& p_packet) {
    try {
        p_listener.Receiver.MessageReceived(p_peer, p_packet);
    } catch (const std::exception&) {
        // As in the network manager, an exception only drops the datagram.
    }
}

}

/// The first bytes choose the peer and a type. The rest comes twice: as a whole input, and as a body behind a good
/// header, which random bytes hardly ever have.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* p_data, size_t p_size) {
    static Listener& listener = *new Listener;
    static uint32_t s_tick = 0;
    if (p_size < 4) return 0;
    Contexts& role = *listener.Role;
    Peer& peer = *listener.Peers[p_data[0] % listener.Peers.size()];
    const uint16_t key = listener.InputKeys[p_data[1] % listener.InputKeys.size()];

    std::vector<uint8_t> bytes(p_data + 2, p_data + p_size);
    bytes[0] = static_cast<uint8_t>(InternalTag::InputMessage);
    Receive(listener, peer, MakePacket(bytes));
    // Most bodies are short arrays.
    if (p_data[2] % 2) bytes[1] = 0x90 | bytes[1] % 8;
    role.State<InputService>().HandleCurrentInputs(ESimulationOrder::Before, ++s_tick);
    Receive(listener, peer, InputPacket({.Id = s_tick, .DataKey = key}, std::span(bytes).subspan(1)));
    role.State<InputService>().HandleCurrentInputs(ESimulationOrder::Before, ++s_tick);

    for (const CommandsEntity& command : role.commands.GetGroup(AllOf<Commands::NetworkCommandSource>())) {
        if (command.Get<Commands::NetworkCommandSource>().SourceID != 2) continue;
        for (const ComponentNumber type : command.Numbers()) {
            const TypeRecord* row = AllTypes().Of("Commands")[type];
            if (row && row->Input.IsInput() && !Overlap(row->Input.From, ESender::AnyClient)) std::abort();
        }
    }
    role.commands.Reset();
    return 0;
}
