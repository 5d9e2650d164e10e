// Everything that players and servers do is an input: a component of the Commands context that waits here for its tick,
// travels if it has a data key, and then becomes a command for its handler (net/commands/CommandHandler.h).
//
//     CreateInput<Jump>(Role());                                 a client: to its server
//     CreateInput<ShowReward>(Role(), {reward}, clientId);       a server: to one client
//     CreateInput<ServerNotification>(Role(), {...}, Role().State<ClientFilters>().GetClientsInTeam(team));
//
// An input made in tick k is a command in tick k + 1. A client's input carries that tick. It runs in it on the client,
// as a prediction, and on the server. Inputs of servers and relays run when they arrive, but never on the role that
// made them. Both are sent several times, because players must see every hit and blast. Only types with `.AtReception`,
// which are asked again anyway, are sent once. Those with `.MustArrive` are sent until they have arrived, and run then
// if their tick is over. Without a connection, or while the server is silent, a client keeps them until the same server
// is back. A type without a data key stays in the role that made it.
#pragma once
#include <atomic>
#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "core/systems/Contexts.h"
#include "ecs/ComponentRow.h"
#include "net/inputs/Frames.h"
#include "net/inputs/InputIds.h"
#include "net/inputs/InputSender.h"

namespace Drovix::Networking {

class InputCommandInjector;
namespace Time {
class ShownPast;
}

struct InputServiceSettings {
    uint16_t PacketDuplication = 0;  ///< in how many updates an input with a tick is sent
    uint16_t Historic = 0;           ///< how many past ticks keep their inputs
};

/// State of a role. Main thread, unless said otherwise.
class InputService {
public:
    /// No client runs further ahead, since its lead is stored in one byte.
    static constexpr uint32_t MAX_TICKS_AHEAD = 255;
    /// Inputs stay until replays have passed their tick: a few dozen kilobytes of an honest client.
    static constexpr uint32_t MAX_BYTES_OF_CLIENT = 512 * 1024;

    explicit InputService(Contexts& p_role);

    /// Sends an input to one client. Without p_to it goes to the server, or from a server to everybody. Any thread.
    template <ComponentIn<In::Commands> T>
    void Create(T p_input = {}, uint16_t p_to = PacketInfos::TARGET_MULTICAST) {
        Register(NUMBER<In::Commands, T>, DATA_KEY<T>, MakeComponent<T>(std::move(p_input)), {&p_to, 1});
    }
    /// Sends one input to each of these clients. Any thread.
    template <ComponentIn<In::Commands> T>
    void Create(T p_input, std::span<const uint16_t> p_to) {
        Register(NUMBER<In::Commands, T>, DATA_KEY<T>, MakeComponent<T>(std::move(p_input)), p_to);
    }

    /// Keeps an input that a peer has sent, unless it is a repetition, too old, too far ahead or beyond its sender's
    /// rights. Of inputs that come more often than their contract allows, those that must arrive wait for their turn,
    /// and the others get lost. Throws for an input that breaks its contract in another way, before it is decoded, and
    /// for a body that makes no sense. Any thread.
    void ReceiveInput(InputOrigin p_origin, const PacketInfos& p_header, std::span<const uint8_t> p_body);
    /// A relay passes an input on without reading it. Any thread.
    void Forward(uint16_t p_from, uint16_t p_to, const PacketInfos& p_header, std::span<const uint8_t> p_body);
    /// Says in the log that an input gets lost, but at most once a second. Any thread.
    void NoteLoss(InputOrigin p_origin, uint16_t p_key, const char* p_why);

    /// Call it at the start of a phase. It moves to that tick of the game, and turns the inputs of the tick before into
    /// commands.
    void HandleCurrentInputs(ESimulationOrder p_phase, uint32_t p_tick);
    /// Sends the inputs, and goes on to the next tick. A server or relay calls it after each tick. A client calls it
    /// when the next tick begins, so that what its player did meanwhile belongs to the tick before.
    void Update();
    /// A client calls it while its server knows its player. Inputs that must arrive, and were made without a
    /// connection, have waited for that.
    void SendKept() { m_sender.SendKept(); }
    /// While the server is silent, a client keeps new inputs that must arrive.
    void SetServerSilent(bool p_isSilent) { m_sender.SetServerSilent(p_isSilent); }
    void ForgetKept() { m_sender.ForgetKept(); }
    /// Forgets every input, waiting or past.
    void Clear();
    /// Call it when an id gets a new owner: inputs that the last owner has sent ahead must not run in the new owner's
    /// name. Any thread.
    void ForgetInputsOf(uint16_t p_clientId);

    /// The tick that new inputs get. While a client replays, it is a past one.
    uint32_t Tick() const { return m_tick; }

    /// When true, inputs carry no tick, and run when they arrive.
    bool SendInputWithReceptionTickByDefault = false;

private:
    void Register(ComponentNumber p_number, uint16_t p_key, const AnyComponent& p_data, std::span<const uint16_t> p_to);
    /// Returns the number of ticks that the input must wait, or none when it must be dropped.
    std::optional<uint32_t> Admit(InputOrigin p_origin, const PacketInfos& p_header);
    /// The tick of its frame; none when that is too old or too far ahead.
    std::optional<uint32_t> TickToFile(const PacketInfos& p_header) const;
    void SetPresent(uint32_t p_tick);

    const InputServiceSettings m_settings;
    const bool m_isOnClient;
    InputCommandInjector& m_injector;
    const std::shared_ptr<Time::ShownPast> m_shownPast;  // the transport's thread may outlive the role
    InputSender m_sender;
    std::atomic<uint32_t> m_tick = 0;
    std::atomic<double> m_nextLossLine = 0;
    std::vector<InputRecord> m_offered;

    std::mutex m_lock;       // guards all members below
    uint32_t m_present = 0;  // not changed by replays: new inputs must not land in the past
    uint32_t m_handled = 0;  // the inputs of all ticks before this one have become commands
    Frames m_frames;
    std::unordered_map<uint16_t, SealedIds> m_sealedIds;  // by client
};

}

namespace Drovix {

/// Sends an input to one client id; without an id to the server, or from a server to everybody. Main thread only: other
/// threads call `Create` of a service that they got by `ShareState`.
template <ComponentIn<In::Commands> T>
void CreateInput(Contexts& p_role, T p_input = {}, uint16_t p_to = Networking::PacketInfos::TARGET_MULTICAST) {
    p_role.State<Networking::InputService>().Create<T>(std::move(p_input), p_to);
}
/// Sends one input to each of these client ids.
template <ComponentIn<In::Commands> T>
void CreateInput(Contexts& p_role, T p_input, std::span<const uint16_t> p_to) {
    p_role.State<Networking::InputService>().Create<T>(std::move(p_input), p_to);
}

}
