/*
 * Maps a share of the time to a share of the way, with one formula for each curve. Eased settles
 * both ends first, so the formulas only see times between 0 and 1. The way itself may leave that
 * range in the back and elastic curves.
 */
#include "engine/tweens/Ease.h"

#include "engine/Math.h"

namespace Drovix::Engine {

static float Bounce(float p_time) {
    const auto arc = [&](float p_middle, float p_lowest) {
        const float time = p_time - p_middle / 2.75f;
        // 7.5625 is 2.75 squared, so the arcs meet at 1. The second has its low point of 0.75 at
        // 1.5 / 2.75, and half a unit to either side adds 0.25.
        return 7.5625f * time * time + p_lowest;
    };
    if (p_time < 1 / 2.75f) return arc(0, 0);
    if (p_time < 2 / 2.75f) return arc(1.5f, 0.75f);
    return p_time < 2.5f / 2.75f ? arc(2.25f, 0.9375f) : arc(2.625f, 0.984375f);
}

float Eased(EEase p_ease, float p_time) {
    if (p_time <= 0) return 0;
    // Needed for an exact end: OutExpo's formula would stop at about 0.999.
    if (p_time >= 1) return 1;
    constexpr float OVERSHOOT = 1.70158f;
    const float rest = 1 - p_time;
    switch (p_ease) {
        case EEase::InQuad:
            return p_time * p_time;
        case EEase::OutQuad:
            return 1 - rest * rest;
        case EEase::InOutQuad:
            return p_time < 0.5f ? 2 * p_time * p_time : 1 - 2 * rest * rest;
        case EEase::InSine:
            return 1 - std::cos(p_time * PI / 2);
        case EEase::OutSine:
            return std::sin(p_time * PI / 2);
        case EEase::InOutSine:
            return (1 - std::cos(p_time * PI)) / 2;
        case EEase::OutCubic:
            return 1 - rest * rest * rest;
        case EEase::OutExpo:
            return 1 - std::exp2(-10 * p_time);
        case EEase::InBack:
            // The bracket is negative until about 0.63, so the way first runs backwards: at 0.5 it
            // is about -0.088. OutBack mirrors this and reaches about 1.088.
            return p_time * p_time * ((OVERSHOOT + 1) * p_time - OVERSHOOT);
        case EEase::OutBack:
            return 1 - rest * rest * ((OVERSHOOT + 1) * rest - OVERSHOOT);
        case EEase::OutBounce:
            return Bounce(p_time);
        case EEase::OutElastic:
            // The swing repeats every 0.3 of the time while its size halves every 0.1. The first
            // peak, near 0.15, goes to about 1.35.
            return 1 + std::exp2(-10 * p_time) * std::sin((p_time * 10 - 0.75f) * 2 * PI / 3);
        case EEase::Linear:
        case EEase::Flash:
            break;
    }
    return p_time;
}

}
