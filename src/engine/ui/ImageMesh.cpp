/*
 * Builds the quads of an image from its settings, and maps points back to the sprite for hit
 * tests. BuildImage hands the job to a Builder, whose constructor settles the drawn area, the
 * atlas region and the softness. Its Build then adds shadow, body and gloss in this order, so that
 * later quads lie over earlier ones. Most positions are shares, from 0 to 1 across the drawn area,
 * which become units only when vertices are set. The hit test shares the aspect and slice
 * arithmetic with the builder.
 */
#include "engine/ui/ImageMesh.h"

#include <algorithm>

#include "engine/Log.h"

namespace Drovix::Engine {
namespace {

// A fill, or a quarter of a radial fill, below this share gets no quad.
constexpr float LEAST_FILL = 0.001f;
// Counted in quads of four vertices: 16250.
constexpr float MOST_TILES = 65000 / 4;

/// A stretch along one axis, and the part of the sprite that is shown there, in shares.
struct Slice {
    float From, To, First, Last;
    bool IsMiddle;
};

/// Gives border, middle and border along one axis. The middle repeats in a tiled image.
std::vector<Slice> SlicesOf(const ImageSettings& p_settings, Vector2 p_sprite, const Rect& p_area, int p_axis,
                            float p_tileScale = 1) {
    const Insets& border = p_settings.SpriteBorder;
    const float low = p_axis == 0 ? border.Left : border.Bottom, high = p_axis == 0 ? border.Right : border.Top;
    const float pixels = Along(p_sprite, p_axis), from = Along(MinOf(p_area), p_axis);
    const float length = Along(SizeOf(p_area), p_axis), unit = UnitsPerPixel(p_settings);
    // Borders that do not fit shrink together: 30 and 10 in a length of 20 become 15 and 5, and no
    // middle is left.
    const float borderUnit = low + high > 0 ? std::min(unit, length / (low + high)) : unit;
    const float start = from + low * borderUnit, end = from + length - high * borderUnit;
    const float first = low / pixels, last = 1 - high / pixels;
    float tile = p_settings.Type == EImageType::Tiled ? (pixels - low - high) * unit * p_tileScale : 0;
    // Anything that does not repeat gets one tile as long as the middle. If the middle is empty
    // too, the loop below is not entered and nothing is divided by zero.
    if (tile <= 0) tile = end - start;

    std::vector<Slice> slices;
    if (low > 0) slices.push_back({from, start, 0, first, false});
    // The tolerance keeps rounding errors from adding a sliver of a tile. The last tile is cut,
    // not squeezed: tiles of 40 in a middle of 100 end with one of 20, which shows half of the
    // sprite's middle.
    for (float i = 0; start + i * tile < end - 1e-3f; ++i) {
        const float at = start + i * tile, to = std::min(at + tile, end);
        slices.push_back({at, to, first, Lerp(first, last, (to - at) / tile), true});
    }
    if (high > 0) slices.push_back({end, from + length, last, 1, false});
    return slices;
}

// A sliced image without borders counts as a simple one, and so may keep its proportions.
bool IsSliced(const ImageSettings& p_settings) {
    return p_settings.Type == EImageType::Tiled ||
           (p_settings.Type == EImageType::Sliced && p_settings.SpriteBorder != Insets{});
}

/// The area of the sprite when its proportions are kept. The pivot decides where the free room is left.
Rect DrawnArea(const ImageSettings& p_settings, Vector2 p_sprite, const Rect& p_area) {
    if (!p_settings.PreserveAspect || IsSliced(p_settings)) return p_area;
    const Vector2 size = p_sprite * std::min(p_area.Width / p_sprite.X, p_area.Height / p_sprite.Y);
    // The frame's origin is the pivot, so scaling the lower corner with the size keeps it in
    // place. A square sprite in a 200 by 100 area that starts at (-100, -50) gets 100 by 100 from
    // (-50, -50).
    return RectAt({p_area.X * size.X / p_area.Width, p_area.Y * size.Y / p_area.Height}, size);
}

// Holds references into the job and the mesh, so it must not outlive them; BuildImage uses it as a
// temporary.
class Builder {
public:
    Builder(UiMesh& p_mesh, const ImageJob& p_job)
        : m_mesh(p_mesh), m_job(p_job), m_settings(p_job.Settings), m_look(m_settings.Shape), m_area(p_job.Brush.Area) {
        if (p_job.Sprite) {
            m_area = DrawnArea(m_settings, p_job.Sprite->Size(), m_area);
            // Slices show their borders at the sprite's own scale, so the region is chosen for
            // that size and not for the stretched area. For other images, 100 units ask for 200
            // pixels at scale 2, but for 25 at a blur of 4.
            const Vector2 shown =
                IsSliced(m_settings) ? p_job.Sprite->Size() * UnitsPerPixel(m_settings) : SizeOf(m_area);
            // A blurred picture needs only few pixels: stretching them blurs it.
            m_region =
                p_job.Sprite->RegionFor(shown * (p_job.Brush.Blur > 1 ? 1 / p_job.Brush.Blur : p_job.Brush.Scale));
        }
        m_shape = m_area;
        // A sprite is blurred by its coarse region alone; a shape has no picture, so the blur
        // widens its rim.
        m_softness = std::max(m_look.Softness, p_job.Sprite ? 0 : p_job.Brush.Blur);
    }

    void Build() {
        const float amount = Clamp(m_settings.FillAmount, 0, 1);
        const bool isFilled = m_settings.Type == EImageType::Filled;
        if (isFilled && amount < LEAST_FILL) return;
        // Shadow and gloss are left out of a blurred mesh.
        if (m_look.Shadow > 0 && m_job.Brush.Blur == 0) AddShadow();
        // Relies on the order of EFillMethod: the radial methods come last. The slices and the
        // outline below read the sprite without a check, so their branches test it first.
        if (isFilled && m_settings.FillMethod >= EFillMethod::Radial90)
            AddRadialFill(amount);
        else if (isFilled)
            AddStraightFill(amount);
        else if (m_job.Sprite && IsSliced(m_settings))
            AddSlices();
        else if (m_job.Sprite && m_settings.UseSpriteMesh)
            AddOutline();
        else
            AddPart({0, 0, 1, 1});
        if (m_look.Gloss > 0 && m_job.Brush.Blur == 0) AddGloss();
    }

private:
    Vector2 PointAt(Vector2 p_shares) const { return MinOf(m_area) + Times(SizeOf(m_area), p_shares); }
    float Alpha() const { return std::max(m_job.Start.A, m_job.End.A); }
    /// The room around a shape in which its rim fades.
    float Rim() const { return m_job.Sprite || (m_look.Radius == 0 && m_softness == 0) ? 0 : 1 + m_softness / 2; }

    /// p_across is 0 for the start colour and 1 for the end colour.
    void Set(UiVertex& p_vertex, Vector2 p_point, Vector2 p_shares, float p_across) const {
        // Measured in the whole area, not in m_shape, so a bar that fills upwards uncovers its
        // gradient instead of squeezing it.
        const float height = (p_point.Y - m_area.Y) / m_area.Height;
        Color edge = m_look.BorderColor;
        // The border ignores the image's tint but fades with its alpha.
        edge.A *= Alpha();
        // Without any rounding, border or fade, the half size grows by 8 units, which moves the
        // computed edge outside of the quad and leaves the quad's own edges.
        const bool isCut = m_look.Radius > 0 || m_look.Border > 0 || m_look.Ring > 0 || m_softness > 0;
        // The sign of Border tells two cases apart: a ring is passed as a negative width and takes
        // the place of a border.
        p_vertex = {.Position = {p_point.X, p_point.Y, 0},
                    .Uv = MinOf(m_region.Part(RectAt(p_shares, {}))),
                    .Fill = Color32::From(
                        Multiply(Mix(m_job.Start, m_job.End, p_across), Mix(m_look.Bottom, m_look.Top, height))),
                    .Edge = Color32::From(edge),
                    .FromCenter = p_point - CenterOf(m_shape),
                    .HalfSize = SizeOf(m_shape) / 2 + (isCut ? Vector2{} : Vector2{8, 8}),
                    .Radius = m_look.Radius,
                    .Softness = m_softness,
                    .Border = m_look.Ring > 0 ? -m_look.Ring : m_look.Border,
                    .Lip = m_look.Lip,
                    .Paint = m_job.Sprite ? EPaint::Sprite : EPaint::Shape};
    }

    // Corners go around the quad, since the indices split it along the line from the first to the
    // third. The share along X also picks the place in the colour gradient.
    void AddCorners(const std::array<Vector2, 4>& p_shares) {
        const auto quad = m_mesh.AddQuad({}, {}, {}, m_region.Page);
        for (size_t i = 0; i < 4; ++i) Set(quad[i], PointAt(p_shares[i]), p_shares[i], p_shares[i].X);
    }

    void AddPart(Rect p_shares) {
        // The rim is turned into shares: 6 units around an area 60 wide reach from -0.1 to 1.1.
        // This never shifts a sprite's texture coordinates, because its rim is 0.
        const Vector2 rim{Rim() / m_area.Width, Rim() / m_area.Height};
        const Vector2 low = MinOf(p_shares) - rim, high = MinOf(p_shares) + SizeOf(p_shares) + rim;
        AddCorners({low, {low.X, high.Y}, high, {high.X, low.Y}});
    }

    void AddOutline() {
        const auto corners = m_job.Sprite->Outline();
        // Three quads fan out from corner 0 and use corners 1 to 3, 3 to 5 and 5 to 7, so the
        // outline must have eight corners and be visible as a whole from the first.
        for (size_t i = 1; i < 7; i += 2) AddCorners({corners[0], corners[i], corners[i + 1], corners[i + 2]});
    }

    void AddStraightFill(float p_amount) {
        // Origin 1 is the right or the top: an amount of 0.25 then starts at 0.75.
        const float start = m_settings.FillOrigin == 1 ? 1 - p_amount : 0;
        const bool isFlat = m_settings.FillMethod == EFillMethod::Horizontal;
        const Rect part = isFlat ? Rect{start, 0, p_amount, 1} : Rect{0, start, 1, p_amount};
        // A bar keeps its round ends, however full it is.
        if (!m_job.Sprite) m_shape = RectAt(PointAt(MinOf(part)), Times(SizeOf(m_area), SizeOf(part)));
        // Set reads m_shape, so this must follow its change. With a sprite the shape stays whole,
        // and the fill cuts the picture with a straight edge.
        AddPart(part);
    }

    void AddRadialFill(float p_amount) {
        struct Origin {
            Vector2 Center;
            float LowestAngle;
        };
        // One row for each radial method and one column for each origin. The angle, in degrees
        // counterclockwise from the right, is where the covered sector begins.
        constexpr Origin ORIGINS[3][4] = {
            {{{0, 0}, 0}, {{0, 1}, 270}, {{1, 1}, 180}, {{1, 0}, 90}},
            {{{0.5f, 0}, 0}, {{0, 0.5f}, 270}, {{0.5f, 1}, 180}, {{1, 0.5f}, 90}},
            {{{0.5f, 0.5f}, 270}, {{0.5f, 0.5f}, 0}, {{0.5f, 0.5f}, 90}, {{0.5f, 0.5f}, 180}}};
        const int method = static_cast<int>(m_settings.FillMethod) - static_cast<int>(EFillMethod::Radial90);
        const int origin = m_settings.FillOrigin;
        // An unknown origin falls back to the first.
        const auto [center, lowest] = ORIGINS[std::min(method, 2)][origin >= 0 && origin < 4 ? origin : 0];
        const float quarters = method == 0 ? 1 : method == 1 ? 2 : 4, turn = m_settings.FillClockwise ? -90 : 90;
        // A clockwise fill starts at the upper end of the sector and turns back: from the bottom
        // left corner it goes from 90 degrees to 0.
        const float first = m_settings.FillClockwise ? lowest + quarters * 90 : lowest;
        const Vector2 reach{std::max(center.X, 1 - center.X) + Rim() / m_area.Width,
                            std::max(center.Y, 1 - center.Y) + Rim() / m_area.Height};
        // Dividing by the larger component puts the direction on the edge of a square, which reach
        // stretches to the area. So 45 degrees hits the corner of the area whatever its
        // proportions are.
        const auto onEdge = [&, center = center](float p_quarters) {
            const float angle = (first + p_quarters * turn) * DEGREES_TO_RADIANS;
            const Vector2 way{std::cos(angle), std::sin(angle)};
            return center + Times(way, reach) / std::max(std::abs(way.X), std::abs(way.Y));
        };
        // Each quarter gets one quad, with the area's corner at half of its turn. Up to a half,
        // the third point falls on the last and the quad is a triangle; beyond it, the third point
        // stays in the corner. An amount of 0.4 over four quarters gives shares of 1, 0.6, 0 and
        // 0.
        for (float i = 0; i < quarters; ++i) {
            const float share = Clamp(p_amount * quarters - i, 0, 1);
            if (share >= LEAST_FILL)
                AddCorners({center, onEdge(i), onEdge(i + std::min(share, 0.5f)), onEdge(i + share)});
        }
    }

    float TileScale() const {
        if (m_settings.Type != EImageType::Tiled) return 1;
        const Insets& border = m_settings.SpriteBorder;
        const Vector2 tile = (m_job.Sprite->Size() - Vector2{border.Left + border.Right, border.Top + border.Bottom}) *
                             UnitsPerPixel(m_settings);
        const auto count = [](float p_length, float p_tile) {
            // A sprite without a middle is stretched once, as in SlicesOf.
            return p_tile > 0 ? std::max(p_length / p_tile, 1.0f) : 1;
        };
        const float across = count(m_area.Width, tile.X), up = count(m_area.Height, tile.Y);
        if (across * up <= MOST_TILES) return 1;
        WriteLog(ELogLevel::Error,
                 "Too many sprite tiles on Image \"" + m_job.Owner.Name() +
                     "\". The tile size will be increased. To remove the limit on the number of tiles, "
                     "set the Wrap mode to Repeat in the Image Import Settings");
        // Both axes grow by the root: 400 by 100 tiles give about 1.57. In a single row only one
        // axis can save tiles, so the second term takes over: 32500 tiles in a row need a scale of
        // 2.
        return std::max(std::sqrt(across * up / MOST_TILES), std::max(across, up) / MOST_TILES);
    }

    void AddSlices() {
        const float tileScale = TileScale();
        const bool isTiled = m_settings.Type == EImageType::Tiled;
        const auto rows = SlicesOf(m_settings, m_job.Sprite->Size(), m_area, 1, tileScale);
        for (const Slice& x : SlicesOf(m_settings, m_job.Sprite->Size(), m_area, 0, tileScale))
            for (const Slice& y : rows) {
                if (x.IsMiddle && y.IsMiddle && !m_settings.FillCenter) continue;
                const auto quad = m_mesh.AddQuad({}, {}, {}, m_region.Page);
                // The colour gradient of slices changes at the pivot; in a tiled image it starts anew in each tile.
                const float left = isTiled ? 0 : x.From, right = isTiled ? 1 : x.To;
                Set(quad[0], {x.From, y.From}, {x.First, y.First}, left);
                Set(quad[1], {x.From, y.To}, {x.First, y.Last}, left);
                Set(quad[2], {x.To, y.To}, {x.Last, y.Last}, right);
                Set(quad[3], {x.To, y.From}, {x.Last, y.First}, right);
            }
    }

    void AddPlain(const Rect& p_shape, float p_radius, float p_softness, Color p_top, Color p_bottom) {
        const UiVertex like{.HalfSize = SizeOf(p_shape) / 2, .Radius = p_radius, .Softness = p_softness};
        for (UiVertex& vertex : m_mesh.AddQuad(Grown(p_shape, 1 + p_softness / 2), {}, like)) {
            // The top and bottom colours are chosen by the sign of this distance, so it must be
            // taken from the middle of the shape first.
            vertex.FromCenter -= CenterOf(p_shape);
            vertex.Fill = Color32::From(vertex.FromCenter.Y > 0 ? p_top : p_bottom);
        }
    }

    void AddShadow() {
        constexpr float DROP = 4, SOFTNESS = 10;
        Color color = m_look.BorderColor;
        // Replaces the border colour's own alpha, so a transparent border still casts a shadow.
        color.A = m_look.Shadow * Alpha();
        AddPlain(RectAt(MinOf(m_area) - Vector2{0, DROP}, SizeOf(m_area)), m_look.Radius + 1, SOFTNESS, color, color);
    }

    void AddGloss() {
        // Uses m_shape, which a straight fill has narrowed by now, so the glint of a bar covers
        // only its full part.
        const Rect inner = Grown(m_shape, -m_look.Border);
        const float radius = std::min(m_look.Radius, std::min(inner.Width, inner.Height) / 2);
        // An inner area of 100 by 40 with a radius of 20 gets a glint 11.2 high and 14 from each
        // side, so 72 wide. In a very narrow shape the sides leave no width, and the glint is
        // dropped.
        const float height = std::min(inner.Height * 0.28f, 16.0f), side = 3 + radius * 0.55f;
        const Rect glint{inner.X + side, inner.YMax() - 3 - radius * 0.06f - height, inner.Width - 2 * side, height};
        const float alpha = m_look.Gloss * Alpha();
        if (glint.Width > 0) AddPlain(glint, height, 0, {1, 1, 1, alpha}, {1, 1, 1, alpha * 0.4f});
    }

    UiMesh& m_mesh;
    const ImageJob& m_job;
    const ImageSettings& m_settings;
    const UiShape& m_look;
    // m_area is what shares are measured in, m_shape the rounded rectangle that vertices are cut
    // to. They differ only in a straight fill without a sprite.
    Rect m_area, m_shape;
    AtlasRegion m_region{nullptr, {0, 0, 1, 1}};
    float m_softness = 0;
};

}

void BuildImage(UiMesh& p_mesh, const ImageJob& p_job) {
    // The builder divides by both sides of the area, so an empty one must not reach it.
    if (p_job.Brush.Area.Width > 0 && p_job.Brush.Area.Height > 0) Builder(p_mesh, p_job).Build();
}

Vector2 SharesOfSprite(const ImageSettings& p_settings, Vector2 p_spriteSize, const Rect& p_area, Vector2 p_point) {
    const Rect area = DrawnArea(p_settings, p_spriteSize, p_area);
    // May lie outside of 0 to 1 when the proportions are kept and the point is in the free room.
    Vector2 shares{(p_point.X - area.X) / area.Width, (p_point.Y - area.Y) / area.Height};
    // Replaces the plain share by the one of the slice under the point. With a 100 pixel sprite,
    // borders of 20 and one unit per pixel, point 190 of 200 gives 0.9 instead of 0.95. A point in
    // no slice, such as the far edge, keeps its plain share.
    for (int axis = 0; axis < 2 && IsSliced(p_settings); ++axis)
        for (const Slice& slice : SlicesOf(p_settings, p_spriteSize, area, axis))
            if (const float at = Along(p_point, axis); at >= slice.From && at < slice.To)
                Along(shares, axis) = Lerp(slice.First, slice.Last, (at - slice.From) / (slice.To - slice.From));
    return shares;
}

}
