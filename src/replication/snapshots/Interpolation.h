#pragma once
#include <memory>
#include <vector>

#include "ecs/Component.h"
#include "ecs/Fwd.h"

namespace Drovix {
class Contexts;
}

namespace Drovix::Networking::Snapshots {

/// Hears what the applier does to the components of one type.
class ISnapshotComponentReplaceListener {
public:
    virtual ~ISnapshotComponentReplaceListener() = default;

    virtual ComponentNumber ComponentIndex() const = 0;
    /// Before any entity is touched.
    virtual void SnapshotWillBeApplied() = 0;
    /// The entity has about this value now, but only on its way to another one: it must be replaced all the same.
    virtual bool IsOnlyPassing(const GameEntity& p_entity, const AnyComponent& p_value) const = 0;
    /// The entity still has the former one, or none.
    virtual void ComponentWillBeReplaced(GameEntity& p_entity, const AnyComponent& p_value) = 0;
};

/// For positions and rotations: they note on each entity that others simulate from where to where it moves until the
/// next snapshot is due.
std::vector<std::unique_ptr<ISnapshotComponentReplaceListener>> MakeInterpolationUpdaters(Contexts& p_client);

}
