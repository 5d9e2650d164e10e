// A sequence blends its own light with the present light. It writes directly to the engine, not to the sun's entity.
#include "data/cinematics/Lighting.h"

#include "core/views/Listed.h"
#include "data/body/Transforms.h"
#include "engine/render/Art.h"
#include "engine/render/Lighting.h"
#include "engine/render/Material.h"
#include "presentation/cinematics/Watching.h"

namespace Drovix::Timeline {

using Engine::DirectionalLight;
using Engine::Lighting;
using Engine::Material;
using Engine::ShaderGlobals;

// One state of the light, used as the captured light, as a clip's values and as the sum that the
// track blends. Reading and applying it go through the engine's scene, sun and shader globals.
struct LightingControlBehaviourData {
    Vector3 Direction;
    Rendering::Light Light;
    Rendering::Fog Fog;
    Rendering::Ambient Ambient;

    // The inverse of Apply: the sun's direction is its forward axis in the world. Without a sun,
    // direction and light keep default values, and Apply skips them as long as there is none.
    static LightingControlBehaviourData CreateFromCurrentLighting() {
        const Engine::SceneLighting& scene = Lighting();
        const DirectionalLight* sun = DirectionalLight::Sun();
        // Only the first two components are kept, as the height range of the fog. Apply writes 0
        // to the other two.
        const auto [low, high, z, w] = ShaderGlobals().GetVector("_HeightFogParams");
        return {
            sun ? sun->Owner().WorldRotation() * FORWARD : Vector3(),
            sun ? Rendering::Light{sun->Get().Color, sun->Get().Intensity} : Rendering::Light(),
            {scene.FogColor, ShaderGlobals().GetColor("_HeightFogColor"), {scene.FogStart, scene.FogEnd}, {low, high}},
            {scene.AmbientSky, scene.AmbientEquator, scene.AmbientGround}};
    }

    // Adds a weighted share and does not normalise, so the caller has to pass weights that sum up
    // to 1. An intensity of 2 at weight 0.3 and one of 1 at 0.7 give 1.3.
    void Blend(const LightingControlBehaviourData& p_source, float p_weight) {
        Direction = Direction + p_source.Direction * p_weight;
        AddShare(Light.Color, p_source.Light.Color, p_weight);
        Light.Intensity += p_source.Light.Intensity * p_weight;
        AddShare(Fog.TopColor, p_source.Fog.TopColor, p_weight);
        AddShare(Fog.BottomColor, p_source.Fog.BottomColor, p_weight);
        Fog.DepthRange = Fog.DepthRange + p_source.Fog.DepthRange * p_weight;
        Fog.HeightRange = Fog.HeightRange + p_source.Fog.HeightRange * p_weight;
        AddShare(Ambient.Sky, p_source.Ambient.Sky, p_weight);
        AddShare(Ambient.Equator, p_source.Ambient.Equator, p_weight);
        AddShare(Ambient.Ground, p_source.Ambient.Ground, p_weight);
    }

    void Apply() const {
        // Shadows are not part of the blend, so the sun keeps its own setting.
        if (DirectionalLight* sun = DirectionalLight::Sun()) {
            // With an intensity of 0, the engine would no longer find the sun.
            sun->Set({Light.Color, std::max(Light.Intensity, 0.001f), sun->Get().CastsShadows});
            sun->Owner().SetWorldRotation(Quaternion::LookRotation(Direction));
        }
        Engine::SceneLighting& scene = Lighting();
        scene.FogColor = Fog.TopColor;
        scene.FogStart = Fog.DepthRange.X, scene.FogEnd = Fog.DepthRange.Y;
        scene.AmbientSky = Ambient.Sky, scene.AmbientEquator = Ambient.Equator, scene.AmbientGround = Ambient.Ground;
        ShaderGlobals().SetColor("_HeightFogColor", Fog.BottomColor);
        ShaderGlobals().SetVector("_HeightFogParams", {Fog.HeightRange.X, Fog.HeightRange.Y, 0, 0});
    }
};

// Being itself a set of light values, a clip can be passed straight to Blend.
struct LightingControlAsset : Engine::TimelineClip, LightingControlBehaviourData {
    MaterialReference Skybox;  ///< without one, the sky that the sequence found
};
DERIVED_FIELDS(LightingControlAsset, Engine::TimelineClip, Direction, Light, Fog, Ambient, Skybox)

class LightingTrack final : public GameTrack<LightingControlAsset> {
    static constexpr std::string_view MARK = " (Timeline)";

    // Starts each time from the captured light, not from what the engine shows now, so that blends
    // don't pile up. As long as Capture refuses, each call tries again.
    void Show() override {
        if (!m_current && !Capture()) return;
        LightingControlBehaviourData blend;
        float left = 1;
        for (const LightingControlAsset& clip : Clips()) {
            blend.Blend(clip, WeightOf(clip));
            left -= WeightOf(clip);
        }
        // What the clips leave over goes to the captured light. Clips at 0.5 and 0.2 leave 0.3. If
        // they sum up to more than 1, it gets nothing instead of a negative share.
        left = std::max(left, 0.f);
        blend.Blend(*m_current, left);
        blend.Apply();
        if (m_sky) BlendSky(left);
    }

    /// Saves the present light. Does nothing while another track controls the sky, because that track's light must not
    /// be restored later.
    bool Capture() {
        if (Lighting().Sky && Lighting().Sky->Name.ends_with(MARK)) return false;
        m_current = LightingControlBehaviourData::CreateFromCurrentLighting();
        m_currentSky = Lighting().Sky;
        // A scene without a sky still counts as captured. m_sky then stays null, and Show blends
        // only the light.
        if (!m_currentSky) return true;
        // The blend is written into a copy, so the original material keeps its values for Release.
        Lighting().Sky = m_sky = m_currentSky->Copy();
        m_sky->Name = m_currentSky->Name + std::string(MARK);
        m_clipSkies.clear();
        // One entry for each clip in the order of Clips(), because BlendSky looks them up by
        // IndexOf. A clip without a sky of its own gets the captured one, so its share leaves the
        // sky as it was.
        for (const LightingControlAsset& clip : Clips())
            m_clipSkies.push_back(clip.Skybox ? Material::Named(*clip.Skybox.Guid) : m_currentSky);
        return true;
    }

    // Goes through the properties of the captured sky, so one that only a clip's sky has is not
    // blended. A number of 1 at 0.75 and a clip's 3 at 0.25 give 1.5.
    void BlendSky(float p_ofCurrent) const {
        for (const auto& [name, value] : m_currentSky->All()) {
            Color color;
            float number = 0;
            const auto add = [&](const Material& p_source, float p_weight) {
                AddShare(color, p_source.GetColor(name), p_weight);
                number += p_source.GetFloat(name) * p_weight;
            };
            add(*m_currentSky, p_ofCurrent);
            for (const LightingControlAsset& clip : Clips()) add(*m_clipSkies[IndexOf(clip)], WeightOf(clip));
            // Both sums are made for each name, but only the one that fits the type held is
            // written. Other types keep what the copy has.
            if (std::holds_alternative<Color>(value)) m_sky->SetColor(name, color);
            if (std::holds_alternative<float>(value)) m_sky->SetFloat(name, number);
        }
    }

    void OnPause() override {
        // The assignment also notes that this track has set the flag, so that Release clears it
        // only then.
        if (IsWatched() && m_current) Client().game.Set<Rendering::PreventLightingComputation>(m_holdsTheSun = true);
    }

    void Release() override {
        if (m_holdsTheSun) Client().game.Set<Rendering::PreventLightingComputation>(false);
        if (!m_current) return;
        m_current->Apply();
        // With the unmarked original back in place, another track can capture the light again.
        Lighting().Sky = m_currentSky;
        // The game's light may have changed meanwhile. Its views write only after a change, so the components are
        // replaced here.
        if (GameEntity* sun = Client().game.UniqueEntity<Rendering::Sun>())
            Repeat<Transforms::Direction, Rendering::Light, Rendering::Fog, Rendering::Ambient>(*sun);
    }

    // Replaces each component with its own value, which counts as a change. Components that the
    // sun lacks are skipped, not added.
    template <class... T>
    static void Repeat(GameEntity& p_sun) {
        ((p_sun.Has<T>() ? p_sun.Replace(p_sun.Get<T>()) : void()), ...);
    }

    // Empty until Capture succeeds. Show, OnPause and Release take it as the sign that there is a
    // light to blend or restore.
    std::optional<LightingControlBehaviourData> m_current;
    std::shared_ptr<Material> m_currentSky, m_sky;
    std::vector<std::shared_ptr<Material>> m_clipSkies;
    bool m_holdsTheSun = false;
};

}

LISTED(Timeline::LightingTrack)
