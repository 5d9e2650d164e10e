/*
 * Casts rays and moving shapes at colliders, tests overlaps and finds nearest points. A convex
 * collider is a core with a radius around it: a point for a sphere, a line segment for a capsule,
 * so most questions come down to the distance between two cores, which Separate measures.
 * StepTowards repeats that measurement along a path to find where a mover arrives, while rays at
 * simple shapes and meshes, and pairs of upright capsules, are solved directly. Meshes that are
 * not convex are taken apart into triangles, each handled as a core without a radius. The last
 * part checks meshes and shares their Bullet triangles between colliders.
 */
#include "engine/physics/Geometry.h"

#include <BulletCollision/CollisionShapes/btScaledBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>

#include <algorithm>
#include <unordered_map>

#include "engine/physics/NearestPoints.h"

namespace Drovix::Engine {

// Cores nearer than this count as touching, since so short a line between them gives no reliable
// normal. It is also the slack within which a mover has arrived.
static constexpr float TOUCHING = 0.0001f;

// --- Rays against simple shapes, in the frame of the shape

/// The distance at which a ray enters a ball, or a value below zero.
static float EnterBall(const btVector3& p_origin, const btVector3& p_direction, float p_radius) {
    // The direction must have length 1. From (0, 0, -5) along (0, 0, 1) at radius 1, the nearest
    // point to the center lies 5 ahead, rest is 1, and the ray enters at 5 - 1 = 4.
    const float along = -p_origin.dot(p_direction);
    const btVector3 nearest = p_origin + p_direction * along;
    const float rest = p_radius * p_radius - nearest.length2();
    return rest < 0 ? -1 : along - std::sqrt(rest);
}

static std::optional<Impact> CastRayAtBall(const btVector3& p_origin, const btVector3& p_direction, float p_radius) {
    const float distance = EnterBall(p_origin, p_direction, p_radius);
    // Below zero covers a miss, a ball behind the ray and a start inside the ball.
    if (distance < 0) return std::nullopt;
    const btVector3 point = p_origin + p_direction * distance;
    return Impact{distance, point, point / p_radius};
}

static std::optional<Impact> CastRayAtCapsule(const btVector3& p_origin, const btVector3& p_direction, float p_radius,
                                              float p_halfHeight) {
    const btVector3 center(0, std::clamp(p_origin.y(), -p_halfHeight, p_halfHeight), 0);
    // A ray that starts inside hits nothing. The tests below rely on this: from outside, the first
    // entry into any of the three parts lies on the outer surface.
    if ((p_origin - center).length2() < p_radius * p_radius) return std::nullopt;

    float nearest = -1;
    const auto consider = [&](float p_distance) {
        if (p_distance >= 0 && (nearest < 0 || p_distance < nearest)) nearest = p_distance;
    };
    for (const float y : {p_halfHeight, -p_halfHeight})
        consider(EnterBall(p_origin - btVector3(0, y, 0), p_direction, p_radius));
    // Seen from above, the side of the capsule is a ball, and the ray is shorter.
    const btVector3 flat(p_direction.x(), 0, p_direction.z());
    if (const float share = flat.length(); share > 0) {
        // Turns a distance on the ground back into one along the ray: with direction (0.6, 0.8, 0)
        // the share is 0.6, so 3 on the ground are 5 along the ray. A vertical ray has no share
        // and can only meet the end balls.
        const float side = EnterBall({p_origin.x(), 0, p_origin.z()}, flat / share, p_radius) / share;
        // The side was taken as endless, so a hit above or below the straight part is dropped and
        // left to the end balls.
        if (std::abs(p_origin.y() + p_direction.y() * side) <= p_halfHeight) consider(side);
    }
    if (nearest < 0) return std::nullopt;
    const btVector3 point = p_origin + p_direction * nearest;
    const btVector3 inside(0, std::clamp(point.y(), -p_halfHeight, p_halfHeight), 0);
    return Impact{nearest, point, (point - inside) / p_radius};
}

static std::optional<Impact> CastRayAtBox(const btVector3& p_origin, const btVector3& p_direction,
                                          const btVector3& p_halfSize) {
    // The ray is inside the box where it is between the two faces of all three axes at once: from
    // the latest entry to the earliest exit.
    float entry = -BT_LARGE_FLOAT;
    float exit = BT_LARGE_FLOAT;
    btVector3 normal(0, 0, 0);
    for (int axis = 0; axis < 3; ++axis) {
        const float speed = p_direction[axis];
        // A ray along the faces never crosses them, so this axis either rules out a hit or sets no
        // limit. It also avoids a division by almost zero.
        if (std::abs(speed) < 1e-9f) {
            if (std::abs(p_origin[axis]) > p_halfSize[axis]) return std::nullopt;
            continue;
        }
        // With origin -5, speed 1 and half size 1 the center is 5 away, so this axis is entered at
        // 4 and left at 6.
        const float toCenter = -p_origin[axis] / speed;
        const float half = p_halfSize[axis] / std::abs(speed);
        if (toCenter - half > entry) {
            entry = toCenter - half;
            normal.setZero();
            normal[axis] = speed > 0 ? -1 : 1;
        }
        exit = std::min(exit, toCenter + half);
    }
    // The first test is a miss. A negative entry means that the ray starts inside the box or has
    // it behind.
    if (entry > exit || entry < 0) return std::nullopt;
    return Impact{entry, p_origin + p_direction * entry, normal};
}

// --- Rays against meshes

namespace {

/// The nearest triangle that faces the ray.
class RayAtTriangles final : public btTriangleCallback {
public:
    // p_ray is the whole ray, not a direction: hits are measured as fractions of it.
    RayAtTriangles(const btVector3& p_origin, const btVector3& p_ray) : m_origin(p_origin), m_ray(p_ray) {}

    void processTriangle(btVector3* p_corners, int, int) override {
        const btVector3 first = p_corners[1] - p_corners[0];
        const btVector3 second = p_corners[2] - p_corners[0];
        const btVector3 normal = first.cross(second);
        const float against = -m_ray.dot(normal);
        // The triangle is seen from behind or edge-on. What passes has a normal that is not zero,
        // which is how the caller tells a hit from none.
        if (against <= 0) return;
        const btVector3 toOrigin = m_origin - p_corners[0];
        const float fraction = toOrigin.dot(normal) / against;
        // Fraction starts at 1, the end of the ray, and shrinks with each hit, so farther
        // triangles drop out here.
        if (fraction < 0 || fraction > Fraction) return;
        const btVector3 across = toOrigin.cross(m_ray);
        // u and v tell how far the hit lies along the two edges. For corners (0,0,0), (1,0,0),
        // (0,1,0), a ray from (0.25, 0.5, 1) along (0, 0, -2) gives fraction 0.5, u 0.25 and v
        // 0.5.
        const float u = across.dot(second) / against;
        const float v = -across.dot(first) / against;
        if (u < 0 || v < 0 || u + v > 1) return;
        Fraction = fraction;
        Normal = normal;
    }

    float Fraction = 1;
    btVector3 Normal{0, 0, 0};  // zero without a hit

private:
    btVector3 m_origin, m_ray;
};

}

static std::optional<Impact> CastRayAtMesh(const ColliderPlace& p_mesh, const btVector3& p_origin,
                                           const btVector3& p_direction, float p_length) {
    const btVector3 scale = ToBullet(p_mesh.Scale);
    const btVector3 ray = p_direction * p_length;
    // The shared triangles have no scale, so the ray is brought into their space instead. Build
    // has replaced scales near zero, so the division holds.
    RayAtTriangles nearest(p_origin / scale, ray / scale);
    p_mesh.Triangles->Shape.performRaycast(&nearest, p_origin / scale, (p_origin + ray) / scale);
    if (nearest.Normal.isZero()) return std::nullopt;
    // Scaling keeps fractions along a line, so the fraction is also true of the real ray. Normals
    // scale the opposite way to points: at scale (2, 1, 1), (1, 1, 0) becomes (0.5, 1, 0) before
    // it is normalized.
    return Impact{nearest.Fraction * p_length, p_origin + ray * nearest.Fraction,
                  (nearest.Normal / scale).normalized()};
}

// --- Cores against cores

namespace {

/// How far apart two cores are that don't touch.
struct Separation {
    float Distance;
    btVector3 Normal;  // from the second towards the first
    btVector3 PointOfFirst, PointOfSecond;
};

}

/// The core of a sphere or a capsule. Its place counts from p_from.
static std::optional<Segment> SegmentOf(const btConvexShape& p_core, const btTransform& p_pose,
                                        const btVector3& p_from) {
    const btVector3 center = p_pose.getOrigin() - p_from;
    // A ball is a segment without length, so spheres and capsules share the code for nearest
    // points.
    if (p_core.getShapeType() == SPHERE_SHAPE_PROXYTYPE) return Segment{center, center};
    if (p_core.getShapeType() != CAPSULE_SHAPE_PROXYTYPE) return std::nullopt;
    const btVector3 half = p_pose.getBasis().getColumn(1) * static_cast<const btCapsuleShape&>(p_core).getHalfHeight();
    return Segment{center - half, center + half};
}

/// Uses Bullet's general method, for boxes and hulls.
static std::optional<Separation> SeparateAny(const btConvexShape& p_first, const btTransform& p_firstPose,
                                             const btConvexShape& p_second, const btTransform& p_secondPose) {
    btGjkEpaSolver2::sResults result;
    // The search needs a direction to start with, and two cores with the same origin give none,
    // hence the x axis below.
    const btVector3 guess = p_secondPose.getOrigin() - p_firstPose.getOrigin();
    if (!btGjkEpaSolver2::Distance(&p_first, p_firstPose, &p_second, p_secondPose,
                                   guess.fuzzyZero() ? btVector3(1, 0, 0) : guess, result) ||
        result.distance < TOUCHING)
        return std::nullopt;
    // Bullet gives the normal in the frame of the first core.
    return Separation{result.distance, p_firstPose.getBasis() * result.normal, result.witnesses[0],
                      result.witnesses[1]};
}

/// None when the two touch. The nearest points count from p_from.
static std::optional<Separation> SeparationOf(const std::optional<PointPair>& p_nearest, const btVector3& p_from) {
    if (!p_nearest) return std::nullopt;
    const btVector3 between = p_nearest->First - p_nearest->Second;
    const float distance = between.length();
    // Also keeps the division below away from zero.
    if (distance < TOUCHING) return std::nullopt;
    return Separation{distance, between / distance, p_from + p_nearest->First, p_from + p_nearest->Second};
}

/// None when the two cores touch.
static std::optional<Separation> Separate(const btConvexShape& p_first, const btTransform& p_firstPose,
                                          const btConvexShape& p_second, const btTransform& p_secondPose) {
    // Places count from the first core: far from the origin of the world, floats are too coarse to tell how near the
    // two are.
    const btVector3& here = p_firstPose.getOrigin();
    const auto segment = SegmentOf(p_first, p_firstPose, here);
    // Only a first core that is a point or a segment has the direct solutions below. A box or a
    // hull as first takes the general way.
    if (!segment) return SeparateAny(p_first, p_firstPose, p_second, p_secondPose);
    if (const auto other = SegmentOf(p_second, p_secondPose, here))
        return SeparationOf(NearestPoints(*segment, *other), here);
    if (p_second.getShapeType() != TRIANGLE_SHAPE_PROXYTYPE)
        return SeparateAny(p_first, p_firstPose, p_second, p_secondPose);
    const btVector3* corners = static_cast<const btTriangleShape&>(p_second).m_vertices1;
    // Moves the corners from the frame of the mesh into the one that the segment counts from. Both
    // must use the same origin, or the distance is meaningless.
    const btTransform pose(p_secondPose.getBasis(), p_secondPose.getOrigin() - here);
    return SeparationOf(NearestPoints(*segment, Triangle{pose * corners[0], pose * corners[1], pose * corners[2]}),
                        here);
}

/// A mover that keeps a gap may use up a little of it: rounding must not stop a walk along a wall.
static bool IsApproach(const btVector3& p_direction, const btVector3& p_normal, float p_gap) {
    // Both vectors have length 1, so with a gap a mover may drift towards a surface by up to about
    // 0.57 degrees. Without a gap any movement towards it counts.
    return -p_direction.dot(p_normal) > (p_gap > 0 ? 0.01f : 0);
}

/// Moves on in steps in which the two surely don't meet, until they nearly touch: cores with flat faces need only a
/// few. p_separate tells how far the mover's core is from the other core, which has p_radius around it.
static std::optional<Impact> StepTowards(const Mover& p_mover, float p_length, float p_gap, float p_radius,
                                         auto&& p_separate) {
    constexpr int MAX_STEPS = 32;
    const float radii = p_mover.Radius + p_radius;
    btTransform pose = p_mover.Pose;
    // What is returned if the cores touch from the start: an overlap as deep as both radii, with
    // no normal to give.
    Impact impact{-radii, pose.getOrigin(), {0, 0, 0}, true};
    for (int i = 0; i < MAX_STEPS; ++i) {
        const std::optional<Separation> separation = p_separate(pose);
        // On a later step this returns the last impact, which still has the normal from before the
        // cores met.
        if (!separation) return impact;
        const float room = separation->Distance - radii;
        impact.Normal = separation->Normal;
        impact.Point = separation->PointOfSecond + separation->Normal * p_radius;
        // Only the start can be an overlap. Its distance is then zero or below and tells how deep
        // the two are in each other, and it is reported even when the mover is on its way out.
        if (i == 0) {
            impact.IsOverlap = room <= 0;
            impact.Distance = std::min(room, 0.f);
            if (impact.IsOverlap) return impact;
        }
        // The normal is that of a plane between the two cores, so a mover that does not approach
        // that plane can't reach the other side of it.
        if (!IsApproach(p_mover.Direction, separation->Normal, p_gap)) return std::nullopt;
        if (room <= p_gap + TOUCHING) return impact;
        // The mover can't touch before it has crossed the free room along the normal. With 1 of
        // room and half of the movement going that way, a step of 2 is still without contact.
        const float step = (room - p_gap) / -p_mover.Direction.dot(separation->Normal);
        impact.Distance += step;
        if (impact.Distance > p_length) return std::nullopt;
        // If this was the last step, the mover's nearest point arrives here.
        impact.Point = separation->PointOfFirst - separation->Normal * p_mover.Radius + p_mover.Direction * step;
        pose.getOrigin() += p_mover.Direction * step;
    }
    // Out of steps: the place reached so far counts as the impact, rather than letting the mover
    // pass through.
    return impact;
}

static std::optional<Impact> CastAtCore(const Mover& p_mover, float p_length, float p_gap, const btConvexShape& p_core,
                                        const btTransform& p_pose, float p_radius) {
    return StepTowards(p_mover, p_length, p_gap, p_radius, [&](const btTransform& p_moverPose) {
        return Separate(p_mover.Core, p_moverPose, p_core, p_pose);
    });
}

// The corners count from p_from, as AddTriangles stores them. The mover's core must be a sphere or
// a capsule, because the segment is used without a check.
std::optional<Impact> CastAtTriangle(const Triangle& p_triangle, const btVector3& p_from, const Mover& p_mover,
                                     float p_length, float p_gap) {
    return StepTowards(p_mover, p_length, p_gap, 0, [&](const btTransform& p_pose) {
        const btVector3& here = p_pose.getOrigin();
        // Shifts the corners so that they count from the mover, which keeps the numbers small and
        // the distance fine.
        const btVector3 way = here - p_from;
        const auto& [a, b, c] = p_triangle.Corners;
        return SeparationOf(NearestPoints(*SegmentOf(p_mover.Core, p_pose, here), Triangle{a - way, b - way, c - way}),
                            here);
    });
}

std::optional<Pillar> PillarOf(const ColliderPlace& p_collider, const btVector3& p_from) {
    const btVector3 center = p_collider.Pose.getOrigin() - p_from;
    const int type = p_collider.Shape->getShapeType();
    if (type == SPHERE_SHAPE_PROXYTYPE) return Pillar{center, p_collider.Radius, 0};
    // Allows a tilt of about a quarter of a degree. A capsule that leans more, or stands on its
    // head, gives none.
    if (type != CAPSULE_SHAPE_PROXYTYPE || p_collider.Pose.getBasis().getColumn(1).y() < 0.99999f) return std::nullopt;
    return Pillar{center, p_collider.Radius, static_cast<const btCapsuleShape&>(*p_collider.Shape).getHalfHeight()};
}

std::optional<Impact> CastAtPillar(const Pillar& p_pillar, const Pillar& p_mover, const btVector3& p_direction,
                                   float p_length, float p_gap) {
    // Two pillars meet where a point would meet one pillar that is as thick and as high as both together.
    const float radii = p_pillar.Radius + p_mover.Radius, halfHeight = p_pillar.HalfHeight + p_mover.HalfHeight;
    const btVector3 from = p_mover.Center - p_pillar.Center;
    const btVector3 between = from - btVector3(0, std::clamp(from.y(), -halfHeight, halfHeight), 0);
    const float distance = between.length(), room = distance - radii;
    // Too far away for the whole path, so the costlier steps are skipped.
    if (room > p_length + p_gap + TOUCHING) return std::nullopt;
    if (distance < TOUCHING) return Impact{-radii, p_mover.Center, {0, 0, 0}, true};
    const auto impactAt = [&](float p_distance, const btVector3& p_normal) {
        // The contact lies on the real pillar, not on the thickened one, so the height is held
        // within its own straight part.
        const float y = std::clamp(from.y() + p_direction.y() * p_distance, -p_pillar.HalfHeight, p_pillar.HalfHeight);
        return Impact{p_distance, p_pillar.Center + btVector3(0, y, 0) + p_normal * p_pillar.Radius, p_normal};
    };
    const btVector3 normal = between / distance;
    // An overlap is reported whatever the direction, but a mover that is merely near and not
    // approaching is let go.
    if (room > 0 && !IsApproach(p_direction, normal, p_gap)) return std::nullopt;
    if (room <= p_gap + TOUCHING) {
        // Room of -0.1 gives distance -0.1 and an overlap. Room within the gap gives distance 0
        // and none.
        Impact impact = impactAt(std::min(room, 0.f), normal);
        impact.IsOverlap = room <= 0;
        return impact;
    }
    // The gap is added to the radius, so the hit is where the mover has to stop to keep it. The
    // center starts outside of this thicker capsule, as nearer cases have returned above.
    const auto hit = CastRayAtCapsule(from, p_direction, radii + p_gap, halfHeight);
    if (!hit || hit->Distance > p_length || !IsApproach(p_direction, hit->Normal, p_gap)) return std::nullopt;
    return impactAt(hit->Distance, hit->Normal);
}

namespace {

/// Makes a call for each triangle, which is a core in the frame of the mesh.
template <class TCall>
class Triangles final : public btTriangleCallback {
public:
    explicit Triangles(TCall& p_call) : m_call(p_call) {}
    void processTriangle(btVector3* p_corners, int, int) override {
        // The triangle lives only during the call, so the callee must copy what it wants to keep.
        m_call(btTriangleShape(p_corners[0], p_corners[1], p_corners[2]));
    }

private:
    TCall& m_call;
};

}

static void ForEachTriangle(const ColliderPlace& p_mesh, const btVector3& p_center, const btVector3& p_halfSize,
                            auto&& p_call) {
    const btTransform toMesh = p_mesh.Pose.inverse();
    const btVector3 center = toMesh * p_center;
    // The smallest box along the axes of the mesh that holds the turned box: half sizes of 1,
    // turned by 45 degrees about y, grow to about 1.41 in x and z. Extra triangles cost time, but
    // missing ones would lose hits.
    const btVector3 extent = p_halfSize.dot3(toMesh.getBasis()[0].absolute(), toMesh.getBasis()[1].absolute(),
                                             toMesh.getBasis()[2].absolute());
    Triangles callback(p_call);
    static_cast<const btConcaveShape&>(*p_mesh.Shape).processAllTriangles(&callback, center - extent, center + extent);
}

/// The triangles in the box that the mover passes through.
static void ForEachTriangle(const ColliderPlace& p_mesh, const Mover& p_mover, float p_length, auto&& p_call) {
    // Half size 0.5 moving 4 along x from 0 gives center 2 and half size 2.5, which spans -0.5 to
    // 4.5.
    const btVector3 way = p_mover.Direction * p_length;
    ForEachTriangle(p_mesh, p_mover.Pose.getOrigin() + way * 0.5f, p_mover.HalfSize + way.absolute() * 0.5f, p_call);
}

void AddTriangles(const ColliderPlace& p_mesh, const btVector3& p_center, const btVector3& p_halfSize,
                  const btVector3& p_from, std::vector<Triangle>& p_triangles) {
    const btTransform pose(p_mesh.Pose.getBasis(), p_mesh.Pose.getOrigin() - p_from);
    ForEachTriangle(p_mesh, p_center, p_halfSize, [&](const btTriangleShape& p_triangle) {
        const btVector3* corners = p_triangle.m_vertices1;
        // Adds to what the list already holds; clearing it is up to the caller.
        p_triangles.push_back({pose * corners[0], pose * corners[1], pose * corners[2]});
    });
}

// --- What the queries call

std::optional<Impact> CastRay(const ColliderPlace& p_collider, const btVector3& p_origin, const btVector3& p_direction,
                              float p_length) {
    const btVector3 origin = p_collider.Pose.invXform(p_origin);
    // A vector times a matrix multiplies by the transpose, which for a rotation is the inverse.
    // Lengths stay the same, so distances found in the frame of the shape hold in the world.
    const btVector3 direction = p_direction * p_collider.Pose.getBasis();
    std::optional<Impact> impact;
    switch (p_collider.Shape->getShapeType()) {
        case SPHERE_SHAPE_PROXYTYPE:
            impact = CastRayAtBall(origin, direction, p_collider.Radius);
            break;
        case CAPSULE_SHAPE_PROXYTYPE:
            impact = CastRayAtCapsule(origin, direction, p_collider.Radius,
                                      static_cast<const btCapsuleShape&>(*p_collider.Shape).getHalfHeight());
            break;
        case BOX_SHAPE_PROXYTYPE:
            impact = CastRayAtBox(origin, direction,
                                  static_cast<const btBoxShape&>(*p_collider.Shape).getHalfExtentsWithoutMargin());
            break;
        case CONVEX_HULL_SHAPE_PROXYTYPE: {
            // Hulls have no direct solution here, so a ball without radius is moved along the ray.
            const btSphereShape point(0);
            const Mover mover{point, 0, {0, 0, 0}, btTransform(btMatrix3x3::getIdentity(), origin), direction};
            impact = CastAtCore(mover, p_length, 0, p_collider.Core(), btTransform::getIdentity(), 0);
            // As with the other solid shapes, a ray that starts inside hits nothing.
            if (impact && impact->IsOverlap) return std::nullopt;
            break;
        }
        default:
            impact = CastRayAtMesh(p_collider, origin, direction, p_length);
    }
    if (!impact || impact->Distance > p_length) return std::nullopt;
    // Some of the functions above give the point in the frame of the shape, so it is made anew
    // from the distance.
    impact->Point = p_origin + p_direction * impact->Distance;
    impact->Normal = p_collider.Pose.getBasis() * impact->Normal;
    return impact;
}

std::optional<Impact> CastShape(const ColliderPlace& p_collider, const Mover& p_mover, float p_length, float p_gap) {
    if (!p_collider.Triangles)
        return CastAtCore(p_mover, p_length, p_gap, p_collider.Core(), p_collider.Pose, p_collider.Radius);
    std::optional<Impact> nearest;
    ForEachTriangle(p_collider, p_mover, p_length, [&](const btTriangleShape& p_triangle) {
        // Each hit shortens the path for the triangles that follow. Overlaps are returned before
        // the length is tested, so they still come through, and the deepest wins with the lowest
        // distance.
        const float length = nearest ? nearest->Distance : p_length;
        const auto impact = CastAtCore(p_mover, length, p_gap, p_triangle, p_collider.Pose, 0);
        if (impact && (!nearest || impact->Distance < nearest->Distance)) nearest = impact;
    });
    return nearest;
}

static bool OverlapsCore(const Mover& p_mover, const btConvexShape& p_core, const btTransform& p_pose, float p_radius) {
    const auto separation = Separate(p_mover.Core, p_mover.Pose, p_core, p_pose);
    return !separation || separation->Distance <= p_mover.Radius + p_radius;
}

bool Overlaps(const ColliderPlace& p_collider, const Mover& p_mover) {
    if (!p_collider.Triangles) return OverlapsCore(p_mover, p_collider.Core(), p_collider.Pose, p_collider.Radius);
    bool isFound = false;
    // Without a length the search box is just the mover's own box. The walk can't be stopped, but
    // after a find no more distances are computed.
    ForEachTriangle(p_collider, p_mover, 0, [&](const btTriangleShape& p_triangle) {
        isFound = isFound || OverlapsCore(p_mover, p_triangle, p_collider.Pose, 0);
    });
    return isFound;
}

btVector3 NearestPoint(const ColliderPlace& p_collider, const btVector3& p_point, const Mover& p_within) {
    const btSphereShape point(0);
    const btTransform pose(btMatrix3x3::getIdentity(), p_point);
    // Stays the answer when the point is inside the shape, or when no triangle lies in the box of
    // p_within.
    btVector3 nearest = p_point;
    if (!p_collider.Triangles) {
        const auto separation = Separate(point, pose, p_collider.Core(), p_collider.Pose);
        if (separation && separation->Distance > p_collider.Radius)
            nearest = separation->PointOfSecond + separation->Normal * p_collider.Radius;
        return nearest;
    }
    float distance = BT_LARGE_FLOAT;
    ForEachTriangle(p_collider, p_within, 0, [&](const btTriangleShape& p_triangle) {
        const auto separation = Separate(point, pose, p_triangle, p_collider.Pose);
        // A point that touches a triangle is its own nearest point, at distance 0.
        const float toTriangle = separation ? separation->Distance : 0;
        if (toTriangle >= distance) return;
        distance = toTriangle;
        nearest = separation ? separation->PointOfSecond : p_point;
    });
    return nearest;
}

// --- Meshes

bool IsWhole(const Mesh& p_mesh) {
    // Indices beyond a multiple of three are accepted, and ArrayOf leaves them out: 7 indices make
    // 2 triangles.
    return p_mesh.Indices.size() >= 3 && std::ranges::all_of(p_mesh.Indices, [&](int32_t p_index) {
               return p_index >= 0 && static_cast<size_t>(p_index) < p_mesh.Vertices.size();
           });
}

static btTriangleIndexVertexArray ArrayOf(const Mesh& p_mesh) {
    // Bullet only reads these arrays, though it asks for pointers that could change them.
    return {
        static_cast<int>(p_mesh.Indices.size() / 3), const_cast<int*>(p_mesh.Indices.data()),        3 * sizeof(int),
        static_cast<int>(p_mesh.Vertices.size()),    const_cast<float*>(&p_mesh.Vertices.data()->X), sizeof(Vector3)};
}

// Array points into the mesh and Shape into Array, so Source has to live as long as both, and the
// members must be built in this order.
MeshTriangles::MeshTriangles(std::shared_ptr<const Mesh> p_mesh)
    : Source(std::move(p_mesh)), Array(ArrayOf(*Source)), Shape(&Array, true) {
    Shape.setMargin(0);
}

std::shared_ptr<MeshTriangles> MeshTriangles::Of(const std::shared_ptr<const Mesh>& p_mesh) {
    // Never destroyed, so it can still be used while other statics are torn down. Weak pointers
    // let the triangles go with their last collider.
    static auto& known = *new std::unordered_map<const Mesh*, std::weak_ptr<MeshTriangles>>;
    // Keeps the map from growing with each mesh ever used. A live entry holds its mesh through
    // Source, so its address can't meanwhile pass to another mesh.
    std::erase_if(known, [](const auto& p_known) { return p_known.second.expired(); });
    std::weak_ptr<MeshTriangles>& triangles = known[p_mesh.get()];
    auto result = triangles.lock();
    if (!result) triangles = result = std::make_shared<MeshTriangles>(p_mesh);
    return result;
}

}
