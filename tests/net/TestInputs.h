// Helpers for tests that follow inputs to the commands that they become.
#pragma once
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "data/net/Commands.h"
#include "data/net/Connections.h"
#include "ecs/ContextListener.h"
#include "net/commands/InputCommandInjector.h"
#include "net/inputs/InputCodec.h"
#include "net/inputs/InputService.h"
#include "tests/TestMatch.h"

namespace Drovix::Networking {

inline uint32_t TickOf(Contexts& p_role) { return p_role.game.Unique<Times::Tick>().Current; }

/// Notes the commands of one type in a role, in the phase of their handler; if there is no handler, in the given phase.
template <class T>
class Heard : AContextListener {
public:
    struct Line {
        T Value;
        uint16_t Source;
        uint32_t Tick;
    };

    explicit Heard(Contexts& p_role, ESimulationOrder p_phase = ESimulationOrder::During) : m_role(p_role) {
        Listen(p_role.commands);
        InputCommandInjector& injector = p_role.State<InputCommandInjector>();
        for (const auto phase : {ESimulationOrder::Before, ESimulationOrder::During, ESimulationOrder::After}) {
            injector.SetSimulationOrder(phase);
            if (injector.Takes(NUMBER<In::Commands, T>)) return;
        }
        injector.SetSimulationOrder(p_phase);
        m_handling = injector.RegisterHandler(NUMBER<In::Commands, T>);
    }

    std::vector<Line> Lines;  ///< without the lines of replays

private:
    void OnAdded(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_now) override {
        auto& command = static_cast<CommandsEntity&>(p_entity);
        if (!command.Has<T>() || m_role.IsReplaying) return;
        if (p_number == NUMBER<In::Commands, T>)
            Lines.push_back({p_now.As<T>(), 0, m_role.State<InputService>().Tick()});
        if (p_now.Is<Commands::NetworkCommandSource>())
            Lines.back().Source = p_now.As<Commands::NetworkCommandSource>().SourceID;
    }

    Contexts& m_role;
    HandlerRegistration m_handling;
};

/// A role with its input service and none of its systems: the test is the clock and the only handler.
struct BareRole {
    explicit BareRole(ETarget p_role) : State(PartsOfProgram().MakeContexts(p_role)) {}

    void Offer(ESimulationOrder p_phase, uint32_t p_tick) const {
        State->State<InputCommandInjector>().SetSimulationOrder(p_phase);
        State->State<InputService>().HandleCurrentInputs(p_phase, p_tick);
    }
    /// The action is what the systems of that tick do.
    void RunTick(
        uint32_t p_tick, const std::function<void()>& p_action = [] {}) const {
        Offer(ESimulationOrder::Before, p_tick);
        Offer(ESimulationOrder::During, p_tick);
        p_action();
        Offer(ESimulationOrder::After, p_tick);
        State->State<InputService>().Update();
    }

    const Replaced m_configs{Configs::RuntimeConfigCollection::Configs, TestMatch::ConfigsOfGame()};
    const std::unique_ptr<Contexts> State;
};

/// The client may send what a user with such rights may, without a login and a player.
inline void Grant(TestMatch& p_match, int p_client, ESender p_rights = ESender::Player) {
    p_match.Connect();
    p_match.Server().State<NetworkPeerResolver>().SetRights(p_match.ClientId(p_client), UpTo(p_rights));
}

/// The ids of forged inputs begin here.
constexpr uint32_t FIRST_FORGED_ID = 1u << 31;

/// Sends what a manipulated program could send: any header and any type, straight to the peer with that id. Does
/// nothing when there is none.
template <class T>
void Forge(Contexts& p_role, uint16_t p_peer, PacketInfos p_header, T p_value = {}) {
    static uint32_t s_id = FIRST_FORGED_ID;
    p_header.Id = ++s_id;
    p_header.DataKey = DATA_KEY<T>;
    if (const auto peer = p_role.State<NetworkPeerResolver>().TryResolveClient(p_peer))
        peer->Send(PacketMode::Unreliable, InputPacket(p_header, MakeComponent<T>(p_value)));
}

}
