// core/life/: how entities are born, age and end: ids, clocks, timers, lifetimes, destruction.
#pragma once
#include <algorithm>
#include <cstdint>
#include <stdexcept>

#include "core/components/Components.h"
#include "core/components/LastId.h"
#include "core/components/TimeComponents.h"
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
        for (Entity* entity : m_context->Entities()) OnCreated(*entity);
        Listen(*m_context);
    }

protected:
    uint32_t m_last = MIN;

private:
    void OnCreated(Entity& p_entity) override {
        auto& entity = static_cast<EntityOf<TTag>&>(p_entity);
        if (!entity.template Has<Id>()) entity.template Add<Id>({GetID()});
    }

    /// Ids in use are skipped: entities that came from the server or from a backup keep theirs. Nobody gets the first
    /// id of a range, because 0 means that there is no entity.
    uint32_t GetID() {
        for (uint32_t tried = 0; tried < DELTA; ++tried) {
            m_last = (m_last + 1 < MAX ? m_last : MIN) + 1;
            if (!m_context->template Find<Indices::Id>(m_last)) return m_last;
        }
        throw std::runtime_error("no free id in " + m_context->ToText());
    }

    ContextOf<TTag>* m_context = nullptr;
};

struct ServerGameIdGenerator : IdGenerator<In::Game, 0> {
    void Initialize() {
        m_last = Game().UniqueOrDefault<LastId>().Value;
        // Backups of older versions don't have it.
        if (m_last == 0)
            for (const GameEntity& entity : Game().GetGroup(AllOf<Id>()))
                if (const uint32_t id = entity.Get<Id>().Value; id < MAX) m_last = std::max(m_last, id);
        IdGenerator::Initialize();
    }
    void Execute() {
        if (GameEntity* clocks = Game().UniqueEntity<Times::LocalTick>()) clocks->ReplaceIfDifferent<LastId>({m_last});
    }
};
struct ClientGameIdGenerator : IdGenerator<In::Game, 1> {};
struct UIIdGenerator : IdGenerator<In::UI, 2> {};
struct DBIOIdGenerator : IdGenerator<In::DBIO, 3> {};
struct NetworkIdGenerator : IdGenerator<In::Network, 4> {};
struct CardsIdGenerator : IdGenerator<In::Cards, 5> {};

}
