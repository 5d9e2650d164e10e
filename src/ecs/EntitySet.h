#pragma once
#include <array>
#include <cstdint>
#include <memory>

#include "ecs/Fwd.h"
#include "engine/MemoryPool.h"

namespace Drovix {

/// Entities of one context in the order in which they came, each once. The set may change during a walk: the walk skips
/// an entity that has left, and doesn't visit one that comes.
class EntitySet {
public:
    EntitySet() = default;
    EntitySet(const EntitySet&) = delete;
    EntitySet& operator=(const EntitySet&) = delete;

    /// False when it was there already.
    bool Add(Entity& p_entity);
    /// False when it was not there.
    bool Remove(Entity& p_entity);
    bool Contains(const Entity& p_entity) const { return PlaceOf(p_entity) != NOWHERE; }
    void Clear();

    size_t size() const { return m_count; }
    bool empty() const { return m_count == 0; }
    /// The entity that came first, or null.
    Entity* First() const;

    /// Holds the set: an index doesn't drop it meanwhile, even when it gets empty.
    class Pin {
    public:
        explicit Pin(const EntitySet& p_set) : m_set(p_set) { ++m_set.m_pins; }
        Pin(const Pin& p_other) : Pin(p_other.m_set) {}
        Pin& operator=(const Pin&) = delete;
        ~Pin() { --m_set.m_pins; }
        const EntitySet& operator*() const { return m_set; }

    private:
        const EntitySet& m_set;
    };
    bool IsPinned() const { return m_pins > 0 || m_walks > 0; }
    /// True during a walk: then no entity moves to another place.
    bool IsWalked() const { return m_walks > 0; }

    struct End {};
    class Iterator {
    public:
        explicit Iterator(const EntitySet& p_set) : m_set(p_set), m_end(p_set.m_places.size()) {
            ++m_set.m_walks;
            SkipHoles();
        }
        ~Iterator() { --m_set.m_walks; }
        Iterator(const Iterator&) = delete;
        Iterator& operator=(const Iterator&) = delete;

        Entity& operator*() const { return *m_set.m_places[m_place]; }
        void operator++() {
            ++m_place;
            SkipHoles();
        }
        bool operator!=(End) const { return m_place < m_end; }

    private:
        void SkipHoles() {
            while (m_place < m_end && !m_set.m_places[m_place]) ++m_place;
        }
        const EntitySet& m_set;
        size_t m_place = 0;
        const size_t m_end;
    };
    Iterator begin() const { return Iterator(*this); }
    End end() const { return {}; }

private:
    static constexpr uint32_t NOWHERE = 0xffffffff;
    /// Up to this size a search is faster than the table. Most sets of an index stay smaller.
    static constexpr size_t SMALL = 16;
    static constexpr size_t PAGE = 64;
    struct Page : std::array<uint32_t, PAGE>, Engine::InPool {};

    uint32_t PlaceOf(const Entity& p_entity) const;
    uint32_t& Entry(const Entity& p_entity);
    void Pack();

    Engine::PooledVector<Entity*> m_places;               ///< null where one has left
    Engine::PooledVector<std::unique_ptr<Page>> m_table;  ///< place by the entity's slot; empty while small
    size_t m_count = 0;
    mutable uint32_t m_pins = 0, m_walks = 0;
};

}
