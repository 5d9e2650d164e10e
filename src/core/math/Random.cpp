/*
 * Draws every number from one lazily created generator, which starts from the device's entropy
 * until Seed replaces its state. Numbers, fractions and points all go through Bits, which checks
 * the thread. Repeatable runs therefore depend on the order and number of draws.
 */
#include "core/math/Random.h"

#include <cmath>
#include <random>

#include "engine/MainThread.h"

namespace Drovix::Random {

// Only the generator comes from the standard library. Its distributions differ between implementations, so we write our
// own.
using Generator = std::mt19937_64;

static Generator& Source() {
    static Generator source = [] {
        std::random_device device;
        std::seed_seq seed{device(), device(), device(), device(), device(), device(), device(), device()};
        return Generator(seed);
    }();
    return source;
}

void Seed(uint64_t p_seed) { Source().seed(p_seed); }

uint64_t Bits() {
    Engine::AssertMainThread();
    return Source()();
}

// With nothing to choose, no bits are drawn. Otherwise Integer(-2, 3) has a count of 5 and gives
// -2 to 2. The 64-bit p_max lets the largest int32_t come out too.
int32_t Integer(int32_t p_min, int64_t p_max) {
    if (p_max <= p_min) return p_min;
    const auto count = static_cast<uint64_t>(p_max - p_min);
    return static_cast<int32_t>(p_min + static_cast<int64_t>(Bits() % count));
}

float Float(float p_min, float p_max) {
    // A float holds each 24-bit number exactly, so dividing by the largest one reaches 1; Fraction
    // divides by one more and stays below.
    constexpr float LARGEST = (1 << 24) - 1;
    return Lerp(p_min, p_max, static_cast<float>(Bits() >> 40) / LARGEST);
}

float Fraction() { return static_cast<float>(Bits() >> 40) / (1 << 24); }

Vector2 InsideUnitCircle() {
    const float radius = std::sqrt(Float(0, 1));  // the outer rings have more room
    const float angle = 2 * PI * Fraction();
    return {radius * std::cos(angle), radius * std::sin(angle)};
}

}
