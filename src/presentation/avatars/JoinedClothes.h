#pragma once
#include <memory>
#include <optional>
#include <span>

#include "engine/render/Material.h"
#include "engine/render/RenderMesh.h"

namespace Drovix::Avatars {

/// Gives a merged mesh one more part, which has all clothes in one piece, with their dyes in the vertices. Then an
/// avatar takes two draw calls, whatever it wears. The materials are those of the sub-meshes behind the body's. None
/// when one of them does more than to dye.
std::optional<Engine::SubMesh> JoinClothes(Engine::RenderMesh& p_merged,
                                           std::span<const std::shared_ptr<Engine::Material>> p_materials,
                                           const Engine::Material& p_clothing);

}
