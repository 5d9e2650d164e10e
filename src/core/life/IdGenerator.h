// core/life/: how entities are born, age and end: ids, clocks, timers, lifetimes, destruction.
#pragma once
#include <algorithm>
#include <cstdint>
#include <stdexcept>

#include "core/components/Components.h"
#include "core/systems/DrovSystem.h"
#include "ecs/ContextListener.h"

namespace Drovix {

/// Gives every entity of a context an id at its creation, before its creator adds anything. Each generator has a range
/// of its own, so that two roles or contexts never use the same id: a client has its own entities beside those of the
/// server.
template <class TTag, uint32_t RANGE>
class IdGenerator : public DrovSystem, AContextListener {
public:
    static constexpr uint32_t DELTA = 613566756;  ///< a seventh of all numbers
    static constexpr uint32_t MIN = RANGE * DELTA;
    static constexpr uint32_t MAX = MIN + DELTA;  ///< the first number after its range

    void Initialize() {
        m_context = &Role().Of<TTag>();
        for (const auto* entity : m_context->Entities()) NoteId(static_cast<const EntityOf<TTag>&>(*entity));
        for (Entity* entity : m_context->Entities()) OnCreated(*entity);
        Listen(*m_context);
    }

private:
    void OnCreated(Entity& p_entity) override {
        auto& entity = static_cast<EntityOf<TTag>&>(p_entity);
        if (!entity.template Has<Id>()) entity.template Add<Id>({GetID()});
    }

    /// A restored world still names entities that had died before, such as the attacker who has hit a player last. So
    /// new ids begin after the restored ones.
    void NoteId(const EntityOf<TTag>& p_restored) {
        const auto* id = p_restored.template TryGet<Id>();
        if (id && id->Value >= MIN && id->Value < MAX) m_currentMax = std::max(m_currentMax, id->Value);
    }

    /// Ids in use are skipped: entities that came from the server or from a backup keep theirs. Nobody gets the first id
    /// of a range, because 0 means that there is no entity.
    uint32_t GetID() {
        for (uint32_t tried = 0; tried < DELTA; ++tried) {
            m_currentMax = (m_currentMax + 1 < MAX ? m_currentMax : MIN) + 1;
            if (!m_context->template Find<Indices::Id>(m_currentMax)) return m_currentMax;
        }
        throw std::runtime_error("no free id in " + m_context->ToText());
    }

    ContextOf<TTag>* m_context = nullptr;
    uint32_t m_currentMax = MIN;
};

struct ServerGameIdGenerator : IdGenerator<In::Game, 0> {};
struct ClientGameIdGenerator : IdGenerator<In::Game, 1> {};
struct UIIdGenerator : IdGenerator<In::UI, 2> {};
struct DBIOIdGenerator : IdGenerator<In::DBIO, 3> {};
struct NetworkIdGenerator : IdGenerator<In::Network, 4> {};
struct CardsIdGenerator : IdGenerator<In::Cards, 5> {};

}
