// A body and all that it wears as one skinned mesh.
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

/// "body.Big Nose" is "Big_Nose".
std::string ProcessDeformableKey(std::string_view p_blendShape);

/// The renderer keeps its bones and the materials that it has; the items follow as sub-meshes of their own. Its blend
/// shapes keep their order, are named by their keys, and move each item by the first shape whose name has that key in
/// it. An item without mesh or bones is left out; a bone that the body lacks becomes its first one.
void MergeSkinnedMesh(Engine::SkinnedMeshRenderer& p_body, const Skeleton& p_skeleton,
                      std::span<const Mergeable> p_items);

}

}
