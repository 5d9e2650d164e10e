// Models as trees of coloured shapes; docs/art.md tells how to write them. Any thread.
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
    float Taper = 1;               ///< its width at the top

    Vector3 At;
    Vector3 Turn;  ///< degrees
    Vector3 Scale = ONE;
    bool Mirror = false;  ///< once more at -x, where bones that end in L and R change places
    int32_t Ring = 1;     ///< so many around the y axis of its parent
    int32_t Row = 1;      ///< so many, one Step apart
    Vector3 Step;

    std::string Color = "#ffffff";
    Text TopColor;
    float Vary = 0;  ///< of the brightness, from facet to facet
    float Soft = 0;  ///< a flat part is lit this much as if it were smooth
    float Tint = 0, Glow = 0, Gloss = 0, Wind = 0;
    Text Bend;  ///< the bone that its far end follows: one above or below its own, at any remove
    Text Over;  ///< a skirt: it hangs over this bone and that of the other side, and goes with them
    std::map<std::string, Vector3> Shapes;  ///< its scale in each blend shape

    // These hold for the parts below it too.
    std::optional<bool> Flat;
    std::optional<ESolid> Solid;
    bool Hidden = false;  ///< only solid
    bool Fine = false;    ///< left out from afar
    Text Bone;
    std::map<std::string, std::string> Colors;  ///< other colours for names of the palette

    Text Use;  ///< the key of a model whose parts stand here
    std::vector<ModelPart> Parts;
};
FIELDS(ModelPart, Shape, Size, Round, Radius, TopRadius, Height, Tube, Sides, Profile, Outline, Depth, Detail, Rough,
       Seed, Taper, At, Turn, Scale, Mirror, Ring, Row, Step, Color, TopColor, Vary, Soft, Tint, Glow, Gloss, Wind,
       Bend, Over, Shapes, Flat, Solid, Hidden, Fine, Bone, Colors, Use, Parts)

struct ModelBone {
    std::string Name;
    Text Parent;  ///< a bone before it
    Vector3 At;   ///< in the model
};
FIELDS(ModelBone, Name, Parent, At)

/// A blend shape as a bump in space, the same for a body and for all that it wears. It fades from the middle of an
/// ellipsoid to its rim, and is there once more at -x.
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
    Text Figure;  ///< the key of a model whose bones and bulges it shares: that which wears it
    std::vector<ModelBone> Bones;
    std::vector<ModelBulge> Bulges;
    std::vector<ModelPart> Parts;
};
FIELDS(Model, Flat, Occlusion, OnGround, CastsShadows, Figure, Bones, Bulges, Parts)

/// What models and landscapes refer to.
struct ArtLibrary {
    Palette Colors;
    /// Lasts as long as the library. Throws an ArtError.
    std::function<const Model&(const std::string& p_key)> ModelNamed;
};

/// The model that has its bones. Throws an ArtError.
const Model& FigureOf(const Model& p_model, const ArtLibrary& p_library);
/// "armR" for "armL", and the other way round. Other names stay.
std::string OtherSide(std::string p_bone);

enum class EDetail : uint8_t { Near, Far };

/// Throws an ArtError, as the others do.
RenderMesh BuildModel(const Model& p_model, const ArtLibrary& p_library, EDetail p_detail = EDetail::Near);

struct Solids {
    Mesh Obstacles, Walkable;
};
Solids BuildSolids(const Model& p_model, const ArtLibrary& p_library);

/// Darkens the vertices that see little of the sky.
void BakeOcclusion(RenderMesh& p_mesh, bool p_isOnGround);

/// The static meshes of the scene of a .gltf or .glb file, as one. Files that it names lie in that folder.
RenderMesh ReadGltf(std::string_view p_bytes, const std::string& p_folder);

}
