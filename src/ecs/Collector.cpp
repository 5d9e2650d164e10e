/*
 * Each collected entity is retained once, so every path that drops one from the set also releases
 * it once.
 */
#include "ecs/Collector.h"

namespace Drovix {

Collector::Collector(Group& p_group, ETrigger p_trigger, bool* p_mark)
    : m_group(p_group), m_mark(p_mark), m_trigger(p_trigger) {
    SetActive(true);
}

Collector::~Collector() { SetActive(false); }

void Collector::SetActive(bool p_active) {
    // Without this test, the destructor of a collector that is already inactive would remove its
    // listener a second time.
    if (p_active == m_active) return;
    m_active = p_active;
    if (p_active) {
        m_group.AddListener(*this);
    } else {
        m_group.RemoveListener(*this);
        Clear();
    }
}

void Collector::Clear() {
    for (Entity& entity : m_entities) entity.Release();
    m_entities.Clear();
}

void Collector::ForgetDestroyed() {
    for (Entity& entity : m_entities) {
        if (entity.IsEnabled()) continue;
        m_entities.Remove(entity);
        entity.Release();
    }
}

}
