#include "gameplay/body/PlayerShape.h"

#include <algorithm>

#include "core/math/Vectors.h"
#include "data/avatars/Animation.h"
#include "data/body/Physics.h"
#include "data/body/PlayerController.h"

namespace Drovix::Controls {

/// Others step over a player who lies on the ground. They don't push it away.
static LayerMask ObstaclesOf(const Physics::LayersConfigComponent* p_layers, const GameEntity& p_player) {
    using namespace Avatars::Animation;
    const bool isLying = p_player.GetOrDefault<AvatarPose>().Current == EPose::LyingDown;
    return p_layers && isLying ? p_layers->ObstacleLayers : LayerMask{-1};
}

Engine::CharacterControllerSettings ShapeOf(Contexts& p_role, const GameEntity& p_player, float p_radius,
                                            float p_height) {
    const PlayerController& settings = p_player.Get<PlayerController>();
    const auto* layers = p_role.config.TryUnique<Physics::LayersConfigComponent>();
    // In every pose the shape stands on the feet, and its skin is inside the collider. It can't have the shape of a
    // lying player: that capsule is flat and reaches behind the player, so it would lift the body, or push it out of a
    // wall.
    const float height = std::max(p_height - 2 * settings.SkinWidth, 2 * p_radius);
    return {settings.SlopeLimit, settings.StepOffset, settings.SkinWidth, settings.MinMoveDistance,
            UP * (settings.SkinWidth + height / 2), p_radius, height, ObstaclesOf(layers, p_player),
            // Otherwise, a wave of minions would carry a player who stands in the lane to the enemy. Turrets and cores
            // are on the layer of players, and do push: nobody may get inside them.
            layers ? layers->PushingLayers : LayerMask{-1}};
}

}
