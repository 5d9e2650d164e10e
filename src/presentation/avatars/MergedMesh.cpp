#include "presentation/avatars/MergedMesh.h"

#include <algorithm>
#include <functional>

#include "core/base/JDebug.h"
#include "presentation/avatars/JoinedClothes.h"
#include "presentation/avatars/SimpleFigure.h"

namespace Drovix::Avatars::AvatarUtility {

using Engine::RenderMesh;

float WeightOf(std::string_view p_key, std::span<const Custo::Deformation> p_deformations) {
    float weight = 0;
    // A value may come from another player: with a huge weight, that player's body would fill everybody's screen.
    for (const Custo::Deformation& deformation : p_deformations)
        if (View(deformation.Key) == p_key)
            weight = std::isfinite(deformation.Value) ? Clamp(deformation.Value, 0, 1) : 0;
    return weight;
}

/// A blend shape of the body that the avatar has.
struct AppliedShape {
    std::string Key;
    float Weight;
};

static std::string KeyOf(std::string_view p_blendShape) {
    const size_t point = p_blendShape.find('.');
    std::string key(p_blendShape.substr(point == p_blendShape.npos ? 0 : point + 1));
    std::ranges::replace(key, ' ', '_');
    return key;
}

static bool IsValidToMerge(const Mergeable& p_item) {
    if (!p_item.Mesh) return false;
    const bool hasBones = !p_item.Mesh->Bones.empty() && !p_item.Mesh->Skin.empty();
    if (!hasBones) JDebug::Log("No bones serialized on " + p_item.Name + ".");
    return hasBones;
}

static void Apply(const Engine::BlendShape& p_shape, float p_weight, std::span<Engine::Vertex> p_vertices) {
    for (size_t i = 0; i < p_vertices.size(); ++i) p_vertices[i].Position += p_shape.Offsets[i] * p_weight;
}

/// From afar, the simple figure is drawn. So nobody would ever see the coarsest triangles.
static bool IsNeeded(const Engine::CoarseTriangles& p_triangles) { return p_triangles.Error <= 2 * SIMPLE_ERROR; }

static size_t CountNeededIndices(const RenderMesh& p_part) {
    size_t count = 0;
    for (const Engine::SubMesh& part : p_part.SubMeshes) {
        count += part.IndexCount;
        for (const Engine::CoarseTriangles& coarse : part.Coarser) count += IsNeeded(coarse) ? coarse.IndexCount : 0;
    }
    return count;
}

static void AppendTriangles(const RenderMesh& p_part, uint32_t p_firstVertex, RenderMesh& p_merged) {
    const auto append = [&](uint32_t& p_firstIndex, uint32_t p_count) {
        const auto triangles = std::span(p_part.Indices).subspan(p_firstIndex, p_count);
        p_firstIndex = static_cast<uint32_t>(p_merged.Indices.size());
        for (const uint32_t index : triangles) p_merged.Indices.push_back(index + p_firstVertex);
    };
    for (Engine::SubMesh part : p_part.SubMeshes) {
        append(part.FirstIndex, part.IndexCount);
        std::erase_if(part.Coarser, std::not_fn(IsNeeded));
        for (Engine::CoarseTriangles& coarse : part.Coarser) append(coarse.FirstIndex, coarse.IndexCount);
        p_merged.SubMeshes.push_back(std::move(part));
    }
}

static void Append(const RenderMesh& p_part, const Skeleton& p_skeleton, std::span<const AppliedShape> p_shapes,
                   RenderMesh& p_merged) {
    const auto firstVertex = static_cast<uint32_t>(p_merged.Vertices.size());
    std::vector<uint8_t> remap;
    for (const Engine::Bone& bone : p_part.Bones)
        remap.push_back(static_cast<uint8_t>(std::max(p_skeleton.GetBoneIndex(bone.Name), 0)));
    p_merged.Skin.insert(p_merged.Skin.end(), p_part.Skin.begin(), p_part.Skin.end());
    for (Engine::VertexSkin& skin : std::span(p_merged.Skin).subspan(firstVertex))
        for (uint8_t& bone : skin.Bones) bone = remap[bone];
    AppendTriangles(p_part, firstVertex, p_merged);
    p_merged.Vertices.insert(p_merged.Vertices.end(), p_part.Vertices.begin(), p_part.Vertices.end());
    for (const auto& [key, weight] : p_shapes) {
        const auto own = std::ranges::find_if(p_part.BlendShapes, [&](const Engine::BlendShape& p_own) {
            return p_own.Name.find(key) != std::string::npos;
        });
        if (own != p_part.BlendShapes.end()) Apply(*own, weight, std::span(p_merged.Vertices).subspan(firstVertex));
    }
}

void MergeSkinnedMesh(Engine::SkinnedMeshRenderer& p_body, const Skeleton& p_skeleton,
                      std::span<const Mergeable> p_items, std::span<const Custo::Deformation> p_deformations) {
    const std::shared_ptr<const RenderMesh> body = p_body.GetMesh();
    if (!body || body->Skin.empty()) return;
    std::vector<const Mergeable*> items;
    size_t vertices = body->Vertices.size(), indices = CountNeededIndices(*body);
    for (const Mergeable& item : p_items) {
        if (!IsValidToMerge(item)) continue;
        items.push_back(&item);
        vertices += item.Mesh->Vertices.size();
        indices += CountNeededIndices(*item.Mesh);
    }

    RenderMesh merged{.Bones = body->Bones, .CastsShadows = body->CastsShadows};
    merged.Vertices.reserve(vertices);
    merged.Skin.reserve(vertices);
    merged.Indices.reserve(indices);
    merged.Vertices = body->Vertices;
    merged.Skin = body->Skin;
    AppendTriangles(*body, 0, merged);
    std::vector<AppliedShape> shapes;
    for (const Engine::BlendShape& shape : body->BlendShapes) {
        std::string key = KeyOf(shape.Name);
        const float weight = WeightOf(key, p_deformations);
        if (weight == 0) continue;
        Apply(shape, weight, merged.Vertices);
        shapes.push_back({std::move(key), weight});
    }
    std::vector<std::shared_ptr<Engine::Material>> materials;
    for (const Mergeable* item : items) {
        Append(*item->Mesh, p_skeleton, shapes, merged);
        materials.resize(merged.SubMeshes.size() - body->SubMeshes.size(), item->Material);
    }
    for (size_t i = 0; i < materials.size(); ++i) p_body.SetMaterial(materials[i], body->SubMeshes.size() + i);
    const auto clothing = Engine::Material::Named("AvatarClothing");
    const auto clothes = JoinClothes(merged, materials, *clothing);
    merged.Finish();
    std::vector<Engine::SubMesh> pieces;
    if (clothes) {
        pieces.assign(merged.SubMeshes.begin(), merged.SubMeshes.begin() + std::ssize(body->SubMeshes));
        pieces.push_back(*clothes);
    }

    std::vector<Engine::Ref<Engine::Object>> bones(p_body.Bones().begin(), p_body.Bones().end());
    p_body.SetMesh(std::make_shared<const RenderMesh>(std::move(merged)));
    p_body.SetBones(std::move(bones));
    p_body.SetPieces(std::move(pieces), clothing);
    p_body.SetSimple({SimpleFigure, clothing, SIMPLE_ERROR});
}

}
