// Computes the places of a landscape's props and scattered things. For the sources of engine/art/.
#pragma once
#include "engine/art/Ground.h"
#include "engine/art/Terrain.h"

namespace Drovix::Engine {

struct Placed {
    const std::string* Model;
    MeshInstance Instance;
    float Range = 0;
    float Shade = 0;        ///< metres
    bool IsInReach = true;  ///< players inside the rim can reach it
    bool IsScattered = false;

    Vector2 Place() const { return {Instance.Pose.Position.X, Instance.Pose.Position.Z}; }
};

/// The things in the rectangle whose model is wanted: p_isWanted(key) decides.
std::vector<Placed> PlaceIn(Rect p_rect, const Landscape& p_land, Ground& p_ground, const Palette& p_palette,
                            const std::function<bool(const std::string&)>& p_isWanted);

/// The ground with its colours and its water. It is darker around the placed things.
RenderMesh PaintGround(std::span<const GroundFacet> p_facets, const Landscape& p_land, float p_waterLevel,
                       const Palette& p_palette, std::span<const Placed> p_placed);

}
