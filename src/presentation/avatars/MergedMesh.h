// Merges a body and all its items into one skinned mesh.
#pragma once
#include <span>

#include "data/avatars/Avatars.h"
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

/// The weight of a shape, from 0 to 1. The last one counts when several have that key.
float WeightOf(std::string_view p_key, std::span<const Custo::Deformation> p_deformations);

/// The renderer keeps its bones and materials, and each item is added as a sub-mesh. The body's blend shapes are
/// applied for good, because an avatar with other deformations gets a new body: a mesh without shapes takes half the
/// time and memory. A shape is found by its key ("Big_Nose" for "body.Big Nose"). It also moves the items, by the first
/// shape of an item whose name contains the key. Items without a mesh or bones are left out. A bone that the body
/// doesn't have is replaced by the body's first bone.
void MergeSkinnedMesh(Engine::SkinnedMeshRenderer& p_body, const Skeleton& p_skeleton,
                      std::span<const Mergeable> p_items, std::span<const Custo::Deformation> p_deformations);

}

}
