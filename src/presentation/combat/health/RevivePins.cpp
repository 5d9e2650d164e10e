// The pin over a knocked-out friend. While the player holds it, each tick asks the server to revive the friend.
#include "core/views/WorldTransformComputer.h"
#include "data/body/Following.h"
#include "data/combat/Health.h"
#include "data/combat/Revive.h"
#include "data/ui/Elements.h"
#include "engine/RareUpdates.h"
#include "presentation/avatars/CharacterAnimator.h"
#include "presentation/combat/Controls.h"
#include "presentation/ui/pins/OwnPin.h"
#include "presentation/ui/pins/PinParts.h"
#include "presentation/ui/widgets/SmallWidgets.h"

namespace Drovix::Combat::Revive {

using namespace CombatViews;
using Damages::KnockedOut;
using Drovix::UI::GameEntityRef;
using Pins::PinHolding;
using Pins::PinStickingVisibility;

/// A friend out of sight is shown at the edge of the screen for a while, but only one who can be reached in time.
static constexpr float REACH_IN_TIME = 30;  // metres

struct RevivingSettings {
    AssetReference RevivePinTemplate, BeingRevivedPinTemplate;
    Vector3 RevivePinAnchor, BeingRevivedPinAnchor;  ///< from the feet; +z is where the body faced when it fell
};
FIELDS(RevivingSettings, RevivePinTemplate, BeingRevivedPinTemplate, RevivePinAnchor, BeingRevivedPinAnchor)

class RevivingView final : public GameView<RevivingSettings> {
    void OnUpdate() override {
        if (!CanBeRevived()) {
            m_revivePin.Destroy();
            m_beingRevivedPin.Destroy();
            constexpr float SECONDS_TO_NEXT_LOOK = 0.1f;
            return Engine::PauseUpdates(SECONDS_TO_NEXT_LOOK);
        }
        const uint32_t id = Entity().Get<Id>().Value;
        if (!m_revivePin.Get()) {
            UIEntity& pin = m_revivePin.Create(Role().uI, Get().RevivePinTemplate);
            pin.Add<GameEntityRef>({id});
            pin.Add<Drovix::UI::Displayable>({IsNear()});
        }
        Pins::MovePin(*m_revivePin.Get(), OnBody(Get().RevivePinAnchor));
        RefreshHoldTime(*m_revivePin.Get());
        if (!m_revivePin.Get()->Is<PinHolding>()) return m_beingRevivedPin.Destroy();
        ShowProgress();
        if (IsNewTick()) CreateInput<Inputs::Revive>(Role(), {id});
    }

    bool CanBeRevived() const {
        const GameEntity* helper = Player();
        return helper && Entity().Has<KnockedOut>() && !helper->Has<KnockedOut>() && AreOfOneFaction(*helper, Entity());
    }

    bool IsNear() const {
        using WorldTransformComputer::GetWorldPosition;
        return Distance(GetWorldPosition(&Entity()), GetWorldPosition(Player())) < REACH_IN_TIME;
    }

    void RefreshHoldTime(UIEntity& p_pin) const {
        if (!p_pin.Has<Pins::PinHold>() || !Entity().Has<ReviveDuration>()) return;
        Times::Duration time = Entity().Get<ReviveDuration>().Value;
        const auto* helper = Player()->TryGet<ReviverInfo>();
        if (helper && std::abs(helper->ReviveSpeed) >= 0.001f) time = time / helper->ReviveSpeed;
        if (p_pin.Get<Pins::PinHold>().HoldDuration != time)
            p_pin.Change<Pins::PinHold>([&](Pins::PinHold& p_hold) { p_hold.HoldDuration = time; });
    }

    /// A knocked-out player looks around, which turns the entity, but the body stays as it lies.
    Vector3 OnBody(Vector3 p_anchor) const {
        const Animations::CharacterAnimator* body = m_container ? m_container->GetCharacterAnimator() : nullptr;
        return Owner().WorldPosition() + (body ? body->Owner() : Owner()).WorldRotation() * p_anchor;
    }

    void ShowProgress() {
        if (!m_beingRevivedPin.Get()) m_beingRevivedPin.Create(Role().uI, Get().BeingRevivedPinTemplate);
        Pins::MovePin(*m_beingRevivedPin.Get(), OnBody(Get().BeingRevivedPinAnchor));
        if (const auto* revival = Entity().TryGet<BeingRevived>())
            m_beingRevivedPin.Get()->ReplaceIfDifferent<GameEntityRef>({revival->TimerId});
    }

    OptionalPart<Animations::IAnimatorContainer> m_container{*this};
    Pins::OwnPin m_revivePin{*this}, m_beingRevivedPin{*this};
};

struct ReviveSoundSettings {
    AssetReference Sound;
};
FIELDS(ReviveSoundSettings, Sound)

/// Plays a sound for the reviver after a successful revival. The revived player hears one too, when its overlay closes.
class RevivedCountView final : public GameView<ReviveSoundSettings, RevivedCount> {
    void Initialize() override {
        if (const auto* before = Entity().TryGet<RevivedCount>()) m_count = before->Value;
    }
    void OnChanged(GameEntity& p_helper, const RevivedCount& p_count) override {
        if (std::exchange(m_count, p_count.Value) != p_count.Value && p_helper.Is<LocalPlayer>())
            PlaySound(Get().Sound);
    }
    void OnRemoved(GameEntity&, Removed<RevivedCount>) override { m_count = 0; }
    uint8_t m_count = 0;
};

/// At the edge of the screen, the pin shows the knocked-out player instead of its button. Until the player can use the
/// button, it is small and lets an enemy behind it show through: friends often fall right in front of one.
class PinReviveView final : public ViewOf<UIEntity, PinStickingVisibility> {
    void OnAwake() override {
        Listen(m_button->OnFingerDown, this, &PinReviveView::StartHolding);
        Listen(m_button->OnFingerUp, this, &PinReviveView::StopHolding);
    }
    void StartHolding() { m_isPressed = true; }
    void StopHolding() { m_isPressed = false; }
    void Initialize() override {
        m_isPressed = false;
        OnUpdate();
    }
    void OnUpdate() override {
        if (!IsLinked()) return;
        // The button stays pressed when the player dodges a shot. The revival goes on when the friend is in reach
        // again.
        const bool isInReach = Entity().Is<Pins::PinInteractable>(), isAtEdge = Entity().Is<PinStickingVisibility>();
        Entity().Set<PinHolding>(m_isPressed && isInReach);
        m_heart->SetLocalScale(ONE * (isInReach || isAtEdge ? 1 : 0.55f));
        // The player may have gone far away since, or been sent to the base.
        const bool isNear = Entity().GetOrDefault<Transforms::DistanceToLocalPlayer>().Distance < REACH_IN_TIME;
        m_body->SetAlpha(isAtEdge ? (isNear ? 0.75f : 0) : isInReach ? 1 : 0.5f);
    }

    void OnChanged(UIEntity& p_pin, const PinStickingVisibility&) override {
        const GameEntity* fallen = Game().Find<Indices::Id>(p_pin.GetOrDefault<GameEntityRef>().EntityId);
        const auto* name = fallen ? fallen->TryGet<Players::PlayerName>() : nullptr;
        if (!name) return;
        m_user->SetUser(nullptr, {{.DisplayName = name->Value.value_or("")}});
        SetAtEdge(true);
    }
    void OnRemoved(UIEntity&, Removed<PinStickingVisibility>) override { SetAtEdge(false); }
    void SetAtEdge(bool p_isAtEdge) {
        m_userGroup->SetAlpha(p_isAtEdge);
        m_button->Owner().SetActive(!p_isAtEdge);
        m_caption->SetActive(!p_isAtEdge);
    }

    Part<Drovix::UI::UserIcon> m_user{*this, "User"};
    Part<DrovButtonBase> m_button{*this, "Button"};
    Part<Engine::Object> m_heart{*this, "Heart"}, m_caption{*this, "CallToAction"};
    Part<CanvasGroup> m_body{*this, "Body"}, m_userGroup{*this, "User"};
    bool m_isPressed = false;
};

}

LISTED(Combat::Revive::RevivingView)
LISTED(Combat::Revive::RevivedCountView)
LISTED(Combat::Revive::PinReviveView)
