/*
 * Asks the physics world which colliders lie in a box and turns them into bounds along the axes,
 * using the list stored with a terrain piece in place of its one obstacle mesh.
 */
#include "engine/navigation/Cover.h"

#include "engine/Object.h"
#include "engine/art/Terrain.h"
#include "engine/physics/WorldState.h"

namespace Drovix::Engine {

static bool Overlap(const Bounds& p_one, const Bounds& p_other) {
    const Vector3 apart = p_one.Center - p_other.Center, reach = p_one.Extents + p_other.Extents;
    // Boxes that merely touch don't overlap.
    return std::abs(apart.X) < reach.X && std::abs(apart.Y) < reach.Y && std::abs(apart.Z) < reach.Z;
}

static Bounds BoundsOf(const Collider& p_collider) {
    const ColliderPlace& place = PhysicsWorld::State::PlaceOf(p_collider);
    btVector3 low, high;
    place.Shape->getAabb(place.Pose, low, high);
    return {FromBullet(low + high) / 2, FromBullet(high - low) / 2};
}

std::vector<Bounds> ObstaclesIn(PhysicsWorld& p_world, const Bounds& p_box, LayerMask p_layers) {
    std::vector<Bounds> found;
    for (const Collider* collider : p_world.OverlapBox(p_box.Center, p_box.Extents, Quaternion::IDENTITY, {p_layers})) {
        const auto* mesh = collider->Owner().Find<MeshCollider>();
        const auto* terrain = mesh ? collider->Owner().FindAbove<Terrain>() : nullptr;
        // A mesh below a terrain that isn't its obstacle mesh falls through both branches and adds
        // nothing.
        if (!terrain) {
            found.push_back(BoundsOf(*collider));
        } else if (const TerrainPiece& piece = *terrain->Get().Piece; mesh->Get().Mesh == piece.Obstacles) {
            // The mesh was found as one collider, so many of its obstacles can lie outside the box
            // and are tested one by one.
            for (const Bounds& one : piece.ObstacleBounds)
                if (Overlap(one, p_box)) found.push_back(one);
        }
    }
    return found;
}

}
