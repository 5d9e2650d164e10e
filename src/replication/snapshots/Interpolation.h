#pragma once
#include <memory>
#include <vector>

#include "ecs/Component.h"
#include "ecs/Fwd.h"

namespace Drovix {
class Contexts;
}

namespace Drovix::Networking::Snapshots {

/// Hears of the applier's changes to the components of one type.
class ISnapshotComponentReplaceListener {
public:
    virtual ~ISnapshotComponentReplaceListener() = default;

    virtual ComponentNumber ComponentIndex() const = 0;
    /// Called before any entity is changed.
    virtual void SnapshotWillBeApplied() = 0;
    /// True when the entity has almost this value, but is only passing it on its way to another one. Then the value
    /// must be replaced too.
    virtual bool IsOnlyPassing(const GameEntity& p_entity, const AnyComponent& p_value) const = 0;
    /// At this moment the entity still has the old component, or none.
    virtual void ComponentWillBeReplaced(GameEntity& p_entity, const AnyComponent& p_value) = 0;
};

/// Makes the listeners for positions and rotations. On each entity that another role simulates, they note the start and
/// the end of its movement until the next snapshot.
std::vector<std::unique_ptr<ISnapshotComponentReplaceListener>> MakeInterpolationUpdaters(Contexts& p_client);

}
