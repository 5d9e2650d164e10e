/*
 * Ties an engine object to a Bullet body and carries motion both ways. Update creates the body or,
 * once it is assembled, hands the object's pose to Bullet; MoveObject brings the result of a step
 * back. Changes to colliders or settings take the body out of Bullet's world and queue it in
 * Disassembled, and Assemble later rebuilds shape, mass and flags and puts it back. The velocities
 * are also kept here, so they outlast such a rebuild and can be set before there is a body.
 */
#include "engine/physics/RigidBody.h"

#include <algorithm>

#include "engine/Object.h"
#include "engine/physics/WorldState.h"

namespace Drovix::Engine {

RigidBody::RigidBody() = default;
RigidBody::RigidBody(RigidBodySettings p_settings) : ComponentWith(std::move(p_settings)) {}
RigidBody::~RigidBody() = default;

void RigidBody::SetKinematic(bool p_isKinematic) {
    if (p_isKinematic == IsKinematic()) return;
    RigidBodySettings settings = Get();
    settings.IsKinematic = p_isKinematic;
    Set(std::move(settings));
}

static Vector3 FreeAxes(Axes p_frozen) {
    return {p_frozen.X ? 0.f : 1.f, p_frozen.Y ? 0.f : 1.f, p_frozen.Z ? 0.f : 1.f};
}

void RigidBody::SetVelocity(Vector3 p_velocity) {
    // The factor is 0 on a frozen axis and 1 elsewhere: (3, 4, 5) with Y frozen becomes (3, 0, 5).
    m_velocity = IsKinematic() ? Vector3() : Scale(p_velocity, FreeAxes(Get().FreezePosition));
    if (m_place) m_place->Body->setLinearVelocity(ToBullet(m_velocity));
}

void RigidBody::SetAngularVelocity(Vector3 p_velocity) {
    m_angularVelocity = IsKinematic() ? Vector3() : Scale(p_velocity, FreeAxes(Get().FreezeRotation));
    if (m_place) m_place->Body->setAngularVelocity(ToBullet(m_angularVelocity));
}

void RigidBody::OnEnable() {
    APhysical::OnEnable();
    for (Collider* collider : Owner().FindAllBelow<Collider>(ESearch::All)) collider->Replace();
}

void RigidBody::OnDisable() {
    APhysical::OnDisable();
    m_velocity = m_angularVelocity = {};
}

void RigidBody::OnSet() {
    // Passing the old velocities through the setters again drops what the new settings forbid:
    // motion along axes frozen just now, or all of it for a kinematic body.
    SetVelocity(m_velocity);
    SetAngularVelocity(m_angularVelocity);
    Disassemble();
}

void RigidBody::Update() {
    if (!m_place)
        Enter();
    else if (m_place->IsAssembled)
        Follow();
}

void RigidBody::Enter() {
    m_place = std::make_unique<BodyPlace>();
    // Mass and shape are placeholders until Assemble, which sets both before the body is added to
    // Bullet's world.
    m_place->Body = std::make_unique<btRigidBody>(0, nullptr, nullptr);
    m_place->Body->setUserPointer(this);
    m_place->Body->setUserIndex(1);
    m_place->Body->setActivationState(DISABLE_DEACTIVATION);
    World().m_state->Bodies.push_back(this);
    // Queued by hand, because Disassemble returns early for a body that was not assembled yet.
    World().m_state->Disassembled.push_back(this);
}

void RigidBody::Leave() {
    if (!m_place) return;
    PhysicsWorld::State& state = *World().m_state;
    // This must come before the erasing below, since it puts the body into Disassembled once more.
    Disassemble();
    std::erase(state.Bodies, this);
    std::erase(state.Disassembled, this);
    // The body's colliders stay in the world without it.
    const std::vector<Collider*> colliders = m_place->Colliders;
    // The loop walks a copy, because Release erases from the list in m_place. Release also uses
    // m_place without a check, so that is cleared last.
    for (Collider* collider : colliders) collider->Replace();
    m_place = nullptr;
}

void RigidBody::Join(Collider& p_collider) {
    // A collider may join before the first Update of the body.
    if (!m_place) Enter();
    Disassemble();
    p_collider.m_place->Body = this;
    m_place->Colliders.push_back(&p_collider);
}

void RigidBody::Release(Collider& p_collider) {
    // Bullet's shape points to the collider's shape without owning it, so the body leaves Bullet's
    // world before the collider is let go.
    Disassemble();
    std::erase(m_place->Colliders, &p_collider);
}

void RigidBody::Disassemble() {
    // Several changes in a row queue the body once, as the first of them clears IsAssembled.
    if (!m_place || !m_place->IsAssembled) return;
    m_place->IsAssembled = false;
    World().m_state->Remove(*m_place->Body);
    World().m_state->Disassembled.push_back(this);
}

static btTransform PoseOf(const Object& p_object) {
    return btTransform(ToBullet(p_object.WorldRotation()), ToBullet(p_object.WorldPosition()));
}

void RigidBody::CheckPart(const ColliderPlace& p_place) {
    if (!m_place->IsAssembled) return;
    // When object and collider move together, this relative pose stays the same and the shape is
    // kept. The limits are 1 mm, as 1e-6 is a squared length, and about half a degree. The dot
    // product is taken without its sign because q and -q are the same rotation.
    const btTransform now = PoseOf(Owner()).inverseTimes(p_place.Pose);
    // Far from the origin of the world, rounding moves parts by a fraction of a millimetre.
    const bool isSame = (now.getOrigin() - p_place.InObject.getOrigin()).length2() < 1e-6f &&
                        std::abs(now.getRotation().dot(p_place.InObject.getRotation())) > 0.99999f;
    if (!isSame) Disassemble();
}

void RigidBody::Assemble() {
    const btTransform object = PoseOf(Owner());
    for (const Collider* collider : m_place->Colliders)
        collider->m_place->InObject = object.inverseTimes(collider->m_place->Pose);
    // Bullet looks ahead for fast bodies only when their shape is one convex collider.
    if (m_place->Colliders.size() == 1) {
        const ColliderPlace& only = *m_place->Colliders[0]->m_place;
        m_place->Frame = only.InObject;
        // The body gets its new shape before the old compound is freed, so it never points to a
        // dead one. Compose keeps the same order.
        m_place->Body->setCollisionShape(only.Shape.get());
        m_place->Compound = nullptr;
    } else {
        Compose();
    }
    ApplySettings();
    m_place->IsAssembled = true;
    World().m_state->Add(*m_place->Body, IsKinematic() ? MOVING : DYNAMIC);
    // Follow refreshes the body's box in the broad phase, which exists only after Add.
    Follow();
    // Follow leaves the old place of a kinematic body alone. Without this line Bullet would take
    // the way from a stale place for speed, and the body would push others at its first step.
    m_place->Body->setInterpolationWorldTransform(m_place->Body->getWorldTransform());
    SetVelocity(m_velocity);
    SetAngularVelocity(m_angularVelocity);
}

void RigidBody::Compose() {
    btVector3 center(0, 0, 0);  // centre of mass
    float volume = 0;
    for (const Collider* collider : m_place->Colliders) {
        const ColliderPlace& part = *collider->m_place;
        btVector3 min, max;
        part.Shape->getAabb(part.InObject, min, max);
        const btVector3 size = max - min;
        // Parts weigh as much as their bounding boxes: volume 1 at x = 0 and volume 3 at x = 4 put
        // the centre at x = 3. The lower limit keeps a flat part from counting for nothing and the
        // sum above 0. Without colliders the centre stays at the object's origin.
        const float share = std::max(size.x() * size.y() * size.z(), 1e-9f);
        center += part.InObject.getOrigin() * share;
        volume += share;
    }
    if (volume > 0) center /= volume;
    m_place->Frame = btTransform(btMatrix3x3::getIdentity(), center);
    auto compound = std::make_unique<btCompoundShape>();
    for (const Collider* collider : m_place->Colliders)
        compound->addChildShape(m_place->Frame.inverseTimes(collider->m_place->InObject),
                                collider->m_place->Shape.get());
    m_place->Body->setCollisionShape(compound.get());
    m_place->Compound = std::move(compound);
}

void RigidBody::ApplySettings() {
    const RigidBodySettings& settings = Get();
    btRigidBody& body = *m_place->Body;
    const btCollisionShape& shape = *body.getCollisionShape();
    btVector3 min, max;
    shape.getAabb(btTransform::getIdentity(), min, max);
    const btVector3 size = max - min;

    if (settings.IsKinematic) {
        body.setMassProps(0, {0, 0, 0});
        // Setting a mass of 0 marks the body as static, so the kinematic flag is written
        // afterwards and replaces that mark.
        body.setCollisionFlags(btCollisionObject::CF_KINEMATIC_OBJECT);
    } else {
        // Bullet takes a mass of 0 for a static body, so a dynamic one keeps at least a gram.
        const float mass = std::max(settings.Mass, 1e-3f);
        btVector3 inertia(mass, mass, mass);  // any value will do without a shape
        if (!m_place->Colliders.empty() && !shape.isConcave()) shape.calculateLocalInertia(mass, inertia);
        body.setCollisionFlags(0);
        body.setMassProps(mass, inertia);
    }
    body.updateInertiaTensor();
    body.setDamping(settings.Drag, settings.AngularDrag);
    body.setLinearFactor(ToBullet(FreeAxes(settings.FreezePosition)));
    body.setAngularFactor(ToBullet(FreeAxes(settings.FreezeRotation)));
    const int flags = body.getFlags() & ~BT_DISABLE_WORLD_GRAVITY;
    body.setFlags(settings.UseGravity ? flags : flags | BT_DISABLE_WORLD_GRAVITY);
    // Clears gravity left from earlier settings. Bullet gives a body the world's gravity when it
    // is added, unless the flag above forbids it.
    body.setGravity({0, 0, 0});
    // A body that moves further than its own size in a step must not pass through a wall.
    const float smallest = size[size.minAxis()] * 0.5f;
    // A box of 1 by 2 by 0.4 m gets a threshold of 0.2 m a step and a swept sphere with a radius
    // of 0.1 m.
    body.setCcdMotionThreshold(smallest);
    body.setCcdSweptSphereRadius(smallest * 0.5f);
}

void RigidBody::Follow() {
    btRigidBody& body = *m_place->Body;
    body.setWorldTransform(PoseOf(Owner()) * m_place->Frame);
    // A kinematic body keeps its old place here: from its way since the last step Bullet works out the speed with which
    // it pushes.
    if (!IsKinematic()) body.setInterpolationWorldTransform(body.getWorldTransform());
    World().m_state->World.updateSingleAabb(&body);
}

void RigidBody::MoveObject() {
    if (IsKinematic()) return;
    const btRigidBody& body = *m_place->Body;
    m_velocity = FromBullet(body.getLinearVelocity());
    m_angularVelocity = FromBullet(body.getAngularVelocity());
    // Undoes the product in Follow: with a Frame 1 m up, an upright body at height 2.5 puts its
    // object at 1.5.
    const btTransform object = body.getWorldTransform() * m_place->Frame.inverse();
    // The body is in its new place already: moving its object must not move it again.
    m_takesPart = false;
    Owner().SetWorldRotation(FromBullet(object.getRotation()));
    Owner().SetWorldPosition(FromBullet(object.getOrigin()));
    m_takesPart = true;
    World().m_state->World.updateSingleAabb(m_place->Body.get());
}

}
