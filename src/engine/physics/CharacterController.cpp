#include "engine/physics/CharacterController.h"

#include <algorithm>
#include <utility>

#include "engine/MainThread.h"
#include "engine/Object.h"
#include "engine/Scene.h"
#include "engine/Workers.h"
#include "engine/physics/Geometry.h"
#include "engine/physics/Queries.h"

namespace Drovix::Engine {

static const btVector3 BULLET_UP(0, 1, 0);

/// The least distance to other things. Without any, rounding would decide.
static constexpr float CLEARANCE = 0.001f;

static btVector3 Flat(const btVector3& p_vector) { return {p_vector.x(), 0, p_vector.z()}; }

namespace {

/// A box along the axes of the world.
struct Box {
    btVector3 Low, High;

    bool Meets(const Box& p_other) const { return TestAabbAgainstAabb2(Low, High, p_other.Low, p_other.High); }
    bool Holds(const Box& p_other) const {
        for (int axis = 0; axis < 3; ++axis)
            if (p_other.Low[axis] < Low[axis] || p_other.High[axis] > High[axis]) return false;
        return true;
    }
    Box Grown(const btVector3& p_by) const { return {Low - p_by, High + p_by}; }
};

/// One Move: where the capsule is, and all that may be in its way.
class Walk {
public:
    Walk(const Object& p_walker, const CharacterControllerSettings& p_settings, const btVector3& p_center,
         const btVector3& p_scale, const btVector3& p_way, btBroadphaseInterface& p_world)
        : Center(p_center),
          m_walker(p_walker),
          m_world(p_world),
          m_settings(p_settings),
          m_start(p_center),
          m_radius(m_settings.Radius * std::max(p_scale.x(), p_scale.z())),
          m_capsule(m_radius, std::max(m_settings.Height * p_scale.y() - 2 * m_radius, 0.f)),
          m_skin(std::max(m_settings.SkinWidth, 0.005f)),
          m_walkable(std::cos(m_settings.SlopeLimit * DEGREES_TO_RADIANS)),
          m_highestStep(p_center.y() - HalfSize().y() + m_settings.StepOffset) {
        LookAround(BoxAlong({0, 0, 0}).Grown(p_way.absolute()));
    }

    void LeaveOverlaps();
    void Rise(float p_height) { Advance(BULLET_UP, p_height); }
    void GoSideways(const btVector3& p_way, bool p_canStep);
    /// True when the capsule stands on something afterwards.
    bool Fall(float p_height);
    bool IsFree(const btVector3& p_direction, float p_length) { return !Find(p_direction, p_length, CLEARANCE); }

    btVector3 Center;

private:
    /// A convex collider, or a triangle of a mesh. Places count from m_start.
    struct Piece {
        const ColliderPlace* Collider;
        bool Pushes;
        std::optional<Engine::Pillar> Pillar = {};
        Triangle Corners = {};
    };
    struct Obstacle : Impact {
        const Piece* Of = nullptr;  // valid until the next LookAround
    };

    btVector3 HalfSize() const { return {m_radius, m_radius + m_capsule.getHalfHeight(), m_radius}; }
    /// The box that the capsule passes through on that way. Places count from m_start.
    Box BoxAlong(const btVector3& p_way) const;
    /// Finds the pieces in that box and somewhat further.
    void LookAround(const Box& p_box);
    std::optional<Impact> CastAt(const Piece& p_piece, const Mover& p_mover, float p_length, float p_gap) const;
    std::optional<Obstacle> Find(const btVector3& p_direction, float p_length, float p_gap);
    /// Moves the capsule as far as the first obstacle.
    std::optional<Obstacle> Advance(const btVector3& p_direction, float p_length);
    /// Goes along the way, and then along what is in it. It keeps the gap to everything: nobody could walk out of a
    /// place that is too narrow for it.
    void Push(btVector3 p_way);
    void Slide(btVector3 p_way);
    bool IsWalkable(const Obstacle& p_obstacle) const;
    /// True when the obstacle would still be in the way a step higher.
    bool IsTooHigh(const Obstacle& p_obstacle) const;

    const Object& m_walker;
    btBroadphaseInterface& m_world;
    const CharacterControllerSettings& m_settings;
    const btVector3 m_start;
    float m_radius;
    btCapsuleShape m_capsule;
    float m_skin;
    float m_walkable;  // the smallest y of a normal on which one can stand
    float m_highestStep;
    bool m_mayClimb = false;  // something was in the way that may be a step
    Box m_known;              // all colliders in this box are among the pieces

    struct Near {
        std::vector<Piece> Pieces;
        // The box around each piece, with the gap that the walker keeps. Most pieces are too far away, so these stand
        // close together.
        std::vector<Box> Around;
        std::vector<Triangle> Triangles;
    };
    /// These lists keep their memory: each walk looks some ten times at the same few things.
    static Near& NearOfThread() {
        thread_local Near near;
        return near;
    }
    Near& m_near = NearOfThread();
};

Box Walk::BoxAlong(const btVector3& p_way) const {
    const btVector3 from = Center - m_start, to = from + p_way;
    Box box{from, from};
    box.Low.setMin(to);
    box.High.setMax(to);
    return box.Grown(HalfSize());
}

void Walk::LookAround(const Box& p_box) {
    const float further = m_settings.StepOffset + 2 * m_skin + 0.1f;
    m_known = p_box.Grown({further, further, further});
    const btVector3 center = m_start + (m_known.Low + m_known.High) / 2, halfSize = (m_known.High - m_known.Low) / 2;
    const btVector3 gap = btVector3(1, 1, 1) * (m_skin + 0.001f);
    // A millimetre less than the gap: otherwise each step over level ground would look at all triangles below the feet.
    const btVector3 nearlyGap = btVector3(1, 1, 1) * (m_skin - 0.001f);
    m_near.Pieces.clear();
    m_near.Around.clear();
    const auto note = [&](const Collider& p_collider) {
        if (p_collider.IsTrigger() || !m_settings.Obstacles.Contains(p_collider.Owner().Layer())) return;
        if (p_collider.Owner().IsBelow(m_walker)) return;
        const ColliderPlace& place = PhysicsWorld::State::PlaceOf(p_collider);
        const bool pushes = m_settings.Pushers.Contains(p_collider.Owner().Layer());
        if (!place.Triangles) {
            Box around;
            place.Shape->getAabb(place.Pose, around.Low, around.High);
            m_near.Pieces.push_back({&place, pushes, PillarOf(place, m_start)});
            m_near.Around.push_back(Box{around.Low - m_start, around.High - m_start}.Grown(gap));
            return;
        }
        m_near.Triangles.clear();
        AddTriangles(place, center, halfSize, m_start, m_near.Triangles);
        for (const Triangle& triangle : m_near.Triangles) {
            const auto& [a, b, c] = triangle.Corners;
            Box around{a, a};
            for (const btVector3& corner : {b, c}) {
                around.Low.setMin(corner);
                around.High.setMax(corner);
            }
            m_near.Pieces.push_back({&place, pushes, {}, triangle});
            m_near.Around.push_back(around.Grown(nearlyGap));
        }
    };
    NearColliders(note).FindIn(m_world, center, halfSize);
}

std::optional<Impact> Walk::CastAt(const Piece& p_piece, const Mover& p_mover, float p_length, float p_gap) const {
    if (p_piece.Collider->Triangles) return CastAtTriangle(p_piece.Corners, m_start, p_mover, p_length, p_gap);
    if (!p_piece.Pillar) return CastShape(*p_piece.Collider, p_mover, p_length, p_gap);
    const Pillar self{Center - m_start, m_radius, m_capsule.getHalfHeight()};
    return CastAtPillar(*p_piece.Pillar, self, p_mover.Direction, p_length, p_gap);
}

std::optional<Walk::Obstacle> Walk::Find(const btVector3& p_direction, float p_length, float p_gap) {
    const Box way = BoxAlong(p_direction * p_length);
    if (!m_known.Holds(way)) LookAround(way);
    const btTransform pose(btMatrix3x3::getIdentity(), Center);
    const Mover mover{m_capsule, m_radius, HalfSize(), pose, p_direction};
    std::optional<Obstacle> nearest;
    for (size_t i = 0; i < m_near.Pieces.size(); ++i) {
        if (!m_near.Around[i].Meets(way)) continue;
        const Piece& piece = m_near.Pieces[i];
        if (p_length == 0 && !piece.Pushes) continue;  // without a way, only those count that push the character
        const auto impact = CastAt(piece, mover, nearest ? std::max(nearest->Distance, 0.f) : p_length, p_gap);
        // A collider doesn't hold the capsule back when their cores overlap, nor when the capsule leaves it or moves
        // along it. If one that doesn't push held it, several of them could keep the capsule between them.
        if (!impact || impact->Normal.isZero()) continue;
        const bool letsGo = !piece.Pushes || impact->Normal.dot(p_direction) > -0.01f;
        if (p_length > 0 && impact->IsOverlap && letsGo) continue;
        // Often two are in the way at once, such as the ground and a wall. Server and client find them in different
        // orders, but must choose the same one. So the one that faces the way most counts.
        const auto rank = [&](const Impact& p_impact) {
            return std::pair(p_impact.Distance, p_impact.Normal.dot(p_direction));
        };
        if (!nearest || rank(*impact) < rank(*nearest)) nearest = Obstacle{*impact, &piece};
    }
    if (nearest && nearest->Of->Pillar) nearest->Point += m_start;  // a pillar counts from there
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
        // A body may push the character against a wall or the ground, which must hold it.
        Push(overlap->Normal * (CLEARANCE - overlap->Distance));
    }
}

void Walk::Push(btVector3 p_way) {
    for (int i = 0; i < 3; ++i) {
        const float length = p_way.length();
        if (length < 1e-5f) return;
        const btVector3 from = Center;
        const auto obstacle = Advance(p_way / length, length);
        if (!obstacle) return;
        p_way -= Center - from;
        p_way -= obstacle->Normal * p_way.dot(obstacle->Normal);
    }
}

/// Slides along everything that is in the way.
void Walk::Slide(btVector3 p_way) {
    const btVector3 wanted = p_way;
    btVector3 previous(0, 0, 0);
    for (int i = 0; i < 4; ++i) {
        const float length = p_way.length();
        if (length < 1e-5f) return;
        const btVector3 from = Center;
        const auto obstacle = Advance(p_way / length, length);
        if (!obstacle) return;
        m_mayClimb = m_mayClimb || !IsTooHigh(*obstacle);
        p_way -= Center - from;
        btVector3 normal = obstacle->Normal;
        // A slope that is too steep to climb counts as an upright wall. But a way that rises must end below a wall that
        // leans over it, so such a wall keeps its slope.
        const bool isAbove = normal.y() < 0 && p_way.y() > 0;
        if (!isAbove && !IsWalkable(*obstacle)) normal = Flat(normal);
        if (normal.length2() < 1e-6f) return;
        normal.normalize();
        p_way -= normal * p_way.dot(normal);
        if (p_way.dot(previous) < 0) {  // in a corner, the way goes along its edge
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
    if (!p_canStep || !m_mayClimb || progress(below) > p_way.length2() * 0.999f) return;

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
    // A capsule between two steep slopes counts as standing: otherwise a character could never jump out.
    return start - Center.y() < p_height * 0.1f;
}

bool Walk::IsTooHigh(const Obstacle& p_obstacle) const {
    const auto& pillar = p_obstacle.Of->Pillar;
    return pillar && pillar->Center.y() + pillar->HalfHeight >= m_settings.StepOffset - m_capsule.getHalfHeight();
}

bool Walk::IsWalkable(const Obstacle& p_obstacle) const {
    const btVector3& normal = p_obstacle.Normal;
    if (normal.y() >= m_walkable) return true;
    if (normal.y() < 0.01f || p_obstacle.Point.y() > m_highestStep) return false;
    // The capsule's round end may touch an edge: then the ground behind that edge counts.
    const btVector3 behind = p_obstacle.Point - Flat(normal).normalized() * 0.02f + BULLET_UP * m_settings.StepOffset;
    const auto ground = CastRay(*p_obstacle.Of->Collider, behind, -BULLET_UP, m_settings.StepOffset + 0.05f);
    return ground && ground->Normal.y() >= m_walkable;
}

}

void CharacterController::OnAwake() {
    // Colliders of a character count as moving: only those are reported to triggers that stand still.
    for (Collider* collider : Owner().FindAllBelow<Collider>(ESearch::All)) collider->Replace();
}

void CharacterController::Try(Attempt& p_attempt) const {
    const Vector3 way = p_attempt.Way;
    p_attempt.End = Owner().LocalPosition();
    p_attempt.IsGrounded = m_isGrounded;
    if (!(way.Length() >= Get().MinMoveDistance)) return;
    const btVector3 start = ToBullet(Owner().WorldMatrix().Point(Get().Center));
    Walk walk(Owner(), Get(), start, ToBullet(Owner().WorldScale()).absolute(), ToBullet(way),
              Owner().Scene().Physics().m_state->Broadphase);

    walk.LeaveOverlaps();
    if (way.Y > 0) walk.Rise(way.Y);
    if (way.X != 0 || way.Z != 0) walk.GoSideways({way.X, 0, way.Z}, m_isGrounded && way.Y <= 0);
    p_attempt.IsGrounded = way.Y <= 0 && walk.Fall(-way.Y);
    const Vector3 end = Owner().WorldPosition() + FromBullet(walk.Center - start);
    p_attempt.End = Owner().Parent() ? Owner().Parent()->WorldMatrix().Inverse().Point(end) : end;
}

void CharacterController::TryAll(std::span<Attempt> p_attempts) {
    // Other threads must find all poses and colliders in order, because they may only read them.
    for (const auto& [who, way, end, isGrounded] : p_attempts) {
        who->Owner().WorldMatrix();
        who->Owner().Scene().Physics().UpToDate();
    }
    // All moves of a match take less time than other threads need to wake up. On a busy server, a tick would wait for
    // these threads.
    constexpr size_t CROWD = 150;
    if (p_attempts.size() > CROWD)
        ForEachAtOnce(p_attempts.size(), [&](size_t p_index) { p_attempts[p_index].Who->Try(p_attempts[p_index]); });
    else
        for (Attempt& attempt : p_attempts) attempt.Who->Try(attempt);
}

void CharacterController::Move(Vector3 p_way) {
    Attempt attempt{this, p_way};
    TryAll({&attempt, 1});
    m_isGrounded = attempt.IsGrounded;
    Owner().SetLocalPosition(attempt.End);
}

bool CharacterController::HasRoom(Vector3 p_place, const CharacterControllerSettings& p_shape) const {
    AssertMainThread();
    CharacterControllerSettings low = p_shape;
    low.Radius -= p_shape.SkinWidth / 2;  // a wall that only touches the character's side is not above it
    low.Height = 2 * low.Radius;
    low.Center.Y -= (p_shape.Height - low.Height) / 2;
    const btVector3 scale = ToBullet(Owner().WorldScale()).absolute();
    const btVector3 center = ToBullet(Owner().WorldMatrix().Point(low.Center) + p_place - Owner().WorldPosition());
    const float growth = std::max(p_shape.Height - low.Height, 0.f) * scale.y() + p_shape.SkinWidth;
    Walk walk(Owner(), low, center, scale, BULLET_UP * growth, Owner().Scene().Physics().UpToDate().Broadphase);
    return walk.IsFree(BULLET_UP, growth);
}

}
