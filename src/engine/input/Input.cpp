/*
 * Turns reports from the devices into input that stays the same for a whole frame. Feed's
 * functions write presses, wheel and keystrokes into Next, and BeginFrame makes that Current, from
 * which Input reads them. What is held, the pointer, focus and typing change at once, so the
 * answer of IsMouseCaptured can change between two reports of one frame. Presses, movements and
 * pinches also go on to the touch layer, which takes them in at its own update.
 */
#include "engine/input/Input.h"

#include <bitset>
#include <utility>
#include <vector>

#include "engine/input/Feed.h"
#include "engine/input/Presses.h"

namespace Drovix::Engine {

namespace {

using Keys = std::bitset<static_cast<size_t>(EKey::MouseMiddle) + 1>;

struct Frame {
    Keys Pressed;
    float Wheel = 0;
    std::vector<Input::Keystroke> Keystrokes;
};

struct DeviceState {
    Frame Current, Next;
    // A key that goes down and up within one frame is gone from Held when the game looks, but
    // still stands in Pressed once BeginFrame has run.
    Keys Held;
    Vector2 Pointer;
    bool WantsLook = false, IsTyping = false, IsTouchInUse = false, HasFocus = true;
    Rect TypingField;
    std::string OwnClipboard;
};

DeviceState g_devices;
Feed::Clipboard g_clipboard;
std::function<std::string(EKey)> g_signOn;

// The value of a key is its bit number: None is 0 and MouseMiddle is 55, so Keys has 56 bits. A
// key added behind MouseMiddle would fall outside.
size_t BitOf(EKey p_key) { return static_cast<size_t>(p_key); }
bool IsDown(EKey p_key) { return g_devices.Held[BitOf(p_key)]; }
bool IsTakenByText(EKey p_key) { return g_devices.IsTyping && !IsMouseButton(p_key); }

}

// Held keeps the real state while text is typed. A key that is still down when typing ends counts
// as held again, without a new press.
bool Input::IsHeld(EKey p_key) { return IsDown(p_key) && !IsTakenByText(p_key); }
bool Input::WasPressed(EKey p_key) { return g_devices.Current.Pressed[BitOf(p_key)] && !IsTakenByText(p_key); }

std::string Input::SignOn(EKey p_letter) {
    const std::string sign = g_signOn ? g_signOn(p_letter) : "";
    // With no function set, or no sign for this key, the key's own name has to do.
    return sign.empty() ? std::string(NameOf(p_letter)) : sign;
}

Vector2 Input::PointerPosition() { return g_devices.Pointer; }
float Input::Wheel() { return g_devices.Current.Wheel; }
void Input::WantMouseLook(bool p_isWanted) { g_devices.WantsLook = p_isWanted; }
bool Input::IsTouchScreenInUse() { return g_devices.IsTouchInUse; }

bool Input::IsMouseGrabbed() {
    return g_devices.WantsLook && g_devices.HasFocus && !g_devices.IsTyping && !g_devices.IsTouchInUse;
}

bool Input::IsMouseCaptured() { return IsMouseGrabbed() && !IsDown(EKey::Alt); }

void Input::SetTyping(bool p_isTyping, Rect p_field) {
    g_devices.IsTyping = p_isTyping;
    g_devices.TypingField = p_field;
}
bool Input::IsTyping() { return g_devices.IsTyping; }
Rect Input::TypingField() { return g_devices.TypingField; }
std::span<const Input::Keystroke> Input::Keystrokes() { return g_devices.Current.Keystrokes; }

// OwnClipboard serves as long as no device clipboard is set, so copying and pasting work within
// the program even then.
std::string Input::ClipboardText() { return g_clipboard.Read ? g_clipboard.Read() : g_devices.OwnClipboard; }

void Input::SetClipboardText(const std::string& p_text) {
    if (g_clipboard.Write)
        g_clipboard.Write(p_text);
    else
        g_devices.OwnClipboard = p_text;
}

bool Input::HasFocus() { return g_devices.HasFocus; }
void Input::BeginFrame() { g_devices.Current = std::exchange(g_devices.Next, {}); }

void Feed::Press(EKey p_key, EKey p_letter) {
    // This must be read before Held changes, or a first press would look like a repeat.
    const bool isRepeat = IsDown(p_key);
    // None never gets its bit set, so IsDown stays false for it.
    g_devices.Held.set(BitOf(p_key), p_key != EKey::None);
    if (IsTakenByText(p_key)) {
        // The Enter that led to a form must not send it when the key is held a little longer.
        if (isRepeat && (p_key == EKey::Enter || p_key == EKey::Escape || p_key == EKey::Tab)) return;
        g_devices.Next.Keystrokes.push_back({.Key = p_letter != EKey::None ? p_letter : p_key,
                                             .Shift = IsDown(EKey::Shift),
                                             .Control = IsDown(EKey::Control)});
        return;
    }
    if (isRepeat || p_key == EKey::None) return;
    g_devices.Next.Pressed.set(BitOf(p_key));
    if (IsMouseButton(p_key)) Presses::CutMouseMotion();
    // This is asked before IsTouchInUse changes, which may capture the mouse: the first click after playing by touch
    // must not fire the weapon.
    const bool isPointer = p_key == EKey::MouseLeft && !Input::IsMouseCaptured();
    if (isPointer)
        Presses::Begin(EFingerKind::Pointer, 0, g_devices.Pointer);
    else if (!IsMouseButton(p_key) || Input::IsMouseCaptured())
        Presses::BeginOnTargetOf(p_key);
    // A click of the free mouse ends playing by touch only with its release. Otherwise the buttons, which are smaller
    // for a mouse, would move away from the pointer, and a captured mouse could not drag anything.
    if (!isPointer) g_devices.IsTouchInUse = false;
}

void Feed::Release(EKey p_key) {
    if (IsMouseButton(p_key)) Presses::CutMouseMotion();
    // Held is asked before it is reset. After SetFocus has cleared it, a late release of the
    // button doesn't end playing by touch.
    if (p_key == EKey::MouseLeft && g_devices.Held.test(BitOf(p_key))) g_devices.IsTouchInUse = false;
    g_devices.Held.reset(BitOf(p_key));
    // The mouse may have been captured or freed since the button went down, so its press may be of
    // either kind. End does nothing for one that isn't open.
    Presses::End(EFingerKind::Key, static_cast<int64_t>(p_key));
    if (p_key == EKey::MouseLeft) Presses::End(EFingerKind::Pointer, 0);
}

void Feed::UseKeyboard(std::function<std::string(EKey)> p_signOn) {
    g_signOn = std::move(p_signOn);
    Input::OnKeyboardChanged.Invoke();
}

void Feed::Type(std::string p_text) {
    if (g_devices.IsTyping) g_devices.Next.Keystrokes.push_back({.Text = std::move(p_text)});
}

void Feed::Compose(std::string p_text) {
    if (g_devices.IsTyping) g_devices.Next.Keystrokes.push_back({.Text = std::move(p_text), .IsDraft = true});
}

void Feed::MoveMouse(Vector2 p_position, Vector2 p_motion) {
    Presses::AddMouseMotion(p_motion);
    // While the mouse is captured, Pointer stays where it was and the motion alone counts.
    if (Input::IsMouseCaptured()) return;
    g_devices.Pointer = p_position;
    Presses::Move(EFingerKind::Pointer, 0, p_position);
}

void Feed::TurnWheel(float p_notches) {
    g_devices.Next.Wheel += p_notches;
    if (!Input::IsMouseCaptured()) Presses::AddPinch(p_notches);
}

void Feed::ExpectFingers() { g_devices.IsTouchInUse = true; }

void Feed::Touch(int64_t p_id, Vector2 p_position) {
    ExpectFingers();
    Presses::Begin(EFingerKind::Touch, p_id, p_position);
}

void Feed::MoveTouch(int64_t p_id, Vector2 p_position) { Presses::Move(EFingerKind::Touch, p_id, p_position); }
void Feed::Lift(int64_t p_id) { Presses::End(EFingerKind::Touch, p_id); }

void Feed::SetFocus(bool p_hasFocus) {
    if (std::exchange(g_devices.HasFocus, p_hasFocus) == p_hasFocus) return;
    if (!p_hasFocus) {
        // The release of a key may go to another window and never arrive here, which would leave
        // the key held.
        g_devices.Held.reset();
        Presses::CancelAll();
    }
    Input::OnFocusChanged.Invoke(p_hasFocus);
}

void Feed::ReportLowMemory() { Input::OnLowMemory.Invoke(); }
void Feed::UseClipboard(Clipboard p_clipboard) { g_clipboard = std::move(p_clipboard); }

void Feed::Reset() {
    // g_clipboard and g_signOn stay: they are connections to the device, not input that was fed.
    g_devices = {};
    Presses::Reset();
}

}
