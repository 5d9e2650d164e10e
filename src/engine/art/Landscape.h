// Ground with roads and water, and what stands and grows on it; docs/art.md tells how to write it. Places are x and z
// of the world, lengths metres. Whatever says Mirror is there once more, turned half around the centre.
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

/// Roads and squares of one look. The ground is even there. Later ones lie on top.
struct LandSurface {
    std::string Color = "sand", PatchColor = "sandDark", EdgeColor = "sandDark";
    float Fray = 0.9f;  ///< how much its edge wanders
    std::vector<LandPath> Paths;
};
FIELDS(LandSurface, Color, PatchColor, EdgeColor, Fray, Paths)

struct LandSpot {
    Vector2 At;
    float Radius = 10;
    float Height = 0;  ///< a hill adds it to the ground, a flat lies so far above the landscape's level
    float Blend = 8;   ///< the slope around a flat
    bool Mirror = false;
};
FIELDS(LandSpot, At, Radius, Height, Blend, Mirror)

/// The end of the world: hills that rise around a smooth ring through the points, and a wall that nobody sees on it.
struct LandRim {
    std::vector<Vector2> Points;
    bool Mirror = false;  ///< the points are half of the ring
    float Height = 0;
    float Width = 25;        ///< up to the crest
    float HeightBehind = 0;  ///< as far again behind it
};
FIELDS(LandRim, Points, Mirror, Height, Width, HeightBehind)

struct LandProp {
    std::string Model;
    std::vector<std::vector<float>> At;  ///< each x, z, and if wanted degrees and size
    std::vector<Vector2> Along;          ///< or one each Step of this line, turned along it
    float Step = 2;
    float Lift = 0;
    bool IsLevel = false;  ///< stands on the landscape's level, whatever the ground does
    float Clear = 0;       ///< the radius that is kept free of what is scattered
    float Shade = 0;       ///< the radius in which it darkens the ground
    float Range = 0;       ///< drawn up to this distance; 0: also from afar
    std::string Tint = "#ffffff";
    bool Mirror = false;
};
FIELDS(LandProp, Model, At, Along, Step, Lift, IsLevel, Clear, Shade, Range, Tint, Mirror)

/// Each Vector2 is a least and a most.
struct LandScatter {
    static constexpr float FAR = 1e6f;

    std::vector<std::string> Models;  ///< one that is named twice comes twice as often
    std::vector<std::string> Tints = {"#ffffff"};
    float Spacing = 5;
    float Cover = 1;  ///< about this share of the ground has them, in patches of this size:
    float PatchSize = 20;
    Vector2 Size{0.8f, 1.25f};
    Vector2 FromRoad{1, FAR}, FromWater{1, FAR};  ///< from the edge; below 0 is on it
    Vector2 FromRim{-FAR, 0};                     ///< below 0 is inside
    float MaxSlope = 35;                          ///< degrees
    std::vector<LandSpot> Within;                 ///< anywhere without these
    bool InClearings = false;                     ///< also where a prop keeps the ground clear
    float Lift = 0, Shade = 0, Range = 0;         ///< as of a prop
};
FIELDS(LandScatter, Models, Tints, Spacing, Cover, PatchSize, Size, FromRoad, FromWater, FromRim, MaxSlope, Within,
       InClearings, Lift, Shade, Range)

struct Landscape {
    std::vector<Rect> Areas;  ///< where there is ground
    Vector2 Center;
    /// Square tiles from the origin of the world on. Those on the border also have what lies beyond them.
    float TileSize = 60;
    int32_t TilesPerSide = 1;
    Text ProxyView;  ///< the component that shows and hides what stands in for a tile from afar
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
