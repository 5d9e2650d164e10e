#include "core/systems/Scheduled.h"
#include "core/types/TypeTable.h"
#include "ecs/ContextListener.h"

namespace Drovix {

/// Releases what a component owns when it leaves its entity: connections, loaded objects. Few types do.
template <class TEntity>
class ComponentsCleaner : public DrovSystem, AContextListener {
public:
    void Initialize() {
        Context& context = Role().Of<typename TEntity::Context>();
        const ContextTypes& types = AllTypes().Of(context.Info().Name);
        bool isNeeded = false;
        for (ComponentNumber number = 0; number < types.Count(); ++number) {
            const TypeRecord* type = types[number];
            m_owning.push_back(type && type->OnLeaving ? type : nullptr);
            isNeeded |= m_owning.back() != nullptr;
        }
        // A listener makes every change of the context slower, so don't listen without need.
        if (isNeeded) Listen(context);
    }

private:
    void OnReplaced(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_previous,
                    const AnyComponent& p_now) override {
        if (p_previous != p_now) OnRemoved(p_entity, p_number, p_previous);
    }
    void OnRemoved(Entity& p_entity, ComponentNumber p_number, const AnyComponent& p_previous) override {
        if (const TypeRecord* type = m_owning[p_number]) type->OnLeaving(p_previous, Role(), p_entity);
    }

    std::vector<const TypeRecord*> m_owning;  // by number; null for a type that owns nothing
};

}

SCHEDULED_FOR(ComponentsCleaner, AnalyticsEntity, CardsEntity, CommandsEntity, DBEntity, DBIOEntity, GameEntity,
              ModifiersEntity, NetworkEntity, UIEntity, WorldEntity)
