// How a tween gets from its start to its end.
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Engine {

enum class EEase : uint8_t {
    Linear,
    InQuad,
    OutQuad,
    InOutQuad,
    InSine,
    OutSine,
    InOutSine,
    OutCubic,
    OutExpo,
    InBack,
    OutBack,  ///< goes a little too far and comes back: for things that pop in
    OutBounce,
    OutElastic,
    Flash  ///< an even pace to the end
};
VALUES(EEase, Linear, InQuad, OutQuad, InOutQuad, InSine, OutSine, InOutSine, OutCubic, OutExpo, InBack, OutBack,
       OutBounce, OutElastic, Flash)

inline constexpr EEase DEFAULT_EASE = EEase::OutQuad;

/// Takes a share of the time, and gives the share of the way: 0 at 0 and 1 at 1.
float Eased(EEase p_ease, float p_time);

}
