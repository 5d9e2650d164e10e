#pragma once
#include "core/components/Components.h"
#include "core/systems/DrovSystem.h"

namespace Drovix {

/// Destroys the entities that are flagged `Destroyed`. It does so in the cleanup step, so that all systems of the phase
/// still see them.
template <class TEntity>
class DestroySystem : public DrovSystem {
public:
    enum class EStep { Execute, Cleanup };
    explicit DestroySystem(EStep p_step = EStep::Cleanup) : m_step(p_step) {}

    void Initialize() { m_group = Role().Of<typename TEntity::Context>().GetGroup(AllOf<Destroyed>()); }
    void Execute() {
        if (m_step == EStep::Execute) DestroyAll();
    }
    void Cleanup() {
        if (m_step == EStep::Cleanup) DestroyAll();
    }

private:
    void DestroyAll() {
        if (m_group.empty()) return;
        m_group.CopyTo(m_entities);
        // Listeners of a destruction may destroy other entities of the list.
        for (TEntity* entity : m_entities)
            if (m_group.Contains(*entity)) entity->Owner().Destroy(*entity);
    }

    const EStep m_step;
    GroupOf<typename TEntity::Context> m_group;
    std::vector<TEntity*> m_entities;
};

/// Entities that depend on a destroyed entity are destroyed with it, in the same phase.
template <class TEntity>
struct CascadeDestroySystem : DrovSystem {
    static constexpr auto Whom = AllOf<Destroyed>();

    void Cleanup(TEntity& p_entity) {
        if (p_entity.template Has<Id>()) DestroyDependants(p_entity.template Get<Id>().Value);
    }

private:
    void DestroyDependants(uint32_t p_owner) {
        auto& context = Role().Of<typename TEntity::Context>();
        // A list of owners instead of recursion: dependants arrive from snapshots and may form any chain.
        Engine::PooledVector<uint32_t> owners = {p_owner};
        while (!owners.empty()) {
            const uint32_t owner = owners.back();
            owners.pop_back();
            for (TEntity& dependant : context.template Find<Indices::CascadeDestroyed>(owner)) {
                if (dependant.template Is<Destroyed>()) continue;
                dependant.template Set<Destroyed>(true);
                if (dependant.template Has<Id>()) owners.push_back(dependant.template Get<Id>().Value);
            }
        }
    }
};

/// Removes a component from all entities that the derived system names in its `Whom`.
template <class TEntity, class TComponent>
struct AComponentRemover : DrovSystem {
    void Update(TEntity& p_entity) { p_entity.template TryRemove<TComponent>(); }
};

/// For entities that live for one tick: all that match at the cleanup of a phase are flagged `Destroyed`.
template <class TEntity>
class DrovGroupCleaner : public DrovSystem {
public:
    using Matcher = MatcherOf<typename TEntity::Context>;
    explicit DrovGroupCleaner(Matcher p_cleanMatcher) : m_cleanMatcher(std::move(p_cleanMatcher)) {}

    void Initialize() { m_group = Role().Of<typename TEntity::Context>().GetGroup(m_cleanMatcher); }
    void Cleanup() {
        for (TEntity& entity : m_group) entity.template Set<Destroyed>(true);
    }

private:
    const Matcher m_cleanMatcher;
    GroupOf<typename TEntity::Context> m_group;
};

}
