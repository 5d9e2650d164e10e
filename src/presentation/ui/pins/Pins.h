// Helpers for code that creates pins. A pin is a UI entity with a template of content/templates/pins/, and with a place
// or a PinFollowGameEntity.
#pragma once
#include "data/body/Transforms.h"
#include "data/ui/Pins.h"
#include "ecs/ContextOf.h"
#include "engine/Loop.h"

namespace Drovix::Pins {

/// There is no event when the pin moves less than a millimetre.
inline void MovePin(UIEntity& p_pin, Vector3 p_place) {
    const auto* present = p_pin.TryGet<Transforms::WorldPosition>();
    if (!present || (present->Value - p_place).SqrLength() >= 1e-6f)
        p_pin.Replace<Transforms::WorldPosition>({p_place});
}

/// Call it when a pin or one of its parts has come or gone. Above the crowd in the hub, it then stays so for a while: a
/// post that one passes would make it blink.
inline void KeepSteady(UIEntity& p_pin) {
    constexpr double SECONDS = 1.2;  // a second, and some frames
    p_pin.Replace<PinSteady>({Engine::GameTime() + SECONDS});
}
inline bool IsSteady(const UIEntity& p_pin) { return Engine::GameTime() < p_pin.GetOrDefault<PinSteady>().Until; }

}
