// Systems: what happens in a tick, written as whom, when and what.
//
//     /// Regeneration ends where its area ends.
//     struct HealthRegenerationStopper : DrovSystem {
//         static constexpr auto Whom = AllOf<RegeneratingHealth>().NoneOf<InHealthRegenerationArea>();
//         void Update(GameEntity& p_player) { p_player.Remove<RegeneratingHealth>(); }
//     };
//
// A system has any of these, and a feature or the schedule calls what is there:
//     void Initialize();                   once, before the first tick
//     void Execute();                      each tick
//     void Cleanup();                      each tick, after all systems of the phase have executed
//     void TearDown();                     once, at the end
// and, with `Whom`, for the entities that match when the system's turn comes:
//     void Update(GameEntity&);            each of them
//     void UpdateAll(GameEntities);        all at once; not called when there is none
//     void Cleanup(GameEntity&);           each of them, in the cleanup step
//     bool IsReady();                      asked first; false: nobody is updated
// With `static constexpr ETrigger When = ETrigger::Added` it is called only for those that began to match (Removed:
// stopped matching) since its last turn, and still do. A system is made without arguments.
#pragma once
#include <span>

#include "core/systems/Contexts.h"
#include "ecs/Collector.h"
#include "ecs/Matcher.h"

namespace Drovix {

using GameEntities = std::span<GameEntity* const>;
using UIEntities = std::span<UIEntity* const>;
using NetworkEntities = std::span<NetworkEntity* const>;
using CommandsEntities = std::span<CommandsEntity* const>;

/// The base of systems. It gives them the role's state, from `Initialize` on, not yet in the constructor.
class DrovSystem {
public:
    void SetContexts(Contexts& p_contexts) { m_contexts = &p_contexts; }

protected:
    Contexts& Role() const { return *m_contexts; }
    AnalyticsContext& Analytics() const { return m_contexts->analytics; }
    CardsContext& Cards() const { return m_contexts->cards; }
    CommandsContext& Commands() const { return m_contexts->commands; }
    ConfigContext& Config() const { return m_contexts->config; }
    DBContext& DB() const { return m_contexts->dB; }
    DBIOContext& DBIO() const { return m_contexts->dBIO; }
    GameContext& Game() const { return m_contexts->game; }
    ModifiersContext& Modifiers() const { return m_contexts->modifiers; }
    NetworkContext& Network() const { return m_contexts->network; }
    UIContext& UI() const { return m_contexts->uI; }
    WorldContext& World() const { return m_contexts->world; }

    bool IsServer() const { return m_contexts->IsServer(); }
    bool IsRelay() const { return m_contexts->IsRelay(); }
    bool IsClient() const { return m_contexts->IsClient(); }

private:
    Contexts* m_contexts = nullptr;
};

/// Sets itself up once, in the first tick in which it is ready.
class DelayedInitSystem : public DrovSystem {
public:
    void Execute() {
        if (!m_isActive || !IsReady()) return;
        Setup();
        m_isActive = false;
    }

protected:
    ~DelayedInitSystem() = default;
    virtual bool IsReady() = 0;
    virtual void Setup() = 0;

private:
    bool m_isActive = true;
};
}
