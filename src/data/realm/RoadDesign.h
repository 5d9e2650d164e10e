// How a designer lays a road. `bake` paves the landscape with it, and lanes follow it.
#pragma once
#include <string>
#include <vector>

#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Roads {

struct PaintNode {
    int32_t RoadPreset = 0;  ///< which of the landscape's surfaces
    float RoadWidth = 8;
    bool Bridge = false;  ///< a prop carries it there: the ground is not paved
    friend bool operator==(const PaintNode&, const PaintNode&) = default;
};
FIELDS(PaintNode, RoadPreset, RoadWidth, Bridge)

enum class PaintMode : int32_t { RoadType = 0, Width = 1, Bridges = 2 };
VALUES(PaintMode, RoadType, Width, Bridges)

/// Its mode says which of the last three it paints. It is weaker towards the end of its range.
struct BrushSettings {
    PaintMode Mode = PaintMode::RoadType;
    float Strength = 0.1f, Range = 10;
    int32_t RoadPreset = 0;
    float RoadWidth = 8;
    bool Bridge = false;
};
FIELDS(BrushSettings, Mode, Strength, Range, RoadPreset, RoadWidth, Bridge)

struct RoadStroke {
    Vector2 At;
    BrushSettings Brush;
};
FIELDS(RoadStroke, At, Brush)

/// Places are x and z. Other roads are named by their Id, and come earlier in the list.
struct RoadDesign {
    std::string Id;
    std::vector<Vector2> Nodes;
    std::vector<Vector2> Bends;  ///< none, or for each two nodes where the road is halfway between them
    PaintNode Paint;
    std::string MirrorOf;          ///< instead of those three: a copy, turned half around the landscape's centre
    std::string StartsOn, EndsOn;  ///< it is a branch: that end moves onto the other road
    std::vector<RoadStroke> Strokes;
};
FIELDS(RoadDesign, Id, Nodes, Bends, Paint, MirrorOf, StartsOn, EndsOn, Strokes)

}
