// What players and servers do is an input: a component of the Commands context that waits here for its tick, travels if
// it has a data key, and then becomes a command for its handler (net/commands/CommandHandler.h).
//
//     Inputs().Create<Jump>();                                   a client: to its server
//     Inputs().Create<ShowReward>({reward}, clientId);           a server: to one client
//     Inputs().Create<ServerNotification>({...}, Role().ClientFilters->GetClientsInTeam(team));
//
// An input made in tick k is a command in tick k + 1. A client's carries that tick: it runs then on the client, as a
// prediction, and on the server, and is sent several times over. Those of servers and relays are sent once, run when
// they arrive, and never on their maker. A type without a data key stays in the role that made it.
#pragma once
#include <atomic>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "ecs/ComponentRow.h"
#include "net/inputs/Frames.h"
#include "net/inputs/InputSender.h"

namespace Drovix::Networking {

class InputCommandInjector;

struct InputServiceSettings {
    uint16_t PacketDuplication = 0;  ///< in how many updates an input with a tick is sent
    uint16_t Historic = 0;           ///< how many past ticks keep their inputs
};

/// One for each role: `Contexts::Inputs`. Main thread, unless said otherwise.
class InputService {
public:
    /// Nobody predicts further, since the margin is one byte.
    static constexpr uint32_t MAX_TICKS_AHEAD = 255;

    InputService(InputServiceSettings p_settings, NetworkPeerResolver& p_peers, InputCommandInjector& p_injector);

    /// To one client id; without one to the server, or from a server to everybody. Any thread.
    template <ComponentIn<In::Commands> T>
    void Create(T p_input = {}, uint16_t p_to = PacketInfos::TARGET_MULTICAST) {
        Register(NUMBER<In::Commands, T>, DATA_KEY<T>, MakeComponent<T>(std::move(p_input)), {&p_to, 1});
    }
    /// One for each client id. Any thread.
    template <ComponentIn<In::Commands> T>
    void Create(T p_input, std::span<const uint16_t> p_to) {
        Register(NUMBER<In::Commands, T>, DATA_KEY<T>, MakeComponent<T>(std::move(p_input)), p_to);
    }

    /// Files what a peer sent, unless it is a repetition, too old or too far ahead. Throws for what that origin may not
    /// send and for a body that makes no sense. Any thread.
    void ReceiveInput(InputOrigin p_origin, const PacketInfos& p_header, std::span<const uint8_t> p_body);
    /// A relay passes an input on without reading it. Any thread.
    void Forward(uint16_t p_from, uint16_t p_to, const PacketInfos& p_header, std::span<const uint8_t> p_body);

    /// At the start of a phase: goes to that tick of the game and has the inputs of the tick before become commands.
    void HandleCurrentInputs(ESimulationOrder p_phase, uint32_t p_tick);
    /// After each tick: sends, and goes on to the next tick.
    void Update();
    /// Forgets every input, waiting or past.
    void Clear();
    /// That id has a new owner, in whose name nothing may run that the last one has sent ahead. Any thread.
    void ForgetInputsOf(uint16_t p_clientId);

    /// That of new inputs; a past one while a client replays.
    uint32_t Tick() const { return m_tick; }

    /// Inputs carry no tick: they run when they arrive.
    bool SendInputWithReceptionTickByDefault = false;

private:
    void Register(ComponentNumber p_number, uint16_t p_key, const AnyComponent& p_data, std::span<const uint16_t> p_to);
    /// The tick of its frame; none when it is to be dropped.
    std::optional<uint32_t> TickToFile(const PacketInfos& p_header, uint64_t p_uniqueId) const;
    void SetPresent(uint32_t p_tick);

    const InputServiceSettings m_settings;
    InputCommandInjector& m_injector;
    InputSender m_sender;
    std::atomic<uint32_t> m_tick = 0;
    std::vector<InputRecord> m_offered;

    std::mutex m_lock;       // over the two below
    uint32_t m_present = 0;  // the tick, unmoved by replays: what arrives during one must not land in the past
    Frames m_frames;
};

}
