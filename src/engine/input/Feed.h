// Input comes in through these functions: a device calls them between frames, and so do tests and the tour. Keys, wheel
// and text show in the next frame (Input.h), fingers in the next update of the touch layer (Touches.h). Even the
// shortest press is seen. Positions are screen positions (Screen.h): y is up. Main thread only.
//
// Once a frame a device also follows two wishes: Input::IsMouseCaptured() and Input::IsTyping().
#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "engine/Math.h"
#include "engine/input/Key.h"

namespace Drovix::Engine::Feed {

/// Takes mouse buttons too. To press a key that is held already is a repeat, which only text entry sees. Shortcuts of
/// text entry go by the letter that the key writes: p_letter, if it is not the key's own.
void Press(EKey p_key, EKey p_letter = EKey::None);
void Release(EKey p_key);
/// The player's keyboard has these signs on the keys A to Z. Call it again when the layout changes.
void UseKeyboard(std::function<std::string(EKey)> p_signOn);
/// Takes the text that the keys wrote, in UTF-8.
void Type(std::string p_text);
/// Takes the text that an input method composes, for example for Chinese. Each call replaces the last text, and an
/// empty one ends it.
void Compose(std::string p_text);

/// Takes the place of the pointer, and how far the mouse went, in counts of the mouse. While the mouse is captured,
/// only the motion counts.
void MoveMouse(Vector2 p_position, Vector2 p_motion = {});
/// Positive notches turn the wheel away from the user.
void TurnWheel(float p_notches);

/// Says that there is a touch screen: the game expects fingers until somebody presses a key or clicks.
void ExpectFingers();
/// A finger lands on the touch screen, or moves if that id is down already. Mouse events that the system makes of
/// touches don't belong here.
void Touch(int64_t p_id, Vector2 p_position);
/// Moves a finger, but never lands one: a finger that stayed down while the focus was lost is ignored until it is
/// lifted.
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

/// Makes all as it was at the start of the program: nothing is held. No event is raised for that. Listeners and the
/// interface's hook stay.
void Reset();

}
