/*
 * Keeps a Bullet shape in step with the object of a collider. Update builds it through Enter,
 * rebuilds it when the world scale changes, and otherwise only moves its pose in Follow. The shape
 * lives in a ColliderPlace and is either joined to a rigid body or put into the world in a
 * collision object of its own, and Follow and Leave choose their way by which of the two it was.
 * The Build versions at the end turn settings and scale into that shape.
 */
#include "engine/physics/Collider.h"

#include <BulletCollision/CollisionShapes/btScaledBvhTriangleMeshShape.h>

#include "engine/Log.h"
#include "engine/Object.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Geometry.h"

namespace Drovix::Engine {

// Numbers grow from 1 and are not reused, so contact pairs sorted by them keep their order from
// step to step.
static uint64_t g_lastNumber = 0;

Collider::Collider() : m_number(++g_lastNumber) {}
Collider::~Collider() = default;

void Collider::LeaveWorld() { World().m_state->Contacts.End(*this); }

void Collider::Update() {
    if (!m_place) return Enter();
    // Both sides are squared, so 1e-8 allows a relative change of 1e-4: at scale (2, 2, 2) a
    // difference up to about 0.00035 long is ignored.
    const Vector3 scale = Owner().WorldScale();
    // Each turn of a scaled object rounds its scale a little differently: that is no new scale.
    if ((scale - m_place->Scale).SqrLength() <= 1e-8f * scale.SqrLength()) return Follow();
    Leave();
    Enter();
}

// The center passes through the whole matrix, scale included, while the pose itself holds only
// rotation and place: the shape already has the scale built in.
static btTransform PoseOf(const Object& p_object, Vector3 p_center) {
    return btTransform(ToBullet(p_object.WorldRotation()), ToBullet(p_object.WorldMatrix().Point(p_center)));
}

void Collider::Enter() {
    auto place = std::make_unique<ColliderPlace>(*this);
    // Set before Build, because the mesh version replaces it with a scale that has no zeros.
    place->Scale = Owner().WorldScale();
    Build(*place, place->Scale);
    // Without a shape m_place stays null, so the next Update tries again.
    if (!place->Shape) return;
    place->Shape->setMargin(place->Radius);
    place->Pose = PoseOf(Owner(), place->Center);
    m_place = std::move(place);

    RigidBody* body = Body();
    if (body && !IsTrigger()) return body->Join(*this);
    m_place->Alone = std::make_unique<btCollisionObject>();
    btCollisionObject& alone = *m_place->Alone;
    alone.setCollisionShape(m_place->Shape.get());
    alone.setWorldTransform(m_place->Pose);
    alone.setUserPointer(this);
    if (IsTrigger()) alone.setCollisionFlags(alone.getCollisionFlags() | btCollisionObject::CF_NO_CONTACT_RESPONSE);
    // A solid collider with a body has returned above, so a body here means a trigger.
    const bool isMoving = body || Owner().FindAbove<CharacterController>();
    // Bullet looks for contacts only where one of two objects is awake.
    alone.forceActivationState(isMoving ? DISABLE_DEACTIVATION : ISLAND_SLEEPING);
    World().m_state->Add(alone,
                         IsTrigger() ? (isMoving ? MOVING_TRIGGER : STILL_TRIGGER) : (isMoving ? MOVING : STILL));
}

Bounds Collider::WorldBounds() const {
    if (!m_place || !m_place->Shape) return {};
    btVector3 low, high;
    m_place->Shape->getAabb(m_place->Pose, low, high);
    return {FromBullet((low + high) / 2), FromBullet((high - low) / 2)};
}

void Collider::Follow() {
    m_place->Pose = PoseOf(Owner(), m_place->Center);
    if (m_place->Alone) {
        m_place->Alone->setWorldTransform(m_place->Pose);
        // Moves Bullet's broadphase box too, or queries before the next step would search at the
        // old place.
        World().m_state->World.updateSingleAabb(m_place->Alone.get());
    } else if (&m_place->Body->Owner() != &Owner()) {
        m_place->Body->CheckPart(*m_place);
    }
}

void Collider::Leave() {
    if (!m_place) return;
    // Bullet holds plain pointers to the object and its shape, so they must be out of the world
    // before m_place frees them.
    if (m_place->Alone)
        World().m_state->Remove(*m_place->Alone);
    else
        m_place->Body->Release(*this);
    m_place = nullptr;
}

// --- Shapes

template <>
void ColliderWith<BoxColliderSettings>::Build(ColliderPlace& p_place, Vector3 p_scale) const {
    p_place.Center = Get().Center;
    p_place.Shape = std::make_unique<btBoxShape>(ToBullet(Scale(Get().Size, p_scale) * 0.5f).absolute());
}

template <>
void ColliderWith<SphereColliderSettings>::Build(ColliderPlace& p_place, Vector3 p_scale) const {
    const btVector3 scale = ToBullet(p_scale).absolute();
    p_place.Center = Get().Center;
    // A ball can't stretch, so the largest axis counts: radius 0.5 at scale (1, -3, 2) gives 1.5.
    p_place.Radius = std::abs(Get().Radius) * scale[scale.maxAxis()];
    p_place.Shape = std::make_unique<btSphereShape>(p_place.Radius);
}

template <>
void ColliderWith<CapsuleColliderSettings>::Build(ColliderPlace& p_place, Vector3 p_scale) const {
    const btVector3 scale = ToBullet(p_scale).absolute();
    p_place.Center = Get().Center;
    p_place.Radius = std::abs(Get().Radius) * std::max(scale.x(), scale.z());
    // Bullet wants the length between the centers of the two end balls. Height 2 and radius 0.5 at
    // scale (1, 2, 1) give 4 - 1 = 3; a capsule wider than high becomes a ball.
    const float between = std::max(Get().Height * scale.y() - 2 * p_place.Radius, 0.f);
    p_place.Shape = std::make_unique<btCapsuleShape>(p_place.Radius, between);
}

template <>
void ColliderWith<MeshColliderSettings>::Build(ColliderPlace& p_place, Vector3 p_scale) const {
    if (!Get().Mesh) return;
    const Engine::Mesh& mesh = *Get().Mesh;
    if (!IsWhole(mesh))
        return WriteLog(ELogLevel::Error, "MeshCollider: no triangles, or indices of missing vertices", &Owner());
    // A mesh may have no thickness along an axis, but the scale must not divide by zero.
    const auto size = [](float p_part) { return std::abs(p_part) < 1e-6f ? 1e-6f : p_part; };
    p_place.Scale = {size(p_scale.X), size(p_scale.Y), size(p_scale.Z)};
    if (!Get().IsConvex) {
        // The scaled shape only refers to these triangles, so the place has to hold them as long
        // as the shape.
        p_place.Triangles = MeshTriangles::Of(Get().Mesh);
        p_place.Shape =
            std::make_unique<btScaledBvhTriangleMeshShape>(&p_place.Triangles->Shape, ToBullet(p_place.Scale));
        return;
    }
    auto hull = std::make_unique<btConvexHullShape>(&mesh.Vertices[0].X, static_cast<int>(mesh.Vertices.size()),
                                                    sizeof(Vector3));
    hull->optimizeConvexHull();
    hull->setLocalScaling(ToBullet(p_place.Scale));
    p_place.Shape = std::move(hull);
}

}
