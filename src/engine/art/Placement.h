// Where the props and the scatter of a landscape stand. For the sources of engine/art/.
#pragma once
#include "engine/art/Ground.h"
#include "engine/art/Terrain.h"

namespace Drovix::Engine {

struct Placed {
    const std::string* Model;
    MeshInstance Instance;
    float Range = 0;
    float Shade = 0;        ///< metres
    bool IsInReach = true;  ///< of those inside of the rim

    Vector2 Place() const { return {Instance.Pose.Position.X, Instance.Pose.Position.Z}; }
};

/// What stands in the rectangle, of the models for which p_isWanted(key, range) holds.
std::vector<Placed> PlaceIn(Rect p_rect, const Landscape& p_land, Ground& p_ground, const Palette& p_palette,
                            const std::function<bool(const std::string&, float)>& p_isWanted);

/// Coloured, with its water, and darker around what is placed.
RenderMesh PaintGround(std::span<const GroundFacet> p_facets, const Landscape& p_land, float p_waterLevel,
                       const Palette& p_palette, std::span<const Placed> p_placed);

}
