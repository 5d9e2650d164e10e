#include "ecs/EntitySet.h"

#include <algorithm>

#include "ecs/Entity.h"

namespace Drovix {

uint32_t EntitySet::PlaceOf(const Entity& p_entity) const {
    if (m_table.empty()) {
        const auto found = std::find(m_places.begin(), m_places.end(), &p_entity);
        return found == m_places.end() ? NOWHERE : static_cast<uint32_t>(found - m_places.begin());
    }
    const size_t page = p_entity.Slot() / PAGE;
    return page < m_table.size() && m_table[page] ? (*m_table[page])[p_entity.Slot() % PAGE] : NOWHERE;
}

uint32_t& EntitySet::Entry(const Entity& p_entity) {
    const size_t page = p_entity.Slot() / PAGE;
    if (page >= m_table.size()) m_table.resize(page + 1);
    if (!m_table[page]) {
        m_table[page] = std::make_unique<Page>();
        m_table[page]->fill(NOWHERE);
    }
    return (*m_table[page])[p_entity.Slot() % PAGE];
}

bool EntitySet::Add(Entity& p_entity) {
    if (PlaceOf(p_entity) != NOWHERE) return false;
    if (m_walks == 0 && m_places.size() >= SMALL && m_places.size() >= 2 * m_count) Pack();
    m_places.push_back(&p_entity);
    ++m_count;
    if (!m_table.empty())
        Entry(p_entity) = static_cast<uint32_t>(m_places.size() - 1);
    else if (m_places.size() > SMALL)
        Pack();
    return true;
}

bool EntitySet::Remove(Entity& p_entity) {
    const uint32_t place = PlaceOf(p_entity);
    if (place == NOWHERE) return false;
    if (!m_table.empty()) Entry(p_entity) = NOWHERE;
    m_places[place] = nullptr;
    --m_count;
    // If somebody empties a set from the front, the search for the first entity would otherwise take longer and longer.
    if (m_walks == 0 && m_places.size() >= SMALL && m_places.size() >= 4 * m_count) Pack();
    return true;
}

void EntitySet::Clear() {
    for (Entity*& entity : m_places) {
        if (entity && !m_table.empty()) Entry(*entity) = NOWHERE;
        entity = nullptr;
    }
    m_count = 0;
    // A walk in progress keeps its bounds, and finds only holes from now on.
    if (m_walks == 0) m_places.clear();
}

Entity* EntitySet::First() const {
    for (Entity* entity : m_places)
        if (entity) return entity;
    return nullptr;
}

/// Closes the holes, unless somebody walks the set, and updates the table.
void EntitySet::Pack() {
    if (m_walks == 0) std::erase(m_places, nullptr);
    if (m_table.empty() && m_places.size() <= SMALL) return;
    for (uint32_t place = 0; place < m_places.size(); ++place)
        if (m_places[place]) Entry(*m_places[place]) = place;
}

}
