#pragma once
#include "engine/Routine.h"

// The server of a crowd runs on the machine of a measurement, but not on a player's. Both share the memory of a core
// when they share the core, and a client then seems to take up to twice as long.
namespace Drovix::Crowd {

/// Keeps the calling thread, and all that it starts from now on, away from the client's core.
void KeepFromOwnCore();
/// Runs in the client: its main thread has the core for itself. The other threads stay away.
Engine::Routine StayOnOwnCore();

}
