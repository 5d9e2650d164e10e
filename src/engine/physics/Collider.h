// Shapes that physics queries hit and that rigid bodies and character controllers bump into.
#pragma once
#include <cstdint>
#include <memory>

#include "engine/physics/APhysical.h"
#include "engine/physics/Mesh.h"

namespace Drovix::Engine {

class RigidBody;
struct ColliderPlace;

/// A collider follows its object and takes on the object's scale. The solid colliders on a rigid body's object and
/// below make the shape of that body.
class Collider : public APhysical {
public:
    Collider();
    ~Collider() override;

    /// A trigger stops nobody: it only reports what it touches.
    virtual bool IsTrigger() const = 0;
    virtual void SetTrigger(bool p_isTrigger) = 0;
    /// The rigid body on the collider's object or nearest above it, or null.
    RigidBody* Body() const { return BodyOf(Owner()); }
    /// A box around the shape, as the last query or step saw it. Empty outside of a world.
    Bounds WorldBounds() const;
    uint64_t Number() const { return m_number; }  ///< in order of creation

protected:
    /// Makes the shape at that scale, if there is one. For engine/physics only.
    virtual void Build(ColliderPlace& p_place, Vector3 p_scale) const = 0;

private:
    friend class ContactList;
    friend class PhysicsWorld;
    friend class RigidBody;
    void Update() override;
    void Leave() override;
    void LeaveWorld() override;
    void Enter();
    void Follow();

    std::unique_ptr<ColliderPlace> m_place;  // null outside of the world
    uint64_t m_number;
    uint32_t m_touches = 0;  // how many pairs that touch have this collider in them
};

template <class TSettings>
class ColliderWith : public ComponentWith<TSettings, Collider> {
public:
    using ComponentWith<TSettings, Collider>::ComponentWith;

    bool IsTrigger() const final { return this->Get().IsTrigger; }
    void SetTrigger(bool p_isTrigger) final {
        if (p_isTrigger == IsTrigger()) return;
        TSettings settings = this->Get();
        settings.IsTrigger = p_isTrigger;
        this->Set(std::move(settings));
    }

protected:
    void OnSet() final { this->Replace(); }
    void Build(ColliderPlace& p_place, Vector3 p_scale) const final;
};

struct BoxColliderSettings {
    Vector3 Center;
    Vector3 Size = ONE;
    bool IsTrigger = false;
};
FIELDS(BoxColliderSettings, Center, Size, IsTrigger)

struct SphereColliderSettings {
    Vector3 Center;
    float Radius = 0.5f;
    bool IsTrigger = false;
};
FIELDS(SphereColliderSettings, Center, Radius, IsTrigger)

/// The capsule is upright: its line lies along the y axis of the object.
struct CapsuleColliderSettings {
    Vector3 Center;
    float Radius = 0.5f;
    float Height = 2;  ///< from end to end
    bool IsTrigger = false;
};
FIELDS(CapsuleColliderSettings, Center, Radius, Height, IsTrigger)

struct MeshColliderSettings {
    std::shared_ptr<const Engine::Mesh> Mesh;  ///< without a mesh the collider has no shape
    /// True for a shape that is filled and has no dents and holes. A dynamic rigid body needs that: other meshes have
    /// no inside.
    bool IsConvex = false;
    bool IsTrigger = false;
};
FIELDS(MeshColliderSettings, Mesh, IsConvex, IsTrigger)

template <>
void ColliderWith<BoxColliderSettings>::Build(ColliderPlace& p_place, Vector3 p_scale) const;
template <>
void ColliderWith<SphereColliderSettings>::Build(ColliderPlace& p_place, Vector3 p_scale) const;
template <>
void ColliderWith<CapsuleColliderSettings>::Build(ColliderPlace& p_place, Vector3 p_scale) const;
template <>
void ColliderWith<MeshColliderSettings>::Build(ColliderPlace& p_place, Vector3 p_scale) const;

class BoxCollider final : public ColliderWith<BoxColliderSettings> {
    using ColliderWith::ColliderWith;
};
class SphereCollider final : public ColliderWith<SphereColliderSettings> {
    using ColliderWith::ColliderWith;
};
class CapsuleCollider final : public ColliderWith<CapsuleColliderSettings> {
    using ColliderWith::ColliderWith;
};
class MeshCollider final : public ColliderWith<MeshColliderSettings> {
    using ColliderWith::ColliderWith;
};

}
