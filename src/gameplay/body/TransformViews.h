// Scene objects that stand where their entity is. Entity and object both have local poses: GameParentView puts an
// object below the object of the entity's parent. When something else places the object, such as the hand that holds
// it, the views of position, rotation and parent are disabled. They get the present values when they are enabled again.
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
