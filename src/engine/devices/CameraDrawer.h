// Draws the picture of one camera: shadows, solid things, the sky, transparent things, and overlays. For engine/devices
// only.
#pragma once
#include "engine/devices/BatchDrawer.h"

namespace Drovix::Engine {

/// A camera draws into this: the screen or a target.
struct Output {
    GLuint Framebuffer = 0;
    Vector2Int Size;
};

class CameraDrawer {
public:
    void Draw(const Camera& p_camera, const Output& p_output);

private:
    /// The same layout as in Frame.glsl. Colours are in linear light.
    struct FrameValues {
        Matrix4 WorldToClip, WorldToShadow;
        Float4 Eye, ViewRight, ViewUp, ViewForward;
        Float4 ToSun, SunLight, AmbientSky, AmbientEquator, AmbientGround;
        Float4 FogAbove, FogBelow, FogRanges;
    };
    /// A picture is made here when it can't be drawn into the output directly.
    struct Stage {
        Gl::Surface Sampled, Resolved;
    };

    void SetLight();
    /// Gathers the scene, and draws its shadows into their map if the camera has any.
    void GatherAndDrawShadows(const Viewpoint& p_view);
    /// Makes the shadow map, or frees it when the size is 0.
    void PrepareShadowMap(int32_t p_size);
    void SetView(const Viewpoint& p_view);
    void DrawGathered(const Viewpoint& p_view, bool p_isOverlay);
    void DrawSky();

    DrawList m_list, m_shadows;
    BatchDrawer m_batches;
    FrameValues m_values{};
    Gl::Name m_valuesBuffer{Gl::EKind::Buffer};
    Gl::Name m_shadowMap, m_shadowFramebuffer;
    int32_t m_shadowMapSize = 0;
    int32_t m_shadowTaps = 0;  // for the camera that is being drawn
    Stage m_screenStage, m_targetStage;
};

}
