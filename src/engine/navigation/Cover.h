#pragma once
#include <vector>

#include "engine/physics/PhysicsWorld.h"

namespace Drovix::Engine {

/// The bounds of the solid things in a box. One collider of a terrain holds hundreds of rocks and trees: each of them
/// has bounds of its own here.
std::vector<Bounds> ObstaclesIn(PhysicsWorld& p_world, const Bounds& p_box, LayerMask p_layers);

}
