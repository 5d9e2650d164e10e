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
    /// Moved by its object only, but pushes others away.
    bool IsKinematic = false;
    float Mass = 1;
    float Drag = 0;  ///< share of the velocity that it loses in a second
    float AngularDrag = 0.05f;
    bool UseGravity = true;
    Axes FreezePosition;  ///< of the world
    Axes FreezeRotation;
};
FIELDS(RigidBodySettings, IsKinematic, Mass, Drag, AngularDrag, UseGravity, FreezePosition, FreezeRotation)

/// Each step of its world moves the object of a dynamic body. Moving that object moves the body, which keeps its
/// velocity; disabling it ends its velocity. Its shape is made of the solid colliders on its object and below it;
/// without any it falls through all.
class RigidBody final : public ComponentWith<RigidBodySettings, APhysical> {
public:
    RigidBody();
    explicit RigidBody(RigidBodySettings p_settings);
    ~RigidBody() override;

    bool IsKinematic() const { return Get().IsKinematic; }
    /// Either way it is at rest then.
    void SetKinematic(bool p_isKinematic);

    /// Of its centre of mass, in metres a second. Zero when kinematic.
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
    /// Its shape or its settings are old: Assemble comes before the next query.
    void Disassemble();
    void Assemble();
    void Compose();
    void ApplySettings();
    /// Disassembles when that part of its shape has moved in the frame of its object.
    void CheckPart(const ColliderPlace& p_place);
    void Follow();
    /// After a step.
    void MoveObject();

    std::unique_ptr<BodyPlace> m_place;  // none outside of the world
    Vector3 m_velocity;
    Vector3 m_angularVelocity;
};

}
