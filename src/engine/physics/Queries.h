// Finds the colliders that a query must look at. For the sources of engine/physics/.
#pragma once
#include <BulletCollision/BroadphaseCollision/btBroadphaseInterface.h>

#include "engine/physics/WorldState.h"

namespace Drovix::Engine {

/// Makes a call for each collider of the objects that Bullet's broad phase finds.
template <class TCall>
class NearColliders final : public btBroadphaseRayCallback {
public:
    explicit NearColliders(TCall& p_call) : m_call(p_call) {}

    /// Finds colliders whose boxes are hit by a box on its way. The direction has length 1.
    void FindAlong(btBroadphaseInterface& p_broadphase, const btVector3& p_origin, const btVector3& p_direction,
                   float p_length, const btVector3& p_halfSize) {
        for (int axis = 0; axis < 3; ++axis) {
            m_rayDirectionInverse[axis] = p_direction[axis] == 0 ? BT_LARGE_FLOAT : 1 / p_direction[axis];
            m_signs[axis] = m_rayDirectionInverse[axis] < 0;
        }
        m_lambda_max = p_length;
        p_broadphase.rayTest(p_origin, p_origin + p_direction * p_length, *this, -p_halfSize, p_halfSize);
    }

    void FindIn(btBroadphaseInterface& p_broadphase, const btVector3& p_center, const btVector3& p_halfSize) {
        p_broadphase.aabbTest(p_center - p_halfSize, p_center + p_halfSize, *this);
    }

    bool process(const btBroadphaseProxy* p_proxy) override {
        const auto& object = *static_cast<const btCollisionObject*>(p_proxy->m_clientObject);
        for (Collider* collider : PhysicsWorld::State::CollidersOf(object)) m_call(*collider);
        return true;
    }

private:
    TCall& m_call;
};

}
