// Shows one pin of each kind, for developers. Add the view "PinsSamplesObject" to any entity that a player can see.
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/views/Listed.h"
#include "engine/render/Particles.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Authored.h"
#include "presentation/ui/pins/Pins.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Pins {

using namespace Engine;

struct PinsSamplesSettings {
    AssetReference PinIconTemplate, PinIconDistanceTemplate, PinTapTemplate, PinHoldTemplate, PinIconStickingTemplate,
        PinTapStickingTemplate;
    SpriteReference Icon;
};
FIELDS(PinsSamplesSettings, PinIconTemplate, PinIconDistanceTemplate, PinTapTemplate, PinHoldTemplate,
       PinIconStickingTemplate, PinTapStickingTemplate, Icon)

/// Each of its parts is the place of a pin. Parts of pins that can be used have particles.
class PinsSamples final : public GameView<PinsSamplesSettings> {
    void Initialize() override {
        const PinsSamplesSettings& all = Get();
        Stand(all.PinIconTemplate, "Icon").Add<PinDistance>({0, 10, 0});
        Stand(all.PinIconDistanceTemplate, "Cube");
        UIEntity& tap = Stand(all.PinTapTemplate, "Tap");
        tap.Add<PinTap>({Burst("Tap")});
        tap.Set<PinObstacleCheck>(true);
        // This entity has to exist before its pin, because the pin keeps only its Id. The pin is
        // created with no place of its own, so OnUpdate leaves it out of MovePin and moves the
        // entity instead.
        m_followed = EntityHandle(Role().game.CreateEntity());
        Create(all.PinIconDistanceTemplate, nullptr).Add<PinFollowGameEntity>({m_followed.Get()->Get<Id>().Value, UP});
        UIEntity& hold = Stand(all.PinHoldTemplate, "Hold");
        hold.Add<PinHold>({{"Pin.Hold"}, {"Pin.Holding"}, Times::Duration::FromSeconds(5), 100});
        hold.Add<PinHoldAction>({Burst("Hold")});
        Stand(all.PinIconStickingTemplate, "Sticking");
        Stand(all.PinTapStickingTemplate, "StickingTap").Add<PinTap>({Burst("StickingTap")});
    }

    void OnUnlinked() override {
        // The list is emptied before the pins are marked, so a second call finds no pins to
        // destroy and a later Initialize starts with an empty list.
        for (const Sample& sample : std::exchange(m_samples, {}))
            if (sample.Pin) sample.Pin.Get()->Set<Destroyed>(true);
        if (m_followed) m_followed.Get()->Set<Destroyed>(true);
    }

    void OnStart() override {
        // The end is reckoned once, from the height at the start: a part at local Y 2 swings
        // between 2 and 7. The cube is itself the place of a pin, while the position of m_entity
        // reaches its pin through the followed game entity.
        for (Object* mover : {m_cube.Get(), m_entity.Get()})
            TweenLocalPosition(*mover, EAxis::Y, mover->LocalPosition().Y + 5, 5).Loops(Tween::FOREVER, ELoop::Yoyo);
    }

    void OnUpdate() override {
        if (!IsLinked()) return;
        // The place is null for the pin that follows the game entity, which must not be moved from
        // here.
        for (const auto& [pin, place] : m_samples)
            if (pin && place) MovePin(*pin.Get(), place->WorldPosition());
        if (m_followed) m_followed.Get()->Replace<Transforms::Position>({m_entity->WorldPosition()});
    }

    UIEntity& Stand(const AssetReference& p_template, const char* p_part) {
        return Create(p_template, &PartOf(Owner(), p_part));
    }
    // Sets no position: a pin with a place gets it in the next linked OnUpdate. The entity is
    // returned so that the caller can add what its kind needs.
    UIEntity& Create(const AssetReference& p_template, Object* p_place) {
        UIEntity& pin = AddEntityTemplateInstance(Role().uI.CreateEntity(), p_template);
        pin.Add<PinIcon>({Get().Icon});
        m_samples.push_back({EntityHandle(pin), p_place});
        return pin;
    }
    // Finds the particles now and captures them instead of the view, as the callback is handed to
    // the pin's entity. They are tested when it runs, since they may be gone by then.
    std::function<void()> Burst(const char* p_part) const {
        return [particles = Ref(PartOf<ParticleSystem>(Owner(), p_part))] {
            if (particles) particles->Play();
        };
    }

    struct Sample {
        EntityHandle<UIEntity> Pin;
        Ref<Object> Place;
    };
    Part<Object> m_cube{*this, "Cube"};
    Part<Object> m_entity{*this, "Entity"};
    std::vector<Sample> m_samples;
    EntityHandle<GameEntity> m_followed;
};

/// Only marks an object, so that developers can find it in the tree.
class PinDebugView final : public Component {};

}

LISTED(Pins::PinsSamples)
LISTED(Pins::PinDebugView)
