// The sun gets the light of the hub or of the match, depending on where the local player is.
#include "core/assets/AssetsExtensions.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/body/Transforms.h"
#include "data/cinematics/Lighting.h"
#include "data/world/Episodes.h"

namespace Drovix::Rendering {

// Creates the sun, which is drawn from, and the light sets whose components are copied to it.
// Without the config, it logs an error and creates none of them.
struct GlobalLightCreator : DrovSystem {
    void Initialize() {
        const auto* config = Config().TryUnique<AmbientConfigComponent>();
        if (!config) return JDebug::LogError("Ambient Config not found in config context.");
        const Wind wind{config->WindFrequency, config->WindAmplitude};
        Create(config->SunTemplate).Add(wind);
        Create(config->HQLightTemplate).Set<HQLight>(true);
        Create(config->ExplorationLightTemplate).Set<ExplorationLight>(true);
        // A second instance of the hub's template. Here it gets the sun's wind and the CachedSun
        // mark, but not the HQLight mark.
        GameEntity& cached = Create(config->HQLightTemplate);
        cached.Set<CachedSun>(true);
        cached.Add(wind);
    }
    GameEntity& Create(const AssetReference& p_template) {
        return AddEntityTemplateInstance(Game().CreateEntity(), p_template);
    }
};

// Carries out the requests that the setters below put on their light sets. The entity with the
// request is the source, and TargetId names the receiver.
struct LightingComponentCopier : DrovSystem {
    static constexpr auto Whom = AllOf<CopyLightingComponents>().AnyOf<Light, Fog, Transforms::Rotation>();
    void Update(GameEntity& p_source) {
        const uint32_t id = p_source.Get<CopyLightingComponents>().TargetId;
        // The request is used up before the target is looked up, so one without a target logs a
        // single error and doesn't stay.
        p_source.Remove<CopyLightingComponents>();
        GameEntity* target = Game().Find<Indices::Id>(id);
        if (!target) return JDebug::LogError("Target entity not found: " + std::to_string(id));
        Copy<Transforms::Direction, Light, Fog, Ambient, Skybox, SkyboxTransition, Wind>(p_source, *target);
        // Copy leaves alone what the source lacks, so the target would keep an old transition.
        // Other components, such as Fog, do stay in that case.
        if (!p_source.Has<SkyboxTransition>()) target->TryRemove<SkyboxTransition>();
    }

private:
    /// This runs in every tick. Components that both entities share already are skipped, so that views don't hear of a
    /// change.
    template <class... T>
    static void Copy(const GameEntity& p_source, GameEntity& p_target) {
        ((p_source.Has<T>() && p_source.TryGet<T>() != p_target.TryGet<T>() ? p_target.Put(p_source.Share<T>())
                                                                            : void()),
         ...);
    }
};

// Asks for a copy from its light set to the sun while the player's place fits. With InHQ only the
// true variant asks, and without it only the false one, so the two never compete.
// PreventLightingComputation stops new requests, and the sun keeps what it has.
template <class TSet, bool IS_FOR_HQ>
struct ALightSetter : DrovSystem {
    static constexpr auto Whom = AllOf<TSet>();
    void Update(GameEntity& p_set) {
        const GameEntity* player = LocalPlayerOf(Game());
        const GameEntity* sun = Game().template UniqueEntity<Sun>();
        if (!player || !sun || Game().template Is<PreventLightingComputation>()) return;
        if (player->Is<Episodes::InHQ>() == IS_FOR_HQ) p_set.Replace<CopyLightingComponents>({sun->Get<Id>().Value});
    }
};
struct HQLightSetter : ALightSetter<HQLight, true> {};
struct ExplorationLightSetter : ALightSetter<ExplorationLight, false> {};

}

SCHEDULED(Rendering::GlobalLightCreator)
SCHEDULED(Rendering::LightingComponentCopier)
SCHEDULED(Rendering::HQLightSetter)
SCHEDULED(Rendering::ExplorationLightSetter)
