// Random values that depend only on the place. So every process builds the same ground, even if it builds the pieces in
// another order.
#pragma once
#include <cmath>
#include <cstdint>

#include "engine/Math.h"

namespace Drovix::Engine {

/// Returns a value from 0 to 1.
constexpr float Hash(int32_t p_x, int32_t p_y, int32_t p_z) {
    uint32_t hash = static_cast<uint32_t>(p_x) * 73856093u ^ static_cast<uint32_t>(p_y) * 19349663u ^
                    static_cast<uint32_t>(p_z) * 83492791u;
    hash = (hash ^ hash >> 13) * 0x5bd1e995u;
    hash = (hash ^ hash >> 15) * 0x2c1b3c6du;
    return static_cast<float>(hash >> 16) / 65535;
}

inline float Hash(Vector3 p_place) {
    const auto steps = [](float p_metres) { return static_cast<int32_t>(std::lround(p_metres * 97)); };
    return Hash(steps(p_place.X), steps(p_place.Y), steps(p_place.Z));
}

/// Goes smoothly from 0 at p_from to 1 at p_to.
constexpr float Ease(float p_from, float p_to, float p_value) {
    const float share = Clamp((p_value - p_from) / (p_to - p_from), 0, 1);
    return share * share * (3 - 2 * share);
}

/// Returns a value from 0 to 1, which rises and falls in waves of about this length.
inline float Noise(Vector2 p_place, float p_length, int32_t p_seed) {
    const Vector2 place = p_place / p_length, corner{std::floor(place.X), std::floor(place.Y)};
    const auto x = static_cast<int32_t>(corner.X), y = static_cast<int32_t>(corner.Y);
    const float across = Ease(0, 1, place.X - corner.X);
    return Lerp(Lerp(Hash(x, p_seed, y), Hash(x + 1, p_seed, y), across),
                Lerp(Hash(x, p_seed, y + 1), Hash(x + 1, p_seed, y + 1), across), Ease(0, 1, place.Y - corner.Y));
}

}
