// Facets are cut along the edges of roads and banks, so that these are sharp without a texture.
#include <algorithm>

#include "engine/art/ArtError.h"
#include "engine/art/Noise.h"
#include "engine/art/Placement.h"

namespace Drovix::Engine {
namespace {

using Polygon = std::vector<GroundPoint>;

/// Cuts off the part of a convex polygon where the measure is below 0, and returns it.
Polygon CutOff(Polygon& p_polygon, const auto& p_measure) {
    // Leaves the polygon as it is when there is nothing to cut. If all of it lies below, it ends
    // up empty instead, which later cuts and Add accept.
    if (std::ranges::none_of(p_polygon, [&](const GroundPoint& p_point) { return p_measure(p_point) < 0; })) return {};
    Polygon below, rest;
    for (size_t i = 0; i < p_polygon.size(); ++i) {
        const GroundPoint &from = p_polygon[i], &to = p_polygon[(i + 1) % p_polygon.size()];
        const float atFrom = p_measure(from), atTo = p_measure(to);
        (atFrom < 0 ? below : rest).push_back(from);
        // A new point is needed only where the edge changes sides. Between measures of -1 and 3 it
        // lies a quarter of the way from the lower end.
        if ((atFrom < 0) == (atTo < 0)) continue;
        // Both facets at this edge compute the point from the same end, so that they round equally and there is no gap.
        below.push_back(atFrom < 0 ? Mix(from, to, atFrom / (atFrom - atTo)) : Mix(to, from, atTo / (atTo - atFrom)));
        // Both parts get the very same point, so they meet exactly.
        rest.push_back(below.back());
    }
    p_polygon = std::move(rest);
    return below;
}

// Collects painted facets in one mesh. Paint hands the uncut facet from step to step; a step cuts
// off its part and colours it, and what is left becomes grass or rock.
class Painter {
public:
    Painter(const Landscape& p_land, float p_waterLevel, const Palette& p_palette, std::span<const Placed> p_placed)
        : m_waterLevel(p_waterLevel),
          m_grass(p_palette[p_land.Grass]),
          m_darkGrass(p_palette[p_land.DarkGrass]),
          m_rock(p_palette[p_land.Rock]),
          m_bank(p_palette[p_land.Bank]),
          m_water(p_palette[p_land.Water]),
          m_shallowWater(p_palette[p_land.ShallowWater]) {
        // Done through ForEachOf, so that an ArtError about a colour tells which surface names it.
        ForEachOf("Surfaces", p_land.Surfaces, [&](const LandSurface& p_surface) {
            m_surfaces.push_back(
                {p_palette[p_surface.Color], p_palette[p_surface.PatchColor], p_palette[p_surface.EdgeColor]});
        });
        for (const Placed& one : p_placed)
            if (one.Shade > 0) m_shades.push_back({one.Place(), one.Shade});
        // OpennessAt searches this list by X, so the order must be kept. The widest radius tells
        // it how far to look to both sides.
        std::ranges::sort(m_shades, {}, [](const Shade& p_shade) { return p_shade.At.X; });
        for (const Shade& shade : m_shades) m_widestShade = std::max(m_widestShade, shade.Radius);
    }

    void Paint(const GroundFacet& p_facet) {
        // The normal and the light are set before anything is added, because Add reads them for
        // all parts of this facet.
        m_normal = NormalOf(p_facet);
        m_light = 0.98f + 0.04f * Hash(p_facet[0].Position + p_facet[1].Position + p_facet[2].Position);
        Polygon rest(p_facet.begin(), p_facet.end());
        // Water is cut by height, so this distance keeps low ground far from streams dry, and
        // spares most of the land the three cuts. It goes first, so water covers roads.
        if (p_facet[0].FromWater < 6) PaintWater(rest);
        // Runs from the last surface to the first. A later one takes its part first and so lies on
        // top where two cross.
        for (size_t i = m_surfaces.size(); i-- > 0;) PaintSurface(rest, i);
        Add(rest, [&](const GroundPoint& p_point) {
            const Vector2 place = p_point.Place();
            // The normal leans by more than about 49 degrees here, which is too steep for grass.
            if (m_normal.Y < 0.66f) return Mix(m_rock, WHITE, 0.25f * Noise(place, 9, 9));
            return Mix(m_darkGrass, m_grass,
                       Ease(0.2f, 0.8f, Noise(place, 7.7f, 7)) * Ease(-0.5f, 2, p_point.FromRoad()));
        });
    }

    RenderMesh Result;

private:
    struct Surface {
        Color Main, Patch, Edge;
    };
    struct Shade {
        Vector2 At;
        float Radius;
    };

    void PaintSurface(Polygon& p_rest, size_t p_index) {
        constexpr float EDGE = 0.45f;
        const Surface& surface = m_surfaces[p_index];
        // The cut-off part is the whole surface at first. The second cut takes out what lies
        // deeper than EDGE, so a strip of 0.45 m along the border remains: a point at -0.3 is
        // edge, one at -0.6 is middle.
        Polygon edge = CutOff(p_rest, [&](const GroundPoint& p_point) { return p_point.FromSurface[p_index]; });
        const Polygon middle =
            CutOff(edge, [&](const GroundPoint& p_point) { return p_point.FromSurface[p_index] + EDGE; });
        Add(edge, [&](const GroundPoint&) { return surface.Edge; });
        Add(middle, [&](const GroundPoint& p_point) {
            return Mix(surface.Main, surface.Patch, 0.6f * Noise(p_point.Place(), 2.6f, 8));
        });
    }

    void PaintWater(Polygon& p_rest) {
        // Makes a measure for CutOff. The height is captured by value, because the returned
        // function outlives the parameter.
        const auto below = [&](float p_height) {
            return
                [height = m_waterLevel + p_height](const GroundPoint& p_point) { return p_point.Position.Y - height; };
        };
        // Each cut works on what the one before took off. The bank reaches from 0.3 m above the
        // water down to its level, the foam 0.05 m further, and the water is all that is deeper.
        Polygon bank = CutOff(p_rest, below(0.3f));
        Polygon foam = CutOff(bank, below(0));
        const Polygon water = CutOff(foam, below(-0.05f));
        Add(bank, [&](const GroundPoint&) { return m_bank; });
        // Remembered after the bank is added, so that the loop below changes foam and water but
        // not the bank.
        const size_t first = Result.Vertices.size();
        Add(foam, [&](const GroundPoint&) { return Mix(m_shallowWater, WHITE, 0.8f); });
        Add(water, [&](const GroundPoint& p_point) {
            // Add still sees the height of the bed here, which gives the depth. The loop below
            // must therefore come after it.
            const float deep = Ease(0, 0.5f, m_waterLevel - p_point.Position.Y);
            return Mix(m_shallowWater, m_water, deep * (0.7f + 0.3f * Noise(p_point.Place(), 2.5f, 10)));
        });
        for (Vertex& vertex : std::span(Result.Vertices).subspan(first)) {
            const Vector2 place{vertex.Position.X, vertex.Position.Z};
            // Lifts the bed to the surface. The border with the bank is already at this level, so
            // no gap opens there.
            vertex.Position.Y = m_waterLevel;
            // The ripples depend on the place alone, so neighbouring facets get equal normals
            // where they meet, and the water looks smooth instead of faceted.
            vertex.Normal = Vector3{Noise(place, 1.5f, 11) - 0.5f, 4, Noise(place, 1.5f, 12) - 0.5f}.Normalized();
            vertex.Gloss = 255;
            vertex.Glow = 40;
        }
    }

    // Expects a convex polygon, as CutOff leaves it. The vertices are not shared with other
    // polygons, so each keeps the flat normal of its facet and the colour of its part.
    void Add(const Polygon& p_polygon, const auto& p_colorAt) {
        // Empty parts are normal: a facet without a road gives two of them for each surface.
        if (p_polygon.size() < 3) return;
        const auto first = static_cast<uint32_t>(Result.Vertices.size());
        for (const GroundPoint& point : p_polygon)
            Result.Vertices.push_back(
                {.Position = point.Position,
                 .Normal = m_normal,
                 .Color = Color32::From(Multiply(p_colorAt(point), {m_light, m_light, m_light, 1})),
                 .Openness = ToByte(OpennessAt(point.Place()))});
        // A fan around the first point, which keeps the direction of the corners. Five points give
        // the triangles 0 1 2, 0 2 3 and 0 3 4.
        for (uint32_t i = 2; i < p_polygon.size(); ++i)
            Result.Indices.insert(Result.Indices.end(), {first, first + i - 1, first + i});
    }

    float OpennessAt(Vector2 p_place) const {
        float openness = 1;
        // Jumps to the first shade that could reach the place, and the loop ends at the first one
        // too far to the other side. This runs for each vertex, so going through all shades would
        // be slow.
        auto shade = std::ranges::lower_bound(m_shades, p_place.X - m_widestShade, {},
                                              [](const Shade& p_shade) { return p_shade.At.X; });
        for (; shade != m_shades.end() && shade->At.X < p_place.X + m_widestShade; ++shade)
            openness *= Lerp(0.55f, 1, Ease(0.2f, 1, Distance(p_place, shade->At) / shade->Radius));
        // Shades multiply, so a place in the middle of two would get 0.55 * 0.55, about 0.3. The
        // limit keeps dense groups from turning the ground black.
        return std::max(openness, 0.4f);
    }

    const float m_waterLevel;
    const Color m_grass, m_darkGrass, m_rock, m_bank, m_water, m_shallowWater;
    std::vector<Surface> m_surfaces;
    std::vector<Shade> m_shades;  // from west to east
    float m_widestShade = 0;
    Vector3 m_normal;  // of the present facet, like the next member
    float m_light = 1;
};

}

RenderMesh PaintGround(std::span<const GroundFacet> p_facets, const Landscape& p_land, float p_waterLevel,
                       const Palette& p_palette, std::span<const Placed> p_placed) {
    Painter painter(p_land, p_waterLevel, p_palette, p_placed);
    // Patches are culled one by one, and those that are far away have fewer triangles.
    constexpr float PATCH = 40;
    // The first corner decides for the whole facet. Rounding down keeps patches equally large on
    // both sides of 0: the place (-5, 85) belongs to patch (-1, 2).
    const auto patchOf = [](const GroundFacet* p_facet) {
        const Vector2 place = (*p_facet)[0].Place();
        return std::pair(std::floor(place.X / PATCH), std::floor(place.Y / PATCH));
    };
    std::vector<const GroundFacet*> facets;
    for (const GroundFacet& facet : p_facets) facets.push_back(&facet);
    // A submesh is one unbroken run of indices, so the facets of a patch must follow each other.
    // Pointers are sorted, which spares moving whole facets, and within a patch the given order
    // stays.
    std::ranges::stable_sort(facets, {}, patchOf);
    RenderMesh& mesh = painter.Result;
    for (size_t i = 0; i < facets.size(); ++i) {
        if (i == 0 || patchOf(facets[i]) != patchOf(facets[i - 1]))
            mesh.SubMeshes.push_back({.FirstIndex = static_cast<uint32_t>(mesh.Indices.size())});
        painter.Paint(*facets[i]);
        // Set anew after each facet, because the number of triangles depends on how the facet was
        // cut.
        mesh.SubMeshes.back().IndexCount =
            static_cast<uint32_t>(mesh.Indices.size()) - mesh.SubMeshes.back().FirstIndex;
    }
    mesh.CastsShadows = false;
    mesh.Finish();
    mesh.AddCoarser(true);
    // The result is a member of a local object, so it would be copied without the move.
    return std::move(painter.Result);
}

}
