/*
 * Draws a range's random values from the game's shared source.
 */
#include "core/math/Ranges.h"

#include "core/math/Random.h"

namespace Drovix {

float FloatRange::Random() const { return Random::Float(Min, Max); }
// Widened first, as Max + 1 could overflow 32 bits.
int32_t IntRange::Random() const { return Random::Integer(Min, int64_t{Max} + 1); }

}
