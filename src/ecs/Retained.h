#pragma once
#include "ecs/Entity.h"
#include "engine/MemoryPool.h"

namespace Drovix {

/// Entities whose turn it is. They are retained until its end, also when it fails: who is destroyed meanwhile is not
/// reused for somebody else. The list is its owner's, so that its memory serves every turn.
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
