// The display: pictures go there, and input comes from there. A process has a window, or draws off screen, or has no
// display at all, like a server and most tests. An open display stays open until the process ends. Main thread only.
#pragma once
#include <string>

#include "engine/render/Pixels.h"

namespace Drovix::Engine::Display {

/// How the player last left the window.
struct WindowShape {
    Vector2Int Size;  ///< in points of the desktop, when it doesn't fill the screen; zero for one that suits the screen
    bool IsMaximised = false, IsFullScreen = false;
    bool operator==(const WindowShape&) const = default;
};

/// Opens a window, or draws off screen if the environment has SDL_VIDEODRIVER=offscreen. Throws an error that says what
/// would help.
void Open(const std::string& p_title, WindowShape p_shape = {});
/// Draws off screen, with the same pixels as in a window, but without X server or graphics card, and only when somebody
/// asks for them (Graphics.h). Does nothing when a display is open. Throws.
void OpenOffScreen();
/// Opens a window that is never shown, and whose pixels are those of a usual one. Throws.
void OpenUnseen();

bool IsOpen();
bool HasWindow();
/// True when the processor draws, for lack of a graphics card.
bool IsEmulated();
/// True when a graphics card draws into a window.
inline bool HasGraphicsCard() { return HasWindow() && !IsEmulated(); }

// The following functions do nothing without a window.

void SetIcon(const Pixels& p_icon);
/// The F11 key does the same.
void SetFullScreen(bool p_isFullScreen);
bool IsFullScreen();
WindowShape Shape();

/// How many pictures the game should draw in a second: as many as the monitor shows, from 30 to 240. 60 when nobody
/// knows.
int PicturesASecond();

/// Called before a frame: feeds what the user did (input/Feed.h). False when the user has closed the window.
bool ReadEvents();
/// Called after a frame: draws and shows it, unless the window is minimised.
void Present();

}
