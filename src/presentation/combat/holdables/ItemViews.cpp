// Sounds for taking an item and putting it away, and the pin over an item on the ground.
#include "core/views/WorldTransformComputer.h"
#include "gameplay/common/Reach.h"
#include "net/inputs/InputService.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/pins/OwnPin.h"

namespace Drovix::Holdables {

using namespace CombatViews;

struct SelectSounds {
    AssetReference Select, Unselect;
    // When this is false, the sounds of items held by other players are played as well.
    bool OnlyForLocalPlayer = true;
};
FIELDS(SelectSounds, Select, Unselect, OnlyForLocalPlayer)

class HoldableOwnerAudioView final : public GameView<SelectSounds, HoldableOwner> {
    void OnChanged(GameEntity& p_item, const HoldableOwner& p_owner) override {
        // m_ownerId also records that Select was played. It stays 0 for an item whose sound was
        // withheld, so OnRemoved is silent for that item too, and repeated reports of an owner do
        // not play Select again.
        if (m_ownerId != 0 || (Get().OnlyForLocalPlayer && !IsHeldByLocalPlayer(Game(), p_item))) return;
        m_ownerId = p_owner.OwnerId;
        PlaySound(Get().Select, Owner().WorldPosition());
    }
    /// When another item follows at once, only its sound is played.
    void OnRemoved(GameEntity&, Removed<HoldableOwner>) override {
        if (m_ownerId != 0 && !Game().Find<Indices::HoldableOwner>(m_ownerId))
            PlaySound(Get().Unselect, Owner().WorldPosition());
        m_ownerId = 0;
    }
    uint32_t m_ownerId = 0;
};

class HoldableToolFeedbackView final : public ViewOf<GameEntity, HoldableOwner, HoldableInFocus> {
    using Sounds = HoldableToolFeedback;

    void OnChanged(GameEntity&, const HoldableOwner& p_owner) override {
        // The exchange stores the new owner before Play reads m_ownerId, so the sound comes from
        // the new holder. A report with the same owner is silent.
        if (std::exchange(m_ownerId, p_owner.OwnerId) != p_owner.OwnerId) Play(&Sounds::StartUsing);
    }
    void OnRemoved(GameEntity&, Removed<HoldableOwner>) override {
        // Play needs the owner's id for the position, so the reset has to come after it.
        Play(&Sounds::StopUsing);
        m_ownerId = 0;
    }
    void OnChanged(GameEntity&, const HoldableInFocus&) override {
        if (!std::exchange(m_isInFocus, true)) Play(&Sounds::StartFocus);
    }
    void OnRemoved(GameEntity&, Removed<HoldableInFocus>) override {
        if (std::exchange(m_isInFocus, false)) Play(&Sounds::StopFocus);
    }

    // Takes a pointer to a member of Sounds, so the four events share the same checks. It is
    // silent when nobody holds the item, when the owner's entity is not found, or when the item
    // has no sounds.
    void Play(AssetReference Sounds::*p_sound) const {
        const GameEntity* owner = m_ownerId != 0 ? Game().Find<Indices::Id>(m_ownerId) : nullptr;
        if (owner && Entity().Has<Sounds>())
            PlaySound(Entity().Get<Sounds>().*p_sound, WorldTransformComputer::GetWorldPosition(owner));
    }

    uint32_t m_ownerId = 0;
    bool m_isInFocus = false;
};

struct PickableSettings {
    AssetReference PinTemplate;
};
FIELDS(PickableSettings, PinTemplate)

class PickableView final : public GameView<PickableSettings> {
    void OnUpdate() override {
        if (Entity().Has<HoldableOwner>() || !CanUseThings(Player())) return m_pin.Destroy();
        // After Grab the pin is neither made again nor moved during the wait, but the check above
        // still removes it once the item has an owner.
        if (m_pin.IsAwaitingAnswer()) return;
        // The action holds a Ref and checks it, because a tap may arrive when the view is gone or
        // no longer linked.
        if (!m_pin.Get())
            m_pin.Create(Role().uI, Get().PinTemplate).Add<Pins::PinTap>({[view = Ref<PickableView>(this)] {
                if (view && view->IsLinked()) view->Grab();
            }});
        Pins::MovePin(*m_pin.Get(), m_pinAnchor->WorldPosition());
    }

    void Grab() {
        m_pin.AwaitAnswer();
        CreateInput<Inputs::GrabHoldable>(Role(), {Entity().Get<Id>().Value});
    }

    Part<Object> m_pinAnchor{*this, "PinAnchor"};
    Pins::OwnPin m_pin{*this};
};

}

LISTED(Holdables::HoldableOwnerAudioView)
LISTED(Holdables::HoldableToolFeedbackView)
LISTED(Holdables::PickableView)
