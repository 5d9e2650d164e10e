// State that physics worlds, colliders and bodies share with each other, in Bullet's types. For the sources of
// engine/physics/.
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

/// A collider in its world. Each convex shape is a core and all that lies within a radius around it. Bullet knows the
/// core without any margin; a sphere's core is a point, a capsule's is a line.
struct ColliderPlace : InPool {
    explicit ColliderPlace(Collider& p_collider) : Self{&p_collider} {}

    std::array<Collider*, 1> Self;
    std::unique_ptr<btCollisionShape> Shape;
    float Radius = 0;
    std::shared_ptr<MeshTriangles> Triangles;  // only for a mesh that is not convex
    Vector3 Center;                            // in the frame of its object
    Vector3 Scale;
    btTransform Pose;  // in the world

    std::unique_ptr<btCollisionObject> Alone;  // null for a part of a rigid body
    RigidBody* Body = nullptr;
    btTransform InObject;  // place in the body's object when the body was assembled

    const btConvexShape& Core() const { return static_cast<const btConvexShape&>(*Shape); }
};

/// A rigid body in its world.
struct BodyPlace {
    std::unique_ptr<btCompoundShape> Compound;  // null for a body with one collider
    std::unique_ptr<btRigidBody> Body;
    btTransform Frame;                 // the body's place in the frame of its object, without the scale
    std::vector<Collider*> Colliders;  // in the order in which they make up the shape
    bool IsAssembled = false;
};

/// Groups say which colliders may meet. They are bits for Bullet's broad phase: thousands of colliders never move, and
/// must make no pairs.
enum EGroup : int { STILL = 1, MOVING = 2, DYNAMIC = 4, STILL_TRIGGER = 8, MOVING_TRIGGER = 16 };

/// Finds the pairs that may touch. Each of them has a dynamic body or a trigger in it, and there are few of these.
/// Bullet would compare everything that has moved with everything else, which takes long in a crowd.
class PairFinder final : public btDbvtBroadphase {
public:
    PairFinder() {
        m_deferedcollide = true;  // pairs are needed only in a step
        // Bullet makes the box of something that moves longer by half, towards where it goes. So a walker stays in its
        // box for some ticks, and the tree of boxes stays as it is.
        m_prediction = 1;
    }

    void Add(const btCollisionObject& p_feeler) { m_feelers.push_back(&p_feeler); }
    void Remove(const btCollisionObject& p_feeler) { std::erase(m_feelers, &p_feeler); }
    void calculateOverlappingPairs(btDispatcher* p_dispatcher) override;

private:
    std::vector<const btCollisionObject*> m_feelers;  // dynamic bodies and triggers
    uint32_t m_steps = 0;
};

class BulletWorld final : public btDiscreteDynamicsWorld {
public:
    using btDiscreteDynamicsWorld::btDiscreteDynamicsWorld;
    /// A step of a world without bodies. Nothing moves by itself there, but triggers may be touched.
    void StepWithoutBodies();
    /// Colliders without a body have updated their boxes already, when they moved.
    void updateAabbs() override;
};

struct PhysicsWorld::State {
    State();
    /// Bullet takes more memory when these pools are empty. With its own sizes, each world would need 4 MB.
    static btDefaultCollisionConstructionInfo PoolSizes() {
        btDefaultCollisionConstructionInfo sizes;
        sizes.m_defaultMaxPersistentManifoldPoolSize = sizes.m_defaultMaxCollisionAlgorithmPoolSize = 128;
        return sizes;
    }

    btDefaultCollisionConfiguration Configuration{PoolSizes()};
    btCollisionDispatcher Dispatcher{&Configuration};
    PairFinder Broadphase;
    btSequentialImpulseConstraintSolver Solver;
    BulletWorld World{&Dispatcher, &Broadphase, &Solver, &Configuration};

    std::vector<APhysical*> Changed;  // may hold nulls
    std::vector<RigidBody*> Bodies;
    std::vector<RigidBody*> Disassembled;
    ContactList Contacts;

    void Add(btCollisionObject& p_object, EGroup p_group);
    void Remove(btCollisionObject& p_object);
    /// The colliders that belong to an object of Bullet's world.
    static std::span<Collider* const> CollidersOf(const btCollisionObject& p_object);
    static const ColliderPlace& PlaceOf(const Collider& p_collider) { return *p_collider.m_place; }
};

}
