// A relay learns its own id from its server and borrows ids for its clients. Each message is sent in every tick until
// the answer is there. Each input says which role may send it.
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "core/types/WireNumber.h"
#include "data/net/ClientIds.h"
#include "data/net/Connections.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "net/sessions/EntityConnection.h"
#include "net/sessions/UniqueClientIdGenerator.h"

namespace Drovix::Networking {

using Inputs::MyClientIdInput;

/// The connection that sent the command. Null also when it ends in this tick.
static NetworkEntity* SenderOf(NetworkContext& p_network, const Command& p_command) {
    // A result that isn't null also proves that Source has a value, so callers may dereference it
    // afterwards.
    NetworkEntity* sender = p_command.Source ? p_network.Find<Indices::NetworkClientId>(*p_command.Source) : nullptr;
    return sender && !sender->Is<Destroyed>() ? sender : nullptr;
}

struct MyClientIdInitializer : DrovSystem {
    // Creates the entity on which RelayClientIdRangeSender runs. That sender stays silent while
    // the value is 0.
    void Initialize() { Network().ReplaceUnique<MyClientId>({}); }
};

// Repeats the id to each direct connection that isn't a player's, until MyClientIdReceived on the
// connection takes it out of the filter.
struct MyClientIdSender : DrovSystem {
    static constexpr auto Whom =
        AllOf<NetworkClient>().NoneOf<MyClientIdReceived, IndirectConnection, ClientTypeClient, Destroyed>();

    void Update(NetworkEntity& p_relay) {
        const uint16_t id = p_relay.Get<NetworkClient>().Id;
        // The id is both the content of the message and its addressee.
        CreateInput<MyClientIdInput>(Role(), {id}, id);
    }
};

struct MyClientIdInputHandler : CommandHandler<MyClientIdInput> {
    void Handle(const MyClientIdInput& p_id, const Command& p_command) override {
        if (p_command.Source != SERVER_ID || !SenderOf(Network(), p_command)) return;
        Network().ReplaceUnique<MyClientId>({p_id.Value});
        Role().State<NetworkPeerResolver>().OwnClientId = static_cast<uint16_t>(p_id.Value);
        // Each copy of the id is acknowledged, also a repeated one, so a single acknowledgement
        // that gets lost doesn't keep the server sending.
        CreateInput<MyClientIdReceived>(Role(), {}, SERVER_ID);
    }
};

struct MyClientIdReceivedCommandHandler : CommandHandler<MyClientIdReceived> {
    void Handle(const MyClientIdReceived&, const Command& p_command) override {
        if (NetworkEntity* relay = SenderOf(Network(), p_command)) relay->Set<MyClientIdReceived>(true);
    }
};

// Asks for ids in every tick until RelayClientIdAllocateHandler adds the answer to the same
// entity, which then no longer matches the filter.
struct RelayClientIdRangeSender : DrovSystem {
    static constexpr auto Whom = AllOf<MyClientId>().NoneOf<RelayClientIdAllocate, Destroyed>();

    void Update(NetworkEntity& p_self) {
        if (p_self.Get<MyClientId>().Value != 0)
            CreateInput<RelayClientIdRange>(Role(), {CLIOptions::MaxClientsRelay(), WIRE_NUMBER});
    }
};

struct RelayClientIdRangeHandler : CommandHandler<RelayClientIdRange> {
    void Handle(const RelayClientIdRange& p_request, const Command& p_command) override {
        const NetworkEntity* relay = SenderOf(Network(), p_command);
        if (!relay || !relay->Is<ClientTypeRelay>()) return;
        // The check comes before the lending, so a relay with another wire number never takes up a
        // range.
        if (AgeOf(p_request.Wire) != EWireAge::Same) {
            JDebug::LogError("A relay of another version calls: install the same version as on this server");
            return Disconnect(Role(), *relay, "Another version", "");
        }
        // Requests repeat, but the generator remembers the range by the relay's id. Asking ten
        // times therefore still uses up one range.
        const ClientIdRange range =
            Role().State<UniqueClientIdGenerator>().TryGetAvailableRange(*p_command.Source, p_request.Count);
        Role().State<NetworkPeerResolver>().Lend(*p_command.Source, range);
        // When no range was found, the zeros are sent all the same, because the relay asks on
        // until it has an answer.
        CreateInput<RelayClientIdAllocate>(Role(), {range.Min, range.Max}, *p_command.Source);
    }
};

struct RelayClientIdAllocateHandler : CommandHandler<RelayClientIdAllocate> {
    void Handle(const RelayClientIdAllocate& p_range, const Command&) override {
        NetworkEntity* self = Network().UniqueEntity<MyClientId>();
        // Several requests may be under way before the first answer arrives, so further answers
        // are expected. Only the first one counts.
        if (!self || self->Has<RelayClientIdAllocate>()) return;
        JDebug::Log(Format("Range received start : %d to : %d", p_range.Start, p_range.Last));
        if (p_range.Start == 0)
            JDebug::LogError(
                Format("This relay can't take players: the server has no %d client ids left for it. Start "
                       "it with a smaller --max-clients",
                       CLIOptions::MaxClientsRelay()));
        // Zeros leave the generator unready and without ids, so this relay can't number any
        // client.
        Role().State<UniqueClientIdGenerator>().SetIdRange({p_range.Start, p_range.Last});
        // Added after a refusal too, which ends the requests: the relay doesn't ask again by
        // itself, even if ids become free later.
        self->Add<RelayClientIdAllocate>(p_range);
    }
};

}

SCHEDULED(Networking::MyClientIdInitializer)
SCHEDULED(Networking::MyClientIdSender)
SCHEDULED(Networking::MyClientIdInputHandler)
SCHEDULED(Networking::MyClientIdReceivedCommandHandler)
SCHEDULED(Networking::RelayClientIdRangeSender)
SCHEDULED(Networking::RelayClientIdRangeHandler)
SCHEDULED(Networking::RelayClientIdAllocateHandler)
