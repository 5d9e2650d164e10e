#pragma once
#include "core/components/Components.h"
#include "core/systems/DrovSystem.h"

namespace Drovix {

/// Destroys who is flagged `Destroyed`. In the cleanup step, so that all systems of the phase still see them.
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
        // What a destruction sets off may destroy others of the list.
        for (TEntity* entity : m_entities)
            if (m_group.Contains(*entity)) entity->Owner().Destroy(*entity);
    }

    const EStep m_step;
    GroupOf<typename TEntity::Context> m_group;
    std::vector<TEntity*> m_entities;
};

/// Whoever depends on a destroyed entity goes with it, in the same phase.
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

/// Takes a component from everybody whom the derived system concerns: it adds `Whom`.
template <class TEntity, class TComponent>
struct AComponentRemover : DrovSystem {
    void Update(TEntity& p_entity) {
        if (p_entity.template Has<TComponent>()) p_entity.template Remove<TComponent>();
    }
};

/// Ends entities that live for one tick: whoever matches at the cleanup of a phase is flagged `Destroyed`.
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
