/*
 * Paints a landscape from above on the CPU, with a height kept for each pixel in place of a
 * drawing order. DrawMap builds the ground and the things of each tile and hands their meshes to
 * one TopView, which fills their triangles into m_colors and m_heights. Finish has to come last,
 * because outlines and shadows compare a pixel with the heights around it, which may stem from
 * another tile. All is drawn at twice the wanted size, and Finish averages four pixels into one.
 */
#include "tools/baking/MapPicture.h"

#include "engine/art/Ground.h"
#include "engine/art/Terrain.h"
#include "tools/baking/Sectors.h"

namespace Drovix::GD {
namespace {

using namespace Engine;

constexpr Color INK = Rgb(0x1c2040), SHADE = Rgb(0x8fa0d0), BEYOND = Rgb(0x23485a);
constexpr Vector3 TO_SUN{-0.45f, 0.77f, 0.45f};  // from the top left, as maps have it

/// Keeps the highest thing at each pixel. Rows go from north to south.
class TopView {
public:
    // p_size is that of the fine picture and has to be even, as Finish halves it. The heights
    // start so low that the first triangle over a pixel wins.
    TopView(Rect p_area, int32_t p_size)
        : m_area(p_area), m_colors(p_size, p_size), m_heights(p_size * p_size, -1e6f) {}

    void Draw(const RenderMesh& p_mesh, const MeshInstance& p_instance) {
        for (const SubMesh& part : p_mesh.SubMeshes)
            for (size_t i = 0; i < part.IndexCount; i += 3)
                DrawTriangle(p_mesh, std::span(p_mesh.Indices).subspan(part.FirstIndex + i, 3), p_instance);
    }

    /// The picture with shadows and outlines, at half its size.
    Pixels Finish(std::span<const Vector2> p_rim) const {
        Pixels picture(Size() / 2, Size() / 2);
        for (int32_t row = 0; row < picture.Height; ++row) {
            // The line is cut at the border between the two fine rows, the middle of the finished
            // pixel: for row 3 that is 7, where the fine rows 6 and 7 meet.
            const std::vector<Interval> field = SpansInside(p_rim, 2 * row + 1);
            for (int32_t x = 0; x < picture.Width; ++x) {
                Color color = Mix(Mix(Lit(2 * x, 2 * row), Lit(2 * x + 1, 2 * row), 0.5f),
                                  Mix(Lit(2 * x, 2 * row + 1), Lit(2 * x + 1, 2 * row + 1), 0.5f), 0.5f);
                if (!p_rim.empty() &&
                    std::ranges::none_of(field, [&](Interval p_span) { return p_span.InRange(2 * x + 1); }))
                    color = Mix(color, BEYOND, 0.6f);
                picture.At(x, row) = Color32::From({color.R, color.G, color.B, 1});
            }
        }
        return picture;
    }

private:
    void DrawTriangle(const RenderMesh& p_mesh, std::span<const uint32_t> p_corners, const MeshInstance& p_instance) {
        std::array<Vector3, 3> corners;
        std::array<Color, 3> colors;
        for (size_t k = 0; k < 3; ++k) {
            const Vertex& vertex = p_mesh.Vertices[p_corners[k]];
            // TO_SUN is about 1 long, so the light goes from 0.66 on a face turned away to about
            // 1.1 on one that looks at the sun.
            const float light =
                0.66f + 0.44f * std::max(Dot(p_instance.Pose.Direction(vertex.Normal).Normalized(), TO_SUN), 0.0f);
            corners[k] = p_instance.Pose.Point(vertex.Position);
            colors[k] = Multiply(Multiply(vertex.Color.ToColor(), Mix(WHITE, p_instance.Tint, vertex.Tint / 255.0f)),
                                 {light, light, light, 1});
        }
        Fill(corners, colors);
    }

    int32_t Size() const { return m_colors.Width; }
    // Rows count from the north, hence YMax minus Y. An area that isn't square gets stretched.
    Vector2 ToPixels(Vector2 p_place) const {
        return Vector2{(p_place.X - m_area.X) / m_area.Width, (m_area.YMax() - p_place.Y) / m_area.Height} * Size();
    }
    float HeightAt(int32_t p_x, int32_t p_row) const {
        return m_heights[std::clamp(p_row, 0, Size() - 1) * Size() + std::clamp(p_x, 0, Size() - 1)];
    }

    // Weighs the corners by where a pixel's centre lies. With a = (0, 0), b = (4, 0) and c = (0,
    // 4), area is 16, and the centre (1.5, 1.5) gets 6 / 16 = 0.375 for b and for c, which leaves
    // 0.25 for a. As area has a sign, the weights inside are positive for both windings, and no
    // triangle is culled.
    void Fill(const std::array<Vector3, 3>& p_corners, const std::array<Color, 3>& p_colors) {
        const auto flat = [&](int p_corner) { return ToPixels({p_corners[p_corner].X, p_corners[p_corner].Z}); };
        const auto cross = [](Vector2 p_one, Vector2 p_other) { return p_one.X * p_other.Y - p_one.Y * p_other.X; };
        const Vector2 a = flat(0), b = flat(1), c = flat(2);
        const float area = cross(b - a, c - a);
        // A triangle seen edge on, such as one of an upright wall, covers nothing, and the weights
        // would divide by 0.
        if (area == 0) return;
        const auto index = [&](float p_at) { return static_cast<int32_t>(Clamp(p_at, 0, Size() - 1)); };
        const int32_t left = index(std::min({a.X, b.X, c.X})), right = index(std::max({a.X, b.X, c.X}));
        const int32_t top = index(std::min({a.Y, b.Y, c.Y})), bottom = index(std::max({a.Y, b.Y, c.Y}));
        for (int32_t row = top; row <= bottom; ++row)
            for (int32_t x = left; x <= right; ++x) {
                const Vector2 way = Vector2{x + 0.5f, row + 0.5f} - a;
                const float ofB = cross(way, c - a) / area, ofC = cross(b - a, way) / area, ofA = 1 - ofB - ofC;
                const float height = p_corners[0].Y * ofA + p_corners[1].Y * ofB + p_corners[2].Y * ofC;
                // The limit is a little below 0: else both triangles might leave out a pixel that is right on their
                // common edge.
                if (std::min({ofA, ofB, ofC}) < -1e-4f || height < m_heights[row * Size() + x]) continue;
                m_heights[row * Size() + x] = height;
                // Mixing two corners first and the third by ofC equals all three weights at once.
                // At the third corner ofA + ofB is 0, hence the least divisor.
                m_colors.At(x, row) = Color32::From(
                    Mix(Mix(p_colors[0], p_colors[1], ofB / std::max(ofA + ofB, 1e-6f)), p_colors[2], ofC));
            }
    }

    Color Lit(int32_t p_x, int32_t p_row) const {
        constexpr int32_t OUTLINE = 2, SHADOW_STEP = 3, SHADOW_STEPS = 6;  // pixels
        constexpr float LEDGE = 0.9f, SUN_RISE = 2.6f;
        const Color color = m_colors.At(p_x, p_row).ToColor();
        const float height = HeightAt(p_x, p_row), metres = m_area.Width / Size();
        const float around = std::max({HeightAt(p_x - OUTLINE, p_row), HeightAt(p_x + OUTLINE, p_row),
                                       HeightAt(p_x, p_row - OUTLINE), HeightAt(p_x, p_row + OUTLINE)});
        // The outline falls on the lower surface, beside the thing that rises, and goes before any
        // shadow.
        if (around > height + LEDGE) return Mix(color, INK, 0.5f);
        // Looks towards the sun, at the top left. At 0.5 metres a pixel, something 3 pixels away
        // shades this one if it is more than 3.9 metres higher, and 18 pixels away if more than
        // 23.4.
        for (int32_t way = SHADOW_STEP; way <= SHADOW_STEP * SHADOW_STEPS; way += SHADOW_STEP)
            if (HeightAt(p_x - way, p_row - way) > height + way * metres * SUN_RISE) return Multiply(color, SHADE);
        return color;
    }

    /// The parts of that row of pixels inside of a closed line.
    std::vector<Interval> SpansInside(std::span<const Vector2> p_line, float p_row) const {
        std::vector<float> crossings;
        // Only neighbours in the list form an edge, so the line must end on its first point. The
        // test counts a corner that the line passes through once, and leaves out level edges,
        // which would divide by 0.
        for (size_t i = 1; i < p_line.size(); ++i)
            if (const Vector2 from = ToPixels(p_line[i - 1]), to = ToPixels(p_line[i]);
                (from.Y > p_row) != (to.Y > p_row))
                crossings.push_back(Lerp(from.X, to.X, (p_row - from.Y) / (to.Y - from.Y)));
        std::ranges::sort(crossings);
        std::vector<Interval> spans;
        // A row is inside between its 1st and 2nd crossing, outside up to the 3rd, and so on: 2,
        // 5, 7, 9 give 2 to 5 and 7 to 9.
        for (size_t i = 1; i < crossings.size(); i += 2) spans.push_back({crossings[i - 1], crossings[i]});
        return spans;
    }

    const Rect m_area;
    Pixels m_colors;
    std::vector<float> m_heights;
};

}

Pixels DrawMap(const Landscape& p_land, const ArtLibrary& p_library, Rect p_area, int32_t p_size) {
    constexpr float LEAST_RANGE = 60;  // metres: a thing that the game draws only from nearer is too small for a map
    const Interval belowClouds{p_land.Level - 10, p_land.Level + p_land.Rim.Height + 20};
    TopView view(p_area, 2 * p_size);
    std::map<std::string, RenderMesh> models;
    for (int32_t tile = 0; tile < p_land.TilesPerSide * p_land.TilesPerSide; ++tile) {
        const Realms::Sectors::Sector sector({tile / p_land.TilesPerSide, tile % p_land.TilesPerSide}, p_land.TileSize,
                                             belowClouds);
        const TerrainPiece piece = BuildTerrain(p_land, p_library, ETerrainUse::Near, sector.GridPosition);
        if (piece.Ground) view.Draw(*piece.Ground, {});
        for (const auto* groups : {&piece.Things, &piece.Eyecandy})
            for (const auto& [look, instances] : *groups) {
                // A MaxDistance of 0 doesn't count as near, and such things are drawn.
                if (look.MaxDistance > 0 && look.MaxDistance < LEAST_RANGE) continue;
                const std::string& model = *look.Model.Guid;
                // Each model is built on its first use and kept for all later tiles.
                const auto [mesh, isNew] = models.try_emplace(model);
                if (isNew) mesh->second = BuildModel(p_library.ModelNamed(model), p_library, EDetail::Far);
                for (const MeshInstance& instance : instances)
                    if (sector.Contains(instance.Pose.Position)) view.Draw(mesh->second, instance);
            }
    }
    return view.Finish(Ground(p_land).RimLine());
}

}
