// Keeps the presses and movements that the devices report until the touch layer's next update. For the sources of
// engine/input/.
#pragma once
#include <cstdint>

#include "engine/input/Touches.h"

namespace Drovix::Engine::Presses {

/// p_id tells presses of one kind apart. To begin a press that is down already moves it.
void Begin(EFingerKind p_kind, int64_t p_id, Vector2 p_position);
void BeginOnTargetOf(EKey p_key);
void Move(EFingerKind p_kind, int64_t p_id, Vector2 p_position);
void End(EFingerKind p_kind, int64_t p_id);
void CancelAll();

/// The motion moves the finger of a radial menu, or else looks around.
void AddMouseMotion(Vector2 p_motion);
/// A mouse button went down or up: what the mouse did before belongs to another update than what it does now.
void CutMouseMotion();
void AddPinch(float p_notches);
void Reset();

}
