// An X server tells more than SDL passes on. For engine/devices only, when SDL draws on one. Main thread only.
#pragma once

struct SDL_Window;

namespace Drovix::Engine::XServer {

/// True when SDL draws on an X server.
bool IsInUse();

/// Closes the window when the server has gone, so that the game ends as usual and a world in this process is saved.
/// Without this, Xlib would end the process at once.
void EndWithServer(SDL_Window& p_window);

/// The dots per inch that the desktop's own letters are made for. 0 when nobody knows.
float Dpi();

/// Lets SDL know when the player has switched to another keyboard layout. Without it, SDL hears only that the list of
/// layouts has changed. Call it before the events are read.
void FollowLayout(SDL_Window& p_window);

}
