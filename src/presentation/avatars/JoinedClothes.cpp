/*
 * Moves what the materials of clothes add into the vertices, so that one material can draw all
 * clothes. TakeDyes reads the dyes and must come first. JoinClothes paints them into the vertices,
 * then rewrites the index list so that the items and the joined part share triangles. Dyes and
 * sub-meshes are matched by position alone.
 */
#include "presentation/avatars/JoinedClothes.h"

#include <algorithm>
#include <cmath>

namespace Drovix::Avatars {

using Engine::CoarseTriangles;
using Engine::Material;
using Engine::SubMesh;

static constexpr std::string_view DYE = "_BaseColor", SHADOWS = "_VertexShadowStrength";

/// True when the vertices can have all that the material adds.
static bool IsOnlyDyed(const Material& p_material, const Material& p_clothing) {
    // A value under any other name is enough to refuse the material, whatever its number is.
    return p_material.Shader == p_clothing.Shader && p_material.Keywords == p_clothing.Keywords &&
           p_material.Blend == p_clothing.Blend && std::ranges::all_of(p_material.All(), [](const auto& p_value) {
               return p_value.first == DYE || p_value.first == SHADOWS;
           });
}

std::vector<Dye> TakeDyes(std::span<const std::shared_ptr<Material>> p_materials, const Material& p_clothing) {
    const bool canJoin =
        p_materials.size() > 1 && std::ranges::all_of(p_materials, [&](const std::shared_ptr<Material>& p_one) {
            return p_one && IsOnlyDyed(*p_one, p_clothing);
        });
    // No material has been changed up to here, so a refusal leaves the items as they were. A
    // single material is refused too.
    if (!canJoin) return {};
    std::vector<Dye> dyes;
    for (const auto& material : p_materials)
        dyes.push_back({material->Find(DYE) ? material->GetColor(DYE) : Engine::WHITE, material->GetFloat(SHADOWS)});
    // This comes after the first loop, because the parts of one item have the same material.
    for (const auto& material : p_materials) material->SetFloat(SHADOWS, 0);
    return dyes;
}

/// Does what the shader of the clothes does for each vertex. The shader then changes nothing more.
static void Paint(const Dye& p_dye, Engine::Vertex& p_vertex) {
    const Color plain = p_vertex.Color.ToColor();
    p_vertex.Color =
        Engine::Color32::From(Engine::Multiply(plain, Engine::Mix(Engine::WHITE, p_dye.Color, p_vertex.Tint / 255.f)));
    p_vertex.Tint = 0;
    const float open = p_vertex.Openness / 255.f;
    // Shadows from 0 to 2 lead from the plain openness to its square. An openness of 128 is about
    // 0.502, and its square 0.252; Shadows of 1 end halfway, at 96.
    p_vertex.Openness = static_cast<uint8_t>(std::lround(255 * Lerp(open, open * open, p_dye.Shadows / 2)));
}

SubMesh JoinClothes(Engine::RenderMesh& p_merged, std::span<const Dye> p_dyes) {
    std::vector<uint32_t>& indices = p_merged.Indices;
    const std::span<SubMesh> clothes = std::span(p_merged.SubMeshes).last(p_dyes.size());
    std::vector<bool> isDyed(p_merged.Vertices.size());
    for (size_t i = 0; i < clothes.size(); ++i) {
        for (const uint32_t vertex : std::span(indices).subspan(clothes[i].FirstIndex, clothes[i].IndexCount)) {
            // Triangles share vertices, and a second Paint would apply the shadows to the openness
            // again.
            if (!isDyed[vertex]) Paint(p_dyes[i], p_merged.Vertices[vertex]);
            isDyed[vertex] = true;
        }
    }

    // The triangles of all clothes are sorted by their level of detail. So the joined part can use the same triangles,
    // and needs hardly any of its own.
    const std::vector<SubMesh> before(clothes.begin(), clothes.end());
    // Level 0 is the full part, and level n is its Coarser[n - 1]. A part with fewer levels stays
    // at its coarsest.
    const auto trianglesAt = [](const SubMesh& p_part, size_t p_level) {
        const size_t own = std::min(p_level, p_part.Coarser.size());
        return own == 0 ? CoarseTriangles{p_part.FirstIndex, p_part.IndexCount} : p_part.Coarser[own - 1];
    };
    size_t levels = 0, count = before.front().FirstIndex;
    for (const SubMesh& part : before) levels = std::max(levels, part.Coarser.size());
    for (size_t level = 0; level <= levels; ++level)
        for (const SubMesh& part : before) count += trianglesAt(part, level).IndexCount;
    std::vector<uint32_t> ordered;
    ordered.reserve(count);
    // Everything before the first item stays in place, so the ranges of the body remain valid.
    ordered.assign(indices.begin(), indices.begin() + before.front().FirstIndex);
    SubMesh joined;
    for (size_t level = 0; level <= levels; ++level) {
        CoarseTriangles all{.FirstIndex = static_cast<uint32_t>(ordered.size())};
        for (size_t i = 0; i < before.size(); ++i) {
            CoarseTriangles triangles = trianglesAt(before[i], level);
            const auto first = indices.begin() + triangles.FirstIndex;
            triangles.FirstIndex = static_cast<uint32_t>(ordered.size());
            ordered.insert(ordered.end(), first, first + triangles.IndexCount);
            all.IndexCount += triangles.IndexCount;
            all.Error = std::max(all.Error, triangles.Error);
            // An item without this level was only copied for the joined part, and keeps its own
            // ranges. With items of 300 and 600 indices, where only the first has a coarser level,
            // of 90, the joined part has 900 indices and then 690.
            if (level > before[i].Coarser.size()) continue;
            if (level == 0)
                clothes[i].FirstIndex = triangles.FirstIndex;
            else
                clothes[i].Coarser[level - 1] = triangles;
        }
        if (level > 0)
            joined.Coarser.push_back(all);
        else
            joined.FirstIndex = all.FirstIndex, joined.IndexCount = all.IndexCount;
    }
    // Only now, because the loop copies from the old list.
    indices = std::move(ordered);
    return joined;
}

}
