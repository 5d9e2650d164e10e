// The shape of the window, as this device keeps it between runs.
#pragma once
#include "engine/devices/Display.h"

namespace Drovix::WindowMemory {

/// The shape that the player gave the window last; on a first start, one that suits the screen.
Engine::Display::WindowShape Read();
void Write(const Engine::Display::WindowShape& p_shape);

}
