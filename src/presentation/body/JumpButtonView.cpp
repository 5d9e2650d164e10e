#include "core/views/Listed.h"
#include "data/body/PlayerController.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Controls {

/// Shows the local player, above a button named "Jump". One press makes one jump. A press in the air waits for the
/// landing.
class JumpButtonView final : public ViewOf<GameEntity> {
    void Initialize() override {
        WhileLinked(m_jump->OnFingerDown.Subscribe(this, &JumpButtonView::StartJump));
        WhileLinked(m_jump->OnFingerUp.Subscribe(this, &JumpButtonView::CancelJump));
    }
    void OnUnlinked() override { m_shouldJump = false; }

    /// Doesn't wait for the next frame, so that already the next tick makes the jump.
    void StartJump() {
        m_shouldJump = true;
        OnUpdate();
    }
    void CancelJump() { m_shouldJump = false; }

    void OnUpdate() override {
        if (IsLinked() && Entity().Is<PlayerControllerGrounded>() && std::exchange(m_shouldJump, false))
            CreateInput<Jump>(Role());
    }

    Part<Drovix::UI::DrovButtonBase> m_jump{*this, "Jump"};
    bool m_shouldJump = false;
};

}

LISTED(Controls::JumpButtonView)
