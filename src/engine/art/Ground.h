// The shape of a landscape: a grid of facets with jittered corners.
#pragma once
#include <algorithm>
#include <array>
#include <span>
#include <unordered_map>

#include "engine/art/Landscape.h"

namespace Drovix::Engine {

/// Distances are measured from the edges, and are below 0 inside.
struct GroundPoint {
    static constexpr size_t MAX_SURFACES = 3;

    Vector3 Position;
    std::array<float, MAX_SURFACES> FromSurface{};
    float FromWater = 0, FromRim = 0;

    Vector2 Place() const { return {Position.X, Position.Z}; }
    float FromRoad() const { return std::min({FromSurface[0], FromSurface[1], FromSurface[2]}); }
    friend GroundPoint Mix(const GroundPoint& p_from, const GroundPoint& p_to, float p_share);
};

/// The corners are clockwise, as seen from above.
using GroundFacet = std::array<GroundPoint, 3>;
Vector3 NormalOf(const GroundFacet& p_facet);

/// Computes only the parts that are requested, and keeps them. For one thread.
class Ground {
public:
    /// The landscape must live longer than this object. Throws an ArtError.
    explicit Ground(const Landscape& p_land);

    float WaterLevel() const { return m_land.Level - 0.55f; }
    /// The rectangle around all areas.
    Rect Extent() const { return m_extent; }
    bool Has(Vector2 p_place) const;
    /// The facets of all cells whose middle lies in the rectangle.
    std::vector<GroundFacet> FacetsIn(Rect p_rect);

    struct Sample : GroundPoint {
        Vector3 Normal = UP;
    };
    /// The height is exactly that of the facets.
    Sample At(Vector2 p_place);
    /// The rim as a closed line; empty without a rim.
    std::span<const Vector2> RimLine() const { return m_rim; }

    Vector2 Mirrored(Vector2 p_place) const { return m_land.Center * 2 - p_place; }
    std::vector<LandSpot> WithMirrored(std::vector<LandSpot> p_spots) const;

private:
    struct Stroke {
        Vector2 From, To;
        float HalfWidth;
    };
    std::vector<Stroke> StrokesOf(const std::vector<LandPath>& p_paths) const;
    static float DistanceTo(std::span<const Stroke> p_strokes, Vector2 p_place);
    float FromRim(Vector2 p_place) const;
    float HeightOf(const GroundPoint& p_point) const;
    const GroundPoint& Corner(int32_t p_column, int32_t p_row);
    std::array<GroundFacet, 2> FacetsOf(int32_t p_column, int32_t p_row);

    const Landscape& m_land;
    Rect m_extent;
    std::array<std::vector<Stroke>, GroundPoint::MAX_SURFACES> m_surfaces;
    std::vector<Stroke> m_water, m_rimStrokes;
    std::vector<Vector2> m_rim;
    std::vector<LandSpot> m_hills, m_flats;
    std::unordered_map<int64_t, GroundPoint> m_corners;
};

/// A smooth line through the points, in short straight pieces.
std::vector<Vector2> SmoothLine(std::span<const Vector2> p_points, bool p_isClosed = false);

}
