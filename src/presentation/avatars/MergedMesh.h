// Merges a body and all its items into one skinned mesh.
#pragma once
#include <span>

#include "engine/render/MeshRenderers.h"
#include "presentation/avatars/Bones.h"

namespace Drovix::Avatars {

/// An item's share of the mesh.
struct Mergeable {
    std::string Name;
    std::shared_ptr<const Engine::RenderMesh> Mesh;
    std::shared_ptr<Engine::Material> Material;
};

namespace AvatarUtility {

/// Turns "body.Big Nose" into "Big_Nose".
std::string ProcessDeformableKey(std::string_view p_blendShape);

/// The renderer keeps its bones and materials, and each item is added as a sub-mesh. The blend shapes keep their order,
/// and get their keys as names. Each also moves the items, by the first shape of an item whose name contains the key.
/// Items without a mesh or bones are left out. A bone that the body doesn't have is replaced by the body's first bone.
void MergeSkinnedMesh(Engine::SkinnedMeshRenderer& p_body, const Skeleton& p_skeleton,
                      std::span<const Mergeable> p_items);

}

}
