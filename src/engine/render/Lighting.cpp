/*
 * Picks the sun among the shown directional lights, and holds the lighting and the quality as
 * single objects that callers change in place.
 */
#include "engine/render/Lighting.h"

namespace Drovix::Engine {

DirectionalLight* DirectionalLight::Sun() {
    DirectionalLight* sun = nullptr;
    ForEachShown([&](DirectionalLight& p_light) {
        // Of equally bright lights the first one visited stays, and visits have no order.
        if (!sun || p_light.Get().Intensity > sun->Get().Intensity) sun = &p_light;
    });
    return sun;
}

SceneLighting& Lighting() {
    static auto& lighting = *new SceneLighting;
    return lighting;
}

RenderSettings RenderSettings::Of(ERenderPreset p_preset) {
    if (p_preset == ERenderPreset::Low) return {.Samples = 1, .ShadowDistance = 0, .DetailBias = 0.7f};
    if (p_preset == ERenderPreset::Medium)
        return {.Samples = 4, .ShadowDistance = 30, .ShadowMapSize = 1024, .ShadowTaps = 1, .DetailBias = 1.2f};
    return {};
}

RenderSettings& Quality() {
    static RenderSettings settings;
    return settings;
}

}
