// Pins that can be tapped or held. The code that creates a pin decides what happens then.
#include "core/localization/LocalizedLabel.h"
#include "core/views/Listed.h"
#include "engine/input/Touches.h"
#include "engine/tweens/Tween.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/ui/pins/PinParts.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/ProgressBars.h"

namespace Drovix::Pins {

using namespace Engine;
using Audio::AudioManager;

static UI::DrovButtonBase& ButtonOf(Object& p_pin) { return Named<UI::DrovButtonBase>(p_pin, "Button"); }

/// Calls a copy of the action, because the action may replace itself.
template <class T>
static void Call(const UIEntity& p_pin, std::function<void()> T::*p_action) {
    if (!p_pin.Has<T>()) return;
    if (const auto action = p_pin.Get<T>().*p_action) action();
}

/// A pin that is out of reach only shows the place. It can't be used yet.
class PinInteractableView final : public PinViewOf<PinInteractable> {
    void OnChanged(UIEntity&, const PinInteractable&) override { SetReach(true); }
    void OnRemoved(UIEntity&, Removed<PinInteractable>) override { SetReach(false); }
    void SetReach(bool p_isInReach) {
        ButtonOf(Owner()).SetInteractable(p_isInReach, false);
        FadePart(Owner(), "CallToAction", p_isInReach);
        FadePart(Owner(), "Distance", !p_isInReach);
    }
};

class ATappedView : public Views::ObjectView<UIEntity> {
    virtual void OnTap() = 0;
    void OnAwake() final {
        ButtonOf(Owner()).OnClick += [this] {
            if (IsLinked() && Entity().Is<PinInteractable>()) OnTap();
        };
    }
};

class PinTapView final : public ATappedView {
    void OnTap() override { Call(Entity(), &PinTap::Interaction); }
};

class PinTapFeedbackView final : public ATappedView {
    void OnTap() override {
        if (const auto* sounds = Entity().TryGet<PinTapFeedback>()) AudioManager::Play(sounds->InteractionSoundAsset);
    }
};

class PinHoldView final : public PinViewOf<PinHold> {
    void Initialize() override {
        m_pin = EntityHandle(Entity());
        Touches::OnFingerDown += m_onFingerDown;
    }
    void OnUnlinked() override {
        Touches::OnFingerDown -= m_onFingerDown;
        if (m_finger && m_pin) m_pin.Get()->Set<PinHolding>(false);
        m_finger.reset();
        m_progressTween.Kill();
    }

    void OnChanged(UIEntity& p_pin, const PinHold& p_hold) override {
        Named<Localization::LocalizedLabel>(Owner(), "CallToAction").SetLocalizedString(p_hold.CallToActionLabel);
        Named<Localization::LocalizedLabel>(Owner(), "Holding").SetLocalizedString(p_hold.HoldingActionLabel);
        ShowHolding(p_pin.Is<PinHolding>());
    }

    void OnUpdate() override {
        if (m_finger && !(m_finger->IsActive && CanHold(*m_finger))) StopHolding();
    }

    /// A key holds its button even when the button moves.
    bool CanHold(const Finger& p_finger) const {
        const Object* below = p_finger.Kind == EFingerKind::Key ? p_finger.StartElement.Get() : p_finger.ElementBelow();
        return Entity().Is<PinInteractable>() && Entity().Has<PinHold>() && below == &ButtonOf(Owner()).Owner();
    }

    void StartHolding(Finger& p_finger) {
        if (m_finger || !CanHold(p_finger)) return;
        m_finger = p_finger.Keep();
        Entity().Set<PinHolding>(true);
        ShowHolding(true);
        const PinHold& hold = Entity().Get<PinHold>();
        auto& bar = Named<UI::ProgressBar>(Owner(), "Progress");
        Ensure<RectTransform>(bar.Owner()).SetAnchoredY(hold.TouchPositionOffset);
        bar.SetToMin();
        m_progressTween = Tween::Of<float>([] { return 0.f; }, [&bar](float p_share) { bar.SetProgress(p_share); }, 1,
                                           hold.HoldDuration.Seconds())
                              .Ease(EEase::Linear)
                              .OnComplete([this] { Complete(); });
        Call(Entity(), &PinHoldStartAction::Action);
    }

    void Complete() {
        const bool isStillHeld = m_finger->IsActive && CanHold(*m_finger);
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
        Named<CanvasGroup>(Owner(), "Progress").Display(p_isHeld);
        Named<AGraphic>(Owner(), "CallToAction").SetEnabled(!p_isHeld);
        Named<AGraphic>(Owner(), "Holding").SetEnabled(p_isHeld);
    }

    const JListener<Finger&> m_onFingerDown{[this](Finger& p_finger) { StartHolding(p_finger); }};
    std::shared_ptr<Finger> m_finger;
    EntityHandle<UIEntity> m_pin;  // the hold may last longer than the link
    Tween m_progressTween;
};

class PinHoldFeedbackView final : public PinViewOf<PinHoldFeedback, PinHolding> {
    void OnChanged(UIEntity& p_pin, const PinHoldFeedback& p_sounds) override {
        ReleaseLoop();
        m_loop = AudioManager::Instantiate(p_sounds.WhileHoldingSoundAsset);
        m_loop->ReleaseOnStop = false;
        m_loop->SetLoop(true);
        if (p_pin.Is<PinHolding>()) m_loop->Play();
    }
    void OnChanged(UIEntity& p_pin, const PinHolding&) override {
        if (const auto* sounds = p_pin.TryGet<PinHoldFeedback>()) AudioManager::Play(sounds->StartHoldingSoundAsset);
        if (m_loop) m_loop->Play();
    }
    void OnRemoved(UIEntity&, Removed<PinHolding>) override {
        if (m_loop) m_loop->Stop();
    }
    void OnUnlinked() override { ReleaseLoop(); }

    void ReleaseLoop() {
        if (!m_loop) return;
        m_loop->Stop();
        AudioManager::ReleaseAudioClip(m_loop);
    }

    AudioManager::Clip m_loop;
};

}

LISTED(Pins::PinInteractableView)
LISTED(Pins::PinTapView)
LISTED(Pins::PinTapFeedbackView)
LISTED(Pins::PinHoldView)
LISTED(Pins::PinHoldFeedbackView)
