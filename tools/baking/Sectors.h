#pragma once
#include <algorithm>
#include <cmath>
#include <span>
#include <string>

#include "engine/Math.h"

namespace Drovix {

/// An interval to which both of its ends belong.
struct Interval {
    float Start = 0, End = 0;

    constexpr float Size() const { return End - Start; }
    constexpr bool InRange(float p_value) const { return Start <= p_value && p_value <= End; }
    /// False for intervals that only touch.
    constexpr bool Overlap(Interval p_other) const { return Start < p_other.End && End > p_other.Start; }
};

}

namespace Drovix::Realms::Sectors {

enum class ESectorType : uint8_t { GridTile = 0, HQ = 1, Exploration = 2 };

/// A box of a realm.
struct Sector {
    /// A cell of its grid, between two heights.
    Sector(Vector2Int p_cell, float p_size, Interval p_heights)
        : Key(std::to_string(p_cell.X) + "_" + std::to_string(p_cell.Y)),
          GridPosition(p_cell),
          Bounds{{(p_cell.X + 0.5f) * p_size, (p_heights.Start + p_heights.End) / 2, (p_cell.Y + 0.5f) * p_size},
                 Vector3{p_size, p_heights.Size(), p_size} / 2} {}

    /// A sector that reaches as far as the corners of a category of things. It is empty if there are none.
    Sector(std::string p_category, ESectorType p_type, std::span<const Vector3> p_corners)
        : Key(std::move(p_category)), SectorType(p_type) {
        if (p_corners.empty()) return;
        for (const auto axis : {&Vector3::X, &Vector3::Y, &Vector3::Z}) {
            const auto [least, most] = std::ranges::minmax(p_corners, {}, axis);
            Bounds.Center.*axis = (least.*axis + most.*axis) / 2;
            Bounds.Extents.*axis = (most.*axis - least.*axis) / 2;
        }
    }

    std::string Key;
    ESectorType SectorType = ESectorType::GridTile;
    Vector2Int GridPosition;
    Drovix::Bounds Bounds;

    Interval Along(float Vector3::*p_axis) const {
        return {Bounds.Center.*p_axis - Bounds.Extents.*p_axis, Bounds.Center.*p_axis + Bounds.Extents.*p_axis};
    }
    /// True when the two overlap as seen from above.
    bool Overlap(const Sector& p_other) const {
        return Along(&Vector3::X).Overlap(p_other.Along(&Vector3::X)) &&
               Along(&Vector3::Z).Overlap(p_other.Along(&Vector3::Z));
    }

    /// Also true for a point on one of the sector's faces.
    bool Contains(Vector3 p_point) const {
        const auto [x, y, z] = p_point - Bounds.Center;
        return std::abs(x) <= Bounds.Extents.X && std::abs(y) <= Bounds.Extents.Y && std::abs(z) <= Bounds.Extents.Z;
    }
};

}
