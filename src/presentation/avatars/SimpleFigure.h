#pragma once
#include "engine/render/MeshRenderers.h"

namespace Drovix::Avatars {

/// How far a simple figure is from the true surface, in metres.
inline constexpr float SIMPLE_ERROR = 0.04f;

/// Which skin of an avatar its clothes hide. Skin.glsl knows the same.
struct CoveredSkin {
    explicit CoveredSkin(const Engine::Material& p_skin);
    /// The share of the skin at that place that clothes hide.
    float At(Vector3 p_place) const;

    float Arms = 0, Chest = 0, Hips = 0, Legs = 0, Feet = 0;
};

/// An avatar in one piece with few triangles, for Engine::SkinnedMeshRenderer::Simple.
Engine::RenderMesh SimpleFigure(Engine::SkinnedMeshRenderer& p_figure, const Engine::RenderMesh& p_mesh);

}
