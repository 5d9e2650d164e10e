// Merges a body and all its items into one skinned mesh.
#pragma once
#include <exception>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "data/avatars/Avatars.h"
#include "engine/render/MeshRenderers.h"
#include "presentation/avatars/Bones.h"
#include "presentation/avatars/JoinedClothes.h"
#include "presentation/avatars/SimpleFigure.h"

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

}

/// Merges the meshes of one avatar. The work takes a millisecond, or several in a crowd, so it may be done elsewhere:
///
///     const auto merging = std::make_shared<Merging>(body, skeleton, items, deformations);
///     merging->Start();
///     while (!merging->IsDone()) co_await Engine::NextFrame();
///     merging->ShowOn(body);
///
/// The renderer keeps its bones and materials, and each item is added as a sub-mesh. The body's blend shapes are
/// applied for good, because an avatar with other deformations gets a new body: a mesh without shapes takes half the
/// time and memory. A shape is found by its key ("Big_Nose" for "body.Big Nose"). It also moves the items, by the first
/// shape of an item whose name contains the key. Items without a mesh or bones are left out. A bone that the body
/// doesn't have is replaced by the body's first bone.
class Merging : public std::enable_shared_from_this<Merging> {
public:
    Merging(Engine::SkinnedMeshRenderer& p_body, const Skeleton& p_skeleton, std::span<const Mergeable> p_items,
            std::span<const Custo::Deformation> p_deformations);

    /// Does the work at once.
    void Work();
    /// Lets another thread do it.
    void Start();
    bool IsDone();
    /// Gives the result to the renderer that has the body.
    void ShowOn(Engine::SkinnedMeshRenderer& p_body);

private:
    struct Part {
        std::shared_ptr<const Engine::RenderMesh> Mesh;
        std::vector<uint8_t> Bones;  ///< the place in the body for each bone of the item
    };
    /// A blend shape of the body that the avatar has.
    struct AppliedShape {
        const Engine::BlendShape* OfBody;
        std::string Key;
        float Weight;
    };
    void Merge();
    Engine::CoarseTriangles AppendBareSkin();
    void Append(const Part& p_item);

    // The work only reads the members from here to m_dyes, and changes those after them.
    std::shared_ptr<const Engine::RenderMesh> m_body;
    std::optional<CoveredSkin> m_covered;
    std::vector<Part> m_items;
    std::vector<AppliedShape> m_shapes;
    std::vector<std::shared_ptr<Engine::Material>> m_materials;  // of the sub-meshes of the items
    std::vector<Dye> m_dyes;                                     // of these materials, if the clothes can be joined

    Engine::RenderMesh m_merged;
    std::vector<Engine::SubMesh> m_pieces;
    std::exception_ptr m_error;
    bool m_isDone = false;  // set by the main thread
};

}
