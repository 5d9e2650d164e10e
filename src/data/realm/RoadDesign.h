// A designer's description of a road. `bake` paves the landscape with it, and lanes follow it.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Roads {

struct PaintNode {
    int32_t RoadPreset = 0;  ///< which of the landscape's surfaces
    float RoadWidth = 8;
    bool Bridge = false;  ///< a prop carries the road there, so the ground is not paved
    /// How far around the road each of the realm's RoadDetails lies, in metres.
    std::array<float, 4> Details{};
};
FIELDS(PaintNode, RoadPreset, RoadWidth, Bridge, Details)

/// Smoothing changes the width towards the width at the middle of the stroke.
enum class PaintMode : int32_t { RoadType = 0, Width = 1, Bridges = 2, Smoothing = 3, Details = 4 };
VALUES(PaintMode, RoadType, Width, Bridges, Smoothing, Details)

/// A brush. Its mode says which of the last four members it paints. It gets weaker towards the end of its range.
struct BrushSettings {
    PaintMode Mode = PaintMode::RoadType;
    float Strength = 0.1f, Range = 10;
    int32_t RoadPreset = 0;
    float RoadWidth = 8;
    bool Bridge = false;
    std::array<float, 4> Details{};
};
FIELDS(BrushSettings, Mode, Strength, Range, RoadPreset, RoadWidth, Bridge, Details)

struct RoadStroke {
    std::optional<Vector2> At;  ///< none: all of the road
    BrushSettings Brush;
};
FIELDS(RoadStroke, At, Brush)

/// Places are x and z. Other roads are named by their Id, and come earlier in the list.
struct RoadDesign {
    std::string Id;
    std::vector<Vector2> Nodes;
    std::vector<Vector2> Bends;  ///< none, or for each two nodes the road's middle between them
    PaintNode Paint;
    std::string MirrorOf;  ///< instead of Nodes, Bends and Paint: a copy, turned half around the landscape's centre
    std::vector<Vector2> RemoveNodes, InsertNodes;  ///< nodes that the copy doesn't have, and nodes that it has instead
    std::string StartsOn, EndsOn;                   ///< the road is a branch: this end moves onto the other road
    std::vector<RoadStroke> Strokes;
};
FIELDS(RoadDesign, Id, Nodes, Bends, Paint, MirrorOf, RemoveNodes, InsertNodes, StartsOn, EndsOn, Strokes)

}
