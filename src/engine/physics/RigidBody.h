// Objects that a physics world moves.
#pragma once
#include <memory>

#include "engine/Math.h"
#include "engine/physics/APhysical.h"

namespace Drovix::Engine {

class Collider;
struct BodyPlace;
struct ColliderPlace;

struct Axes {
    bool X = false, Y = false, Z = false;
    friend constexpr bool operator==(Axes, Axes) = default;
};
FIELDS(Axes, X, Y, Z)

struct RigidBodySettings {
    /// A kinematic body moves only with its object, but pushes others away.
    bool IsKinematic = false;
    float Mass = 1;
    float Drag = 0;  ///< share of the velocity that is lost in a second
    float AngularDrag = 0.05f;
    bool UseGravity = true;
    Axes FreezePosition;  ///< axes of the world
    Axes FreezeRotation;
};
FIELDS(RigidBodySettings, IsKinematic, Mass, Drag, AngularDrag, UseGravity, FreezePosition, FreezeRotation)

/// Each step of the physics world moves the object of a dynamic body. When other code moves that object, the body goes
/// along and keeps its velocity; disabling the body ends its velocity. Its shape is made of the solid colliders on its
/// object and below; a body without any falls through everything.
class RigidBody final : public ComponentWith<RigidBodySettings, APhysical> {
public:
    RigidBody();
    explicit RigidBody(RigidBodySettings p_settings);
    ~RigidBody() override;

    bool IsKinematic() const { return Get().IsKinematic; }
    /// The body is at rest afterwards, whatever it was before.
    void SetKinematic(bool p_isKinematic);

    /// The velocity of the centre of mass, in metres a second. Zero for a kinematic body.
    Vector3 Velocity() const { return m_velocity; }
    void SetVelocity(Vector3 p_velocity);
    Vector3 AngularVelocity() const { return m_angularVelocity; }  ///< radians a second, around each axis of the world
    void SetAngularVelocity(Vector3 p_velocity);

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnSet() override;

private:
    friend class Collider;
    friend class PhysicsWorld;
    void Update() override;
    void Leave() override;
    void Enter();
    void Join(Collider& p_collider);
    void Release(Collider& p_collider);
    /// Called when its shape or its settings are out of date: Assemble makes them anew before the next query.
    void Disassemble();
    void Assemble();
    void Compose();
    void ApplySettings();
    /// Disassembles the body when one of its colliders has moved in the frame of the body's object.
    void CheckPart(const ColliderPlace& p_place);
    void Follow();
    /// Called after each step.
    void MoveObject();

    std::unique_ptr<BodyPlace> m_place;  // null outside of the world
    Vector3 m_velocity;
    Vector3 m_angularVelocity;
};

}
