// The game state of one role.
#pragma once
#include <array>
#include <tuple>

#include "core/base/CLIOptions.h"
#include "core/systems/RoleStates.h"
#include "ecs/ContextOf.h"
#include "engine/JAction.h"

namespace Drovix {

/// Makes the indices of a context that was just created, in their order.
using IndexMaker = void (*)(Context& p_context);

/// Each role that the process plays has one of these, with eleven contexts of its own. Main thread only.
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
    /// True when the process has several roles: those of one game, or those of several matches.
    static bool AreSeveral() { return s_living > 1; }

    /// The role's only object of type T. It is created when it is first asked for, with the role as the argument if T's
    /// constructor takes one. It is destroyed with the role, before the contexts; the newest object goes first. While
    /// the role lives, other threads may ask for objects that exist already.
    template <class T>
    T& State() {
        return m_states.Get<T>(*this);
    }
    /// Shares the same object with code that may use it after the role's end, such as a thread of the transport.
    template <class T>
    std::shared_ptr<T> ShareState() {
        return m_states.Share<T>(*this);
    }

private:
    const ETarget m_role;
    static inline int s_living = 0;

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

    /// True while a client simulates a tick of the past once more.
    bool IsReplaying = false;

    /// After every tick: sends what the tick has produced.
    JAction<> OnPostRenderExecution;

    /// All contexts, in the order in which they stand above.
    std::array<Context*, 11> allContexts();
    void Reset();

    /// The context that TTag names: `contexts.Of<In::Game>()`.
    template <class TTag>
    ContextOf<TTag>& Of() {
        return std::get<ContextOf<TTag>&>(
            std::tie(analytics, cards, commands, config, dB, dBIO, game, modifiers, network, uI, world));
    }

private:
    RoleStates m_states;  // last: it ends first
};

}
