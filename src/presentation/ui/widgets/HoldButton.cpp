/*
 * Turns finger positions into press events and lets other components animate on them. HoldButton
 * compares each frame with the last one and invokes its events; the colour and scale components
 * subscribe to its start and end events when they awake. The toggles just show the value they are
 * given.
 */
#include "presentation/ui/widgets/HoldButton.h"

#include <algorithm>

#include "core/views/Listed.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "presentation/audio/AudioManager.h"

namespace Drovix::UI {

using namespace Engine;

void HoldButton::OnUpdate() {
    SetPressed(std::ranges::any_of(Touches::Fingers(), [this](const auto& p_finger) {
        return p_finger->StartedOverGui() && p_finger->ElementBelow() == &Owner();
    }));
}

void HoldButton::SetPressed(bool p_isPressed) {
    // The new state is stored before the listeners run. A first pressed frame invokes
    // OnPressedStarting and then OnPressed, a later one just OnPressed, and the first frame
    // without a finger just OnPressedEnded.
    if (std::exchange(m_wasPressed, p_isPressed) != p_isPressed)
        (p_isPressed ? OnPressedStarting : OnPressedEnded).Invoke();
    if (p_isPressed) OnPressed.Invoke();
}

/// At each start and end of a press, p_tweenFor(isPressed) makes a tween that replaces the running one.
static void FollowPresses(Object& p_object, RunningTween& p_running, const std::function<Tween(bool)>& p_tweenFor) {
    HoldButton& button = PartOf<HoldButton>(p_object, ".");
    // The listeners keep a reference to p_running, so it must be a member that lives as long as
    // they can be called.
    for (const bool isPressed : {true, false})
        (isPressed ? button.OnPressedStarting : button.OnPressedEnded).Always([=, &p_running] {
            p_running = p_tweenFor(isPressed);
        });
}

void HoldButtonColor::OnAwake() {
    const Ref<AGraphic> graphic = *m_graphic;
    // The colour to return to is read once, here. Reading it at a press could catch a
    // half-finished tween.
    FollowPresses(Owner(), m_tween, [this, graphic, offColor = graphic->GetColor()](bool p_isPressed) {
        const float seconds = (p_isPressed ? Get().OnDuration : Get().OffDuration).Seconds();
        return graphic ? TweenColor(*graphic, p_isPressed ? Get().OnColor : offColor, seconds) : Tween();
    });
}

void HoldButtonScale::OnAwake() {
    FollowPresses(Owner(), m_tween, [this, initial = Owner().LocalScale()](bool p_isPressed) {
        // Both targets come from the scale at awakening, so quick presses don't add up: 1.2 times
        // the initial scale, not 1.44.
        return p_isPressed ? TweenScale(Owner(), initial * Get().MaxScale, Get().ScaleUpDuration.Seconds())
                           : TweenScale(Owner(), initial, Get().ScaleDownDuration.Seconds());
    });
}

void UIToggleImage::SetValue(bool p_value) {
    m_value = p_value;
    m_icon->SetSprite(p_value ? Get().IconOn : Get().IconOff);
}

void UIToggleButton::SetValue(bool p_value) {
    UIToggleImage::SetValue(p_value);
    m_label->SetText(p_value ? Own().LabelOn : Own().LabelOff);
}

void UIInteractionFeedback::OnStart() {
    if (Get().InteractionSound)
        m_button->OnClick.Always([sound = Get().InteractionSound] { Audio::AudioManager::Play(sound); });
}

}

LISTED(UI::HoldButton)
LISTED(UI::HoldButtonColor)
LISTED(UI::HoldButtonScale)
LISTED(UI::UIToggleImage)
LISTED(UI::UIToggleButton)
LISTED(UI::UIInteractionFeedback)
