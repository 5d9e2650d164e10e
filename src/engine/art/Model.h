// Models: trees of coloured shapes. docs/art.md says how to write them. Any thread.
#pragma once
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/Math.h"
#include "engine/Text.h"
#include "engine/art/Palette.h"
#include "engine/physics/Mesh.h"

namespace Drovix::Engine {

struct RenderMesh;

enum class EShape : uint8_t { None, Box, Lathe, Cone, Sphere, Capsule, Torus, Blob, Extrude };
VALUES(EShape, None, Box, Lathe, Cone, Sphere, Capsule, Torus, Blob, Extrude)

enum class ESolid : uint8_t { No, Obstacle, Walkable };
VALUES(ESolid, No, Obstacle, Walkable)

struct ModelPart {
    EShape Shape = EShape::None;
    Vector3 Size = ONE;  ///< box
    float Round = 0;     ///< box: the radius of its edges
    float Radius = 0.5f;
    float TopRadius = 0;  ///< cone
    float Height = 0;     ///< cone; capsule: between its ends
    float Tube = 0.1f;    ///< torus
    int32_t Sides = 10;
    std::vector<Vector2> Profile;  ///< lathe: radius and height, from the bottom up
    std::vector<Vector2> Outline;  ///< extrude: x and y
    float Depth = 0.1f;            ///< extrude
    int32_t Detail = 1;            ///< blob: each step has four times the facets
    float Rough = 0.12f;           ///< blob
    float Seed = 0;                ///< blob
    float Taper = 1;               ///< its width at the top, as a share of the width at the bottom

    Vector3 At;
    Vector3 Turn;  ///< degrees
    Vector3 Scale = ONE;
    bool Mirror = false;  ///< a second copy at -x, in which bones that end in L and R are exchanged
    int32_t Ring = 1;     ///< so many copies around the y axis of its parent
    int32_t Row = 1;      ///< so many copies, with a distance of Step
    Vector3 Step;

    std::string Color = "#ffffff";
    Text TopColor;
    float Vary = 0;  ///< how much the brightness differs between facets
    float Soft = 0;  ///< how much a flat part is lit like a smooth one
    float Tint = 0, Glow = 0, Gloss = 0, Wind = 0;
    Text Bend;  ///< the bone that its far end follows; it must be above or below the part's own bone
    Text Over;  ///< for a skirt: it hangs over this bone and the same one of the other side, and follows both
    std::map<std::string, Vector3> Shapes;  ///< its scale in each blend shape

    // These values also apply to the parts below.
    std::optional<bool> Flat;
    std::optional<ESolid> Solid;
    bool Hidden = false;  ///< not visible, only solid
    bool Fine = false;    ///< left out at a distance
    Text Bone;
    std::map<std::string, std::string> Colors;  ///< replaces colours of the palette, by their names

    Text Use;  ///< the key of a model whose parts are put here
    std::vector<ModelPart> Parts;
};
FIELDS(ModelPart, Shape, Size, Round, Radius, TopRadius, Height, Tube, Sides, Profile, Outline, Depth, Detail, Rough,
       Seed, Taper, At, Turn, Scale, Mirror, Ring, Row, Step, Color, TopColor, Vary, Soft, Tint, Glow, Gloss, Wind,
       Bend, Over, Shapes, Flat, Solid, Hidden, Fine, Bone, Colors, Use, Parts)

struct ModelBone {
    std::string Name;
    Text Parent;  ///< an earlier bone in the list
    Vector3 At;   ///< in the model
};
FIELDS(ModelBone, Name, Parent, At)

/// A blend shape in the form of a bump in space, so that it changes a body and its clothes equally. It gets weaker from
/// the middle of an ellipsoid to its rim. There is a second one at -x.
struct ModelBulge {
    std::string Name;
    Vector3 At;
    Vector3 Radius = ONE;
    Vector3 Scale = ONE;  ///< around its middle
};
FIELDS(ModelBulge, Name, At, Radius, Scale)

struct Model {
    bool Flat = false;
    bool Occlusion = true;
    bool OnGround = true;  ///< the ground at y = 0 darkens it
    bool CastsShadows = true;
    Text Figure;  ///< the key of the model that wears it, whose bones and bulges it uses
    std::vector<ModelBone> Bones;
    std::vector<ModelBulge> Bulges;
    std::vector<ModelPart> Parts;
};
FIELDS(Model, Flat, Occlusion, OnGround, CastsShadows, Figure, Bones, Bulges, Parts)

/// The assets to which models and landscapes refer.
struct ArtLibrary {
    Palette Colors;
    /// The model lives as long as the library. Throws an ArtError.
    std::function<const Model&(const std::string& p_key)> ModelNamed;
};

/// The model whose bones p_model uses. Throws an ArtError.
const Model& FigureOf(const Model& p_model, const ArtLibrary& p_library);
/// Returns "armR" for "armL", and the reverse. Other names don't change.
std::string OtherSide(std::string p_bone);

enum class EDetail : uint8_t { Near, Far };

/// Throws an ArtError, like the other functions.
RenderMesh BuildModel(const Model& p_model, const ArtLibrary& p_library, EDetail p_detail = EDetail::Near);

struct Solids {
    Mesh Obstacles, Walkable;
};
Solids BuildSolids(const Model& p_model, const ArtLibrary& p_library);

/// Darkens the vertices that see little of the sky.
void BakeOcclusion(RenderMesh& p_mesh, bool p_isOnGround);

/// Reads the static meshes in the scene of a .gltf or .glb file, and joins them to one. Files that it names are in
/// p_folder.
RenderMesh ReadGltf(std::string_view p_bytes, const std::string& p_folder);

}
