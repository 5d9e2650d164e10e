// Saves where entities were a tick ago, and computes their motion from it.
#include "core/components/NetworkComponents.h"
#include "core/life/Destruction.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/avatars/Animation.h"
#include "data/avatars/Avatars.h"
#include "data/body/Players.h"
#include "data/body/Transforms.h"

namespace Drovix::Transforms {

using Animations::Motion;
using Avatars::ComputeMotion;
using Networking::Snapshots::Authority;

// Needs no authority, unlike PositionSaver, so rotations that are decided elsewhere are saved too.
struct RotationSaver : DrovSystem {
    static constexpr auto Whom = AllOf<SaveLastRotation, Rotation>();
    void Update(GameEntity& p_entity) {
        p_entity.Replace<LastRotation>({p_entity.Get<Rotation>().Value});
        p_entity.Replace<LastWorldRotation>({WorldTransformComputer::GetWorldRotation(&p_entity)});
    }
};

struct PositionSaver : DrovSystem {
    static constexpr auto Whom = AllOf<SaveLastPosition, Position, Authority>();
    void Update(GameEntity& p_entity) {
        p_entity.Replace<LastPosition>({p_entity.Get<Position>().Value});
        p_entity.Replace<LastWorldPosition>({WorldTransformComputer::GetWorldPosition(&p_entity)});
    }
};

struct ComputeMotionSystem : DrovSystem {
    static constexpr auto Whom = AllOf<ComputeMotion, Position, LastPosition, Authority>();
    void Update(GameEntity& p_entity) {
        // LastPosition must still hold the earlier place here. If PositionSaver ran between the
        // move and this system, the way would be 0. The result is a distance per update, not a
        // speed per second.
        Vector3 way = p_entity.Get<Position>().Value - p_entity.Get<LastPosition>().Value;
        // Turns the way into the entity's own axes: one that faces right and moves 1 to the right
        // gets 1 forward.
        if (p_entity.Has<Rotation>()) way = p_entity.Get<Rotation>().Value.Inverse() * way;
        // A steady motion is not written again, so it causes no needless change of the component.
        if (!p_entity.Has<Motion>() || !Vector3Util::Approximately(p_entity.Get<Motion>().Value, way))
            p_entity.Replace<Motion>({way});
    }
};

/// A client gets the motion of other entities from the server.
struct ComputeMotionRemover : AComponentRemover<GameEntity, ComputeMotion> {
    // Without ComputeMotion, an entity no longer matches ComputeMotionSystem, which would
    // otherwise replace the received value.
    static constexpr auto Whom = AllOf<ComputeMotion>().NoneOf<Players::LocalPlayer>();
};

}

SCHEDULED(Transforms::RotationSaver)
SCHEDULED(Transforms::PositionSaver)
SCHEDULED(Transforms::ComputeMotionSystem)
SCHEDULED(Transforms::ComputeMotionRemover)
