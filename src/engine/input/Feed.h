// How input gets in: a device calls these between frames, and so do tests and the tour. Keys, wheel and text show in
// the next frame (Input.h), fingers in the next update of the touch layer (Touches.h). Nothing is lost, however short.
// Positions are screen positions (Screen.h): y is up. Main thread only.
//
// Once a frame a device also follows two wishes: Input::IsMouseCaptured() and Input::IsTyping().
#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "engine/Math.h"
#include "engine/input/Key.h"

namespace Drovix::Engine::Feed {

/// Mouse buttons too. Pressing a key that is held is its repeat, which only text entry sees.
void Press(EKey p_key);
void Release(EKey p_key);
/// What the keys spelled, in UTF-8.
void Type(std::string p_text);

/// Where the pointer is now and how far the mouse went. While it is captured only the motion counts.
void MoveMouse(Vector2 p_position, Vector2 p_motion = {});
/// Positive is away from the user.
void TurnWheel(float p_notches);

/// There is a touch screen: the game expects fingers until somebody presses a key or clicks.
void ExpectFingers();
/// A finger of a touch screen lands, or moves when that id is down already. Not for mouse events made of touches.
void Touch(int64_t p_id, Vector2 p_position);
/// Never lands: a finger that stayed down while the focus was lost has nothing to say until it is lifted.
void MoveTouch(int64_t p_id, Vector2 p_position);
void Lift(int64_t p_id);

/// Losing the focus lets go of every key and finger, without a tap or a click.
void SetFocus(bool p_hasFocus);
void ReportLowMemory();

/// The system's clipboard. Without one, the program has its own.
struct Clipboard {
    std::function<std::string()> Read;
    std::function<void(const std::string&)> Write;
};
void UseClipboard(Clipboard p_clipboard);

/// As at the start of the program: nothing is held, nobody is told. Listeners and the interface's hook stay.
void Reset();

}
