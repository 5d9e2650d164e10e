#include "engine/physics/CharacterController.h"

#include <algorithm>

#include "engine/MainThread.h"
#include "engine/Object.h"
#include "engine/Scene.h"
#include "engine/physics/Geometry.h"
#include "engine/physics/Queries.h"

namespace Drovix::Engine {

static const btVector3 BULLET_UP(0, 1, 0);

static btVector3 Flat(const btVector3& p_vector) { return {p_vector.x(), 0, p_vector.z()}; }

namespace {

/// One Move: where the capsule is, and all that may be in its way.
class Walk {
public:
    Walk(const CharacterControllerSettings& p_settings, const btVector3& p_center, const btVector3& p_scale)
        : Center(p_center),
          m_settings(p_settings),
          m_radius(p_settings.Radius * std::max(p_scale.x(), p_scale.z())),
          m_capsule(m_radius, std::max(p_settings.Height * p_scale.y() - 2 * m_radius, 0.f)),
          m_skin(std::max(p_settings.SkinWidth, 0.005f)),
          m_walkable(std::cos(p_settings.SlopeLimit * DEGREES_TO_RADIANS)),
          m_highestStep(p_center.y() - HalfSize().y() + p_settings.StepOffset) {}

    btVector3 HalfSize() const { return {m_radius, m_radius + m_capsule.getHalfHeight(), m_radius}; }

    void LeaveOverlaps();
    void Rise(float p_height) { Advance(BULLET_UP, p_height); }
    void GoSideways(const btVector3& p_way, bool p_canStep);
    /// True when it stands on something then.
    bool Fall(float p_height);

    btVector3 Center;
    std::vector<const ColliderPlace*> Near;

private:
    struct Obstacle : Impact {
        const ColliderPlace* Collider = nullptr;
    };

    std::optional<Obstacle> Find(const btVector3& p_direction, float p_length, float p_gap) const;
    /// As far as the first obstacle.
    std::optional<Obstacle> Advance(const btVector3& p_direction, float p_length);
    void Slide(btVector3 p_way);
    bool IsWalkable(const Obstacle& p_obstacle) const;

    const CharacterControllerSettings& m_settings;
    float m_radius;
    btCapsuleShape m_capsule;
    float m_skin;
    float m_walkable;  // the least height of a normal
    float m_highestStep;
};

std::optional<Walk::Obstacle> Walk::Find(const btVector3& p_direction, float p_length, float p_gap) const {
    const btTransform pose(btMatrix3x3::getIdentity(), Center);
    const Mover mover{m_capsule, m_radius, HalfSize(), pose, p_direction};
    std::optional<Obstacle> nearest;
    for (const ColliderPlace* collider : Near) {
        const auto impact = CastShape(*collider, mover, p_length, p_gap);
        // What it is stuck in altogether doesn't hold it back, nor what it leaves.
        if (!impact || impact->Normal.isZero() || impact->Normal.dot(p_direction) > 0) continue;
        if (!nearest || impact->Distance < nearest->Distance) nearest = Obstacle{*impact, collider};
    }
    return nearest;
}

std::optional<Walk::Obstacle> Walk::Advance(const btVector3& p_direction, float p_length) {
    const auto obstacle = Find(p_direction, p_length, m_skin);
    Center += p_direction * (obstacle ? std::max(obstacle->Distance, 0.f) : p_length);
    return obstacle;
}

void Walk::LeaveOverlaps() {
    for (int i = 0; i < 4; ++i) {
        const auto overlap = Find({0, 0, 0}, 0, 0);
        if (!overlap) return;
        Center += overlap->Normal * (0.001f - overlap->Distance);
    }
}

/// Along whatever is in the way.
void Walk::Slide(btVector3 p_way) {
    const btVector3 wanted = p_way;
    btVector3 previous(0, 0, 0);
    for (int i = 0; i < 4; ++i) {
        const float length = p_way.length();
        if (length < 1e-5f) return;
        const btVector3 from = Center;
        const auto obstacle = Advance(p_way / length, length);
        if (!obstacle) return;
        p_way -= Center - from;
        btVector3 normal = obstacle->Normal;
        if (!IsWalkable(*obstacle)) normal = Flat(normal);  // too steep to climb: a wall
        if (normal.length2() < 1e-6f) return;
        normal.normalize();
        p_way -= normal * p_way.dot(normal);
        if (p_way.dot(previous) < 0) {  // in a corner, only along its edge
            const btVector3 edge = normal.cross(previous);
            if (edge.length2() < 1e-6f) return;
            p_way = edge * (p_way.dot(edge) / edge.length2());
        }
        if (p_way.dot(wanted) <= 0) return;
        previous = normal;
    }
}

void Walk::GoSideways(const btVector3& p_way, bool p_canStep) {
    const btVector3 start = Center;
    Slide(p_way);
    const btVector3 below = Center;
    const auto progress = [&](const btVector3& p_place) { return (p_place - start).dot(p_way); };
    if (!p_canStep || progress(below) > p_way.length2() * 0.999f) return;

    Center = start;
    Rise(m_settings.StepOffset);
    const float height = Center.y() - start.y();
    Slide(p_way);
    const auto ground = Advance(-BULLET_UP, height);
    if ((ground && !IsWalkable(*ground)) || progress(Center) < progress(below) + p_way.length2() * 0.001f)
        Center = below;
}

bool Walk::Fall(float p_height) {
    const float start = Center.y();
    btVector3 way(0, -p_height, 0);
    btVector3 direction = -BULLET_UP;
    for (int i = 0; i < 4; ++i) {
        const btVector3 from = Center;
        const auto obstacle = Advance(direction, way.length());
        if (!obstacle) return false;
        if (IsWalkable(*obstacle)) return true;
        way -= Center - from;
        way -= obstacle->Normal * way.dot(obstacle->Normal);
        if (way.length2() < 1e-10f) break;
        direction = way.normalized();
    }
    // Held by slopes on both sides, it could never jump out if it didn't stand.
    return start - Center.y() < p_height * 0.1f;
}

bool Walk::IsWalkable(const Obstacle& p_obstacle) const {
    const btVector3& normal = p_obstacle.Normal;
    if (normal.y() >= m_walkable) return true;
    if (normal.y() < 0.01f || p_obstacle.Point.y() > m_highestStep) return false;
    // The round end may lie on an edge: what counts is the ground behind it.
    const btVector3 behind = p_obstacle.Point - Flat(normal).normalized() * 0.02f + BULLET_UP * m_settings.StepOffset;
    const auto ground = CastRay(*p_obstacle.Collider, behind, -BULLET_UP, m_settings.StepOffset + 0.05f);
    return ground && ground->Normal.y() >= m_walkable;
}

}

void CharacterController::OnAwake() {
    // Triggers hear of colliders that move.
    for (Collider* collider : Owner().FindAllBelow<Collider>(ESearch::All)) collider->Replace();
}

void CharacterController::Move(Vector3 p_way) {
    AssertMainThread();
    if (!(p_way.Length() >= Get().MinMoveDistance)) return;
    const btVector3 start = ToBullet(Owner().WorldMatrix().Point(Get().Center));
    Walk walk(Get(), start, ToBullet(Owner().WorldScale()).absolute());

    const float margin = Get().StepOffset + 2 * Get().SkinWidth + 0.1f;
    const btVector3 reach = walk.HalfSize() + ToBullet(p_way).absolute() + btVector3(margin, margin, margin);
    const auto note = [&](const Collider& p_collider) {
        if (!p_collider.IsTrigger() && !p_collider.Owner().IsBelow(Owner()))
            walk.Near.push_back(&PhysicsWorld::State::PlaceOf(p_collider));
    };
    NearColliders(note).FindIn(Owner().Scene().Physics().UpToDate().Broadphase, start, reach);

    walk.LeaveOverlaps();
    if (p_way.Y > 0) walk.Rise(p_way.Y);
    if (p_way.X != 0 || p_way.Z != 0) walk.GoSideways({p_way.X, 0, p_way.Z}, m_isGrounded && p_way.Y <= 0);
    m_isGrounded = p_way.Y <= 0 && walk.Fall(-p_way.Y);
    Owner().SetWorldPosition(Owner().WorldPosition() + FromBullet(walk.Center - start));
}

}
