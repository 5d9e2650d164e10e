#pragma once
#include <cmath>
#include <string>

#include "engine/Math.h"

namespace Drovix {

/// Both ends belong to it.
struct Interval {
    float Start = 0, End = 0;

    constexpr float Size() const { return End - Start; }
    constexpr bool InRange(float p_value) const { return Start <= p_value && p_value <= End; }
    /// Touching is not enough.
    constexpr bool Overlap(Interval p_other) const { return Start < p_other.End && End > p_other.Start; }
};

}

namespace Drovix::Realms::Sectors {

/// A cell of a realm's grid, between two heights.
struct Sector {
    Sector(Vector2Int p_cell, float p_size, Interval p_heights)
        : GridPosition(p_cell),
          Bounds{{(p_cell.X + 0.5f) * p_size, (p_heights.Start + p_heights.End) / 2, (p_cell.Y + 0.5f) * p_size},
                 Vector3{p_size, p_heights.Size(), p_size} / 2} {}

    Vector2Int GridPosition;
    Drovix::Bounds Bounds;

    /// Its faces belong to it.
    bool Contains(Vector3 p_point) const {
        const auto [x, y, z] = p_point - Bounds.Center;
        return std::abs(x) <= Bounds.Extents.X && std::abs(y) <= Bounds.Extents.Y && std::abs(z) <= Bounds.Extents.Z;
    }
};

}
