#include "core/views/Listed.h"
#include "data/body/PlayerController.h"
#include "engine/input/Input.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/Buttons.h"

namespace Drovix::Controls {

/// Shows the local player, above a button named "Jump". One press makes one jump. A press in the air waits for the
/// landing.
class JumpButtonView final : public Views::ObjectView<GameEntity> {
    static constexpr Engine::EKey KEY = Engine::EKey::Space;

    void Initialize() override {
        m_jumpButton = Engine::Named<Drovix::UI::DrovButtonBase>(Owner(), "Jump");
        m_jumpButton->OnFingerDown += {this, &JumpButtonView::StartJump};
        m_jumpButton->OnFingerUp += {this, &JumpButtonView::CancelJump};
    }

    void OnUnlinked() override {
        m_shouldJump = false;
        if (!m_jumpButton) return;
        m_jumpButton->OnFingerDown -= {this, &JumpButtonView::StartJump};
        m_jumpButton->OnFingerUp -= {this, &JumpButtonView::CancelJump};
    }

    /// The key also presses the button, up to a tick later. That must not cause a second jump.
    void StartJump() { m_shouldJump = m_shouldJump || !Engine::Input::IsHeld(KEY); }
    void CancelJump() { m_shouldJump = false; }

    void OnUpdate() override {
        if (!IsLinked() || !m_jumpButton) return;
        if (Engine::Input::WasPressed(KEY) && Engine::IsInteractable(m_jumpButton->Owner())) m_shouldJump = true;
        if (Entity().Is<PlayerControllerGrounded>() && std::exchange(m_shouldJump, false))
            Role().Inputs->Create<Jump>();
    }

    Engine::Ref<Drovix::UI::DrovButtonBase> m_jumpButton;
    bool m_shouldJump = false;
};

}

LISTED(Controls::JumpButtonView)
