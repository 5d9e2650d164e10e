/*
 * Feeds hand-made SDL events to WindowInput and reads the outcome from Input and Touches. The
 * fixture provides a hidden window. Input state is global, so it is reset after each test, and
 * between cases where one test runs several.
 */
#include "engine/devices/WindowInput.h"

#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include "engine/Provided.h"
#include "engine/input/Feed.h"
#include "engine/input/Input.h"
#include "engine/input/Screen.h"
#include "engine/input/Touches.h"

namespace Drovix::Engine {
namespace {

class WindowInputTest : public testing::Test {
protected:
    WindowInputTest() {
        SDL_InitSubSystem(SDL_INIT_VIDEO);
        window = SDL_CreateWindow("", 0, 0, 100, 100, SDL_WINDOW_HIDDEN);
    }
    ~WindowInputTest() override {
        Feed::Reset();
        SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    // A fatal failure here keeps the test body from running without a window.
    void SetUp() override { ASSERT_TRUE(window) << SDL_GetError(); }

    // Members are set up before the constructor's body, so SDL already finds the dummy driver when
    // it starts and needs no display.
    const Replaced driver{EnvironmentVariable{SDL_HINT_VIDEODRIVER}, "dummy"};
    SDL_Window* window = nullptr;
};

TEST_F(WindowInputTest, ALetterIsAPlaceAndAShortcutIsWhatTheKeyWrites) {
    // Key follows the place on the keyboard, Shortcut the letter written there. Where the key
    // writes no Latin letter, as with the comma, the Russian letter or the accented one, the
    // shortcut falls back to the place.
    constexpr struct {
        SDL_Scancode Place;
        SDL_Keycode Written;
        EKey Key, Shortcut;
    } CASES[] = {
        {SDL_SCANCODE_W, SDLK_w, EKey::W, EKey::W},
        {SDL_SCANCODE_W, SDLK_z, EKey::W, EKey::Z},          // French
        {SDL_SCANCODE_Q, SDLK_a, EKey::Q, EKey::A},          // French
        {SDL_SCANCODE_W, SDLK_COMMA, EKey::W, EKey::W},      // Dvorak
        {SDL_SCANCODE_PERIOD, SDLK_v, EKey::None, EKey::V},  // Dvorak
        {SDL_SCANCODE_C, 0x441, EKey::C, EKey::C},           // Russian
        {SDL_SCANCODE_2, 0xe9, EKey::Digit2, EKey::Digit2},  // French
        {SDL_SCANCODE_RIGHT, SDLK_RIGHT, EKey::Right, EKey::Right},
    };
    for (const auto& [place, written, key, shortcut] : CASES) {
        SDL_Event event{.key = {.type = SDL_KEYDOWN, .keysym = {.scancode = place, .sym = written}}};
        Feed::Reset();
        WindowInput::Feed(*window, event);
        // Looks at the other keys as well, so that a press holds nothing else; for the period,
        // whose Key is None, nothing may be held at all.
        for (int i = 1; i <= static_cast<int>(EKey::MouseMiddle); ++i)
            EXPECT_EQ(Input::IsHeld(static_cast<EKey>(i)), static_cast<EKey>(i) == key) << written << ", key " << i;
        event.type = SDL_KEYUP;
        WindowInput::Feed(*window, event);
        EXPECT_FALSE(Input::IsHeld(key)) << written;

        Input::SetTyping(true);
        event.type = SDL_KEYDOWN;
        WindowInput::Feed(*window, event);
        // The keystroke is fed before the frame begins and read within it.
        Input::BeginFrame();
        ASSERT_EQ(Input::Keystrokes().size(), 1u) << written;
        EXPECT_EQ(Input::Keystrokes()[0].Key, shortcut) << written;
    }
}

TEST_F(WindowInputTest, AKeyThatSdlLetsGoBecauseTheFocusGoesIsStillHeld) {
    SDL_Event key{.key = {.type = SDL_KEYDOWN, .keysym = {.scancode = SDL_SCANCODE_C, .sym = SDLK_c}}};
    WindowInput::Feed(*window, key);
    key.type = SDL_KEYUP;
    SDL_Event lost{.window = {.type = SDL_WINDOWEVENT, .event = SDL_WINDOWEVENT_FOCUS_LOST}};
    // The loss of focus is only queued, not fed, so WindowInput has to find it waiting when the
    // key-up comes.
    ASSERT_EQ(SDL_PushEvent(&lost), 1);
    WindowInput::Feed(*window, key);
    EXPECT_TRUE(Input::IsHeld(EKey::C));

    // With the queue emptied, the same key-up counts as a real one.
    SDL_FlushEvent(SDL_WINDOWEVENT);
    WindowInput::Feed(*window, key);
    EXPECT_FALSE(Input::IsHeld(EKey::C));
}

TEST_F(WindowInputTest, AHandTurnsThePlayerEquallyFarOnEveryDisplay) {
    for (const int pixelsPerPoint : {1, 2}) {
        Feed::Reset();
        // The window stays 100 points wide while the screen has 100 or 200 pixels. The same motion
        // of 160 has to become 10 or 20 pixels, a tenth of the side both times.
        const Replaced size(&Screen::SetSize, Vector2Int{1280, 720},
                            Vector2Int{100 * pixelsPerPoint, 100 * pixelsPerPoint});
        Input::WantMouseLook(true);
        WindowInput::Feed(*window, {.motion = {.type = SDL_MOUSEMOTION, .xrel = 160}});
        // Mouse look arrives as the movement of a finger, which is there to read after this
        // update.
        Touches::Update();
        ASSERT_EQ(Touches::Fingers().size(), 1u);
        EXPECT_FLOAT_EQ(Touches::Fingers()[0]->Delta.X / Screen::ShorterSide(), 0.1f) << pixelsPerPoint;
    }
}

TEST_F(WindowInputTest, AFingerThatXAlsoReportsAsAClickIsOne) {
    SDL_Event finger{.tfinger = {.type = SDL_FINGERDOWN, .timestamp = 1000, .x = 0.5f, .y = 0.5f}};
    // Comes 1 ms after the finger and is taken for its echo, so the mouse button isn't held.
    SDL_Event click{.button = {.type = SDL_MOUSEBUTTONDOWN, .timestamp = 1001, .button = SDL_BUTTON_LEFT}};
    WindowInput::Feed(*window, finger);
    WindowInput::Feed(*window, click);
    EXPECT_FALSE(Input::IsHeld(EKey::MouseLeft));
    EXPECT_TRUE(Input::IsTouchScreenInUse());

    // A full second after the finger, the click is one of its own.
    click.button.timestamp = 2000;
    WindowInput::Feed(*window, click);
    EXPECT_TRUE(Input::IsHeld(EKey::MouseLeft));
}

}
}
