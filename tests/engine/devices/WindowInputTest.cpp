#include "engine/devices/WindowInput.h"

#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include "engine/input/Feed.h"
#include "engine/input/Input.h"

namespace Drovix::Engine {
namespace {

TEST(WindowInput, AFingerThatXAlsoReportsAsAClickIsOne) {
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "dummy");
    ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_VIDEO), 0) << SDL_GetError();
    SDL_Window* window = SDL_CreateWindow("", 0, 0, 100, 100, SDL_WINDOW_HIDDEN);
    ASSERT_TRUE(window) << SDL_GetError();

    SDL_Event finger{.tfinger = {.type = SDL_FINGERDOWN, .timestamp = 1000, .x = 0.5f, .y = 0.5f}};
    SDL_Event click{.button = {.type = SDL_MOUSEBUTTONDOWN, .timestamp = 1001, .button = SDL_BUTTON_LEFT}};
    WindowInput::Feed(*window, finger);
    WindowInput::Feed(*window, click);
    EXPECT_FALSE(Input::IsHeld(EKey::MouseLeft));
    EXPECT_TRUE(Input::IsTouchScreenInUse());

    click.button.timestamp = 2000;
    WindowInput::Feed(*window, click);
    EXPECT_TRUE(Input::IsHeld(EKey::MouseLeft));

    Feed::Reset();
    SDL_DestroyWindow(window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

}
}
