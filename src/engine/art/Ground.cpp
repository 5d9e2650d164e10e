/*
 * Works out the shape of a landscape as a grid of triangles, computing a corner when it is first
 * needed. The constructor checks the landscape and turns its paths and its rim into straight
 * strokes. Corner measures how far a place is from them, HeightOf makes a height of these
 * distances, and m_corners keeps the result. FacetsOf joins corners to triangles for both FacetsIn
 * and At, which is why a requested height agrees with the facets that are handed out.
 */
#include "engine/art/Ground.h"

#include <algorithm>

#include "engine/art/ArtError.h"
#include "engine/art/Noise.h"

namespace Drovix::Engine {
namespace {

// Stands for "nowhere near". DistanceTo never returns more, and a surface without strokes gets
// this value.
constexpr float FAR = 1000;

Rect ExtentOf(const std::vector<Rect>& p_areas) {
    // Must come first, because the next line reads the first area.
    Demand(!p_areas.empty(), "Areas: there must be one at least");
    Vector2 least{p_areas[0].X, p_areas[0].Y}, most = least;
    for (const Rect& area : p_areas) {
        least = {std::min(least.X, area.X), std::min(least.Y, area.Y)};
        most = {std::max(most.X, area.XMax()), std::max(most.Y, area.YMax())};
    }
    Demand(std::max({-least.X, -least.Y, most.X, most.Y}) <= 2000, "Areas: must lie within 2000 m of the origin");
    return {least.X, least.Y, most.X - least.X, most.Y - least.Y};
}

// Twice the signed area of the triangle of the three places. It is above 0 when the place lies to
// the right of the line: from (0, 0) to (0, 1), the place (1, 0) gives 1. Inside a clockwise facet
// all three sides are therefore positive.
float Side(Vector2 p_from, Vector2 p_to, Vector2 p_place) {
    return (p_to.Y - p_from.Y) * (p_place.X - p_from.X) - (p_to.X - p_from.X) * (p_place.Y - p_from.Y);
}

}

// Blends the distances in step with the position, so that a border found by its distance is a
// straight cut through a facet.
GroundPoint Mix(const GroundPoint& p_from, const GroundPoint& p_to, float p_share) {
    GroundPoint point{Lerp(p_from.Position, p_to.Position, p_share)};
    for (size_t i = 0; i < GroundPoint::MAX_SURFACES; ++i)
        point.FromSurface[i] = Lerp(p_from.FromSurface[i], p_to.FromSurface[i], p_share);
    point.FromWater = Lerp(p_from.FromWater, p_to.FromWater, p_share);
    point.FromRim = Lerp(p_from.FromRim, p_to.FromRim, p_share);
    return point;
}

Vector3 NormalOf(const GroundFacet& p_facet) {
    return Cross(p_facet[1].Position - p_facet[0].Position, p_facet[2].Position - p_facet[0].Position).Normalized();
}

std::vector<Vector2> SmoothLine(std::span<const Vector2> p_points, bool p_isClosed) {
    constexpr float PIECE = 7;
    const auto count = std::ssize(p_points);
    // Neighbours beyond the ends: a closed line goes round, so -1 is the last point, while an open
    // one repeats its end point.
    const auto point = [&](ptrdiff_t p_index) {
        return p_points[p_isClosed ? (p_index + count) % count : std::clamp<ptrdiff_t>(p_index, 0, count - 1)];
    };
    std::vector<Vector2> line;
    for (ptrdiff_t i = 0; i < (p_isClosed ? count : count - 1); ++i) {
        const Vector2 a = point(i - 1), b = point(i), c = point(i + 1), d = point(i + 2);
        // Pieces of about 7 m: 20 m between two points give 3. The minimum of 2 lets short
        // stretches bend too, and the maximum limits the work for long ones.
        const float pieces = Clamp(std::ceil(Distance(b, c) / PIECE), 2, 100);
        for (float piece = 0; piece < pieces; ++piece) {
            const float t = piece / pieces;
            // A Catmull-Rom curve. It passes through the given points: at t = 0 it is at b, at t =
            // 1 it would reach c.
            line.push_back(b + ((c - a) + ((a * 2 - b * 5 + c * 4 - d) + ((b - c) * 3 + d - a) * t) * t) * (t / 2));
        }
    }
    // A stretch leaves out its end, which the next one adds as its start, so the last point is
    // still missing here. A single point gives a line of one point, and no points give an empty
    // line.
    if (count > 0) line.push_back(p_isClosed ? p_points.front() : p_points.back());
    return line;
}

// The lists are made with Mirrored, which reads m_land, so m_land must stay declared before them.
Ground::Ground(const Landscape& p_land)
    : m_land(p_land),
      m_extent(ExtentOf(p_land.Areas)),
      m_water(StrokesOf(p_land.Streams)),
      m_hills(WithMirrored(p_land.Hills)),
      m_flats(WithMirrored(p_land.Flats)) {
    Demand(p_land.Facet >= 0.5f, "Facet: must be 0.5 or more");
    Demand(p_land.Rim.Width > 0, "Rim.Width: must be above 0");
    // Must precede the loop below, which would otherwise write past the end of the array.
    Demand(p_land.Surfaces.size() <= m_surfaces.size(), "Surfaces: there may be three at most");
    for (size_t i = 0; i < p_land.Surfaces.size(); ++i) m_surfaces[i] = StrokesOf(p_land.Surfaces[i].Paths);
    std::vector<Vector2> ring = p_land.Rim.Points;
    if (p_land.Rim.Mirror)
        for (const Vector2 point : p_land.Rim.Points) ring.push_back(Mirrored(point));
    // Mirrored is a half turn about the centre. The turned points follow in the same order, so
    // half a ring is completed to a whole one that runs on in the same direction.
    m_rim = SmoothLine(ring, true);
    for (size_t i = 1; i < m_rim.size(); ++i) m_rimStrokes.push_back({m_rim[i - 1], m_rim[i], 0});
}

std::vector<LandSpot> Ground::WithMirrored(std::vector<LandSpot> p_spots) const {
    // The count is fixed before the loop, so that added spots are not mirrored again. They keep
    // their Mirror flag, so the result must not be passed in a second time.
    for (size_t i = 0, count = p_spots.size(); i < count; ++i) {
        Demand(p_spots[i].Radius > 0 && p_spots[i].Blend > 0, "the Radius and the Blend of a spot must be above 0");
        // The spot is copied first, because the list may move its elements when it grows.
        if (p_spots[i].Mirror) p_spots.emplace_back(LandSpot(p_spots[i])).At = Mirrored(p_spots[i].At);
    }
    return p_spots;
}

std::vector<Ground::Stroke> Ground::StrokesOf(const std::vector<LandPath>& p_paths) const {
    std::vector<Stroke> strokes;
    for (const LandPath& path : p_paths) {
        const std::vector<Vector2> line = SmoothLine(path.Points);
        // Starts at 1, since a stroke joins a point to the one before it. A path of a single point
        // starts at 0 and becomes a stroke without length, which is a round spot.
        for (size_t i = line.size() > 1; i < line.size(); ++i) {
            const Vector2 from = line[i ? i - 1 : 0], to = line[i];
            strokes.push_back({from, to, path.Width / 2});
            if (path.Mirror) strokes.push_back({Mirrored(from), Mirrored(to), path.Width / 2});
        }
    }
    return strokes;
}

float Ground::DistanceTo(std::span<const Stroke> p_strokes, Vector2 p_place) {
    float nearest = FAR;
    for (const auto& [from, to, halfWidth] : p_strokes) {
        const Vector2 along = to - from, offset = p_place - from;
        const float length = along.SqrLength(), reach = std::max(nearest + halfWidth, 0.f);
        // Skips strokes that cannot be nearer, without a division or a root. The variable length
        // holds a square. With a nearest edge at 5 m, a half width of 3 m and a stroke 4 m long,
        // reach is 8 and the limit 2 * (64 + 16) = 160, so a start more than about 12.6 m away is
        // passed over.
        if (offset.SqrLength() > 2 * (reach * reach + length)) continue;
        // A stroke without length would divide by 0, so its start is taken as the nearest point.
        const float share = length > 0 ? Clamp(Dot(offset, along) / length, 0, 1) : 0;
        nearest = std::min(nearest, (offset - along * share).Length() - halfWidth);
    }
    return nearest;
}

float Ground::FromRim(Vector2 p_place) const {
    // Without a rim all places count as inside, and the result is -FAR, which keeps HeightOf clear
    // of the slope.
    bool isInside = m_rim.empty();
    // Counts the edges that a ray towards larger X crosses; an odd number means inside. One end is
    // compared like the other, so a corner exactly at the height of the ray is not counted for
    // both of its edges.
    for (const auto& [from, to, halfWidth] : m_rimStrokes)
        if ((from.Y > p_place.Y) != (to.Y > p_place.Y) && (Side(from, to, p_place) < 0) == (to.Y > from.Y))
            isInside = !isInside;
    return DistanceTo(m_rimStrokes, p_place) * (isInside ? -1 : 1);
}

// Reads the place and the distances, which must be filled in before; Position.Y is not used. The
// order decides what wins: flats come after hills and rim and so level them, and the stream bed
// comes last and cuts through flats too. Heights are relative to Level until the last line.
float Ground::HeightOf(const GroundPoint& p_point) const {
    constexpr float DEPTH = 1.05f;  // below the banks: players can walk through the water
    const Vector2 place = p_point.Place();
    const float offRoad = p_point.FromRoad(), offWater = Ease(2, 22, p_point.FromWater);
    float height = m_land.Swell * Noise(place, 55, 1) * offWater;
    height += m_land.Relief * Ease(2, 24, offRoad) * offWater * (0.15f + 0.85f * Noise(place, 21, 2));
    height += 0.5f * Ease(0.5f, 6, offRoad) * Noise(place, 4, 3);
    for (const LandSpot& hill : m_hills) height += hill.Height * Ease(hill.Radius, 0, Distance(place, hill.At));

    const LandRim& rim = m_land.Rim;
    const float crest = rim.Height * (0.5f + 0.75f * Noise(place, 26, 4) + 0.16f * Noise(place, 6, 5));
    // With a Width of 20, the slope begins 5 m inside the rim and ends 20 m outside; from there to
    // 44 m the ground passes over to HeightBehind.
    height = Lerp(height + crest * Ease(-5, rim.Width, p_point.FromRim), rim.HeightBehind,
                  Ease(rim.Width, 2.2f * rim.Width, p_point.FromRim));
    for (const LandSpot& flat : m_flats)
        height = Lerp(flat.Height, height, Ease(flat.Radius, flat.Radius + flat.Blend, Distance(place, flat.At)));
    return m_land.Level + Lerp(-DEPTH, height, Ease(-2.2f, 2.2f, p_point.FromWater));
}

const GroundPoint& Ground::Corner(int32_t p_column, int32_t p_row) {
    // Packs both numbers into one key. The row goes through an unsigned type, because the sign of
    // a negative row would otherwise overwrite the column.
    const auto [found, isNew] = m_corners.try_emplace(int64_t{p_column} << 32 | static_cast<uint32_t>(p_row));
    // References into this kind of map stay valid when it grows. FacetsOf relies on that: it holds
    // four of them while later calls may add corners.
    GroundPoint& point = found->second;
    if (!isNew) return point;
    constexpr float JITTER = 0.45f;  // less than half: cells stay convex
    const Vector2 place = Vector2{p_column + JITTER * (Hash(p_column, 1, p_row) - 0.5f),
                                  p_row + JITTER * (Hash(p_column, 2, p_row) - 0.5f)} *
                          m_land.Facet;
    const float wander = Noise(place, 3.5f, 6) - 0.5f;
    for (size_t i = 0; i < m_surfaces.size(); ++i)
        point.FromSurface[i] =
            m_surfaces[i].empty() ? FAR : DistanceTo(m_surfaces[i], place) + wander * m_land.Surfaces[i].Fray;
    point.FromWater = DistanceTo(m_water, place) + wander;
    point.FromRim = FromRim(place);
    // The distances must be complete before HeightOf is called.
    point.Position = {place.X, 0, place.Y};
    point.Position.Y = HeightOf(point);
    return point;
}

std::array<GroundFacet, 2> Ground::FacetsOf(int32_t p_column, int32_t p_row) {
    const GroundPoint &a = Corner(p_column, p_row), &b = Corner(p_column, p_row + 1),
                      &c = Corner(p_column + 1, p_row + 1), &d = Corner(p_column + 1, p_row);
    // The diagonal changes from cell to cell like the colours of a chessboard, so that the facets
    // show no common direction. Both ways keep the corners clockwise, on which NormalOf and At
    // depend.
    if ((p_column + p_row) & 1) return {GroundFacet{a, b, c}, GroundFacet{a, c, d}};
    return {GroundFacet{b, c, d}, GroundFacet{b, d, a}};
}

bool Ground::Has(Vector2 p_place) const {
    return std::ranges::any_of(m_land.Areas, [&](const Rect& p_area) { return p_area.Contains(p_place); });
}

std::vector<GroundFacet> Ground::FacetsIn(Rect p_rect) {
    const auto cell = [&](float p_metres) { return static_cast<int32_t>(std::floor(p_metres / m_land.Facet)); };
    std::vector<GroundFacet> facets;
    for (int32_t row = cell(p_rect.Y); row <= cell(p_rect.YMax()); ++row) {
        for (int32_t column = cell(p_rect.X); column <= cell(p_rect.XMax()); ++column) {
            const Vector2 middle = Vector2{column + 0.5f, row + 0.5f} * m_land.Facet;
            // The middle alone decides, so a cell is taken whole or not at all, and facets may
            // stick out of the rectangle.
            if (!p_rect.Contains(middle) || !Has(middle)) continue;
            for (const GroundFacet& facet : FacetsOf(column, row)) facets.push_back(facet);
        }
    }
    return facets;
}

Ground::Sample Ground::At(Vector2 p_place) {
    const auto column = static_cast<int32_t>(std::floor(p_place.X / m_land.Facet));
    const auto row = static_cast<int32_t>(std::floor(p_place.Y / m_land.Facet));
    // Because of the jitter, the place may belong to a neighbouring cell.
    for (const int32_t across : {0, -1, 1}) {
        for (const int32_t along : {0, -1, 1}) {
            for (const GroundFacet& facet : FacetsOf(column + across, row + along)) {
                const auto& [a, b, c] = facet;
                const float ofA = Side(b.Place(), c.Place(), p_place), ofB = Side(c.Place(), a.Place(), p_place),
                            ofC = Side(a.Place(), b.Place(), p_place);
                // The small tolerance keeps a place on a shared edge from being missed by both
                // facets through rounding.
                if (std::min({ofA, ofB, ofC}) < -1e-3f) continue;
                // The three sides serve as weights of the opposite corners. With 2, 1 and 1, the
                // point on the edge lies a third of the way from a to b, and a quarter of the way
                // from there to c gives a half, a quarter and a quarter. The lower bound avoids 0
                // / 0 when the place is at c.
                const GroundPoint onEdge = Mix(a, b, ofB / std::max(ofA + ofB, 1e-9f));
                return {Mix(onEdge, c, ofC / (ofA + ofB + ofC)), NormalOf(facet)};
            }
        }
    }
    // If no facet matched, the nearby corner stands in, with the upright default normal.
    return {Corner(column, row)};
}

}
