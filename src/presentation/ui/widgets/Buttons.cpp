#include "presentation/ui/widgets/Buttons.h"

#include <cmath>

#include "core/base/JDebug.h"
#include "core/localization/NumberText.h"
#include "core/localization/TermTable.h"
#include "core/views/Listed.h"
#include "engine/Loop.h"
#include "engine/input/Screen.h"
#include "engine/input/Touches.h"
#include "engine/tweens/AnimationSequence.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/KeyBinding.h"
#include "presentation/audio/AudioManager.h"

namespace Drovix::UI {

using namespace Engine;

/// Listens to the fingers for all buttons, because a screen has hundreds of buttons, and a finger touches only one.
class ButtonFingers {
public:
    /// Call it when the button has become interactable: somebody who pressed it a moment too early doesn't have to
    /// press again.
    static void PressBy(const DrovButtonBase& p_button) {
        for (auto& [finger, touch] : s_begun)
            if (touch.Button.IsTo(p_button)) return Press(touch);
    }
    /// Call it when the button disappears: its menu may close long after the click.
    static void Leave(const DrovButtonBase& p_button) {
        if (s_entered.IsTo(p_button)) s_enteredAt = GameTime();
    }
    static void ClickByKey(DrovButtonBase& p_button) {
        if (HasEnter(p_button)) s_entered = &p_button, s_enteredAt = GameTime();
        p_button.ExecuteClick();
    }
    static void Connect() {
        static const JSubscription connected[] = {Touches::OnFingerDown.Subscribe(&Down),
                                                  Touches::OnFingerMoved.Subscribe(&Moved),
                                                  Touches::OnFingerUp.Subscribe(&Up)};
    }

private:
    struct Touch {
        Ref<DrovButtonBase> Button;
        bool ClicksAtOnce = false, IsPressed = false;
        bool IsEcho = false;  ///< see IsEcho
    };
    struct Click {
        std::string Button;
        Vector2 Place;
        double Time;
    };

    static Ref<DrovButtonBase> ButtonOf(const Finger& p_finger) {
        return p_finger.StartElement ? p_finger.StartElement->Find<DrovButtonBase>() : nullptr;
    }

    /// A key clicks when it goes down, because nobody can slide off it. Players would feel the 0.1 s until it is let
    /// go. A mouse button waits, like a finger: a grenade flies when it is released.
    static bool ClicksAtOnce(const Finger& p_finger) {
        if (p_finger.Kind != EFingerKind::Key || !p_finger.StartElement) return false;
        const auto* binding = p_finger.StartElement->Find<KeyBinding>();
        return binding && !IsMouseButton(binding->Get().Key);
    }

    /// True for the second tap of a double tap, when the first one has opened something else at that place. It would
    /// answer a question that nobody has read yet. A button that was made anew keeps its name, and takes both taps.
    static bool IsEcho(const Finger& p_finger) {
        constexpr double SECONDS = 0.3;
        constexpr float NEAR = 0.06f;  // share of the screen's height
        const Ref<DrovButtonBase> button = ButtonOf(p_finger);
        if (button && p_finger.Kind == EFingerKind::Key) return IsSecondEnter(*button);
        return button && button->Owner().Name() != s_last.Button && GameTime() < s_last.Time + SECONDS &&
               Distance(p_finger.StartPosition, s_last.Place) < NEAR * Screen::Height();
    }

    /// Enter says yes. Pressed twice, it would also say yes to what lay below the menu that the first press has closed.
    /// The other keys open and close things, and may do so quickly.
    static bool IsSecondEnter(const DrovButtonBase& p_button) {
        constexpr double SECONDS = 0.7;
        return !s_entered.IsTo(p_button) && GameTime() < s_enteredAt + SECONDS;
    }
    static bool HasEnter(const DrovButtonBase& p_button) {
        const auto* binding = p_button.Owner().Find<KeyBinding>();
        return binding && binding->Get().Key == EKey::Enter;
    }

    static void Down(Finger& p_finger) {
        const Ref<DrovButtonBase> button = ButtonOf(p_finger);
        if (p_finger.Kind != EFingerKind::Key || !button || !HasEnter(*button))
            s_entered = nullptr, s_enteredAt = -INFINITY;
        Press(s_begun[p_finger.Index] = {button, ClicksAtOnce(p_finger), false, IsEcho(p_finger)});
    }

    static void Press(Touch& p_touch) {
        const Ref<DrovButtonBase> button = p_touch.Button;
        if (!button || p_touch.IsEcho || !button->IsInteractable() || std::exchange(p_touch.IsPressed, true)) return;
        const bool clicks = p_touch.ClicksAtOnce;
        button->OnFingerDown.Invoke();
        if (button) button->Press();
        if (button && clicks) button->ClickByKey();
    }

    static void Moved(Finger& p_finger) {
        Ref<DrovButtonBase>& begun = s_begun[p_finger.Index].Button;
        if (begun && begun != ButtonOf(p_finger)) std::exchange(begun, {})->Release();
    }

    static void Up(Finger& p_finger) {
        Moved(p_finger);
        const Touch touch = std::exchange(s_begun[p_finger.Index], {});
        const Ref<DrovButtonBase> button = ButtonOf(p_finger);
        if (touch.IsEcho) return;
        const bool hasClicked = touch.ClicksAtOnce && touch.IsPressed;
        if (!hasClicked && button && button->IsInteractable() && p_finger.ElementBelow() == &button->Owner()) {
            s_last = {button->Owner().Name(), p_finger.Position, GameTime()};
            button->ExecuteClick();
        }
        if (button) button->Release();
    }

    static inline std::map<int32_t, Touch> s_begun;
    static inline Click s_last{{}, {}, -INFINITY};
    static inline Ref<DrovButtonBase> s_entered;  // null when something else has been pressed since
    static inline double s_enteredAt = -INFINITY;
};

void DrovButtonBase::OnAwake() {
    ButtonFingers::Connect();
    // A button that starts hidden must not be greyed out, because the grey overlay would stay when its group is shown.
    if (!IsInteractable() && Group().IsVisible()) SetInteractable(false);
}

void DrovButtonBase::OnDisable() { ButtonFingers::Leave(*this); }
void DrovButtonBase::ClickByKey() { ButtonFingers::ClickByKey(*this); }

void DrovButtonBase::SetInteractable(bool p_isInteractable, bool p_greyout) {
    Group().SetInteractable(p_isInteractable);
    if (m_inactive && (p_isInteractable || p_greyout)) m_inactive->SetAlpha(p_isInteractable ? 0 : 1);
    if (p_isInteractable) ButtonFingers::PressBy(*this);
}

void DrovButtonBase::Press() {
    AnimationSequence* down = AnimationSequence::Of(Owner(), Get().FingerDownAnim);
    if (!down) return;
    m_waitToPlayEndAnim.Stop();
    if (AnimationSequence* up = AnimationSequence::Of(Owner(), Get().FingerUpAnim)) up->Kill();
    down->Play();
    m_animSequenceInProgress = true;
}

void DrovButtonBase::Release() {
    if (!m_animSequenceInProgress) return;
    const Ref<DrovButtonBase> self = this;
    OnFingerUp.Invoke();
    if (self && !m_waitToPlayEndAnim.IsRunning()) m_waitToPlayEndAnim.Start(_WaitingForStartAnimToFinish());
}

Routine DrovButtonBase::_WaitingForStartAnimToFinish() {
    const Ref<AnimationSequence> down = AnimationSequence::Of(Owner(), Get().FingerDownAnim);
    while (down && down->IsPlaying()) co_await NextFrame();
    if (AnimationSequence* up = AnimationSequence::Of(Owner(), Get().FingerUpAnim)) {
        up->Play();
        m_animSequenceInProgress = false;
    }
}

// --- Toggles

void DrovButtonToggle::ExecuteClick() {
    const Ref<DrovButtonToggle> self = this;
    OnClick.Invoke();
    if (self && Own().ToggleOnClick) UpdateState(!CurState());
}

/// Null with an error in the log, unless both palettes have a colour.
static const ColorPalette* PaletteFor(bool p_state, const auto& p_settings, const Object& p_owner) {
    const char* empty = p_settings.OnColor.Colors.empty()    ? "OnColor"
                        : p_settings.OffColor.Colors.empty() ? "OffColor"
                                                             : nullptr;
    if (!empty) return p_state ? &p_settings.OnColor : &p_settings.OffColor;
    JDebug::LogError("Color Palette " + p_owner.Name() + "." + empty + " has no color set.");
    return nullptr;
}

void DrovButtonToggleBgColor::UpdateState(bool p_newState) {
    DrovButtonToggle::UpdateState(p_newState);
    const ColorPalette* palette = PaletteFor(p_newState, Own(), Owner());
    if (!palette) return;
    m_background->SetPalette(*palette);
    if (auto* outline = m_outlineGroup.Get()) outline->SetAlpha(p_newState == Own().ShowOutlineWhenOn ? 1 : 0);
}

void DrovButtonToggleBgFont::UpdateState(bool p_newState) {
    DrovButtonToggleBgColor::UpdateState(p_newState);
    if (Own().OnFont.empty() || Own().OffFont.empty())
        return JDebug::LogError("Fonts not properly setup on " + Owner().Name() + " gameobject");
    m_text->SetFont(p_newState ? Own().OnFont : Own().OffFont);
}

void DrovButtonToggleIcon::UpdateState(bool p_newState) {
    DrovButtonToggle::UpdateState(p_newState);
    m_icon->SetSprite(p_newState ? Own().OnIcon : Own().OffIcon);
}

void DrovButtonToggleTextColor::UpdateState(bool p_newState) {
    DrovButtonToggle::UpdateState(p_newState);
    if (const ColorPalette* palette = PaletteFor(p_newState, Own(), Owner())) m_text->SetColor((*palette)[0]);
}

// --- Shop and hub

void ShopButton::Setup(int32_t p_price, int64_t p_userMoney, bool p_alreadyBought) {
    m_price = p_price;
    UpdateAvailability(p_userMoney, p_alreadyBought);
}

void ShopButton::UpdateAvailability(int64_t p_userMoney, bool p_alreadyBought) {
    m_userMoney = p_userMoney;
    m_priceText->SetText(m_price != 0 ? Localization::NumberText(m_price)
                                      : Localization::TermTable::Translate(Own().FreeTerm));
    AlreadyBoughtUpdated(p_alreadyBought);
}

void ShopButton::AlreadyBoughtUpdated(bool p_alreadyBought) {
    const bool greyout = m_price != 0 && m_userMoney < m_price;
    m_priceBackground->SetPalette(m_price == 0 ? Own().FreePalette
                                  : greyout    ? Own().UnavailablePalette
                                               : Own().AvailablePalette);
    SetInteractable(!greyout && !p_alreadyBought, greyout && !p_alreadyBought);
    if (p_alreadyBought) m_alreadyBoughtGroup->Show();
}

void ShopButton::SetVisibility(bool p_isVisible) { m_buttonGroup->Display(p_isVisible); }

void PlayButton::OnAwake() {
    for (const bool plays : {true, false})
        PartOf<DrovButtonBase>(Owner(), plays ? Get().PlayButton : Get().CancelButton)
            .OnClick.Always([self = Ref(this), plays] {
                if (self) self->OnClick.Invoke(plays);
            });
}

void PlayButton::SetPlayState(bool p_wantToPlay) {
    m_playGroup->Display(!p_wantToPlay);
    m_cancelGroup->Display(p_wantToPlay);
    if (p_wantToPlay == static_cast<bool>(m_filling)) return;
    m_filling = p_wantToPlay ? m_timerFillImage.Get() : nullptr;
    if (m_filling) m_filling->SetFillAmount(0);
}

void PlayButton::OnUpdate() {
    if (!m_filling || Get().TimerFillDuration.Ticks <= 0) return;
    const float fill = m_filling->FillAmount() + FrameSeconds() / Get().TimerFillDuration.Seconds();
    m_filling->SetFillAmount(fill > 1 ? fill - 1 : fill);
}

void PlayButton::UpdateWaitingTimer(const std::string& p_waitingTimeText) { m_timerText->SetText(p_waitingTimeText); }

void DrovButtonInteractionFeedback::OnStart() {
    const auto playOn = [this](JAction<>& p_event, const AssetReference& p_sound) {
        if (!p_sound) return;
        p_event.AlwaysFirst([self = Ref(this), p_sound] {  // first: the click may end the button
            if (self) Audio::AudioManager::Play(p_sound);
        });
    };
    playOn(m_button->OnFingerDown, Get().OnFingerDownSfx);
    playOn(m_button->OnFingerUp, Get().OnFingerUpSfx);
    playOn(m_button->OnClick, Get().OnClickSfx);
}

}

LISTED(UI::DrovButtonBase)
LISTED(UI::DrovButtonToggle)
LISTED(UI::DrovButtonToggleBgColor)
LISTED(UI::DrovButtonToggleBgFont)
LISTED(UI::DrovButtonToggleIcon)
LISTED(UI::DrovButtonToggleTextColor)
LISTED(UI::ShopButton)
LISTED(UI::PlayButton)
LISTED(UI::DrovButtonInteractionFeedback)
