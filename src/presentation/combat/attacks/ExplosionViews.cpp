// Players see and hear a blast one tick before the server applies its damage.
#include "data/combat/Attacks.h"
#include "engine/render/MeshRenderers.h"
#include "engine/tweens/Tweens.h"
#include "presentation/combat/CombatViews.h"

namespace Drovix::Combat::Weapon {

using namespace CombatViews;

// Polls the linked entity on each update and hands its Explosion to Explode once. Derived views
// only decide what is shown or heard. m_exploded is not set back, so one view object shows one
// blast.
class ExplosionViewBase : public ViewOf<GameEntity> {
    virtual void Explode(const Explosion& p_explosion) = 0;

    void OnUpdate() final {
        const auto* explosion = IsLinked() && !m_exploded ? Entity().TryGet<Explosion>() : nullptr;
        // With an ExplosionTick of 100, tick 98 still waits (99 < 100) and tick 99 goes on. A view
        // that first updates later, say at tick 105, also goes on.
        if (!explosion || Now() + 1 < explosion->ExplosionTick) return;
        m_exploded = true;
        Explode(*explosion);
    }

    bool m_exploded = false;
};

struct ExplosionSounds {
    std::vector<AssetReference> Sounds;
};
FIELDS(ExplosionSounds, Sounds)

class ExplosionSFXView final : public Engine::ComponentWith<ExplosionSounds, ExplosionViewBase> {
    void Explode(const Explosion& p_explosion) override {
        // The sounds are started together at the blast's place; an empty list is silent.
        for (const AssetReference& sound : Get().Sounds) PlaySound(sound, p_explosion.Position);
    }
};

struct ExplosionContainerSettings {
    PartName Container;  ///< an inactive part
    float LifeTime = 0.5f;
};
FIELDS(ExplosionContainerSettings, Container, LifeTime)

/// Moves the container out of the view's object, so that it stays after the entity has gone.
static Object& Release(Object& p_view, const ExplosionContainerSettings& p_settings, Vector3 p_place) {
    Object& container = PartOf(p_view, p_settings.Container);
    container.SetParent(p_view.Parent());
    container.SetWorldPosition(p_place);
    // Activated only after it is moved, so that it does not appear at its old place first.
    container.SetActive(true);
    // Holds a Ref to the container and nothing of the view, which may be gone when the delay ends.
    // The container may be gone by then too, hence the test.
    const auto destroy = [container = Ref(container)] {
        if (container) container->Destroy();
    };
    Engine::LetRun(Engine::CallAfter(p_settings.LifeTime, destroy));
    return container;
}

class ExplosionViewContainer final : public Engine::ComponentWith<ExplosionContainerSettings, ExplosionViewBase> {
    void Explode(const Explosion& p_explosion) override { Release(Owner(), Get(), p_explosion.Position); }
};

struct ExplosionSphereSettings : ExplosionContainerSettings {
    float ScaleOnStart = 0.5f, ScaleOnStop = 1;  ///< as a share of the blast's range
    std::string PropertyName;                    ///< a number of the sphere's material
    float PropertyOnStart = 0, PropertyOnStop = 1;
};
DERIVED_FIELDS(ExplosionSphereSettings, ExplosionContainerSettings, ScaleOnStart, ScaleOnStop, PropertyName,
               PropertyOnStart, PropertyOnStop)

class ExplosionSphereAnimationView final : public Engine::ComponentWith<ExplosionSphereSettings, ExplosionViewBase> {
    void Explode(const Explosion& p_explosion) override {
        const ExplosionSphereSettings& settings = Get();
        Object& sphere = Release(Owner(), settings, p_explosion.Position);
        // With a Range of 4 and the default settings, the scale goes from 2 to 4 over a LifeTime
        // of 0.5.
        Engine::TweenScale(sphere, ONE * (p_explosion.Range * settings.ScaleOnStop), settings.LifeTime)
            .From(ONE * (p_explosion.Range * settings.ScaleOnStart))
            .Ease(Engine::EEase::OutExpo);
        // The name is copied because the setter runs after Explode has returned. The material is
        // held by reference and belongs to the sphere, so the tween below is bound to the sphere.
        const auto set = [&look = PartOf<Engine::MeshRenderer>(sphere, ".").OwnMaterial(),
                          name = settings.PropertyName](float p_value) { look.SetFloat(name, p_value); };
        Engine::Tween::Of<float>(nullptr, set, settings.PropertyOnStop, settings.LifeTime)
            .From(settings.PropertyOnStart)
            .BoundTo(sphere);
    }
};

}

LISTED(Combat::Weapon::ExplosionSFXView)
LISTED(Combat::Weapon::ExplosionViewContainer)
LISTED(Combat::Weapon::ExplosionSphereAnimationView)
