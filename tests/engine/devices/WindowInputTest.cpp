#include "engine/devices/WindowInput.h"

#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include "engine/input/Feed.h"
#include "engine/input/Input.h"

namespace Drovix::Engine {
namespace {

class WindowInputTest : public testing::Test {
protected:
    WindowInputTest() {
        SDL_SetHint(SDL_HINT_VIDEODRIVER, "dummy");
        SDL_InitSubSystem(SDL_INIT_VIDEO);
        window = SDL_CreateWindow("", 0, 0, 100, 100, SDL_WINDOW_HIDDEN);
    }
    ~WindowInputTest() override {
        Feed::Reset();
        SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    void SetUp() override { ASSERT_TRUE(window) << SDL_GetError(); }

    SDL_Window* window = nullptr;
};

TEST_F(WindowInputTest, ALetterIsTheOnePrintedOnTheKey) {
    constexpr struct {
        SDL_Scancode Place;
        SDL_Keycode Letter;
        EKey Key;
    } CASES[] = {
        {SDL_SCANCODE_W, SDLK_w, EKey::W},
        {SDL_SCANCODE_W, SDLK_z, EKey::Z},         // French
        {SDL_SCANCODE_W, 0x446, EKey::W},          // Russian, with the Latin letters beside its own
        {SDL_SCANCODE_M, SDLK_COMMA, EKey::None},  // French
        {SDL_SCANCODE_2, 0xe9, EKey::Digit2},      // French
        {SDL_SCANCODE_RIGHT, SDLK_RIGHT, EKey::Right},
    };
    for (const auto& [place, letter, key] : CASES) {
        Feed::Reset();
        WindowInput::Feed(*window, {.key = {.type = SDL_KEYDOWN, .keysym = {.scancode = place, .sym = letter}}});
        for (int i = 1; i <= static_cast<int>(EKey::MouseMiddle); ++i)
            EXPECT_EQ(Input::IsHeld(static_cast<EKey>(i)), static_cast<EKey>(i) == key) << letter << ", key " << i;
    }
}

TEST_F(WindowInputTest, AFingerThatXAlsoReportsAsAClickIsOne) {
    SDL_Event finger{.tfinger = {.type = SDL_FINGERDOWN, .timestamp = 1000, .x = 0.5f, .y = 0.5f}};
    SDL_Event click{.button = {.type = SDL_MOUSEBUTTONDOWN, .timestamp = 1001, .button = SDL_BUTTON_LEFT}};
    WindowInput::Feed(*window, finger);
    WindowInput::Feed(*window, click);
    EXPECT_FALSE(Input::IsHeld(EKey::MouseLeft));
    EXPECT_TRUE(Input::IsTouchScreenInUse());

    click.button.timestamp = 2000;
    WindowInput::Feed(*window, click);
    EXPECT_TRUE(Input::IsHeld(EKey::MouseLeft));
}

}
}
