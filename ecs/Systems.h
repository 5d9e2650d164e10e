#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "ecs/Collector.h"

namespace Drovix {

/// Something that happens in a tick. What it takes part in, the four interfaces below say.
class ISystem {
public:
    virtual ~ISystem() = default;
};
class IInitializeSystem {
public:
    virtual ~IInitializeSystem() = default;
    virtual void Initialize() = 0;  ///< once, before the first tick
};
class IExecuteSystem {
public:
    virtual ~IExecuteSystem() = default;
    virtual void Execute() = 0;  ///< each tick
};
class ICleanupSystem {
public:
    virtual ~ICleanupSystem() = default;
    virtual void Cleanup() = 0;  ///< each tick, after all systems of the phase have executed
};
class ITearDownSystem {
public:
    virtual ~ITearDownSystem() = default;
    virtual void TearDown() = 0;  ///< once, at the end
};
class IReactiveSystem : public IExecuteSystem {
public:
    virtual void SetActive(bool p_active) = 0;
};

/// Runs on the entities that a collector has gathered since the last run and that pass a filter now.
template <class TEntity>
class ReactiveSystem : public IReactiveSystem {
public:
    void Execute() final {
        if (!m_collector || m_collector->Entities().empty()) return;
        // Retained beyond the emptied collector, also when the run fails.
        struct Kept {
            std::vector<TEntity*>& Entities;
            ~Kept() {
                for (TEntity* entity : Entities) entity->Release();
                Entities.clear();
            }
        } kept{m_entities};
        for (Entity& collected : m_collector->Entities()) {
            auto& entity = static_cast<TEntity&>(collected);
            if (!Filter(entity)) continue;
            entity.Retain();
            m_entities.push_back(&entity);
        }
        m_collector->Clear();
        if (!m_entities.empty()) Execute(std::span<TEntity* const>(m_entities));
    }
    void SetActive(bool p_active) final {
        if (m_collector) m_collector->SetActive(p_active);
    }

protected:
    /// From now on it reacts; before, it does nothing.
    void Watch(Group& p_group, ETrigger p_trigger) { m_collector = std::make_unique<Collector>(p_group, p_trigger); }

    /// By the state now: in the group for Added, out of it for Removed.
    virtual bool Filter(const TEntity& p_entity) const {
        if (m_collector->Trigger() == ETrigger::AddedOrRemoved) return true;
        return m_collector->Whom().Matches(p_entity) == (m_collector->Trigger() == ETrigger::Added);
    }
    virtual void Execute(std::span<TEntity* const> p_entities) = 0;

private:
    std::unique_ptr<Collector> m_collector;
    std::vector<TEntity*> m_entities;
};

/// An ordered list of systems that is a system itself.
class Systems : public ISystem,
                public IInitializeSystem,
                public IExecuteSystem,
                public ICleanupSystem,
                public ITearDownSystem {
public:
    virtual void Add(std::unique_ptr<ISystem> p_system);

    void Initialize() override;
    void Execute() override;
    void Cleanup() override;
    void TearDown() override;

    /// Also those of nested lists.
    void DeactivateReactiveSystems();

protected:
    std::vector<std::unique_ptr<ISystem>> m_systems;
    std::vector<IInitializeSystem*> m_initializeSystems;
    std::vector<IExecuteSystem*> m_executeSystems;
    std::vector<ICleanupSystem*> m_cleanupSystems;
    std::vector<ITearDownSystem*> m_tearDownSystems;
};

}
