#include "gameplay/body/TransformViews.h"

#include "core/components/ViewComponents.h"
#include "core/views/Listed.h"
#include "core/views/ViewsManager.h"

namespace Drovix::Transforms {

void PositionView::OnChanged(GameEntity&, const Position& p_position) {
    if (IsEnabled()) Owner().SetLocalPosition(p_position.Value);
}

void PositionView::OnEnable() {
    if (IsLinked() && Entity().Has<Position>()) OnChanged(Entity(), *Entity().Share<Position>());
}

void RotationView::OnChanged(GameEntity&, const Rotation& p_rotation) {
    if (IsEnabled()) Owner().SetLocalRotation(p_rotation.Value);
}

void RotationView::OnEnable() {
    if (IsLinked() && Entity().Has<Rotation>()) OnChanged(Entity(), *Entity().Share<Rotation>());
}

/// Axes that stay at 0.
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
        Owner().SetLocalRotation(
            Quaternion::FromEuler({axes.LockX ? 0 : angles.X, axes.LockY ? 0 : angles.Y, axes.LockZ ? 0 : angles.Z}));
    }
};

/// Turns the object's forward axis.
struct DirectionView final : Views::ReactiveObjectView<GameEntity, Direction> {
    void OnChanged(GameEntity&, const Direction& p_direction) override {
        Owner().SetWorldRotation(Quaternion::LookRotation(p_direction.Value));
    }
};

void GameParentView::OnChanged(GameEntity& p_entity, const Parent& p_parent) {
    if (!IsEnabled()) return;
    if (p_parent.Id == 0) return OnRemoved(p_entity, {});
    m_waiting.Stop();
    m_waiting = Engine::StartRoutine(PutBelow(p_parent.Id));
}

void GameParentView::OnRemoved(GameEntity& p_entity, Removed<Parent>) {
    if (!IsEnabled()) return;
    m_waiting.Stop();
    const auto* view = p_entity.TryGet<Views::ViewPrefabInstance>();
    Owner().SetParent(view && view->Prefab ? &Role().Views->GetPrefabParent(*view->Prefab) : nullptr);
}

void GameParentView::OnEnable() {
    if (!IsLinked()) return;
    if (Entity().Has<Parent>())
        OnChanged(Entity(), *Entity().Share<Parent>());
    else
        OnRemoved(Entity(), {});
}

Engine::Routine GameParentView::PutBelow(uint32_t p_parent) {
    // Looked up each time: the parent may be destroyed and come back while its child waits.
    while (!ObjectOf(p_parent)) co_await Engine::NextFrame();
    Owner().SetParent(ObjectOf(p_parent), EParentingMode::KeepLocalValues);
}

Engine::Object* GameParentView::ObjectOf(uint32_t p_entity) const {
    const GameEntity* entity = Role().game.Find<Indices::Id>(p_entity);
    const auto* view = entity ? entity->TryGet<Views::ViewPrefabInstance>() : nullptr;
    return view ? view->Instance.Get() : nullptr;
}

}

LISTED(Transforms::PositionView)
LISTED(Transforms::RotationView)
LISTED(Transforms::LimitedRotationView)
LISTED(Transforms::DirectionView)
LISTED(Transforms::GameParentView)
