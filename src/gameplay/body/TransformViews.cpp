/*
 * Carries the places and rotations of entities to their engine objects whenever the components
 * change. Each view first announces the move to ShownPoses and then sets the transform.
 * PositionView and RotationView ignore changes while they are disabled, and fetch the current
 * value when they are enabled.
 */
#include "gameplay/body/TransformViews.h"

#include "core/views/Listed.h"
#include "engine/ShownPoses.h"

namespace Drovix::Transforms {

void PositionView::OnChanged(GameEntity&, const Position& p_position) {
    if (!IsEnabled()) return;
    Engine::ShownPoses::WillMove(Owner());
    Owner().SetLocalPosition(p_position.Value);
}

void PositionView::OnEnable() {
    // Catches up on a change that OnChanged dropped in the meantime. A view that isn't linked yet
    // has no entity to ask.
    if (IsLinked() && Entity().Has<Position>()) OnChanged(Entity(), *Entity().Share<Position>());
}

void RotationView::OnChanged(GameEntity&, const Rotation& p_rotation) {
    if (!IsEnabled()) return;
    Engine::ShownPoses::WillMove(Owner());
    Owner().SetLocalRotation(p_rotation.Value);
}

void RotationView::OnEnable() {
    if (IsLinked() && Entity().Has<Rotation>()) OnChanged(Entity(), *Entity().Share<Rotation>());
}

/// The axes whose value stays 0.
struct LockedAxes {
    bool LockX = false;
    bool LockY = false;
    bool LockZ = false;
};
FIELDS(LockedAxes, LockX, LockY, LockZ)

struct LimitedRotationView final : Engine::ComponentWith<LockedAxes, Views::ReactiveObjectView<GameEntity, Rotation>> {
    void OnChanged(GameEntity&, const Rotation& p_rotation) override {
        const LockedAxes& axes = Get();
        const Vector3 angles = p_rotation.Value.EulerAngles();
        Engine::ShownPoses::WillMove(Owner());
        // With only LockY set, angles of (10, 90, 0) become (10, 0, 0). The entity's Rotation
        // keeps all three.
        Owner().SetLocalRotation(
            Quaternion::FromEuler({axes.LockX ? 0 : angles.X, axes.LockY ? 0 : angles.Y, axes.LockZ ? 0 : angles.Z}));
    }
};

/// Turns the object's forward axis.
struct DirectionView final : Views::ReactiveObjectView<GameEntity, Direction> {
    void OnChanged(GameEntity&, const Direction& p_direction) override {
        Engine::ShownPoses::WillMove(Owner());
        // A direction is set in world space, so a turned parent doesn't turn it further.
        Owner().SetWorldRotation(Quaternion::LookRotation(p_direction.Value));
    }
};

}

LISTED(Transforms::PositionView)
LISTED(Transforms::RotationView)
LISTED(Transforms::LimitedRotationView)
LISTED(Transforms::DirectionView)
LISTED(Transforms::GameParentView)
