#pragma once

namespace Drovix::Controls {

/// The largest values of stick and swipe that can be sent, for each axis: core/types/Quantizers.h cuts them into steps.
inline constexpr float MAX_STICK = 1, MAX_SWIPE = 0.2f;

}
