/*
 * Works out where the props and scattered things of a landscape stand, with pose, tint and range.
 * PlaceIn runs one Placer over the rules: first the props, which also leave clearings, then the
 * scatter rules, which avoid them, so this order must stay. A scattered thing follows from its
 * cell and its rule's seed through Hash, not from the rectangle, so calls with overlapping
 * rectangles agree on what stands in both. The results point to model names inside the landscape,
 * which must outlive them.
 */
#include "engine/art/Placement.h"

#include <algorithm>

#include "engine/art/ArtError.h"
#include "engine/art/Noise.h"

namespace Drovix::Engine {
namespace {

struct Stand {
    Vector2 Place;
    float Degrees = 0, Size = 1;
};

Matrix PoseOf(const Stand& p_stand, float p_height) {
    return Matrix::From({p_stand.Place.X, p_height, p_stand.Place.Y}, Quaternion::FromAxisAngle(UP, p_stand.Degrees),
                        ONE * p_stand.Size);
}

void AddStandsAlong(std::span<const Vector2> p_line, float p_step, std::vector<Stand>& p_stands) {
    Demand(p_step >= 0.1f, "Step: must be 0.1 or more");
    // The distance from the start of the current piece to the next stand. What is left at a corner
    // carries over: with step 4 and two pieces of 5 m, stands come at 2 m and 6 m.
    float ahead = p_step / 2;
    for (size_t i = 1; i < p_line.size(); ++i) {
        const Vector2 along = p_line[i] - p_line[i - 1];
        const float length = std::min(along.Length(), 4000.f);
        for (; ahead < length; ahead += p_step)
            p_stands.push_back(
                {p_line[i - 1] + along * (ahead / length), std::atan2(along.X, along.Y) * RADIANS_TO_DEGREES});
        ahead -= length;
    }
}

std::vector<Stand> StandsOf(const LandProp& p_prop, const Ground& p_ground) {
    std::vector<Stand> stands;
    ForEachOf("At", p_prop.At, [&](const std::vector<float>& p_at) {
        Demand(p_at.size() >= 2 && p_at.size() <= 4, "must be x and z, and if wanted degrees and size");
        Demand(std::abs(p_at[0]) <= 4000 && std::abs(p_at[1]) <= 4000, "must lie within 4000 m of the origin");
        stands.push_back({{p_at[0], p_at[1]}, p_at.size() > 2 ? p_at[2] : 0, p_at.size() > 3 ? p_at[3] : 1});
    });
    AddStandsAlong(SmoothLine(p_prop.Along), p_prop.Step, stands);
    // count is fixed before the loop, which adds to the same list. Otherwise it would mirror its
    // own results without end.
    for (size_t i = 0, count = p_prop.Mirror ? stands.size() : 0; i < count; ++i)
        stands.push_back({p_ground.Mirrored(stands[i].Place), stands[i].Degrees + 180, stands[i].Size});
    return stands;
}

bool IsWithin(Vector2 p_range, float p_value) { return p_value >= p_range.X && p_value <= p_range.Y; }

bool IsInAny(std::span<const LandSpot> p_spots, Vector2 p_place) {
    return std::ranges::any_of(p_spots, [&](const LandSpot& p_spot) {
        return (p_spot.At - p_place).SqrLength() < p_spot.Radius * p_spot.Radius;
    });
}

struct Placer {
    static constexpr float REACH = 3;  // beyond the rim

    void Add(const LandProp& p_prop) {
        const Color tint = Colors[p_prop.Tint];
        const bool isWanted = IsWanted(p_prop.Model);
        for (const Stand& stand : StandsOf(p_prop, Shape)) {
            // Clearings come before the tests, since a prop outside the rectangle or of an
            // unwanted model still keeps scattered things away.
            if (p_prop.Clear > 0) Clearings.push_back({stand.Place, p_prop.Clear * stand.Size});
            if (!isWanted || !Area.Contains(stand.Place)) continue;
            const float height = (p_prop.IsLevel ? Land.Level : Shape.At(stand.Place).Position.Y) + p_prop.Lift;
            Result.push_back({&p_prop.Model, {PoseOf(stand, height), tint}, p_prop.Range, p_prop.Shade * stand.Size});
        }
    }

    /// One candidate in each cell of a grid over the whole world.
    void Add(const LandScatter& p_rule) {
        Demand(!p_rule.Models.empty() && !p_rule.Tints.empty(), "Models and Tints can't be empty");
        Demand(p_rule.Spacing >= 0.3f && p_rule.PatchSize >= 1, "Spacing must be 0.3 or more, PatchSize 1 or more");
        // count_if asks about each model, while any_of would stop at the first hit. TerrainBuilder
        // reads a model when asked, and so reports its errors.
        if (std::ranges::count_if(p_rule.Models, IsWanted) == 0) return;
        const std::vector<LandSpot> within = Shape.WithMirrored(p_rule.Within);
        // The seed doesn't depend on the rule's place in the list, so that a new rule doesn't change the others.
        int32_t seed = static_cast<int32_t>(std::min(p_rule.Spacing, 1000.f) * 100) * 16;
        // Seeds are multiples of 16, which leaves room for the numbers 0 to 6 that Try uses, so
        // rules with different seeds don't share inputs of Hash.
        for (const char letter : p_rule.Models[0]) seed += letter * 16;
        const auto cell = [&](float p_metres) { return static_cast<int32_t>(std::floor(p_metres / p_rule.Spacing)); };
        const Rect extent = Shape.Extent();
        const int32_t lastRow = cell(std::min(Area.YMax(), extent.YMax()));
        const int32_t lastColumn = cell(std::min(Area.XMax(), extent.XMax()));
        // Cells count from the origin, not from the rectangle's corner. TerrainBuilder::OpenGaps
        // needs the rising order of rows and columns, because the earlier thing wins there.
        for (int32_t row = cell(std::max(Area.Y, extent.Y)); row <= lastRow; ++row)
            for (int32_t column = cell(std::max(Area.X, extent.X)); column <= lastColumn; ++column)
                Try(p_rule, within, {column, row}, seed);
    }

    void Try(const LandScatter& p_rule, std::span<const LandSpot> p_within, Vector2Int p_cell, int32_t p_seed) {
        const auto chance = [&](int32_t p_which) { return Hash(p_cell.X, p_seed + p_which, p_cell.Y); };
        const auto anyOf = [&](const std::vector<std::string>& p_names, int32_t p_which) -> const std::string& {
            // Hash can return exactly 1. With three names, 1 * 0.999 * 3 is cut to 2, the last
            // valid index.
            return p_names[static_cast<size_t>(chance(p_which) * 0.999f * p_names.size())];
        };
        // A candidate goes at most 0.8 into its cell and so never leaves it. In column 3 with
        // spacing 5, a chance of 0.5 puts it at 17 m.
        const Vector2 place = Vector2{p_cell.X + 0.8f * chance(1), p_cell.Y + 0.8f * chance(2)} * p_rule.Spacing;
        if (!Area.Contains(place) || !Shape.Has(place)) return;
        // Noise of 0.3 eases to 0.16, which a Cover of 0.2 keeps. A Cover of 1 keeps everything.
        if (Ease(0.1f, 0.9f, Noise(place, p_rule.PatchSize, p_seed)) > p_rule.Cover) return;
        if ((!p_within.empty() && !IsInAny(p_within, place)) || (!p_rule.InClearings && IsInAny(Clearings, place)))
            return;
        // Drawn from the full list before the test, so that a cell has the same model whichever
        // models the caller wants.
        const std::string& model = anyOf(p_rule.Models, 3);
        if (!IsWanted(model)) return;
        const Ground::Sample ground = Shape.At(place);
        if (!IsWithin(p_rule.FromRoad, ground.FromRoad()) || !IsWithin(p_rule.FromWater, ground.FromWater) ||
            !IsWithin(p_rule.FromRim, ground.FromRim) || Angle(ground.Normal, UP) > p_rule.MaxSlope)
            return;
        const Stand stand{place, 360 * chance(4), Lerp(p_rule.Size.X, p_rule.Size.Y, chance(5))};
        Result.push_back({&model,
                          {PoseOf(stand, ground.Position.Y + p_rule.Lift * stand.Size), Colors[anyOf(p_rule.Tints, 6)]},
                          p_rule.Range,
                          p_rule.Shade * stand.Size,
                          ground.FromRim < REACH,
                          true});
    }

    const Rect Area;
    const Landscape& Land;
    Ground& Shape;
    const Palette& Colors;
    const std::function<bool(const std::string&)>& IsWanted;
    std::vector<LandSpot> Clearings;
    std::vector<Placed> Result;
};

}

std::vector<Placed> PlaceIn(Rect p_rect, const Landscape& p_land, Ground& p_ground, const Palette& p_palette,
                            const std::function<bool(const std::string&)>& p_isWanted) {
    Placer placer{p_rect, p_land, p_ground, p_palette, p_isWanted};
    ForEachOf("Props", p_land.Props, [&](const LandProp& p_prop) { placer.Add(p_prop); });
    ForEachOf("Scatter", p_land.Scatter, [&](const LandScatter& p_rule) { placer.Add(p_rule); });
    return std::move(placer.Result);
}

}
