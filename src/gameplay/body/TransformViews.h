// Scene objects that stand where their entity is. Poses are local on both sides: GameParentView puts an object below
// that of the entity's parent. While somebody else places the object, as a hand does with what it holds, the views of
// position, rotation and parent are switched off; they catch up when they are on again.
#pragma once
#include "core/components/Components.h"
#include "core/views/ObjectView.h"
#include "data/body/Transforms.h"
#include "engine/Component.h"
#include "engine/Routine.h"

namespace Drovix::Transforms {

class PositionView : public Views::ReactiveObjectView<GameEntity, Position> {
protected:
    void OnChanged(GameEntity& p_entity, const Position& p_position) override;
    void OnEnable() override;
};

class RotationView : public Views::ReactiveObjectView<GameEntity, Rotation> {
protected:
    void OnChanged(GameEntity& p_entity, const Rotation& p_rotation) override;
    void OnEnable() override;
};

/// Waits for the parent's object as long as it takes: the parent may arrive later than its children.
class GameParentView final : public Views::ReactiveObjectView<GameEntity, Parent> {
    void OnChanged(GameEntity& p_entity, const Parent& p_parent) override;
    void OnRemoved(GameEntity& p_entity, Removed<Parent>) override;
    void OnEnable() override;
    void OnDisable() override { m_waiting.Stop(); }
    void OnUnlinked() override { m_waiting.Stop(); }

    Engine::Routine PutBelow(uint32_t p_parent);
    Engine::Object* ObjectOf(uint32_t p_entity) const;

    Engine::RunningRoutine m_waiting;
};

}
