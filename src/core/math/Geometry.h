// Ranges of numbers, boxes, and rectangles of the screen.
#pragma once
#include <cstdint>
#include <limits>
#include <span>

#include "engine/Math.h"

namespace Drovix {

/// The values that decide where on the screen a camera shows a point.
struct CameraView {
    Vector3 Position;
    Quaternion Rotation = Quaternion::IDENTITY;
    float FieldOfView = 60;  ///< from the lower to the upper edge, in degrees
    Rect PixelRect;          ///< of the screen, from its lower left corner

    /// Pixels, and in z the distance in front of the camera. Points behind it are mirrored and have a negative one.
    Vector3 WorldToScreenPoint(Vector3 p_point) const;
};

}

namespace Drovix::MathExtension {

constexpr bool Between(float p_value, float p_min, float p_max) { return p_value >= p_min && p_value <= p_max; }
/// The difference is below the threshold, not equal to it.
constexpr bool Approximately(float p_value1, float p_value2, float p_threshold = 0.001f) {
    const float difference = p_value1 - p_value2;
    return difference < p_threshold && -difference < p_threshold;
}
/// Maps the range of the first two numbers to the range of the second two. Values outside of the range are not clamped.
constexpr float Remap(float p_value, float p_from1, float p_to1, float p_from2, float p_to2) {
    return (p_value - p_from1) / (p_to1 - p_from1) * (p_to2 - p_from2) + p_from2;
}
/// The value below which that fraction of the values lies. It is always one of them. std::out_of_range without values.
float GetPercentile(std::span<const float> p_values, float p_percentile);

/// The rectangle around what the camera shows of a box; all zero when no corner is on the screen.
Rect ObjectToScreenRect(const CameraView& p_camera, const Bounds& p_bounds);
constexpr bool RectIsOnScreen(const CameraView& p_camera, const Rect& p_rect) {
    return p_camera.PixelRect.Overlaps(p_rect);
}
/// Turns pixels into fractions of the screen.
constexpr Rect NormalizePixelsRect(const Rect& p_rect, Vector2 p_screenSize) {
    const float x = 1 / p_screenSize.X, y = 1 / p_screenSize.Y;
    return {p_rect.X * x, p_rect.Y * y, p_rect.Width * x, p_rect.Height * y};
}
/// Returns 0 for a point inside.
float DistancePointToRectangle(Vector2 p_point, const Rect& p_rect);

/// The size is the length of whole edges. A point on the surface is not in the box.
bool PointInBox(Vector3 p_boxPosition, Quaternion p_boxRotation, Vector3 p_boxSize, Vector3 p_point);

}

/// The points at which a segment enters and leaves a rectangle.
namespace Drovix::Raycast2DLineRect {

inline constexpr float NO_HIT = std::numeric_limits<float>::infinity();

/// Fractions of the segment. It enters at 0 when it begins inside and leaves at 1 when it ends there.
struct LineRectResult {
    float t_entry = NO_HIT;
    float t_exit = NO_HIT;
    constexpr bool HaveHit() const { return t_entry != NO_HIT; }
};
LineRectResult RaycastLineRect(Vector2 p_begin, Vector2 p_end, const Rect& p_rect);

/// The fraction of the first segment at which it crosses the second, or NO_HIT. Directions reach to the ends.
float RayToRay(Vector2 p_fromPoint, Vector2 p_fromDir, Vector2 p_toPoint, Vector2 p_toDir);
inline float RayToHoriz(Vector2 p_fromPoint, Vector2 p_fromDir, float p_x, float p_y, float p_width) {
    return RayToRay(p_fromPoint, p_fromDir, {p_x, p_y}, {p_width, 0});
}
inline float RayToVert(Vector2 p_fromPoint, Vector2 p_fromDir, float p_x, float p_y, float p_height) {
    return RayToRay(p_fromPoint, p_fromDir, {p_x, p_y}, {0, p_height});
}

/// The rectangle and what lies around it, in rows from the top. Its edges belong to the middle.
enum class Sector : uint8_t { S0, S1, S2, S3, S4, S5, S6, S7, S8 };
Sector GetRectPointSector(const Rect& p_rect, Vector2 p_point);

}
