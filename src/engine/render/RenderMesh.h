// Triangles as they are drawn. Built on any thread, then shared as a constant.
#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/Matrix.h"
#include "engine/render/Art.h"
#include "engine/render/DeviceCopy.h"
#include "engine/render/Pixels.h"

namespace Drovix::Engine {

class Texture;

/// The bytes are shares, 255 for all of it.
struct Vertex {
    Vector3 Position;
    Vector3 Normal;
    Vector2 Uv;
    Color32 Color;
    uint8_t Tint = 0;        ///< how much the renderer's tint multiplies the colour
    uint8_t Glow = 0;        ///< shines by itself
    uint8_t Gloss = 0;       ///< mirrors the sun
    uint8_t Wind = 0;        ///< sways
    uint8_t Openness = 255;  ///< how much of the sky it sees: baked occlusion
};

/// The weights add up to 255.
struct VertexSkin {
    std::array<uint8_t, 4> Bones{};
    std::array<uint8_t, 4> Weights{255, 0, 0, 0};
};

struct Bone {
    std::string Name;
    int32_t Parent = -1;  ///< comes before it
    Matrix Rest;          ///< where it lies in the mesh (not in its parent) when nothing bends
};

struct BlendShape {
    std::string Name;
    std::vector<Vector3> Offsets;  ///< one for each vertex, at weight 100
};

/// A range of the indices with a material of its own. Each is culled by itself: the patches of a terrain.
struct SubMesh {
    uint32_t FirstIndex = 0;
    uint32_t IndexCount = 0;
    MaterialReference Material;        ///< when the renderer names none for it. Without either it is plainly lit
    std::shared_ptr<Texture> BaseMap;  ///< multiplies the colours, when the material has no "_BaseMap"
    Bounds Box;                        ///< see Finish
};

struct RenderMesh {
    static constexpr size_t MAX_BONES = 64;

    std::vector<Vertex> Vertices;
    std::vector<uint32_t> Indices;  ///< three a triangle, clockwise seen from its front
    std::vector<SubMesh> SubMeshes;
    std::vector<VertexSkin> Skin;  ///< one for each vertex, or none
    std::vector<Bone> Bones;
    std::vector<BlendShape> BlendShapes;
    bool CastsShadows = true;
    Bounds Box;  ///< see Finish
    DeviceCopy OnDevice;

    /// The last step of building: one sub-mesh over all if there is none, and the boxes. Throws std::invalid_argument
    /// when an index, a range or a bone leads nowhere.
    void Finish();

    // -1 when there is none of that name.
    int32_t FindBone(std::string_view p_name) const;
    int32_t FindBlendShape(std::string_view p_name) const;

    /// All as they are, in that order, with their sub-meshes kept apart. Bones and blend shapes of one name become one.
    static RenderMesh Combine(std::span<const RenderMesh* const> p_meshes);
};

/// A box around the origin, finished.
RenderMesh BoxMesh(Vector3 p_size, Color p_color = WHITE);
/// What is drawn for a model that is broken.
const std::shared_ptr<const RenderMesh>& StandInMesh();

}
