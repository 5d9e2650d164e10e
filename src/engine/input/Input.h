// Keys, mouse, text entry and the state of the application, as this frame sees them. Fingers: Touches.h. Main thread
// only.
#pragma once
#include <span>
#include <string>

#include "engine/JAction.h"
#include "engine/Math.h"
#include "engine/input/Key.h"

namespace Drovix::Engine::Input {

/// IsHeld and WasPressed are false for the keyboard while text is typed: writing a name moves nobody.
bool IsHeld(EKey p_key);
bool WasPressed(EKey p_key);  ///< since the last frame
/// The sign on the player's keyboard for the key of a letter: "Z" on W, if it is a French one.
std::string SignOn(EKey p_letter);
inline JAction<> OnKeyboardChanged;

// --- The mouse

Vector2 PointerPosition();
/// How many notches the wheel was turned since the last frame; positive is away from the user.
float Wheel();
/// The game calls this with true while the player walks. The mouse is then captured and looks around, unless Alt is
/// held, text is typed, the focus is lost or a touch screen is in use.
void WantMouseLook(bool p_isWanted);
bool IsMouseCaptured();
/// Stays true while Alt is held: many desktops take Alt and a click for themselves unless the window has the mouse.
bool IsMouseGrabbed();
/// True when a finger on a touch screen was the last thing that went down, not a key or a mouse button.
bool IsTouchScreenInUse();

// --- Text entry

/// Either text, or a key that went down or repeats.
struct Keystroke {
    std::string Text{};
    EKey Key = EKey::None;
    bool Shift = false, Control = false;
    bool IsDraft = false;  ///< the text is still composed, and may be empty
};

/// A text field has the keyboard, or gives it back.
void SetTyping(bool p_isTyping, Rect p_field = {});
bool IsTyping();
/// Where that text field is. A device must not cover it with its own keyboard, or with a list of words.
Rect TypingField();
/// The text that was typed since the last frame, in order. Empty unless text is typed.
std::span<const Keystroke> Keystrokes();

std::string ClipboardText();
void SetClipboardText(const std::string& p_text);

// --- The application. Its events come between frames, and so between ticks.

bool HasFocus();
inline JAction<bool> OnFocusChanged;
inline JAction<> OnLowMemory;

/// Makes what was fed since the last call the input of this frame. The frame loop calls it.
void BeginFrame();

}
