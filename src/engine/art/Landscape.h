// A landscape: ground with roads and water, and the things that stand and grow on it. docs/art.md says how to write it.
// Places are x and z of the world, and lengths are in metres. Everything with Mirror exists a second time, turned half
// around the centre.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/Math.h"
#include "engine/Text.h"

namespace Drovix::Engine {

/// A smooth line through its points; a single point is a disc.
struct LandPath {
    std::vector<Vector2> Points;
    float Width = 5;
    bool Mirror = false;
};
FIELDS(LandPath, Points, Width, Mirror)

/// Roads and squares with the same look. The ground is even there. Later ones lie on top.
struct LandSurface {
    std::string Color = "sand", PatchColor = "sandDark", EdgeColor = "sandDark";
    float Fray = 0.9f;  ///< how much its edge wanders
    std::vector<LandPath> Paths;
};
FIELDS(LandSurface, Color, PatchColor, EdgeColor, Fray, Paths)

struct LandSpot {
    Vector2 At;
    float Radius = 10;
    float Height = 0;  ///< a hill adds this to the ground; a flat lies so far above the landscape's level
    float Blend = 8;   ///< the slope around a flat
    bool Mirror = false;
};
FIELDS(LandSpot, At, Radius, Height, Blend, Mirror)

/// The end of the world: a smooth ring through the points, with an invisible wall. Hills rise around it.
struct LandRim {
    std::vector<Vector2> Points;
    bool Mirror = false;  ///< the points are half of the ring
    float Height = 0;
    float Width = 25;        ///< of the slope up to the crest
    float HeightBehind = 0;  ///< the height at the same distance behind the crest
};
FIELDS(LandRim, Points, Mirror, Height, Width, HeightBehind)

struct LandProp {
    std::string Model;
    std::vector<std::vector<float>> At;  ///< each has x and z, and perhaps degrees and size
    std::vector<Vector2> Along;          ///< or props along this line, one every Step, turned in its direction
    float Step = 2;
    float Lift = 0;
    bool IsLevel = false;  ///< stands on the landscape's level, not on the ground
    float Clear = 0;       ///< no scattered things within this radius
    float Shade = 0;       ///< it darkens the ground within this radius
    float Range = 0;       ///< drawn up to this distance; 0: from any distance
    std::string Tint = "#ffffff";
    bool Mirror = false;
};
FIELDS(LandProp, Model, At, Along, Step, Lift, IsLevel, Clear, Shade, Range, Tint, Mirror)

/// Each Vector2 is a minimum and a maximum.
struct LandScatter {
    static constexpr float FAR = 1e6f;

    std::vector<std::string> Models;  ///< a model that is named twice is used twice as often
    std::vector<std::string> Tints = {"#ffffff"};
    float Spacing = 5;
    float Cover = 1;  ///< they cover about this share of the ground, in patches of this size:
    float PatchSize = 20;
    Vector2 Size{0.8f, 1.25f};
    Vector2 FromRoad{1, FAR}, FromWater{1, FAR};  ///< from the edge; below 0 is on it
    Vector2 FromRim{-FAR, 0};                     ///< below 0 is inside
    float MaxSlope = 35;                          ///< degrees
    std::vector<LandSpot> Within;                 ///< empty: anywhere
    bool InClearings = false;                     ///< also where a prop keeps the ground clear
    float Lift = 0, Shade = 0, Range = 0;         ///< as for a prop
};
FIELDS(LandScatter, Models, Tints, Spacing, Cover, PatchSize, Size, FromRoad, FromWater, FromRim, MaxSlope, Within,
       InClearings, Lift, Shade, Range)

struct Landscape {
    std::vector<Rect> Areas;  ///< the areas with ground
    Vector2 Center;
    /// The size of the square tiles. One begins at the origin of the world. Tiles on the border also contain the things
    /// beyond it.
    float TileSize = 60;
    int32_t TilesPerSide = 1;
    Text ProxyView;  ///< the component that shows and hides the coarse version of a tile
    float Facet = 2;
    float Level = 0;   ///< the height of the banks of the water
    float Swell = 0;   ///< of long waves that the roads follow
    float Relief = 0;  ///< of the hills between the roads
    std::string Grass = "grass", DarkGrass = "grassDark", Rock = "stone", Bank = "sand";
    std::string Water = "water", ShallowWater = "waterLight";
    LandRim Rim;
    std::vector<LandSpot> Hills, Flats;
    std::vector<LandSurface> Surfaces;
    std::vector<LandPath> Streams;
    std::vector<LandProp> Props;
    std::vector<LandScatter> Scatter;
};
FIELDS(Landscape, Areas, Center, TileSize, TilesPerSide, ProxyView, Facet, Level, Swell, Relief, Grass, DarkGrass, Rock,
       Bank, Water, ShallowWater, Rim, Hills, Flats, Surfaces, Streams, Props, Scatter)

}
