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
    OutBack,  ///< overshoots a little: what pops in
    OutBounce,
    OutElastic,
    Flash  ///< an even pace to the end
};
VALUES(EEase, Linear, InQuad, OutQuad, InOutQuad, InSine, OutSine, InOutSine, OutCubic, OutExpo, InBack, OutBack,
       OutBounce, OutElastic, Flash)

inline constexpr EEase DEFAULT_EASE = EEase::OutQuad;

/// The share of the way at that share of the time: 0 at 0 and 1 at 1.
float Eased(EEase p_ease, float p_time);

}
