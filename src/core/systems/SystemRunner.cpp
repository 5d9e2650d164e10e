/*
 * Drives one system through the function table of its type, where a null pointer means that the
 * step is skipped. The constructor creates the system and picks the set to visit: the collector's
 * for a reactive system, otherwise the group's. Execute and Cleanup both go through Visit, which
 * first takes a list of the entities and then calls the system.
 */
#include "core/systems/SystemRunner.h"

#include "ecs/Retained.h"

namespace Drovix {
namespace {

class SystemRunner final : public ISystem {
public:
    SystemRunner(const SystemCalls& p_calls, Contexts& p_role)
        : m_calls(p_calls), m_system(p_calls.Create(p_role), p_calls.Destroy) {
        if (m_calls.Whom) m_group = &m_calls.Whom(m_system.get(), p_role);
        if (m_calls.When) m_collector.emplace(*m_group, *m_calls.When);
        if (m_group) m_visited = m_collector ? &m_collector->Entities() : &m_group->Entities();
        // False without a group, so Execute never reads a null m_visited.
        m_onlyVisits = m_group && !m_calls.Execute;
    }

    std::string_view Name() const override { return m_calls.Name; }
    bool Initializes() const override { return m_calls.Initialize; }
    bool Executes() const override { return m_calls.Execute || m_calls.Update || m_calls.UpdateAll; }
    bool Cleans() const override { return m_calls.Cleanup || m_calls.CleanEach; }

    void Initialize() override { Call(m_calls.Initialize); }
    void Execute() override {
        // Most systems have nobody to visit in most ticks, and there are hundreds: this reads as little as possible.
        if (m_onlyVisits && m_visited->empty()) return;
        Call(m_calls.Execute);
        if (m_calls.Update || m_calls.UpdateAll) Visit(m_calls.Update);
    }
    void Cleanup() override {
        Call(m_calls.Cleanup);
        if (m_calls.CleanEach) Visit(m_calls.CleanEach);
    }
    void TearDown() override { Call(m_calls.TearDown); }
    void SetActive(bool p_active) override {
        if (m_collector) m_collector->SetActive(p_active);
    }

private:
    void Call(void (*p_step)(void*)) {
        if (p_step) p_step(m_system.get());
    }

    /// Calls p_each for each entity. Without p_each, the system gets all of them at once.
    void Visit(void (*p_each)(void*, Entity&)) {
        if (m_visited->empty()) return;
        // Returns before Take, so a reactive system finds the collected entities again at its next
        // visit.
        if (m_calls.IsReady && !m_calls.IsReady(m_system.get())) {
            // Without this, a system that is never ready on this server would hold the memory of all entities that have
            // left.
            if (m_calls.When == ETrigger::Added) m_collector->ForgetDestroyed();
            return;
        }
        Retained<Entity> kept(m_entities);
        Take(kept);
        if (m_entities.empty()) return;
        if (!p_each) return m_calls.UpdateAll(m_system.get(), m_entities);
        // An Update for Removed or AddedOrRemoved also gets disabled entities. Others are checked
        // right before their call, as an earlier call in this loop may have disabled them.
        const bool hearsOfLeaving = p_each == m_calls.Update && m_calls.When && m_calls.When != ETrigger::Added;
        for (Entity* entity : m_entities)
            if (entity->IsEnabled() || hearsOfLeaving) p_each(m_system.get(), *entity);
    }

    void Take(Retained<Entity>& p_kept) {
        if (!m_collector) {
            for (Entity& entity : m_group->Entities()) p_kept.Add(entity);
            return;
        }
        const ETrigger when = m_collector->Trigger();
        // Drops entities that have changed back: with Removed, one that left and matches again
        // gives true == false and is skipped.
        for (Entity& entity : m_collector->Entities())
            if (when == ETrigger::AddedOrRemoved || m_group->Whom().Matches(entity) == (when == ETrigger::Added))
                p_kept.Add(entity);
        // Cleared before the system is called, so changes that it makes itself count for the next
        // visit. If it has both Update and CleanEach, the cleanup visits only what was collected
        // after this.
        m_collector->Clear();
    }

    // A reference: the table must outlive the runner.
    const SystemCalls& m_calls;
    const std::unique_ptr<void, void (*)(void*)> m_system;
    const EntitySet* m_visited = nullptr;
    bool m_onlyVisits = false;
    Group* m_group = nullptr;
    std::optional<Collector> m_collector;
    Engine::PooledVector<Entity*> m_entities;
};

}

std::unique_ptr<ISystem> MakeRunner(const SystemCalls& p_calls, Contexts& p_role) {
    return std::make_unique<SystemRunner>(p_calls, p_role);
}

}
