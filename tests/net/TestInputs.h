// For tests that follow inputs to the commands that they become.
#pragma once
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "data/net/Commands.h"
#include "data/net/Connections.h"
#include "net/commands/InputCommandInjector.h"
#include "net/inputs/InputCodec.h"
#include "net/inputs/InputService.h"
#include "tests/TestMatch.h"

namespace Drovix::Networking {

inline uint32_t TickOf(Contexts& p_role) { return p_role.game.Unique<Times::Tick>().Current; }

/// Notes the commands of one type in a role. The phase is that of the type's handler, if the game has one.
template <class T>
class Heard : IContextListener {
public:
    struct Line {
        T Value;
        uint16_t Source;
        uint32_t Tick;
    };

    Heard(Contexts& p_role, ESimulationOrder p_phase) : m_role(p_role) {
        p_role.InputCommandInjector->SetSimulationOrder(p_phase);
        p_role.InputCommandInjector->RegisterHandler(NUMBER<In::Commands, T>);
        p_role.commands.AddListener(*this);
    }
    ~Heard() override { m_role.commands.RemoveListener(*this); }

    std::vector<Line> Lines;  ///< without those of replays

private:
    void OnAdded(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_now) override {
        auto& command = static_cast<CommandsEntity&>(p_entity);
        if (!command.Has<T>() || m_role.IsReplaying) return;
        if (p_number == NUMBER<In::Commands, T>) Lines.push_back({p_now.As<T>(), 0, m_role.Inputs->Tick()});
        if (p_now.Is<Commands::NetworkCommandSource>())
            Lines.back().Source = p_now.As<Commands::NetworkCommandSource>().SourceID;
    }

    Contexts& m_role;
};

/// As a changed program would: any header, any type, straight to the peer with that id.
template <class T>
void Forge(Contexts& p_role, uint16_t p_peer, PacketInfos p_header, T p_value = {}) {
    static uint32_t s_id = 1u << 31;
    p_header.Id = ++s_id;
    p_header.DataKey = DATA_KEY<T>;
    p_role.NetworkPeerResolver->TryResolveClient(p_peer)->Send(PacketMode::Unreliable,
                                                               InputPacket(p_header, MakeComponent<T>(p_value)));
}

}
