// The light of all scenes, and the quality with which they are drawn. Main thread only.
#pragma once
#include <memory>

#include "engine/render/Enlisted.h"
#include "engine/render/Pixels.h"

namespace Drovix::Engine {

class Material;

struct DirectionalLightSettings {
    Drovix::Color Color = Rgb(0xffe9c2);
    float Intensity = 0.85f;
    bool CastsShadows = true;
};
FIELDS(DirectionalLightSettings, Color, Intensity, CastsShadows)

/// A light that shines along the forward axis of its object. The brightest one is the sun; all others light nothing.
class DirectionalLight final : public ComponentWith<DirectionalLightSettings, Enlisted<DirectionalLight>> {
public:
    using ComponentWith::ComponentWith;
    /// Null when there is no light.
    static DirectionalLight* Sun();
};

/// The default is a clear day.
struct SceneLighting {
    bool HasFog = true;
    Color FogColor = Rgb(0xc4e2f5);  ///< also the colour of the horizon
    float FogStart = 20;
    float FogEnd = 320;
    Color AmbientSky = Rgb(0xb4c6f0);
    Color AmbientEquator = Rgb(0xbbbdcb);
    Color AmbientGround = Rgb(0xc2b39c);
    std::shared_ptr<Material> Sky;  ///< null: the shader "Sky" with its defaults
};
SceneLighting& Lighting();

enum class ERenderPreset : uint8_t { Low, Medium, High };
VALUES(ERenderPreset, Low, Medium, High)

/// The default is the high preset.
struct RenderSettings {
    float RenderScale = 1;      ///< for cameras that draw to the screen; the interface stays sharp
    int32_t Samples = 4;        ///< samples of each pixel, against jagged edges
    float ShadowDistance = 60;  ///< metres ahead of the camera; 0 for no shadows
    int32_t ShadowMapSize = 2048;
    int32_t ShadowTaps = 4;  ///< 4, or 1 with more only at near edges
    /// Things that would be smaller than a few pixels are left out. With twice the bias they are drawn twice as far
    /// away.
    float DetailBias = 2;
    bool IsBatching = true;  ///< draws equal models in one call. False only to see what that saves

    static RenderSettings Of(ERenderPreset p_preset);
};
RenderSettings& Quality();

}
