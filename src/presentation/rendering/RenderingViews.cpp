/*
 * Carries the look of a realm from the components of entities into the engine. Views react to a
 * change of their component and write it to the shared Lighting(), to global shader values, or to
 * renderers and materials. Lighting and shader globals exist once for the whole game, so the last
 * entity that changes wins. Light, fog, ambient and wind have no handler for removal: their last
 * values stay until another change. The sky and the realm's arrays go through materials, and the
 * arrays arrive only after their asset has loaded.
 */
#include "core/assets/AssetLoad.h"
#include "core/base/JDebug.h"
#include "core/views/Listed.h"
#include "data/cinematics/Graphics.h"
#include "data/cinematics/Lighting.h"
#include "data/realm/Realms.h"
#include "engine/Part.h"
#include "engine/Routine.h"
#include "engine/render/Lighting.h"
#include "engine/render/Renderer.h"
#include "presentation/rendering/GlobalShaderProperties.h"

namespace Drovix::Rendering {

using Engine::Lighting;
using Engine::Material;
using Views::ReactiveObjectView;

struct LightView final : ReactiveObjectView<GameEntity, Light> {
    void OnChanged(GameEntity&, const Light& p_light) override {
        // Set takes all the settings at once, and the component says nothing about shadows. Their
        // flag is read back from the light, or it would be lost at each change.
        if (m_light) m_light->Set({p_light.Color, p_light.Intensity, m_light->Get().CastsShadows});
    }

    OptionalPart<Engine::DirectionalLight> m_light{*this};
};

struct FogView final : ReactiveObjectView<GameEntity, Fog> {
    void OnChanged(GameEntity&, const Fog& p_fog) override {
        // Two kinds of fog share the component: the top colour and depth range go to the engine's
        // fog by distance, the bottom colour and height range to shaders that read the globals.
        Lighting().FogColor = p_fog.TopColor;
        Lighting().FogStart = p_fog.DepthRange.X;
        Lighting().FogEnd = p_fog.DepthRange.Y;
        Engine::ShaderGlobals().SetVector("_HeightFogParams", {p_fog.HeightRange.X, p_fog.HeightRange.Y, 0, 0});
        Engine::ShaderGlobals().SetColor("_HeightFogColor", p_fog.BottomColor);
    }
};

struct AmbientView final : ReactiveObjectView<GameEntity, Ambient> {
    void OnChanged(GameEntity&, const Ambient& p_ambient) override {
        Lighting().AmbientSky = p_ambient.Sky;
        Lighting().AmbientEquator = p_ambient.Equator;
        Lighting().AmbientGround = p_ambient.Ground;
    }
};

struct WindView final : ReactiveObjectView<GameEntity, Wind> {
    void OnChanged(GameEntity&, const Wind& p_wind) override {
        GlobalShaderProperties::SetWindProperties(p_wind.Frequency, p_wind.Amplitude);
    }
};

/// The sky has its own copy of the material, so that a transition doesn't change the content's materials.
struct SkyboxView final : ReactiveObjectView<GameEntity, Skybox, SkyboxTransition> {
    void OnChanged(GameEntity&, const Skybox&) override { Show(); }
    void OnChanged(GameEntity&, const SkyboxTransition&) override { Show(); }
    // When a transition is removed, Show falls back to the plain Skybox. When the Skybox is
    // removed and no transition is left, Show returns early and the last sky stays.
    void OnRemoved(GameEntity&, Removed<Skybox>) override { Show(); }
    void OnRemoved(GameEntity&, Removed<SkyboxTransition>) override { Show(); }

private:
    void Show() {
        const auto* transition = Entity().TryGet<SkyboxTransition>();
        const auto* sky = Entity().TryGet<Skybox>();
        // A transition goes before the Skybox, but only when both of its ends are there. The copy
        // takes the target's shader and is then blended: a Progress of 0.25 is a quarter of the
        // way from Source to Target.
        if (transition && transition->Source && transition->Target)
            return WithShaderOf(*transition->Target)
                .Lerp(*transition->Source, *transition->Target, transition->Progress);
        if (!sky || (!sky->Material && !sky->Authored)) return;
        // A material that is given directly goes before the authored reference, which is looked up
        // by its Guid.
        const Material& wanted = sky->Material ? *sky->Material : *Material::Named(*sky->Authored.Guid);
        WithShaderOf(wanted).CopyPropertiesFrom(wanted);
    }
    // The copy is kept while the shader stays the same, so a transition writes into one material
    // at each step and makes no new one. Lighting().Sky and m_material share that copy, so later
    // writes reach the sky without another assignment.
    Material& WithShaderOf(const Material& p_other) {
        if (m_material && m_material->Shader == p_other.Shader) return *m_material;
        Lighting().Sky = m_material = p_other.Copy();
        m_material->Name = "Skybox";
        return *m_material;
    }

    std::shared_ptr<Material> m_material;
};

struct RenderersVisibilityView final : ReactiveObjectView<GameEntity, Visible> {
    void OnChanged(GameEntity&, const Visible&) override { Show(true); }
    void OnRemoved(GameEntity&, Removed<Visible>) override { Show(false); }
    void Show(bool p_isShown) {
        // Only the renderers are switched, so the objects and their other components stay active.
        // The search runs at each change and so includes renderers that were added since the last
        // one.
        for (auto* renderer : Owner().FindAllBelow<Engine::Renderer>()) renderer->SetEnabled(p_isShown);
    }
};

/// Writes the realm's arrays into the materials that its scenery shares.
struct RealmShaderDataView final : ReactiveObjectView<GameEntity, Realms::RealmShaderData> {
    void OnChanged(GameEntity&, const Realms::RealmShaderData& p_data) override {
        Engine::LetRun(Load(p_data.ShaderDataReference.RuntimeKey().value_or("")));
    }

private:
    // The key is taken by value because the routine can outlive the caller's string. The routine
    // is static and uses nothing of the view, so it can also finish after the view is gone.
    static Engine::Routine Load(std::string p_key) {
        const auto asset = Assets::GetOrLoadAssetAsync(p_key);
        while (!asset->IsDone()) co_await Engine::NextFrame();
        const auto* updater = asset->Get<BatchProcessor::RuntimeBatchProcessUpdater>();
        if (!updater) co_return JDebug::LogError("Failed to load " + p_key);
        for (const auto& process : updater->BatchProcesses) Apply(process);
    }
    static void Apply(const BatchProcessor::SerializedProcessData& p_process) {
        // This leaves only the current process out. Load goes on with the next one.
        if (!p_process.MaterialRef) return JDebug::LogError("Failed to load shader data: Loaded material is null");
        for (const auto& [key, data] : p_process.PropertyArrays) {
            std::vector<Engine::Float4> vectors;
            for (const auto& [x, y, z, w] : data) vectors.push_back({x, y, z, w});
            // An empty array is reported and not written, so the material keeps what it had under
            // that name. The other arrays are still applied.
            if (vectors.empty())
                JDebug::LogError("PropertyArray " + key.value_or("") + " has an invalid data count of 0.");
            else
                Material::Named(*p_process.MaterialRef.Guid)->SetVectorArray(View(key), std::move(vectors));
        }
    }
};

}

LISTED(Rendering::LightView)
LISTED(Rendering::FogView)
LISTED(Rendering::AmbientView)
LISTED(Rendering::WindView)
LISTED(Rendering::SkyboxView)
LISTED(Rendering::RenderersVisibilityView)
LISTED(Rendering::RealmShaderDataView)
