// Finds where rays and moving shapes meet one collider. For the sources of engine/physics/.
#pragma once
#include <optional>

#include "engine/physics/NearestPoints.h"
#include "engine/physics/WorldState.h"

namespace Drovix::Engine {

/// A shape that moves along a direction of length 1. Like a collider's, it is a core and all that lies within a radius
/// around it.
struct Mover {
    const btConvexShape& Core;
    float Radius = 0;
    btVector3 HalfSize;  ///< half the size of a box around it, along the axes of the world
    btTransform Pose;
    btVector3 Direction{0, 0, 0};
};

struct Impact {
    float Distance = 0;  ///< below zero for an overlap: how deep it is
    btVector3 Point;
    btVector3 Normal;        ///< from the collider towards the ray or the mover. Zero when their cores overlap
    bool IsOverlap = false;  ///< they already overlapped at the start
};

/// Finds where a ray enters the collider. None when the collider contains the origin.
std::optional<Impact> CastRay(const ColliderPlace& p_collider, const btVector3& p_origin, const btVector3& p_direction,
                              float p_length);

/// Finds where the mover comes as near as p_gap to the collider. None when the mover never comes that near, or only
/// moves away.
std::optional<Impact> CastShape(const ColliderPlace& p_collider, const Mover& p_mover, float p_length, float p_gap = 0);

/// Adds the triangles of a mesh that lie in a box of the world. Their places count from p_from: far from the origin,
/// floats are too coarse.
void AddTriangles(const ColliderPlace& p_mesh, const btVector3& p_center, const btVector3& p_halfSize,
                  const btVector3& p_from, std::vector<Triangle>& p_triangles);
/// Does the same as CastShape with one triangle. The mover must be a sphere or a capsule.
std::optional<Impact> CastAtTriangle(const Triangle& p_triangle, const btVector3& p_from, const Mover& p_mover,
                                     float p_length, float p_gap);

/// An upright capsule, or a ball when its height is zero.
struct Pillar {
    btVector3 Center;
    float Radius = 0, HalfHeight = 0;  ///< HalfHeight: half of the line between the centres of its ends
};
/// None when the collider has another shape. The pillar's place counts from p_from.
std::optional<Pillar> PillarOf(const ColliderPlace& p_collider, const btVector3& p_from);
/// Does the same as CastShape with two pillars, but faster, without steps: crowds consist of pillars.
std::optional<Impact> CastAtPillar(const Pillar& p_pillar, const Pillar& p_mover, const btVector3& p_direction,
                                   float p_length, float p_gap);

bool Overlaps(const ColliderPlace& p_collider, const Mover& p_mover);

/// The collider's point that is nearest to p_point: p_point itself when the collider contains it. Only those parts of a
/// mesh count that lie in the mover's box.
btVector3 NearestPoint(const ColliderPlace& p_collider, const btVector3& p_point, const Mover& p_within);

/// True when the mesh has triangles and all of their corners exist.
bool IsWhole(const Mesh& p_mesh);

/// The triangles of a whole mesh, with Bullet's search tree over them. Colliders of one mesh share them.
struct MeshTriangles {
    explicit MeshTriangles(std::shared_ptr<const Mesh> p_mesh);
    static std::shared_ptr<MeshTriangles> Of(const std::shared_ptr<const Mesh>& p_mesh);

    std::shared_ptr<const Mesh> Source;
    btTriangleIndexVertexArray Array;
    btBvhTriangleMeshShape Shape;
};

}
