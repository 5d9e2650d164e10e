// Shows how a container opens and how its items jump out. Each item has a light above it until it is picked up.
#include "core/components/TransformComponents.h"
#include "core/views/SimplePool.h"
#include "data/meta/Loots.h"
#include "engine/animation/Animator.h"
#include "engine/render/QuadRenderers.h"
#include "engine/tweens/Tweens.h"
#include "gameplay/common/Reach.h"
#include "net/inputs/InputService.h"
#include "presentation/audio/KeptSound.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/combat/Effects.h"
#include "presentation/ui/pins/OwnPin.h"

namespace Drovix::Loots {

using namespace CombatViews;
using Holdables::HoldableOwner;

/// If an event is further ahead of the client's clock than this, its animation is left out.
constexpr uint32_t MAX_TICKS_AHEAD = 5;

/// False for what happened long before the player saw it: a chest that was opened earlier, or loot that already lies
/// there.
static bool IsNews(uint32_t p_tick, uint32_t p_now) {
    constexpr uint32_t LONG_AGO = 30;
    // At tick 129, an event of tick 100 is still news, at tick 130 it no longer is. The sum is
    // compared because the ticks are unsigned: p_now - p_tick would wrap around for an event
    // slightly ahead of the clock.
    return p_tick + LONG_AGO > p_now;
}

struct LootContainerSettings {
    AssetReference ClosedSound, EffectSound;
    ObjectReference Effects;
    std::string AnimatorOpenParameter = "IsOpen";
};
FIELDS(LootContainerSettings, ClosedSound, EffectSound, Effects, AnimatorOpenParameter)

class LootContainerView final : public GameView<LootContainerSettings, DroppedLoot> {
    void Initialize() override {
        Effects::Preload(Get().Effects.RuntimeKey());
        m_closedClip = AudioManager::Instantiate(Get().ClosedSound, Owner());
        m_closedClip->SetLoop(true);
    }

    void OnChanged(GameEntity&, const DroppedLoot& p_drop) override {
        // The sound and the effects of the closed state end before the checks below, so they stop
        // even if the opening isn't animated.
        m_closedClip->Stop();
        m_closedEffects->SetActive(false);
        // At tick 100, a drop of tick 105 still opens the container, one of tick 106 doesn't.
        // m_isOpen keeps a further change of DroppedLoot from playing the effect again.
        if (p_drop.Tick > Now() + MAX_TICKS_AHEAD || m_isOpen) return;
        // Comes before the check for news, so that a container opened long ago stands open, but
        // without effect and sound.
        SetOpen(true);
        if (!IsNews(p_drop.Tick, Now())) return;
        // Use the entity's place, because the object may not have been moved there yet.
        const Vector3 place = WorldTransformComputer::GetWorldPosition(&Entity()) + m_effectsParent->LocalPosition();
        Effects::Play(Get().Effects, place);
        PlaySound(Get().EffectSound, place);
    }
    void OnRemoved(GameEntity&, Removed<DroppedLoot>) override {
        // A loop that is already running isn't started over.
        if (!m_closedClip->IsPlaying()) m_closedClip->Play();
        m_closedEffects->SetActive(true);
        SetOpen(false);
    }

    void SetOpen(bool p_isOpen) {
        m_isOpen = p_isOpen;
        // Without an animator below the owner, only m_isOpen changes.
        if (auto* animator = Owner().FindBelow<Engine::Animator>())
            animator->SetBool(Get().AnimatorOpenParameter, p_isOpen);
    }

    Part<Engine::Object> m_closedEffects{*this, "ClosedEffects"};
    Part<Engine::Object> m_effectsParent{*this, "EffectsParent"};
    Views::UntilUnlinked<Audio::KeptSound> m_closedClip{*this};
    bool m_isOpen = false;
};

struct LootEffectSettings {
    float JumpHeight = 2.3f, JumpTime = 0.8f;
};
FIELDS(LootEffectSettings, JumpHeight, JumpTime)

class LootEffectView final : public GameView<LootEffectSettings, LootCreationOrigin, HoldableOwner> {
    void OnChanged(GameEntity& p_item, const LootCreationOrigin& p_origin) override {
        if (p_origin.SpawnTick > Now() + MAX_TICKS_AHEAD) return;
        const Vector3 landing = p_item.Get<Transforms::Position>().Value;
        // The whole object goes to the landing place first, and only then do the visuals go back
        // to the start of the jump. In the other order, moving the owner would carry the visuals
        // away from the start.
        Owner().SetWorldPosition(landing);
        // Loot that has been lying there for long gets neither jump nor trail.
        if (!IsNews(p_origin.SpawnTick, Now())) return ResetTrail(false);
        m_visuals->SetWorldPosition(p_origin.SpawnPosition);
        m_currentTween =
            Engine::TweenJump(*m_visuals, landing, Get().JumpHeight, Get().JumpTime).Ease(Engine::EEase::Flash);
        // Comes after the visuals have moved to the start, because clearing the trail also removes
        // the streak that this move could have left.
        ResetTrail(true);
    }
    void OnChanged(GameEntity&, const HoldableOwner&) override {
        // The jump aims at a fixed place in the world. If it went on, it would pull the visuals
        // away from the item's new place, so it ends before they return to their parent's origin.
        m_currentTween.Kill();
        m_visuals->SetLocalPosition({});
        ResetTrail(false);
    }
    void OnRemoved(GameEntity&, Removed<HoldableOwner>) override {}

    void ResetTrail(bool p_isOn) {
        m_trail->Clear();
        m_trail->SetEnabled(p_isOn);
    }

    Part<Engine::TrailRenderer> m_trail{*this, "Trail"};
    Part<Engine::Object> m_visuals{*this, "Visuals"};
    Engine::RunningTween m_currentTween;
};

class LootFlareView final : public ViewOf<GameEntity, HoldableOwner> {
    void Initialize() override { m_pivot = *m_flare; }
    void OnChanged(GameEntity&, const HoldableOwner&) override { m_pivot->SetActive(false); }
    void OnRemoved(GameEntity&, Removed<HoldableOwner>) override { m_pivot->SetActive(true); }
    void OnUpdate() override {
        // Set in each frame, so the light stays upright however the item turns.
        if (m_pivot) m_pivot->SetWorldRotation(Quaternion::IDENTITY);
    }

    Part<Engine::Object> m_flare{*this, "Flare"};
    Ref<Object> m_pivot;
};

class LootView final : public GameView<Pins::PinOwnerSettings> {
    void OnUpdate() override {
        // Checked in each frame, so the pin goes away when the player can't use things and comes
        // back afterwards.
        if (!CanUseThings(Player())) return m_pin.Destroy();
        // Leaves an existing pin alone, and puts up no new one while a pick still awaits its
        // answer.
        if (m_pin.Get() || m_pin.IsAwaitingAnswer()) return;
        // The tap holds a Ref instead of a plain pointer, since it may come when the view is gone.
        // Pick also reads the entity, so the view has to be linked.
        m_pin.Follow(Role().uI, Get().PinTemplate, Entity(), m_pinAnchor->LocalPosition())
            .Add<Pins::PinTap>({[view = Ref<LootView>(this)] {
                if (view && view->IsLinked()) view->Pick();
            }});
    }
    void Pick() {
        // Set before the input is sent, so that OnUpdate doesn't offer the same loot again in the
        // meantime.
        m_pin.AwaitAnswer();
        CreateInput<Inputs::PickLoot>(Role(), {Entity().Get<Id>().Value});
    }

    Part<Engine::Object> m_pinAnchor{*this, "PinAnchor"};
    Pins::OwnPin m_pin{*this};
};

}

LISTED(Loots::LootContainerView)
LISTED(Loots::LootEffectView)
LISTED(Loots::LootFlareView)
LISTED(Loots::LootView)
