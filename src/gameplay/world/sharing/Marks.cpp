// Marks changes when they happen. Other systems copy them later from the Game context to the World context, and from
// there to other servers.
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "core/types/TypeTable.h"
#include "data/world/Worlds.h"
#include "ecs/ContextListener.h"
#include "gameplay/common/WorldUtil.h"
#include "gameplay/world/sharing/Sharing.h"

namespace Drovix::Worlds {

namespace {

template <class TContext, class TMark>
class AMarker : public DrovSystem, AChangeListener {
public:
    void Initialize() { Listen(Role().template Of<TContext>()); }

private:
    /// The component's number in the World context; none when its changes are not passed on.
    virtual std::optional<ComponentNumber> WorldNumberOf(ComponentNumber p_number) const = 0;

    void ComponentChanged(Entity& p_entity, ComponentNumber p_number) final {
        if (MarkingDisabler<TContext>::IsDisabled() || !p_entity.IsEnabled()) return;
        if (const std::optional<ComponentNumber> inWorld = WorldNumberOf(p_number))
            MarkAsChanged<TMark>(static_cast<EntityOf<TContext>&>(p_entity), uint64_t{1} << *inWorld);
    }
};

}

/// Marks every entity: a player has its first components before it is flagged as one.
struct WorldComponentsModifiedAdder final : AMarker<In::Game, WorldComponentsModified> {
    std::optional<ComponentNumber> WorldNumberOf(ComponentNumber p_number) const override {
        return WorldUtil::WorldNumberOf(p_number);
    }
};

struct ModifiedLocallyAdder final : AMarker<In::World, ModifiedLocally> {
    std::optional<ComponentNumber> WorldNumberOf(ComponentNumber p_number) const override {
        return m_types.IsInSharedState(p_number) ? std::optional(p_number) : std::nullopt;
    }

private:
    const ContextTypes& m_types = AllTypes().Of("World");
};

}

SCHEDULED(Worlds::WorldComponentsModifiedAdder)
SCHEDULED(Worlds::ModifiedLocallyAdder)
