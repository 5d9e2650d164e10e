// The poses of objects. World values are computed when they are needed, and kept until the object or one above it
// moves.
#include <cmath>
#include <utility>
#include <vector>

#include "engine/MainThread.h"
#include "engine/Object.h"
#include "engine/physics/APhysical.h"

namespace Drovix::Engine {

void Object::SetLocalPosition(Vector3 p_position) {
    AssertMainThread();
    if (p_position == m_localPosition) return;
    m_localPosition = p_position;
    MarkMoved();
}

/// A rotation that is normalized already stays as it is, to the last bit. A client shows objects elsewhere between its
/// ticks, and must be able to put them back exactly, because its server doesn't do that.
static Quaternion AsRotation(Quaternion p_value) {
    return std::abs(Dot(p_value, p_value) - 1) < 1e-6f ? p_value : p_value.Normalized();
}

void Object::SetLocalRotation(Quaternion p_rotation) {
    AssertMainThread();
    if (p_rotation == m_localRotation) return;
    m_localRotation = AsRotation(p_rotation);
    MarkMoved();
}

void Object::SetLocalScale(Vector3 p_scale) {
    AssertMainThread();
    if (p_scale == m_localScale) return;
    m_localScale = p_scale;
    MarkMoved();
}

/// The objects that MarkMoved has yet to visit.
static std::vector<Object*> g_waiting;

void Object::MarkMoved() {
    // The tree is visited level by level, because the memory of the next objects arrives meanwhile: hundreds of avatars
    // move in a tick, and each has dozens of joints. A hook of a collider may move other objects. These stand behind
    // those that still wait.
    const size_t first = g_waiting.size();
    size_t next = first;
    for (Object* object = this;; object = g_waiting[next++]) {
        for (APhysical* physical : object->m_physicals) physical->Move();
        // If the pose is old already, the poses of all objects below are old too, and their colliders know that:
        // computing a pose first computes those above it. Most objects of a crowd are like that: nobody has asked for
        // them since the last move, and their memory needn't be fetched.
        if (!std::exchange(object->m_isPoseOld, true) && std::exchange(object->m_isNewBelow, false))
            for (Object* child : object->m_children) {
                __builtin_prefetch(&child->m_isPoseOld);
                __builtin_prefetch(&child->m_physicals);
                g_waiting.push_back(child);
            }
        if (next == g_waiting.size()) break;
    }
    g_waiting.resize(first);
}

void Object::UpdatePose() const {
    m_world = Matrix::From(m_localPosition, m_localRotation, m_localScale);
    m_worldRotation = m_localRotation;
    m_isScaled = m_localScale != ONE;
    if (m_parent) {
        m_world = m_parent->WorldMatrix() * m_world;
        m_worldRotation = m_parent->m_worldRotation * m_localRotation;
        m_isScaled |= m_parent->m_isScaled;
        m_parent->m_isNewBelow = true;
    }
    m_isPoseOld = false;
}

Vector3 Object::WorldScale() const {
    const Matrix& world = WorldMatrix();
    if (!m_isScaled) return ONE;
    return {Dot(world.X, m_worldRotation * RIGHT), Dot(world.Y, m_worldRotation * UP),
            Dot(world.Z, m_worldRotation * FORWARD)};
}

void Object::SetWorldPosition(Vector3 p_position) {
    SetLocalPosition(m_parent ? m_parent->WorldMatrix().Inverse().Point(p_position) : p_position);
}

void Object::SetWorldRotation(Quaternion p_rotation) {
    SetLocalRotation(m_parent ? m_parent->WorldRotation().Inverse() * p_rotation : p_rotation);
}

void Object::SetWorldScale(Vector3 p_scale) {
    SetLocalScale(ONE);
    const Vector3 above = WorldScale();
    const auto divide = [](float p_wanted, float p_above) { return p_above == 0 ? 1 : p_wanted / p_above; };
    SetLocalScale({divide(p_scale.X, above.X), divide(p_scale.Y, above.Y), divide(p_scale.Z, above.Z)});
}

}
