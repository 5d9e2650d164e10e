#pragma once
#include "ecs/Entity.h"
#include "engine/MemoryPool.h"

namespace Drovix {

/// The entities that a system updates in this turn. They are retained until the end of the turn, also when it throws,
/// so the memory of one that is destroyed meanwhile is not reused. The list belongs to the owner, so that all turns use
/// the same memory.
template <class TEntity>
class Retained {
public:
    explicit Retained(Engine::PooledVector<TEntity*>& p_entities) : m_entities(p_entities) {}
    ~Retained() {
        for (TEntity* entity : m_entities) entity->Release();
        m_entities.clear();
    }
    Retained(const Retained&) = delete;
    Retained& operator=(const Retained&) = delete;

    void Add(TEntity& p_entity) {
        p_entity.Retain();
        m_entities.push_back(&p_entity);
    }

private:
    Engine::PooledVector<TEntity*>& m_entities;
};

}
