#include "engine/devices/Haptics.h"

#include <SDL2/SDL.h>

#include "engine/devices/Display.h"
#include "engine/input/Input.h"

namespace Drovix::Engine::Haptics {

static SDL_Haptic* OpenMotor() {
    SDL_Haptic* motor = SDL_InitSubSystem(SDL_INIT_HAPTIC) == 0 && SDL_NumHaptics() > 0 ? SDL_HapticOpen(0) : nullptr;
    return motor && SDL_HapticRumbleInit(motor) == 0 ? motor : nullptr;
}

void Pulse(EPulse p_pulse) {
    // A computer's first motor is that of a gamepad or a steering wheel, which may lie on the desk.
    if (!Display::HasWindow() || !Input::IsTouchScreenInUse()) return;
    static SDL_Haptic* const motor = OpenMotor();
    const bool isLight = p_pulse == EPulse::Light;
    if (motor) SDL_HapticRumblePlay(motor, isLight ? 0.3f : 0.6f, isLight ? 15 : 35);
}

}
