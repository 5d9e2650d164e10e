// Free bodies. The engine moves the body of an entity that is simulated here, and the entity follows; any other body is
// kinematic and follows the entity.
#include "gameplay/body/Rigidbodies.h"

#include "core/collections/Average.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "core/views/WorldTransformComputer.h"
#include "engine/Part.h"
#include "engine/ShownPoses.h"
#include "engine/physics/RigidBody.h"
#include "gameplay/body/TransformViews.h"

namespace Drovix::Physics {

using Networking::Snapshots::Authority;
using Transforms::Position;
using Transforms::Rotation;

// Chooses before each physics step who leads, and carries the velocities across. PhysicsUpdate
// sets the body free or kinematic, OnChanged hands the component's velocities to a free body, and
// PostPhysicsUpdate writes the results of the step back to the component.
class RigidbodyView final : public Views::ReactiveObjectView<GameEntity, Rigidbody>,
                            public Views::IPhysicsListener,
                            public Views::IPostPhysicsListener {
    void OnChanged(GameEntity&, const Rigidbody& p_body) override {
        // Velocities that arrive while the body is kinematic stay in the component. PhysicsUpdate
        // calls this method again when the body becomes free.
        if (!m_rigidbody || m_rigidbody->IsKinematic()) return;
        m_rigidbody->SetVelocity(p_body.Velocity);
        m_rigidbody->SetAngularVelocity(p_body.AngularVelocity);
    }

    void PhysicsUpdate() override {
        Engine::ShownPoses::WillMove(Owner());
        const auto* body = Entity().TryGet<Rigidbody>();
        // Without the component, or without authority here, the entity leads and the body must
        // follow.
        const bool isKinematic = !body || body->IsKinematic || !Entity().Is<Authority>();
        if (!m_rigidbody || m_rigidbody->IsKinematic() == isKinematic) return;
        m_rigidbody->SetKinematic(isKinematic);
        // This has to come after SetKinematic, because OnChanged does nothing for a kinematic
        // body.
        if (!isKinematic) OnChanged(Entity(), *body);
    }

    void PostPhysicsUpdate() override {
        const auto* body = Entity().TryGet<Rigidbody>();
        if (!m_rigidbody || !body || !Entity().Is<Authority>()) return;
        if (!m_rigidbody->IsKinematic()) {
            const Vector3 velocity = m_rigidbody->Velocity();
            // The component still holds the velocity from before this step, so it must be read
            // before Replace. A change from 2 to 5 along an axis in a tick of 0.05 s gives 60.
            // RigidbodyMemberMover swings members by this value.
            const Vector3 acceleration = (velocity - body->Velocity) / Role().game.Unique<Times::Time>().Dt;
            Entity().Replace<Rigidbody>({false, velocity, m_rigidbody->AngularVelocity(), acceleration});
        } else if (!body->IsKinematic) {
            // The engine's body is kinematic although the component says otherwise. The component
            // gives way and loses its velocities and acceleration.
            Entity().Replace<Rigidbody>({true, {}, {}, {}});
        }
    }

    OptionalPart<Engine::RigidBody> m_rigidbody{*this};
};

/// When the physics doesn't move the entity, nothing is necessary here, because a body follows its object.
static bool IsMovedByPhysics(const GameEntity& p_entity, const OptionalPart<Engine::RigidBody>& p_body) {
    return p_body && !p_body->IsKinematic() && p_entity.Is<Authority>();
}

// PositionView carries Position to the object. After a step of a free body, the place goes the
// other way, as a local one, because PositionView also sets it as such.
class RigidbodyPositionView final : public Transforms::PositionView, public Views::IPostPhysicsListener {
    void PostPhysicsUpdate() override {
        if (IsMovedByPhysics(Entity(), m_rigidbody)) Entity().Replace<Position>({Owner().LocalPosition()});
    }

    OptionalPart<Engine::RigidBody> m_rigidbody{*this};
};

class RigidbodyRotationView final : public Transforms::RotationView, public Views::IPostPhysicsListener {
    void PostPhysicsUpdate() override {
        if (IsMovedByPhysics(Entity(), m_rigidbody)) Entity().Replace<Rotation>({Owner().LocalRotation()});
    }

    OptionalPart<Engine::RigidBody> m_rigidbody{*this};
};

const Rigidbody* BodyAbove(GameContext& p_game, const GameEntity& p_entity) {
    const GameEntity* entity = &p_entity;
    // The limit ends the walk even if parents form a circle. A parent that isn't found ends it
    // with null.
    for (int level = 0; level < MAX_PARENTS && entity && !entity->Has<Rigidbody>(); ++level)
        entity = p_game.Find<Indices::Id>(entity->GetOrDefault<Parent>().Id);
    // At the limit, the walk may stop at an entity without a body, so the result can still be
    // null.
    return entity ? entity->TryGet<Rigidbody>() : nullptr;
}

/// A member swings against the acceleration of the body on which it hangs.
struct RigidbodyMemberMover : DrovSystem {
    static constexpr auto Whom = AllOf<RigidbodyMember, Authority>();

    // Without a body above, the history is dropped, so that a later body doesn't start with old
    // accelerations. The first tick with a body only creates the history, and the swaying begins
    // in a later one.
    void Update(GameEntity& p_member) {
        const Rigidbody* body = BodyAbove(Game(), p_member);
        if (!body) {
            p_member.TryRemove<RigidbodyMemberRuntime>();
        } else if (!p_member.Has<RigidbodyMemberRuntime>() || !p_member.Get<RigidbodyMemberRuntime>().Accelerations) {
            // A duration of 0 ticks still needs room for one entry.
            const int32_t ticks = std::max(p_member.Get<RigidbodyMember>().SmoothingDuration.Ticks, 1);
            p_member.Replace<RigidbodyMemberRuntime>({std::make_shared<Collections::Historic<Vector3>>(ticks)});
        } else if (p_member.Has<Position>()) {
            Sway(p_member, body->Acceleration);
        }
    }

private:
    static void Sway(GameEntity& p_member, Vector3 p_acceleration) {
        const auto& curve = p_member.Get<RigidbodyMember>().TranslationForAcceleration;
        if (!curve || curve->Keys.empty()) return;
        const float limit = curve->Keys.back().Time;
        auto& history = *p_member.Get<RigidbodyMemberRuntime>().Accelerations;
        // The curve ends at its last key, so a stronger acceleration is cut to that length but
        // keeps its direction. With a last key at 20, one of 50 enters the mean as 20, and a
        // single jolt can't outweigh the other ticks.
        history.Push(p_acceleration.Length() < limit ? p_acceleration : p_acceleration.Normalized() * limit);
        const Vector3 mean = Collections::Average(history);

        const Vector3 offset = -mean.Normalized() * curve->Evaluate(mean.Length());
        const Vector3 from = p_member.Get<Position>().Value;
        // The acceleration has world axes, but Position is relative to the parent, so the offset
        // is turned into the parent's space first.
        const Vector3 to = from + WorldTransformComputer::ParentWorldToLocal(&p_member).Direction(offset);
        p_member.Replace<Position>({to});
        const Vector3 axis = Cross(from, to).Normalized();
        // The member turns around its parent's origin by the angle between its old and new place:
        // from (0, -1, 0) to (1, -1, 0), that is 45 degrees. If both lie on one line through the
        // origin, there is no axis, and the rotation stays.
        if (p_member.Has<Rotation>() && axis != Vector3{})
            p_member.Replace<Rotation>(
                {Quaternion::FromAxisAngle(axis, Angle(from, to)) * p_member.Get<Rotation>().Value});
    }
};

}

LISTED(Physics::RigidbodyView)
LISTED(Physics::RigidbodyPositionView)
LISTED(Physics::RigidbodyRotationView)
SCHEDULED(Physics::RigidbodyMemberMover)
