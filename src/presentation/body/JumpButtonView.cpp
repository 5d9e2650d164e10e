#include "core/views/Listed.h"
#include "data/body/PlayerController.h"
#include "engine/input/Input.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Controls {

/// Shows the local player, above a button named "Jump". One press makes one jump. A press in the air waits for the
/// landing.
class JumpButtonView final : public ViewOf<GameEntity> {
    static constexpr Engine::EKey KEY = Engine::EKey::Space;

    void Initialize() override {
        WhileLinked(m_jump->OnFingerDown.Subscribe(this, &JumpButtonView::StartJump));
        WhileLinked(m_jump->OnFingerUp.Subscribe(this, &JumpButtonView::CancelJump));
    }
    void OnUnlinked() override { m_shouldJump = false; }

    /// The key also presses the button, up to a tick later. That must not cause a second jump.
    void StartJump() { m_shouldJump = m_shouldJump || !Engine::Input::IsHeld(KEY); }
    void CancelJump() { m_shouldJump = false; }

    void OnUpdate() override {
        if (!IsLinked() || !m_jump) return;
        if (Engine::Input::WasPressed(KEY) && Engine::IsInteractable(m_jump->Owner())) m_shouldJump = true;
        if (Entity().Is<PlayerControllerGrounded>() && std::exchange(m_shouldJump, false)) CreateInput<Jump>(Role());
    }

    Part<Drovix::UI::DrovButtonBase> m_jump{*this, "Jump"};
    bool m_shouldJump = false;
};

}

LISTED(Controls::JumpButtonView)
