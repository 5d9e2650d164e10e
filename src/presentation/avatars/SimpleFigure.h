#pragma once
#include "engine/render/MeshRenderers.h"

namespace Drovix::Avatars {

/// How far a simple figure is from the true surface, in metres.
inline constexpr float SIMPLE_ERROR = 0.04f;

/// An avatar in one piece with few triangles, for Engine::SkinnedMeshRenderer::Simple.
Engine::RenderMesh SimpleFigure(Engine::SkinnedMeshRenderer& p_figure, const Engine::RenderMesh& p_mesh);

}
