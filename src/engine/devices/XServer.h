// An X server tells more than SDL passes on. For engine/devices only, when SDL draws on one. Main thread only.
#pragma once

namespace Drovix::Engine::XServer {

/// Without this, Xlib ends the process by exit() when the server has gone, which takes the game apart while it runs.
void EndWithServer();

/// A window manager fills the screen with a window on demand. A bare server, as kiosks have, has none.
bool HasWindowManager();

/// The dots per inch that the desktop's own letters are made for. 0 when nobody knows.
float Dpi();

}
