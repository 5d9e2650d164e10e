// The light of all scenes, and how finely they are drawn. Main thread only.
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

/// Shines along the forward axis of its object. The brightest one is the sun; others light nothing.
class DirectionalLight final : public ComponentWith<DirectionalLightSettings, Enlisted<DirectionalLight>> {
public:
    using ComponentWith::ComponentWith;
    /// Null when there is none.
    static DirectionalLight* Sun();
};

/// As it starts, a clear day.
struct SceneLighting {
    bool HasFog = true;
    Color FogColor = Rgb(0xc4e2f5);  ///< also that of the horizon
    float FogStart = 20;
    float FogEnd = 320;
    Color AmbientSky = Rgb(0xb4c6f0);
    Color AmbientEquator = Rgb(0xbbbdcb);
    Color AmbientGround = Rgb(0xc2b39c);
    std::shared_ptr<Material> Sky;  ///< without one, the shader "Sky" as it comes
};
SceneLighting& Lighting();

enum class ERenderPreset : uint8_t { Low, Medium, High };
VALUES(ERenderPreset, Low, Medium, High)

/// As it starts, the high preset.
struct RenderSettings {
    float RenderScale = 1;      ///< of the cameras that draw to the screen; the interface stays sharp
    int32_t Samples = 4;        ///< of each pixel, against jagged edges
    float ShadowDistance = 60;  ///< metres ahead of the camera; 0 for no shadows
    int32_t ShadowMapSize = 2048;
    int32_t ShadowTaps = 4;  ///< 1 or 4
    /// What would look smaller than a few pixels is left out. Twice the bias keeps it twice as far.
    float DetailBias = 2;
    bool IsBatching = true;  ///< equal models in one call; off only to see what that saves

    static RenderSettings Of(ERenderPreset p_preset);
};
RenderSettings& Quality();

}
