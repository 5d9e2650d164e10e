// Pins that can be tapped or held. The code that creates a pin decides what happens then.
#include "core/localization/LocalizedLabel.h"
#include "core/views/Listed.h"
#include "engine/input/Touches.h"
#include "engine/tweens/Tween.h"
#include "presentation/audio/KeptSound.h"
#include "presentation/ui/pins/PinParts.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/LinkedTween.h"
#include "presentation/ui/widgets/ProgressBars.h"

namespace Drovix::Pins {

using namespace Engine;
using Audio::AudioManager;

/// Calls a copy of the action, because the action may replace itself.
template <class T>
static void Call(const UIEntity& p_pin, std::function<void()> T::*p_action) {
    // A pin without the component and an action that is empty both mean that nothing happens.
    if (!p_pin.Has<T>()) return;
    if (const auto action = p_pin.Get<T>().*p_action) action();
}

/// A pin that is out of reach only shows the place. It can't be used yet.
class PinInteractableView final : public PinViewOf<PinInteractable> {
    void OnChanged(UIEntity&, const PinInteractable&) override { SetReach(true); }
    void OnRemoved(UIEntity&, Removed<PinInteractable>) override { SetReach(false); }
    // The call to action and the distance take turns: in reach, the first has an alpha of 1 and
    // the second 0, and out of reach it is the reverse. A pin may lack these two parts, since Fade
    // skips them, but it must have the button.
    void SetReach(bool p_isInReach) {
        m_button->SetInteractable(p_isInReach, false);
        Fade(m_callToAction, p_isInReach);
        Fade(m_distance, !p_isInReach);
    }

    Part<UI::DrovButtonBase> m_button{*this, "Button"};
    OptionalPart<CanvasGroup> m_callToAction{*this, "CallToAction"}, m_distance{*this, "Distance"};
};

// Connects the button on awake and leaves the reaction to OnTap. The handler may be called while
// the view has no link, so it asks for that before it touches the entity. A tap on a pin out of
// reach does nothing.
class ATappedView : public PinViewOf<> {
    virtual void OnTap() = 0;
    void OnAwake() final {
        m_button->OnClick.Always([this] {
            if (IsLinked() && Entity().Is<PinInteractable>()) OnTap();
        });
    }

    Part<UI::DrovButtonBase> m_button{*this, "Button"};
};

class PinTapView final : public ATappedView {
    void OnTap() override { Call(Entity(), &PinTap::Interaction); }
};

// Listens to the same button as PinTapView but doesn't depend on it, so a pin can have a sound, an
// action or both.
class PinTapFeedbackView final : public ATappedView {
    void OnTap() override {
        if (const auto* sounds = Entity().TryGet<PinTapFeedback>()) AudioManager::Play(sounds->InteractionSoundAsset);
    }
};

// A hold runs from StartHolding through the tween to Complete, or ends early in OnUpdate or
// OnUnlinked. m_finger is set while it runs. PinHolding on the entity tells the same to other
// views, such as PinHoldFeedbackView, so the two must change together.
class PinHoldView final : public PinViewOf<PinHold> {
    void OnAwake() override {
        m_button->OnFingerDown.Always([this] {
            if (IsLinked()) StartHolding();
        });
    }
    void Initialize() override { m_pin = EntityHandle(Entity()); }
    void OnUnlinked() override {
        // A pin that outlives the link would otherwise keep PinHolding. The test of m_pin covers a
        // pin that is gone already.
        if (m_finger && m_pin) m_pin.Get()->Set<PinHolding>(false);
        m_finger.reset();
    }

    void OnChanged(UIEntity& p_pin, const PinHold& p_hold) override {
        m_callToAction->SetLocalizedString(p_hold.CallToActionLabel);
        m_holding->SetLocalizedString(p_hold.HoldingActionLabel);
        // New labels may come during a hold, so the state is read from the pin and not reset.
        ShowHolding(p_pin.Is<PinHolding>());
    }

    void OnUpdate() override {
        // A lifted finger, one that slid off the button, a pin out of reach or a removed PinHold
        // ends the hold without its action.
        if (m_finger && !(m_finger->IsActive && CanHold(*m_finger))) StopHolding();
    }

    /// A key holds its button even when the button moves.
    bool CanHold(const Finger& p_finger) const {
        const Object* below = p_finger.Kind == EFingerKind::Key ? p_finger.StartElement.Get() : p_finger.ElementBelow();
        return Entity().Is<PinInteractable>() && Entity().Has<PinHold>() && below == &m_button->Owner();
    }

    /// The finger may have waited on the button until the pin was in reach.
    void StartHolding() {
        // A second finger must not start the progress again.
        if (m_finger) return;
        for (const std::shared_ptr<Finger>& finger : Touches::Fingers())
            if (CanHold(*finger)) m_finger = finger;
        if (!m_finger) return;
        Entity().Set<PinHolding>(true);
        ShowHolding(true);
        const PinHold& hold = Entity().Get<PinHold>();
        UI::ProgressBar& bar = *m_progress;
        Ensure<RectTransform>(bar.Owner()).SetAnchoredY(hold.TouchPositionOffset);
        bar.SetToMin();
        // The share grows evenly from 0 to 1 within HoldDuration: after 1 s of 2 s, the bar is
        // half full. The getter gives 0, so a new hold doesn't go on from where the last one
        // stopped.
        m_progressTween = Tween::Of<float>([] { return 0.f; }, [&bar](float p_share) { bar.SetProgress(p_share); }, 1,
                                           hold.HoldDuration.Seconds())
                              .Ease(EEase::Linear)
                              .OnComplete([this] { Complete(); });
        // This comes last because the action may change the pin, and with it the component that
        // hold refers to.
        Call(Entity(), &PinHoldStartAction::Action);
    }

    void Complete() {
        // Asked before StopHolding, which resets m_finger. The finger may have left the button
        // since the last OnUpdate.
        const bool isStillHeld = m_finger->IsActive && CanHold(*m_finger);
        // The hold ends before the action runs, so the action finds PinHolding cleared, and the
        // view touches nothing after it.
        StopHolding();
        if (isStillHeld) Call(Entity(), &PinHoldAction::Action);
    }

    void StopHolding() {
        m_finger.reset();
        m_progressTween.Kill();
        Entity().Set<PinHolding>(false);
        ShowHolding(false);
    }

    void ShowHolding(bool p_isHeld) {
        m_progressGroup->Display(p_isHeld);
        m_callToActionGraphic->SetEnabled(!p_isHeld);
        m_holdingGraphic->SetEnabled(p_isHeld);
    }

    Part<UI::DrovButtonBase> m_button{*this, "Button"};
    Part<Localization::LocalizedLabel> m_callToAction{*this, "CallToAction"};
    Part<Localization::LocalizedLabel> m_holding{*this, "Holding"};
    Part<UI::ProgressBar> m_progress{*this, "Progress"};
    // The same child as m_progress, taken once as a bar and once as a group that can be hidden.
    // The two texts are doubled in the same way: a label to write, and a graphic to switch.
    Part<CanvasGroup> m_progressGroup{*this, "Progress"};
    Part<AGraphic> m_callToActionGraphic{*this, "CallToAction"};
    Part<AGraphic> m_holdingGraphic{*this, "Holding"};
    std::shared_ptr<Finger> m_finger;
    EntityHandle<UIEntity> m_pin;  // the hold may last longer than the link
    UI::LinkedTween m_progressTween{*this};
};

// The sounds and PinHolding can arrive in either order. If the hold is there first, the loop
// starts as soon as it is made. Otherwise it waits for PinHolding.
class PinHoldFeedbackView final : public PinViewOf<PinHoldFeedback, PinHolding> {
    void OnChanged(UIEntity& p_pin, const PinHoldFeedback& p_sounds) override {
        m_loop = AudioManager::Instantiate(p_sounds.WhileHoldingSoundAsset);
        m_loop->SetLoop(true);
        if (p_pin.Is<PinHolding>()) m_loop->Play();
    }
    void OnChanged(UIEntity& p_pin, const PinHolding&) override {
        if (const auto* sounds = p_pin.TryGet<PinHoldFeedback>()) AudioManager::Play(sounds->StartHoldingSoundAsset);
        // There is no loop until PinHoldFeedback has arrived.
        if (m_loop) m_loop->Play();
    }
    void OnRemoved(UIEntity&, Removed<PinHolding>) override {
        if (m_loop) m_loop->Stop();
    }

    Views::UntilUnlinked<Audio::KeptSound> m_loop{*this};
};

}

LISTED(Pins::PinInteractableView)
LISTED(Pins::PinTapView)
LISTED(Pins::PinTapFeedbackView)
LISTED(Pins::PinHoldView)
LISTED(Pins::PinHoldFeedbackView)
