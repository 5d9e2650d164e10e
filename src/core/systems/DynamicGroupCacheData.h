#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

#include "ecs/Collector.h"
#include "ecs/ContextOf.h"

namespace Drovix {

enum class ECacheUpdate : uint8_t {
    Changes,     ///< reads only entities that entered or left, or had a component of the matcher replaced
    Everything,  ///< reads all of them: for data that also depends on other things
};

/// A few values of each entity of a group side by side, for systems that go through all of them every tick: reading
/// several components of each would take longer. Main thread only. It must end before its context.
///
///     struct Area { Vector3 Center; float Radius; };
///     m_areas.emplace(Game(), AllOf<HealthRegenerationArea, Position>(), &AreaOf, ECacheUpdate::Changes);
///     m_areas->Update();
///     for (const Area& area : m_areas->Elements()) ...
template <class TEntity, class TData>
class DynamicGroupCacheData {
public:
    using TContext = typename TEntity::Context;
    using GetData = std::function<TData(const TEntity& p_entity)>;

    /// It reads the present data in the constructor.
    DynamicGroupCacheData(ContextOf<TContext>& p_context, const MatcherOf<TContext>& p_matcher, GetData p_getData,
                          ECacheUpdate p_update)
        : m_group(p_context.GetGroup(p_matcher)), m_getData(std::move(p_getData)) {
        if (p_update == ECacheUpdate::Changes)
            m_collector = std::make_unique<Collector>(m_group.Untyped(), ETrigger::AddedOrRemoved);
        GetAllData();
    }

    /// Call it before each use.
    void Update() {
        if (!m_collector) return GetAllData();
        for (Entity& entity : m_collector->Entities()) UpdateEntity(static_cast<TEntity&>(entity));
        m_collector->Clear();
    }

    /// Valid until the next update.
    std::span<const TData> Elements() const { return m_elements; }
    size_t Count() const { return m_elements.size(); }

private:
    void GetAllData() {
        m_elements.clear();
        m_entities.clear();
        m_places.clear();
        for (const TEntity& entity : m_group) Add(entity);
    }

    void Add(const TEntity& p_entity) {
        m_elements.push_back(m_getData(p_entity));
        if (!m_collector) return;
        m_places[&p_entity] = m_entities.size();
        m_entities.push_back(&p_entity);
    }

    void UpdateEntity(const TEntity& p_entity) {
        const auto found = m_places.find(&p_entity);
        const bool isInside = m_group.Contains(p_entity);
        if (found == m_places.end()) {
            if (isInside) Add(p_entity);
        } else if (isInside) {
            m_elements[found->second] = m_getData(p_entity);
        } else {
            Remove(found->second);
        }
    }

    /// The last element moves to the free place.
    void Remove(size_t p_place) {
        m_places.erase(m_entities[p_place]);
        if (p_place + 1 < m_entities.size()) {
            m_elements[p_place] = std::move(m_elements.back());
            m_entities[p_place] = m_entities.back();
            m_places[m_entities[p_place]] = p_place;
        }
        m_elements.pop_back();
        m_entities.pop_back();
    }

    const GroupOf<TContext> m_group;
    const GetData m_getData;
    std::unique_ptr<Collector> m_collector;  // null: everything is read again

    std::vector<TData> m_elements;
    // The entity to which the data at each place belongs, to follow changes.
    std::vector<const TEntity*> m_entities;
    std::unordered_map<const TEntity*, size_t> m_places;
};

}
