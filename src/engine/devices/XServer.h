// What SDL doesn't tell about an X server. For engine/devices only, when SDL draws on one. Main thread only.
#pragma once

namespace Drovix::Engine::XServer {

/// Without this, Xlib ends the process by exit() when the server has gone, which takes the game apart while it runs.
void EndWithServer();

/// Whether there is somebody who fills the screen with a window on demand. Nobody does on a bare server, as kiosks
/// have.
bool HasWindowManager();

/// The dots per inch that the desktop's own letters are made for. 0 when nobody knows.
float Dpi();

}
