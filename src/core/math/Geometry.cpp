/*
 * Projects points and boxes onto the screen, picks percentiles, tests points against boxes and
 * rectangles, and cuts segments with rectangles. RaycastLineRect sorts both ends of a segment into
 * nine sectors, which decide the edges that CrossSide tries through CrossEdge. A missed edge is
 * told by NO_HIT, which is infinite and so never equals a real fraction.
 */
#include "core/math/Geometry.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <string>
#include <vector>

#include "core/math/Numbers.h"
#include "core/math/Vectors.h"

namespace Drovix {

Vector3 CameraView::WorldToScreenPoint(Vector3 p_point) const {
    const Vector3 seen = Rotation.Inverse() * (p_point - Position);
    // Half of what the camera sees at this depth. With 90 degrees and a depth of 10 it is 10, so a
    // point 5 above the axis lands at (5 / 10 + 1) / 2, three quarters of the height. A negative
    // depth flips the sign, which mirrors the point.
    const float halfHeight = std::tan(FieldOfView * DEGREES_TO_RADIANS / 2) * seen.Z;
    const float halfWidth = halfHeight * PixelRect.Width / PixelRect.Height;
    return {PixelRect.X + PixelRect.Width * (seen.X / halfWidth + 1) / 2,
            PixelRect.Y + PixelRect.Height * (seen.Y / halfHeight + 1) / 2, seen.Z};
}

float MathExtension::GetPercentile(std::span<const float> p_values, float p_percentile) {
    // Five values and 0.5 give index 2, the middle one in ascending order. Without values the
    // check below always throws, as no index is below a size of 0.
    const auto index = ToInteger<int64_t>((static_cast<float>(p_values.size()) - 1) * p_percentile);
    if (index < 0 || index >= static_cast<int64_t>(p_values.size()))
        throw std::out_of_range("GetPercentile: index " + std::to_string(index) + " of " +
                                std::to_string(p_values.size()) + " values");
    // Selecting reorders the values, so it works on a copy and the caller's stay as they are.
    std::vector<float> values(p_values.begin(), p_values.end());
    std::ranges::nth_element(values, values.begin() + index);
    return values[static_cast<size_t>(index)];
}

Rect MathExtension::ObjectToScreenRect(const CameraView& p_camera, const Bounds& p_bounds) {
    // Infinite starts, so that the first corner replaces both.
    Vector2 min{Raycast2DLineRect::NO_HIT, Raycast2DLineRect::NO_HIT}, max = -min;
    bool isSeen = false;
    for (int corner = 0; corner < 8; ++corner) {
        // The bits of the counter pick the sides: corner 5 has bits 1 and 4 and lies at +x, +y,
        // -z.
        const Vector3 side{corner & 1 ? 1.0f : -1.0f, corner & 4 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f};
        const Vector3 shown = p_camera.WorldToScreenPoint(p_bounds.Center + Scale(p_bounds.Extents, side));
        isSeen |= p_camera.PixelRect.Contains({shown.X, shown.Y});
        min = {std::min(min.X, shown.X), std::min(min.Y, shown.Y)};
        max = {std::max(max.X, shown.X), std::max(max.Y, shown.Y)};
    }
    // One corner on the screen is enough. The rectangle isn't clipped and may reach beyond the
    // screen.
    return isSeen ? Rect{min.X, min.Y, max.X - min.X, max.Y - min.Y} : Rect();
}

float MathExtension::DistancePointToRectangle(Vector2 p_point, const Rect& p_rect) {
    const Vector2 nearest{Clamp(p_point.X, p_rect.X, p_rect.XMax()), Clamp(p_point.Y, p_rect.Y, p_rect.YMax())};
    return Distance(p_point, nearest);
}

bool MathExtension::PointInBox(Vector3 p_boxPosition, Quaternion p_boxRotation, Vector3 p_boxSize, Vector3 p_point) {
    // Seen from the box, its faces lie along the axes, so three comparisons are enough.
    const Vector3 local = p_boxRotation.Inverse() * (p_point - p_boxPosition), half = p_boxSize / 2;
    return std::abs(local.X) < half.X && std::abs(local.Y) < half.Y && std::abs(local.Z) < half.Z;
}

}

namespace Drovix::Raycast2DLineRect {

static int Row(Sector p_sector) { return static_cast<int>(p_sector) / 3; }
static int Column(Sector p_sector) { return static_cast<int>(p_sector) % 3; }

float RayToRay(Vector2 p_fromPoint, Vector2 p_fromDir, Vector2 p_toPoint, Vector2 p_toDir) {
    using Vector2Util::Cross;
    const Vector2 between = p_toPoint - p_fromPoint;
    // Taking the cross product with one direction removes that segment's unknown from the
    // equation. From (0, 0) along (4, 0), a segment at (1, -1) along (0, 2) is met at 2 / 8 =
    // 0.25, halfway along the other.
    const float along = Cross(between, p_toDir) / Cross(p_fromDir, p_toDir);
    const float alongOther = Cross(between, p_fromDir) / Cross(p_fromDir, p_toDir);
    // For parallel segments both results are not-a-number, and Between is false.
    return MathExtension::Between(along, 0, 1) && MathExtension::Between(alongOther, 0, 1) ? along : NO_HIT;
}

Sector GetRectPointSector(const Rect& p_rect, Vector2 p_point) {
    // Row 0 is above the rectangle because y grows upwards. RaycastLineRect and CrossSide depend
    // on this numbering, with S4 as the inside.
    const int row = p_point.Y > p_rect.YMax() ? 0 : p_point.Y < p_rect.Y ? 2 : 1;
    const int column = p_point.X < p_rect.X ? 0 : p_point.X > p_rect.XMax() ? 2 : 1;
    return static_cast<Sector>(3 * row + column);
}

/// The fraction at which a segment reaches p_line, if it does so within the edge. Along is the edge's direction.
static float CrossEdge(float p_begin, float p_length, float p_line, float p_beginAlong, float p_lengthAlong,
                       float p_edge, float p_edgeLength) {
    const float fraction = (p_line - p_begin) / p_length;
    if (fraction < 0 || fraction > 1) return NO_HIT;
    const float along = (p_beginAlong + p_lengthAlong * fraction - p_edge) / p_edgeLength;
    return along > 1 || along < 0 ? NO_HIT : fraction;
}

/// The fraction at which a segment crosses the edges that face the sector. A corner faces two edges; at the top the
/// horizontal one is tried first.
static float CrossSide(Vector2 p_begin, Vector2 p_length, Sector p_side, const Rect& p_rect) {
    const auto horizontal = [&] {
        if (Row(p_side) == 1) return NO_HIT;
        const float y = Row(p_side) == 0 ? p_rect.YMax() : p_rect.Y;
        return CrossEdge(p_begin.Y, p_length.Y, y, p_begin.X, p_length.X, p_rect.X, p_rect.Width);
    };
    const auto vertical = [&] {
        if (Column(p_side) == 1) return NO_HIT;
        const float x = Column(p_side) == 0 ? p_rect.X : p_rect.XMax();
        return CrossEdge(p_begin.X, p_length.X, x, p_begin.Y, p_length.Y, p_rect.Y, p_rect.Height);
    };
    // The second edge is tried only when the first is missed, since a segment from a corner sector
    // may enter through either.
    const float first = Row(p_side) == 0 ? horizontal() : vertical();
    if (first != NO_HIT) return first;
    return Row(p_side) == 0 ? vertical() : horizontal();
}

LineRectResult RaycastLineRect(Vector2 p_begin, Vector2 p_end, const Rect& p_rect) {
    const Sector begin = GetRectPointSector(p_rect, p_begin), end = GetRectPointSector(p_rect, p_end);
    // Both ends beyond the same side can't touch the rectangle. This also keeps CrossEdge from
    // dividing by a length of 0: a level segment has both ends in one row, so it either leaves
    // here or is in the middle row, where no horizontal edge is tried. The same holds for upright
    // ones and columns.
    const bool passesBy =
        (Row(begin) == Row(end) && Row(begin) != 1) || (Column(begin) == Column(end) && Column(begin) != 1);
    if (passesBy) return {};
    const Vector2 length = p_end - p_begin;
    // Both fractions count from the beginning. For a square from 0 to 10, a segment from (-5, 5)
    // to (15, 5) enters at 5 / 20 = 0.25 and leaves at 0.75.
    return {begin == Sector::S4 ? 0 : CrossSide(p_begin, length, begin, p_rect),
            end == Sector::S4 ? 1 : CrossSide(p_begin, length, end, p_rect)};
}

}
