#pragma once
#include <vector>

#include "engine/physics/PhysicsWorld.h"

namespace Drovix::Engine {

/// The bounds of the solid things in a box. A terrain's collider is hundreds of rocks and trees: each counts alone.
std::vector<Bounds> ObstaclesIn(PhysicsWorld& p_world, const Bounds& p_box, LayerMask p_layers);

}
