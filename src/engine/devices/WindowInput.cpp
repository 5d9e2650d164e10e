#include "engine/devices/WindowInput.h"

#include <SDL2/SDL.h>

#include <algorithm>

#include "engine/devices/XServer.h"
#include "engine/input/Feed.h"
#include "engine/input/Input.h"
#include "engine/input/Screen.h"
#include "engine/input/Touches.h"

namespace Drovix::Engine::WindowInput {
namespace {

uint32_t g_lastFingerDown = 0;  // time of SDL, in milliseconds

EKey After(EKey p_first, int p_steps) { return static_cast<EKey>(static_cast<int>(p_first) + p_steps); }

EKey KeyOf(const SDL_Keysym& p_key) {
    using enum EKey;
    constexpr std::pair<SDL_Keycode, EKey> NAMED[] = {{SDLK_SPACE, Space},
                                                      {SDLK_ESCAPE, Escape},
                                                      {SDLK_RETURN, Enter},
                                                      {SDLK_KP_ENTER, Enter},
                                                      {SDLK_TAB, Tab},
                                                      {SDLK_DELETE, Delete},
                                                      {SDLK_BACKSPACE, Backspace},
                                                      {SDLK_LEFT, Left},
                                                      {SDLK_RIGHT, Right},
                                                      {SDLK_UP, Up},
                                                      {SDLK_DOWN, Down},
                                                      {SDLK_HOME, Home},
                                                      {SDLK_END, End},
                                                      {SDLK_LSHIFT, Shift},
                                                      {SDLK_RSHIFT, Shift},
                                                      {SDLK_LCTRL, Control},
                                                      {SDLK_RCTRL, Control},
                                                      {SDLK_LALT, Alt},
                                                      {SDLK_RALT, Alt},
                                                      {SDLK_F3, F3}};
    if (p_key.scancode >= SDL_SCANCODE_A && p_key.scancode <= SDL_SCANCODE_Z)
        return After(A, p_key.scancode - SDL_SCANCODE_A);
    if (p_key.scancode >= SDL_SCANCODE_1 && p_key.scancode <= SDL_SCANCODE_0)
        return After(Digit0, (p_key.scancode - SDL_SCANCODE_1 + 1) % 10);
    for (const auto& [code, key] : NAMED)
        if (code == p_key.sym) return key;
    return None;
}

EKey LetterOf(SDL_Keycode p_written) {
    return p_written >= SDLK_a && p_written <= SDLK_z ? After(EKey::A, p_written - SDLK_a) : EKey::None;
}

std::string SignOn(EKey p_letter) {
    constexpr SDL_Keycode END_OF_LATIN = 0x250;
    // Russian, Greek or Hebrew keyboards have the Latin letters too, at the same places as an American one.
    if (SDL_GetKeyFromScancode(SDL_SCANCODE_A) >= END_OF_LATIN) return "";
    const int place = static_cast<int>(p_letter) - static_cast<int>(EKey::A);
    SDL_Keycode written = SDL_GetKeyFromScancode(static_cast<SDL_Scancode>(SDL_SCANCODE_A + place));
    constexpr SDL_Keycode FIRST_ACCENTED = 0xe0, LAST_ACCENTED = 0xfe, DIVISION = 0xf7, TO_CAPITAL = 0x20;
    if (written >= FIRST_ACCENTED && written <= LAST_ACCENTED && written != DIVISION) written -= TO_CAPITAL;
    return SDL_GetKeyName(written);
}

EKey KeyOfButton(uint8_t p_button) {
    if (p_button == SDL_BUTTON_LEFT) return EKey::MouseLeft;
    if (p_button == SDL_BUTTON_RIGHT) return EKey::MouseRight;
    return p_button == SDL_BUTTON_MIDDLE ? EKey::MouseMiddle : EKey::None;
}

/// SDL lets go of all keys right before it tells that the focus is lost.
bool IsFocusGoing() {
    SDL_Event next[16];
    const int count = SDL_PeepEvents(next, std::size(next), SDL_PEEKEVENT, SDL_WINDOWEVENT, SDL_WINDOWEVENT);
    return std::any_of(next, next + std::max(count, 0),
                       [](const SDL_Event& p_event) { return p_event.window.event == SDL_WINDOWEVENT_FOCUS_LOST; });
}

void FeedKey(const SDL_KeyboardEvent& p_event) {
    // Nobody has let go of the key: the wheel of emotes must not take that for a choice. The loss of the focus ends it.
    if (p_event.type == SDL_KEYUP && IsFocusGoing()) return;
    const EKey key = KeyOf(p_event.keysym);
    p_event.type == SDL_KEYDOWN ? Engine::Feed::Press(key, LetterOf(p_event.keysym.sym)) : Engine::Feed::Release(key);
}

void FeedButton(const SDL_MouseButtonEvent& p_event) {
    const EKey button = KeyOfButton(p_event.button);
    if (button == EKey::None) return;
    p_event.type == SDL_MOUSEBUTTONDOWN ? Engine::Feed::Press(button) : Engine::Feed::Release(button);
}

/// The window counts in points. A fine display has several pixels for each.
float PixelsAPoint(SDL_Window& p_window) {
    int width = 0;
    SDL_GetWindowSize(&p_window, &width, nullptr);
    return Screen::Width() / static_cast<float>(std::max(width, 1));
}

float PointsAnInch(SDL_Window& p_window) {
    float measured = 0;
    if (SDL_GetDisplayDPI(SDL_GetWindowDisplayIndex(&p_window), &measured, nullptr, nullptr) == 0) return measured;
    // Projectors and virtual machines don't tell how large they are.
    constexpr float USUAL = 96;
    static const float ofDesktop = XServer::IsInUse() ? XServer::Dpi() : 0;
    return ofDesktop > 0 ? ofDesktop : USUAL;
}

void Measure(SDL_Window& p_window) {
    Vector2Int pixels;
    SDL_GL_GetDrawableSize(&p_window, &pixels.X, &pixels.Y);
    Screen::SetSize(pixels);
    Screen::SetDpi(PointsAnInch(p_window) * PixelsAPoint(p_window));
}

/// The place is in points, from the top of the window.
void MoveMouse(SDL_Window& p_window, Vector2Int p_point, Vector2Int p_motion) {
    const float scale = PixelsAPoint(p_window);
    const auto upwards = [](Vector2Int p_points) {
        return Vector2{static_cast<float>(p_points.X), -static_cast<float>(p_points.Y)};
    };
    // The motion stays as it is: a hand turns the player equally far on every display.
    Engine::Feed::MoveMouse(upwards(p_point) * scale + Vector2{0, Screen::Height() - 1}, upwards(p_motion));
}

/// The same place in points, from the top of the window.
SDL_Rect InPoints(SDL_Window& p_window, Rect p_pixels) {
    const auto points = [scale = PixelsAPoint(p_window)](float p_length) { return static_cast<int>(p_length / scale); };
    return {points(p_pixels.X), points(Screen::Height() - p_pixels.Y - p_pixels.Height), points(p_pixels.Width),
            points(p_pixels.Height)};
}

/// After a key has opened a menu or the map, the mouse is free, but has perhaps not moved yet. So no event has told
/// where the pointer is now.
void TurnWheel(SDL_Window& p_window, float p_notches) {
    Vector2Int point;
    SDL_GetMouseState(&point.X, &point.Y);
    MoveMouse(p_window, point, {});
    Engine::Feed::TurnWheel(p_notches);
}

void FeedWindow(SDL_Window& p_window, uint8_t p_event) {
    const bool hasFocus = p_event == SDL_WINDOWEVENT_FOCUS_GAINED;
    if (hasFocus || p_event == SDL_WINDOWEVENT_FOCUS_LOST) {
        Engine::Feed::SetFocus(hasFocus);
        // SDL keeps the screen on and the computer awake. A game that is forgotten behind other windows would do so
        // until the battery is empty.
        hasFocus ? SDL_DisableScreenSaver() : SDL_EnableScreenSaver();
    }
    Measure(p_window);  // the window may be on another monitor now, or its monitor may have another scale
}

void FeedFinger(const SDL_TouchFingerEvent& p_event) {
    // A touch pad moves the pointer; its fingers are nowhere on the screen.
    const SDL_TouchDeviceType device = SDL_GetTouchDeviceType(p_event.touchId);
    if (device == SDL_TOUCH_DEVICE_INDIRECT_ABSOLUTE || device == SDL_TOUCH_DEVICE_INDIRECT_RELATIVE) return;
    if (p_event.type == SDL_FINGERDOWN) g_lastFingerDown = p_event.timestamp;
    const Vector2 place{p_event.x * Screen::Width(), (1 - p_event.y) * Screen::Height()};
    p_event.type == SDL_FINGERDOWN ? Engine::Feed::Touch(p_event.fingerId, place)
                                   : Engine::Feed::MoveTouch(p_event.fingerId, place);
    if (p_event.type == SDL_FINGERUP) Engine::Feed::Lift(p_event.fingerId);
}

/// While the mouse is captured, X reports the first finger a second time, as a click, which would fire the weapon.
bool IsFinger(const SDL_MouseButtonEvent& p_click) {
    constexpr uint32_t SAME_MOMENT = 50;  // milliseconds
    return g_lastFingerDown != 0 && p_click.timestamp - g_lastFingerDown < SAME_MOMENT;
}

bool HasTouchScreen() {
    for (int i = 0; i < SDL_GetNumTouchDevices(); ++i)
        if (SDL_GetTouchDeviceType(SDL_GetTouchDevice(i)) == SDL_TOUCH_DEVICE_DIRECT) return true;
    return false;
}

std::string ReadClipboard() {
    const std::unique_ptr<char, decltype(&SDL_free)> text(SDL_GetClipboardText(), SDL_free);
    return text ? text.get() : "";
}

}

void Start(SDL_Window& p_window) {
    Measure(p_window);
    if (HasTouchScreen()) {
        // The mouse must not be captured when somebody plays by touch. The first key or click ends this.
        Engine::Feed::ExpectFingers();
        // SDL would take the mouse with each click, also while a finger is down (see IsTouched).
        SDL_SetHint(SDL_HINT_MOUSE_AUTO_CAPTURE, "0");
    }
    Engine::Feed::UseKeyboard(SignOn);
    Engine::Feed::UseClipboard(
        {ReadClipboard, [](const std::string& p_text) { SDL_SetClipboardText(p_text.c_str()); }});
}

void Feed(SDL_Window& p_window, const SDL_Event& p_event) {
    switch (p_event.type) {
        case SDL_KEYDOWN:
        case SDL_KEYUP:
            return FeedKey(p_event.key);
        case SDL_KEYMAPCHANGED:
            return Engine::Feed::UseKeyboard(SignOn);
        case SDL_TEXTINPUT:
            return Engine::Feed::Type(p_event.text.text);
        case SDL_TEXTEDITING:
            return Engine::Feed::Compose(p_event.edit.text);
        case SDL_TEXTEDITING_EXT:
            Engine::Feed::Compose(p_event.editExt.text);
            return SDL_free(p_event.editExt.text);
        case SDL_MOUSEMOTION:
            return MoveMouse(p_window, {p_event.motion.x, p_event.motion.y},
                             {p_event.motion.xrel, p_event.motion.yrel});
        case SDL_MOUSEBUTTONDOWN:
            if (IsFinger(p_event.button)) return;
            [[fallthrough]];
        case SDL_MOUSEBUTTONUP:
            MoveMouse(p_window, {p_event.button.x, p_event.button.y}, {});
            return FeedButton(p_event.button);
        case SDL_MOUSEWHEEL:
            return TurnWheel(p_window, p_event.wheel.preciseY);
        case SDL_FINGERDOWN:
        case SDL_FINGERMOTION:
        case SDL_FINGERUP:
            return FeedFinger(p_event.tfinger);
        case SDL_WINDOWEVENT:
            return FeedWindow(p_window, p_event.window.event);
        case SDL_APP_LOWMEMORY:
            return Engine::Feed::ReportLowMemory();
    }
}

/// A player who moves the window holds a button that another program has. On X11, SDL would wait for the mouse for 5 s,
/// and never ask for it again.
static bool IsMouseElsewhere() {
    return SDL_GetMouseState(nullptr, nullptr) == 0 && SDL_GetGlobalMouseState(nullptr, nullptr) != 0;
}

/// When the mouse is taken, X never tells the end of a finger that is down already. It would stay down for ever.
static bool IsTouched() {
    SDL_PumpEvents();  // a finger may have landed since the last frame
    return Touches::IsScreenTouched() || SDL_HasEvent(SDL_FINGERDOWN) == SDL_TRUE;
}

static void PutPointerInMiddle(SDL_Window& p_window) {
    int width = 0, height = 0;
    SDL_GetWindowSize(&p_window, &width, &height);
    SDL_WarpMouseInWindow(&p_window, width / 2, height / 2);
}

void FollowWishes(SDL_Window& p_window) {
    const auto follow = [](bool p_wish, SDL_bool p_present, auto p_set) {
        if (p_wish == (p_present == SDL_TRUE) || (p_wish && (IsMouseElsewhere() || IsTouched()))) return;
        p_set(p_wish ? SDL_TRUE : SDL_FALSE);
    };
    follow(Input::IsMouseGrabbed(), SDL_GetWindowMouseGrab(&p_window),
           [&](SDL_bool p_isOn) { SDL_SetWindowMouseGrab(&p_window, p_isOn); });
    follow(Input::IsMouseCaptured(), SDL_GetRelativeMouseMode(), [&](SDL_bool p_isOn) {
        SDL_SetRelativeMouseMode(p_isOn);
        // The invisible pointer may have come to the edge of the window: the next click would hit another program.
        if (!p_isOn && SDL_GetKeyboardFocus() == &p_window) PutPointerInMiddle(p_window);
    });
    // The field moves while its menu opens, and a tap or Tab goes from one field to the next.
    static SDL_Rect told{};
    const SDL_Rect field = InPoints(p_window, Input::TypingField());
    if (Input::IsTyping() && SDL_RectEquals(&field, &told) == SDL_FALSE) SDL_SetTextInputRect(&(told = field));
    if (Input::IsTyping() != (SDL_IsTextInputActive() == SDL_TRUE))
        Input::IsTyping() ? SDL_StartTextInput() : SDL_StopTextInput();
}

}
