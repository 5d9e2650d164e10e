// Where pictures go and input comes from. A process has a window, or draws off screen, or has no display at all, as a
// server and most tests. Once open it stays so until the process ends. Main thread only.
#pragma once
#include <string>

#include "engine/render/Pixels.h"

namespace Drovix::Engine::Display {

/// A window; with SDL_VIDEODRIVER=offscreen in the environment, off screen. Throws, and says what would help.
void Open(const std::string& p_title);
/// The same pixels without X server or graphics card, drawn only when somebody asks for them (Graphics.h). Nothing
/// happens when a display is open. Throws.
void OpenOffScreen();

bool IsOpen();
bool HasWindow();
/// The processor draws, for lack of a graphics card.
bool IsEmulated();

// All of these do nothing without a window.

void SetIcon(const Pixels& p_icon);
/// F11 does it too.
void SetFullScreen(bool p_isFullScreen);
bool IsFullScreen();

/// Before a frame: feeds what the user did (input/Feed.h). False when he has closed the window.
bool ReadEvents();
/// After a frame: draws it and shows it, unless the window is minimised.
void Present();

}
