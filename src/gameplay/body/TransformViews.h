// Scene objects that stand where their entity is. Poses are local on both sides: GameParentView puts an object below
// that of the entity's parent. While somebody else places the object, as a hand does with what it holds, the views of
// position, rotation and parent are switched off; they catch up when they are on again.
#pragma once
#include "core/views/ObjectView.h"
#include "core/views/ParentView.h"
#include "data/body/Transforms.h"
#include "engine/Component.h"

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

class GameParentView final : public Views::AParentView<GameEntity> {};

}
