// The motor of a phone. Nothing happens without a window, or on a device that has none. Main thread only.
#pragma once

namespace Drovix::Engine::Haptics {

enum class EPulse { Light, Medium };
void Pulse(EPulse p_pulse);

}
