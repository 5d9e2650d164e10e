#pragma once
#include <memory>
#include <span>
#include <vector>

#include "engine/render/Material.h"
#include "engine/render/RenderMesh.h"

namespace Drovix::Avatars {

/// The material of an item adds this to its vertices.
struct Dye {
    Drovix::Color Color = Engine::WHITE;
    float Shadows = 0;
};

/// Returns the dyes of the materials, which belong to the sub-meshes after those of the body. From then on the vertices
/// have the shadows, and the materials have none. The list is empty when one of the materials does more than dye.
std::vector<Dye> TakeDyes(std::span<const std::shared_ptr<Engine::Material>> p_materials,
                          const Engine::Material& p_clothing);

/// Gives a merged mesh one more part, which has all clothes in one piece, with their dyes in the vertices. Then an
/// avatar takes two draw calls, whatever it wears. The dyes are those of its last sub-meshes, and there is at least
/// one. Any thread.
Engine::SubMesh JoinClothes(Engine::RenderMesh& p_merged, std::span<const Dye> p_dyes);

}
