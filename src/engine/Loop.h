// The frame loop. The program calls RunFrame in a plain loop; tests call it by hand. Main thread only.
#pragma once
#include <cstdint>

namespace Drovix::Engine {

/// Runs one frame. Game time advances by p_seconds. Then come every OnStart that is due, every OnUpdate, the tweens,
/// the routines that are due, the animators and every OnLateUpdate, each in order of creation. At the end, the canvases
/// are laid out, and destroyed objects leave.
void RunFrame(double p_seconds);

/// Game seconds since the first frame.
double GameTime();
/// How far game time has advanced in this frame.
float FrameSeconds();
uint64_t FrameCount();

/// Unloads every scene: destroys every object but those kept across scenes and templates. Routines go on.
void UnloadScene();

/// Stops every routine and destroys every object, templates too: the end of the program, or of a test.
void ClearScenes();

}
