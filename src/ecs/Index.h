#pragma once
#include <algorithm>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "ecs/Group.h"
#include "ecs/IndexKey.h"

namespace Drovix {

/// Says what a primary index does when two entities have the same key. Process-wide.
enum class EIndexConflicts : uint8_t { Raise, Log };

/// Sets the mode, and restores the former one at its end.
class IndexConflictScope {
public:
    explicit IndexConflictScope(EIndexConflicts p_mode);
    ~IndexConflictScope();
    IndexConflictScope(const IndexConflictScope&) = delete;
    IndexConflictScope& operator=(const IndexConflictScope&) = delete;

private:
    const EIndexConflicts m_former;
};

/// Gets the text of each conflict in log mode. Nobody listens by default.
void SetIndexConflictLog(std::function<void(const std::string&)> p_log);

/// Finds entities of a group by a key. The key is read from the component that the call hands over, never from the
/// entity: when an entity leaves, it already has its new state.
class AEntityIndex : public IGroupListener {
public:
    AEntityIndex(std::string p_name, Group& p_group) : m_name(std::move(p_name)), m_group(p_group) {}
    const std::string& Name() const { return m_name; }

protected:
    /// Must be the last step of a constructor. Adds the entities that are there already, and listens from now on.
    void Start();

    /// Raises or logs that the entity for the key does something unexpected, as the mode says.
    static void Report(const std::string& p_key, const char* p_does, const char* p_hint);

    /// Warns because a walk over the entities of a key doesn't visit those that join meanwhile.
    void WarnOfWalk(const Entity& p_entity) const;

private:
    const std::string m_name;
    Group& m_group;
};

template <class TKey>
using IndexKeyGetter = KeyView<TKey> (*)(const Entity&, ComponentNumber, const AnyComponent&);

/// Leads from a key to all entities that have it.
template <class TKey>
class EntityIndex final : public AEntityIndex {
public:
    EntityIndex(std::string p_name, Group& p_group, IndexKeyGetter<TKey> p_key)
        : AEntityIndex(std::move(p_name), p_group), m_key(p_key) {
        Start();
    }

    /// The set follows later changes as long as you hold it. For an unknown key it is a shared empty set.
    EntitySet::Pin Find(const KeyView<TKey>& p_key) const {
        const auto found = m_sets.find(p_key);
        return EntitySet::Pin(found == m_sets.end() || found->second.empty() ? NONE : found->second);
    }

private:
    void OnEntered(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_component) override {
        const KeyView<TKey> key = m_key(p_entity, p_number, p_component);
        auto found = m_sets.find(key);
        if (found == m_sets.end())
            found = m_sets.try_emplace(TKey(key)).first;
        else if (found->second.empty())
            --m_emptySets;
#ifndef NDEBUG
        if (found->second.IsWalked()) WarnOfWalk(p_entity);
#endif
        found->second.Add(p_entity);
    }
    void OnLeft(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_component) override {
        const auto found = m_sets.find(m_key(p_entity, p_number, p_component));
        if (found == m_sets.end() || !found->second.Remove(p_entity) || !found->second.empty()) return;
        if (++m_emptySets > SPARE_SETS && m_emptySets > m_sets.size() / 2) DropEmptySets();
    }
    void OnUpdated(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_previous,
                   const AnyComponent& p_now) override {
        // An entity whose key stays the same keeps its place, so a walk over the set still visits it.
        if (m_key(p_entity, p_number, p_previous) == m_key(p_entity, p_number, p_now)) return;
        OnLeft(p_entity, p_number, p_previous);
        OnEntered(p_entity, p_number, p_now);
    }

    void DropEmptySets() {
        std::erase_if(m_sets, [](const auto& p_entry) { return p_entry.second.empty() && !p_entry.second.IsPinned(); });
        m_emptySets = static_cast<size_t>(
            std::ranges::count_if(m_sets, [](const auto& p_entry) { return p_entry.second.empty(); }));
    }

    static constexpr size_t SPARE_SETS = 16;
    static inline const EntitySet NONE;
    const IndexKeyGetter<TKey> m_key;
    Engine::PooledMap<TKey, EntitySet, KeyHash, std::equal_to<>> m_sets;
    size_t m_emptySets = 0;  ///< they are kept for a while: most keys come back, and somebody may hold the set
};

/// Leads from a key to the only entity that has it.
template <class TKey>
class PrimaryEntityIndex final : public AEntityIndex {
public:
    PrimaryEntityIndex(std::string p_name, Group& p_group, IndexKeyGetter<TKey> p_key)
        : AEntityIndex(std::move(p_name), p_group), m_key(p_key) {
        Start();
    }

    Entity* Find(const KeyView<TKey>& p_key) const {
        const auto found = m_entities.find(p_key);
        return found == m_entities.end() ? nullptr : found->second;
    }

private:
    void OnEntered(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_component) override {
        const KeyView<TKey> key = m_key(p_entity, p_number, p_component);
        if (IsEmptyText(key)) return;
        const auto [place, isNew] = m_entities.try_emplace(TKey(key), &p_entity);
        if (isNew) return;
        Report(KeyText(key), "already exists!", "Only one entity for a primary key is allowed.");
        m_displaced.emplace_back(place->second, TKey(key));
        place->second = &p_entity;
    }
    void OnLeft(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_component) override {
        const KeyView<TKey> key = m_key(p_entity, p_number, p_component);
        if (IsEmptyText(key)) return;
        const auto found = m_entities.find(key);
        if (found != m_entities.end() && found->second == &p_entity)
            m_entities.erase(found);
        else if (std::erase(m_displaced, std::pair<Entity*, TKey>(&p_entity, key)) > 0)
            return;
        else if (found == m_entities.end())
            Report(KeyText(key), "doesn't exists!", "Entity have been probably already removed from the index.");
        else
            Report(KeyText(key), "is not the one indexed!", "Another entity probably took its place.");
    }
    void OnUpdated(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_previous,
                   const AnyComponent& p_now) override {
        const KeyView<TKey> key = m_key(p_entity, p_number, p_now);
        if (m_key(p_entity, p_number, p_previous) == key && Find(key) == &p_entity) return;
        FirstError error;
        error.Try([&] { OnLeft(p_entity, p_number, p_previous); });
        error.Try([&] { OnEntered(p_entity, p_number, p_now); });
        error.Raise();
    }

    const IndexKeyGetter<TKey> m_key;
    Engine::PooledMap<TKey, Entity*, KeyHash, std::equal_to<>> m_entities;
    std::vector<std::pair<Entity*, TKey>> m_displaced;  ///< in log mode: others have taken their key
};

}
