// A button that is held: meanwhile an item is aimed or charged, or it blocks.
#pragma once
#include "engine/input/Input.h"
#include "net/inputs/Wish.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/widgets/Buttons.h"

namespace Drovix::CombatViews {

/// The view that has the button calls Connect in OnAwake, and Stop when its entity leaves it. The action that it gives
/// to Connect asks WhatToSend; the view also calls this action in each picture. Main thread only.
class HeldButton {
public:
    enum class EInput : uint8_t {
        None,
        Start,   ///< the player holds the button
        Finish,  ///< the player has just let go of it: a drawn weapon shoots
        Cancel   ///< the same, but nobody wants a shot: it would come late, or from behind a menu
    };

    HeldButton(Engine::Component& p_view, const char* p_name) : m_button(p_view, p_name) {}

    void Connect(std::function<void()> p_follow) {
        m_button->OnFingerDown.Always([this, p_follow] {
            m_isHeld = true;
            p_follow();
        });
        m_button->OnFingerUp.Always([this, p_follow] {
            // Another window may have taken the focus. Then nobody has let go.
            m_isLettingGo = m_isHeld == true && Engine::Input::HasFocus();
            Stop();
            p_follow();
            m_isLettingGo = false;
        });
    }

    bool IsHeld() const { return m_isHeld == true; }
    /// From now on, the button must be pressed again.
    void Stop() {
        if (m_isHeld) m_isHeld = false;
    }

    /// p_isActive says whether the item is already aimed, charged or blocking.
    EInput WhatToSend(Contexts& p_client, GameEntity& p_item, bool p_isActive) {
        if (UI::IsMenuOpen(p_client.uI)) Stop();
        if (!m_isHeld || !m_wish.MustSend(p_client, p_item, *m_isHeld, p_isActive)) return EInput::None;
        return *m_isHeld ? EInput::Start : m_isLettingGo ? EInput::Finish : EInput::Cancel;
    }

private:
    Part<UI::DrovButtonBase> m_button;
    std::optional<bool> m_isHeld;  // none before the first press: testers and bots aim without the button
    bool m_isLettingGo = false;
    Networking::Wish m_wish;
};

}
