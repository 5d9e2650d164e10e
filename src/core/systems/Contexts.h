// The game state of one role.
#pragma once
#include <array>
#include <memory>
#include <tuple>

#include "core/base/CLIOptions.h"
#include "ecs/ContextOf.h"
#include "engine/JAction.h"

namespace Drovix {

namespace Networking {
class ClientFilters;
class InputCommandInjector;
class InputService;
class NetworkPeerResolver;
class UniqueClientIdGenerator;
struct NetworkSetup;
}
namespace Views {
class ViewsManager;
}

/// Makes the indices of a context that was just created, in their order.
using IndexMaker = void (*)(Context& p_context);

/// One for each role that the process plays, with eleven contexts of its own. Main thread only.
class Contexts {
public:
    /// The role is exactly one: Server, Relay or Client.
    Contexts(ETarget p_role, IndexMaker p_makeIndices);
    ~Contexts();
    Contexts(const Contexts&) = delete;
    Contexts& operator=(const Contexts&) = delete;

    ETarget Role() const { return m_role; }
    bool IsServer() const { return m_role == ETarget::Server; }
    bool IsRelay() const { return m_role == ETarget::Relay; }
    bool IsClient() const { return m_role == ETarget::Client; }

private:
    const ETarget m_role;

public:
    AnalyticsContext analytics;
    CardsContext cards;
    CommandsContext commands;
    ConfigContext config;
    DBContext dB;
    DBIOContext dBIO;
    GameContext game;
    ModifiersContext modifiers;
    NetworkContext network;
    UIContext uI;
    WorldContext world;

    // What else belongs to a role. Whoever makes the contexts of the program fills these in.
    std::shared_ptr<Networking::NetworkSetup> NetworkSetup;
    std::shared_ptr<Networking::InputCommandInjector> InputCommandInjector;
    std::shared_ptr<Networking::ClientFilters> ClientFilters;
    std::shared_ptr<Networking::NetworkPeerResolver> NetworkPeerResolver;
    std::shared_ptr<Networking::UniqueClientIdGenerator> ClientIdGenerator;
    std::shared_ptr<Networking::InputService> Inputs;
    std::shared_ptr<Drovix::Views::ViewsManager> Views;

    /// True while a client simulates a tick of the past once more.
    bool IsReplaying = false;

    /// After every tick: sends what the tick has produced.
    JAction<> OnPostRenderExecution;

    /// In the order in which they stand above.
    std::array<Context*, 11> allContexts();
    void Reset();

    /// The context that TTag names: `contexts.Of<In::Game>()`.
    template <class TTag>
    ContextOf<TTag>& Of() {
        return std::get<ContextOf<TTag>&>(
            std::tie(analytics, cards, commands, config, dB, dBIO, game, modifiers, network, uI, world));
    }
};

}
