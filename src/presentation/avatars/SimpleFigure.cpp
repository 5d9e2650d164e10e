#include "presentation/avatars/SimpleFigure.h"

#include <algorithm>
#include <cmath>

namespace Drovix::Avatars {
namespace {

using Engine::Material;
using Engine::Mix;
using Engine::Multiply;
using Engine::Vertex;

/// Does what Skin.glsl does for each vertex, and paints the hair on the head. The face is too small to be seen.
class Skin {
public:
    explicit Skin(const Material& p_material) : Covered(p_material), m_hairColor(p_material.GetColor("_HairColor")) {
        if (const auto map = p_material.GetTexture("_HairMap")) m_hair = map->GetPixels();
    }

    Color Painted(const Vertex& p_vertex, Color p_bare) const {
        const Vector3 onHead = (p_vertex.Position - Vector3{0, 1.61f, 0}) * 2;
        if (!m_hair || onHead.Y < -0.43f) return p_bare;
        const auto pixel = [](float p_share, int32_t p_count) {
            return std::clamp(static_cast<int32_t>(p_share * static_cast<float>(p_count)), 0, p_count - 1);
        };
        const float around = std::atan2(std::abs(onHead.X), onHead.Z) / PI;
        const Color mask = m_hair->At(pixel(around, m_hair->Width), pixel(0.5f - onHead.Y, m_hair->Height)).ToColor();
        return mask.B > 0.5f ? p_bare : Mix(p_bare, Multiply(m_hairColor, {mask.R, mask.R, mask.R, 1}), mask.A);
    }

    const CoveredSkin Covered;

private:
    const Color m_hairColor;
    std::shared_ptr<const Engine::Pixels> m_hair;
};

/// The coarsest triangles that can be used. With even coarser ones, skin would show through the clothes.
const Engine::CoarseTriangles* CoarsestOf(const Engine::SubMesh& p_part) {
    constexpr float ERROR = 2 * SIMPLE_ERROR;
    const Engine::CoarseTriangles* coarsest = nullptr;
    for (const Engine::CoarseTriangles& triangles : p_part.Coarser)
        if (triangles.Error <= ERROR) coarsest = &triangles;
    return coarsest;
}

/// Keeps the two bones that move the vertex most: nobody sees the others from afar. So all simple figures can use the
/// same shader, which then needs no new values.
Engine::VertexSkin TwoBonesOf(Engine::VertexSkin p_skin) {
    const auto largest = [&](size_t p_place) {
        const auto found = std::max_element(p_skin.Weights.begin() + p_place, p_skin.Weights.end());
        std::swap(p_skin.Bones[found - p_skin.Weights.begin()], p_skin.Bones[p_place]);
        std::swap(*found, p_skin.Weights[p_place]);
    };
    largest(0);
    largest(1);
    p_skin.Weights = {static_cast<uint8_t>(255 - p_skin.Weights[1]), p_skin.Weights[1], 0, 0};
    return p_skin;
}

}

CoveredSkin::CoveredSkin(const Material& p_skin)
    : Arms(p_skin.GetFloat("_Arms")),
      Chest(p_skin.GetFloat("_Chest")),
      Hips(p_skin.GetFloat("_Hips")),
      Legs(p_skin.GetFloat("_Legs")),
      Feet(p_skin.GetFloat("_Feet")) {}

float CoveredSkin::At(Vector3 p_place) const {
    const auto [x, y, z] = p_place;
    if (y > 1.385f) return 0;
    if (std::abs(x) > 0.19f && y > 0.7f) return y > Lerp(1.4f, 0.9f, Arms);
    return y > 1 ? Chest : y > 0.8f ? Hips : y > 0.2f ? float(y > Lerp(0.8f, 0.19f, Legs)) : Feet;
}

Engine::RenderMesh SimpleFigure(Engine::SkinnedMeshRenderer& p_figure, const Engine::RenderMesh& p_mesh) {
    struct Look {
        explicit Look(const Material& p_material, bool p_isBody)
            : Dye(p_material.Find("_BaseColor") ? p_material.GetColor("_BaseColor") : Engine::WHITE) {
            if (p_isBody) Bare.emplace(p_material);
        }
        std::optional<Skin> Bare;
        Color Dye;
    };
    struct Source {
        uint32_t Vertex;
        size_t Part;
    };
    Engine::RenderMesh simple;
    std::vector<Look> looks;
    std::vector<Source> sources;  // one for each vertex of the simple mesh
    constexpr uint32_t NONE = ~0u;
    std::vector<uint32_t> places(p_mesh.Vertices.size(), NONE);
    for (size_t part = 0; part < p_mesh.SubMeshes.size(); ++part) {
        const Engine::SubMesh& all = p_mesh.SubMeshes[part];
        const Engine::CoarseTriangles* coarse = CoarsestOf(all);
        const std::optional<Skin>& skin = looks.emplace_back(*p_figure.SharedMaterial(part), part == 0).Bare;
        const auto indices =
            std::span(p_mesh.Indices)
                .subspan(coarse ? coarse->FirstIndex : all.FirstIndex, coarse ? coarse->IndexCount : all.IndexCount);
        // A large triangle may lead from below the trousers to below a shoe, and show the shin in between.
        const auto isCovered = [&](uint32_t p_one, uint32_t p_other) {
            const Vector3 one = p_mesh.Vertices[p_one].Position, other = p_mesh.Vertices[p_other].Position;
            return skin->Covered.At(one) >= 1 && skin->Covered.At((one + other) / 2) >= 1;
        };
        const auto isHidden = [&](uint32_t p_a, uint32_t p_b, uint32_t p_c) {
            return skin && isCovered(p_a, p_b) && isCovered(p_b, p_c) && isCovered(p_c, p_a);
        };
        for (size_t i = 0; i < indices.size(); i += 3) {
            if (isHidden(indices[i], indices[i + 1], indices[i + 2])) continue;
            for (const uint32_t vertex : indices.subspan(i, 3)) {
                if (places[vertex] == NONE) {
                    places[vertex] = static_cast<uint32_t>(sources.size());
                    sources.push_back({vertex, part});
                }
                simple.Indices.push_back(places[vertex]);
            }
        }
    }
    // Large lists that grow step by step take several times as long, and many players may get dressed at once.
    simple.Vertices.reserve(sources.size());
    simple.Skin.reserve(sources.size());
    for (const auto& [place, part] : sources) {
        const auto& [skin, dye] = looks[part];
        Vertex vertex = p_mesh.Vertices[place];
        Color color = Multiply(vertex.Color.ToColor(), Mix(Engine::WHITE, dye, vertex.Tint / 255.f));
        if (skin) {
            color = skin->Painted(vertex, color);
            vertex.Position -= vertex.Normal * (0.02f * skin->Covered.At(vertex.Position));
        }
        vertex.Color = Engine::Color32::From(color);
        vertex.Tint = 0;
        simple.Vertices.push_back(vertex);
        simple.Skin.push_back(TwoBonesOf(p_mesh.Skin[place]));
    }
    simple.Bones = p_figure.GetMesh()->Bones;
    simple.Finish();
    return simple;
}

}
