/*
 * Loads effect templates once per key and puts pooled copies of them into the world. Preloading
 * and spawning share one library of loads, so whichever asks first starts the load, and an effect
 * that wasn't preloaded is skipped until its load is done. Camera shakes bypass all this: they are
 * written as a component of the camera entity.
 */
#include "presentation/combat/Effects.h"

#include <map>

#include "core/assets/AssetLoad.h"
#include "core/life/TimeHelpers.h"
#include "core/views/Listed.h"
#include "core/views/SimplePool.h"
#include "data/body/Cameras.h"
#include "engine/Loop.h"
#include "engine/render/QuadRenderers.h"

namespace Drovix::Effects {

/// It is on a scene object, so that it ends with the scenes, like the templates.
class Library final : public Engine::Component {
public:
    static Assets::AssetLoad& Load(const std::string& p_key) {
        static auto& instance = *new Engine::Ref<Library>;
        if (!instance) {
            instance = Engine::Object::Create("[Effects]").Add<Library>();
            instance->Owner().KeepAcrossScenes();
        }
        // A new key gets an empty pointer here, which the next line fills. Entries are never
        // erased, so the returned reference lasts as long as the library.
        std::shared_ptr<Assets::AssetLoad>& load = instance->m_loads[p_key];
        if (!load) load = Assets::GetOrLoadAssetAsync(p_key);
        return *load;
    }

private:
    std::map<std::string, std::shared_ptr<Assets::AssetLoad>> m_loads;
};

void Preload(const Text& p_key) {
    if (p_key) Library::Load(*p_key);
}

Engine::Object* Spawn(const ObjectReference& p_effect, Vector3 p_place, Quaternion p_turn) {
    if (!p_effect) return nullptr;
    Assets::AssetLoad& load = Library::Load(*p_effect.RuntimeKey());
    // A load can also be done without giving a prefab.
    if (!load.IsDone() || !load.Prefab()) return nullptr;
    Engine::Object& effect = SimplePool::Spawn(*load.Prefab(), p_place, p_turn);
    if (auto* trail = effect.Find<Engine::TrailRenderer>()) trail->MarkPlace();
    return &effect;
}

void Play(const ObjectReference& p_effect, Vector3 p_place, Quaternion p_turn) {
    constexpr float SECONDS = 2;
    // The time is fixed, so a longer effect needs Spawn and its own Despawn.
    SimplePool::Despawn(Spawn(p_effect, p_place, p_turn), SECONDS);
}

Quaternion Towards(Vector3 p_direction) {
    if (p_direction == Vector3{}) return Quaternion::IDENTITY;
    // The right factor acts first: it tips up (0, 1, 0) to forward (0, 0, 1), which LookRotation
    // then turns to p_direction. A zero vector has no direction, hence the early return.
    return Quaternion::LookRotation(p_direction) * Quaternion::FromAxisAngle(RIGHT, 90);
}

void ShakeCamera(Contexts& p_role, const Roll& p_roll) {
    // Only the third axis gets a curve and an angle. Replace drops a shake that is still running.
    if (GameEntity* camera = p_role.game.UniqueEntity<Cameras::FPSCamera>())
        camera->Replace<Cameras::CameraShake>({{std::nullopt, std::nullopt, p_roll.Curve},
                                               {0, 0, p_roll.Angle},
                                               TimeHelpers::Now(p_role),
                                               p_roll.Duration});
}

struct PreloadSettings {
    std::vector<AssetReference> Assets;
};
FIELDS(PreloadSettings, Assets)

/// Loads effects that its object will cause, but that none of its views names, such as the blast of a grenade.
class Preloader final : public Engine::ComponentWith<PreloadSettings> {
    void OnStart() override {
        for (const AssetReference& asset : Get().Assets) Preload(asset.RuntimeKey());
    }
};

struct SpinSettings {
    Vector3 DegreesPerSecond;
};
FIELDS(SpinSettings, DegreesPerSecond)

class Spin final : public Engine::ComponentWith<SpinSettings> {
    void OnUpdate() override {
        // At 90 degrees per second, a frame of 0.02 seconds turns by 1.8 degrees.
        const Quaternion step = Quaternion::FromEuler(Get().DegreesPerSecond * Engine::FrameSeconds());
        // Multiplying on the right turns around the object's own axes. Normalizing keeps rounding
        // errors from adding up over many frames.
        Owner().SetLocalRotation((Owner().LocalRotation() * step).Normalized());
    }
};

}

LISTED(Effects::Preloader)
LISTED(Effects::Spin)
