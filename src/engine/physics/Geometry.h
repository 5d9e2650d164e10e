// Where rays and moving shapes meet one collider. For the sources of engine/physics/.
#pragma once
#include <optional>

#include "engine/physics/NearestPoints.h"
#include "engine/physics/WorldState.h"

namespace Drovix::Engine {

/// A core with what lies within a radius around it, like a collider's, on its way along a direction of length 1.
struct Mover {
    const btConvexShape& Core;
    float Radius = 0;
    btVector3 HalfSize;  ///< of the box along the axes of the world that holds it
    btTransform Pose;
    btVector3 Direction{0, 0, 0};
};

struct Impact {
    float Distance = 0;  ///< of an overlap, below zero: how deep
    btVector3 Point;
    btVector3 Normal;        ///< from the collider towards the ray or the mover. Zero when even their cores overlap
    bool IsOverlap = false;  ///< at the start
};

/// Nothing when the collider contains the origin.
std::optional<Impact> CastRay(const ColliderPlace& p_collider, const btVector3& p_origin, const btVector3& p_direction,
                              float p_length);

/// Where the mover comes as near as p_gap to the collider, if it comes nearer at all.
std::optional<Impact> CastShape(const ColliderPlace& p_collider, const Mover& p_mover, float p_length, float p_gap = 0);

/// The triangles of a mesh in that box of the world, as seen from p_from: far from the origin, floats are too coarse.
void AddTriangles(const ColliderPlace& p_mesh, const btVector3& p_center, const btVector3& p_halfSize,
                  const btVector3& p_from, std::vector<Triangle>& p_triangles);
/// The same as CastShape, at one of them. The mover's core is that of a sphere or a capsule.
std::optional<Impact> CastAtTriangle(const Triangle& p_triangle, const btVector3& p_from, const Mover& p_mover,
                                     float p_length, float p_gap);

/// An upright capsule; without height, a ball.
struct Pillar {
    btVector3 Center;
    float Radius = 0, HalfHeight = 0;  ///< half of the line between the middles of its ends
};
/// None for other shapes. Its place is as seen from p_from.
std::optional<Pillar> PillarOf(const ColliderPlace& p_collider, const btVector3& p_from);
/// The same as CastShape for two of them, without steps: crowds consist of them.
std::optional<Impact> CastAtPillar(const Pillar& p_pillar, const Pillar& p_mover, const btVector3& p_direction,
                                   float p_length, float p_gap);

bool Overlaps(const ColliderPlace& p_collider, const Mover& p_mover);

/// The point itself when the collider contains it. Of a mesh, only what lies in the mover's box counts.
btVector3 NearestPoint(const ColliderPlace& p_collider, const btVector3& p_point, const Mover& p_within);

/// It has triangles, and their corners exist.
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
