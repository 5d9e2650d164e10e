// Passes the events of a window on to engine/input. For engine/devices only.
#pragma once

struct SDL_Window;
union SDL_Event;

namespace Drovix::Engine::WindowInput {

/// Tells the size of the screen and hands over the clipboard.
void Start(SDL_Window& p_window);
void Feed(SDL_Window& p_window, const SDL_Event& p_event);
/// Captures the mouse and starts text entry, or ends them, as the game wants it now.
void FollowWishes(SDL_Window& p_window);

}
