#pragma once
#include "engine/art/Landscape.h"
#include "engine/art/Model.h"
#include "engine/render/Pixels.h"

namespace Drovix::GD {

/// Draws an area of a landscape from straight above, north up, from the meshes that the game shows. It needs no device.
/// The land beyond the rim is darker. Throws an ArtError.
Engine::Pixels DrawMap(const Engine::Landscape& p_land, const Engine::ArtLibrary& p_library, Rect p_area,
                       int32_t p_size);

}
