// What physics worlds, colliders and bodies know of each other in Bullet's terms. For the sources of engine/physics/.
#pragma once
#include <btBulletDynamicsCommon.h>

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "engine/physics/Collider.h"
#include "engine/physics/Contacts.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/physics/RigidBody.h"

namespace Drovix::Engine {

inline btVector3 ToBullet(Vector3 p_vector) { return {p_vector.X, p_vector.Y, p_vector.Z}; }
inline btQuaternion ToBullet(Quaternion p_rotation) { return {p_rotation.X, p_rotation.Y, p_rotation.Z, p_rotation.W}; }
inline Vector3 FromBullet(const btVector3& p_vector) { return {p_vector.x(), p_vector.y(), p_vector.z()}; }
inline Quaternion FromBullet(const btQuaternion& p_rotation) {
    return {p_rotation.x(), p_rotation.y(), p_rotation.z(), p_rotation.w()};
}

struct MeshTriangles;

/// A collider in its world. All convex shapes are a core, whose surface Bullet knows without any margin, and what lies
/// within a radius around it: a point for a sphere, a line for a capsule.
struct ColliderPlace : InPool {
    explicit ColliderPlace(Collider& p_collider) : Self{&p_collider} {}

    std::array<Collider*, 1> Self;
    std::unique_ptr<btCollisionShape> Shape;
    float Radius = 0;
    std::shared_ptr<MeshTriangles> Triangles;  // of a mesh that is not convex
    Vector3 Center;                            // in the frame of its object
    Vector3 Scale;
    btTransform Pose;  // in the world

    std::unique_ptr<btCollisionObject> Alone;  // none when it is part of a rigid body
    RigidBody* Body = nullptr;
    btTransform InObject;  // of the body, as it was assembled

    const btConvexShape& Core() const { return static_cast<const btConvexShape&>(*Shape); }
};

/// A rigid body in its world.
struct BodyPlace {
    std::unique_ptr<btCompoundShape> Compound;  // of several colliders, or of none
    std::unique_ptr<btRigidBody> Body;
    btTransform Frame;                 // of the body in that of its object, which is turned but not scaled
    std::vector<Collider*> Colliders;  // in the order of the parts of its shape
    bool IsAssembled = false;
};

/// Who may meet whom: bits for Bullet's broad phase, so that the thousands that never move make no pairs.
enum EGroup : int { STILL = 1, MOVING = 2, DYNAMIC = 4, STILL_TRIGGER = 8, MOVING_TRIGGER = 16 };

struct PhysicsWorld::State {
    State();

    btDefaultCollisionConfiguration Configuration;
    btCollisionDispatcher Dispatcher{&Configuration};
    btDbvtBroadphase Broadphase;
    btSequentialImpulseConstraintSolver Solver;
    btDiscreteDynamicsWorld World{&Dispatcher, &Broadphase, &Solver, &Configuration};

    std::vector<APhysical*> Changed;  // with holes
    std::vector<RigidBody*> Bodies;
    std::vector<RigidBody*> Disassembled;
    ContactList Contacts;

    void Add(btCollisionObject& p_object, EGroup p_group);
    void Remove(btCollisionObject& p_object);
    /// The colliders of what Bullet's world holds.
    static std::span<Collider* const> CollidersOf(const btCollisionObject& p_object);
    static const ColliderPlace& PlaceOf(const Collider& p_collider) { return *p_collider.m_place; }
};

}
