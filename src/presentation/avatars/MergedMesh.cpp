#include "presentation/avatars/MergedMesh.h"

#include <algorithm>

#include "core/base/JDebug.h"

namespace Drovix::Avatars::AvatarUtility {

using Engine::RenderMesh;

std::string ProcessDeformableKey(std::string_view p_blendShape) {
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

static void Append(const RenderMesh& p_part, const Skeleton& p_skeleton, RenderMesh& p_merged) {
    const auto firstVertex = static_cast<uint32_t>(p_merged.Vertices.size());
    std::vector<uint8_t> remap;
    for (const Engine::Bone& bone : p_part.Bones)
        remap.push_back(static_cast<uint8_t>(std::max(p_skeleton.GetBoneIndex(bone.Name), 0)));
    for (Engine::VertexSkin skin : p_part.Skin) {
        for (uint8_t& bone : skin.Bones) bone = remap[bone];
        p_merged.Skin.push_back(skin);
    }
    for (Engine::BlendShape& shape : p_merged.BlendShapes) {
        const auto own = std::ranges::find_if(p_part.BlendShapes, [&](const Engine::BlendShape& p_own) {
            return p_own.Name.find(shape.Name) != std::string::npos;
        });
        if (own != p_part.BlendShapes.end()) std::ranges::copy(own->Offsets, shape.Offsets.begin() + firstVertex);
    }
    for (Engine::SubMesh part : p_part.SubMeshes) {
        part.MoveBehind(p_merged.Indices.size());
        p_merged.SubMeshes.push_back(std::move(part));
    }
    for (const uint32_t index : p_part.Indices) p_merged.Indices.push_back(firstVertex + index);
    p_merged.Vertices.insert(p_merged.Vertices.end(), p_part.Vertices.begin(), p_part.Vertices.end());
}

void MergeSkinnedMesh(Engine::SkinnedMeshRenderer& p_body, const Skeleton& p_skeleton,
                      std::span<const Mergeable> p_items) {
    const std::shared_ptr<const RenderMesh> body = p_body.GetMesh();
    if (!body || body->Skin.empty()) return;
    std::vector<const Mergeable*> items;
    size_t vertices = body->Vertices.size(), indices = body->Indices.size();
    for (const Mergeable& item : p_items) {
        if (!IsValidToMerge(item)) continue;
        items.push_back(&item);
        vertices += item.Mesh->Vertices.size();
        indices += item.Mesh->Indices.size();
    }

    RenderMesh merged{body->Vertices, body->Indices,     body->SubMeshes,   body->Skin,
                      body->Bones,    body->BlendShapes, body->CastsShadows};
    merged.Vertices.reserve(vertices);
    merged.Skin.reserve(vertices);
    merged.Indices.reserve(indices);
    for (Engine::BlendShape& shape : merged.BlendShapes) {
        shape.Name = ProcessDeformableKey(shape.Name);
        shape.Offsets.resize(vertices);
    }
    for (const Mergeable* item : items) {
        const size_t first = merged.SubMeshes.size();
        Append(*item->Mesh, p_skeleton, merged);
        for (size_t i = first; i < merged.SubMeshes.size(); ++i) p_body.SetMaterial(item->Material, i);
    }
    merged.Finish();

    std::vector<Engine::Ref<Engine::Object>> bones(p_body.Bones().begin(), p_body.Bones().end());
    p_body.SetMesh(std::make_shared<const RenderMesh>(std::move(merged)));
    p_body.SetBones(std::move(bones));
}

}
