// Triangles as they are drawn. A mesh is built on any thread, and then shared as a constant.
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

/// The bytes are shares: 255 means all of it.
struct Vertex {
    Vector3 Position;
    Vector3 Normal;
    Vector2 Uv;
    Color32 Color;
    uint8_t Tint = 0;        ///< how much the renderer's tint multiplies the colour
    uint8_t Glow = 0;        ///< how much it shines by itself
    uint8_t Gloss = 0;       ///< how much it mirrors the sun
    uint8_t Wind = 0;        ///< how much it sways
    uint8_t Openness = 255;  ///< how much of the sky it sees: baked occlusion
};

/// The weights add up to 255.
struct VertexSkin {
    std::array<uint8_t, 4> Bones{};
    std::array<uint8_t, 4> Weights{255, 0, 0, 0};
};

struct Bone {
    std::string Name;
    int32_t Parent = -1;  ///< the parent's place in the list, which is always lower
    Matrix Rest;          ///< the bone's place in the mesh (not in its parent) when nothing bends
};

struct BlendShape {
    std::string Name;
    std::vector<Vector3> Offsets;  ///< one for each vertex, for the weight 100
};

/// Fewer triangles between the same vertices, for a thing that is small in the picture.
struct CoarseTriangles {
    uint32_t FirstIndex = 0;
    uint32_t IndexCount = 0;
    float Error = 0;  ///< how far they are from the true surface, in metres
};

/// A range of the indices with a material of its own. Each sub-mesh is culled by itself, like the patches of a terrain.
struct SubMesh {
    uint32_t FirstIndex = 0;
    uint32_t IndexCount = 0;
    MaterialReference Material;            ///< used when the renderer names none. Without both: plainly lit
    std::shared_ptr<Texture> BaseMap;      ///< multiplies the colours when the material has no "_BaseMap"
    Bounds Box;                            ///< see Finish
    std::vector<CoarseTriangles> Coarser;  ///< from fine to coarse: see AddCoarser

    /// For a mesh whose indices go behind those of another one.
    void MoveBehind(size_t p_indices) {
        FirstIndex += static_cast<uint32_t>(p_indices);
        for (CoarseTriangles& coarse : Coarser) coarse.FirstIndex += static_cast<uint32_t>(p_indices);
    }
};

struct RenderMesh {
    static constexpr size_t MAX_BONES = 64;

    mutable std::vector<Vertex> Vertices;
    mutable std::vector<uint32_t> Indices;  ///< three for each triangle, clockwise as seen from its front
    std::vector<SubMesh> SubMeshes;
    std::vector<VertexSkin> Skin;  ///< one for each vertex, or none
    std::vector<Bone> Bones;
    std::vector<BlendShape> BlendShapes;
    bool CastsShadows = true;
    Bounds Box;  ///< see Finish
    DeviceCopy OnDevice;

    /// The last step of building a mesh: makes one sub-mesh over everything if there is none, and works out the boxes.
    /// Throws std::invalid_argument when an index, a range or a bone leads nowhere.
    void Finish();
    /// Makes coarser triangles for each sub-mesh. It is called after Finish, and takes some milliseconds. With
    /// p_hasNeighbours, the border stays as it is, so that there is no gap between two meshes.
    void AddCoarser(bool p_hasNeighbours = false);

    /// Once the device has its copy, nobody reads the triangles of a thing without bones again: this frees them. Main
    /// thread.
    void LeaveToDevice() const;

    // -1 when there is no bone of that name.
    int32_t FindBone(std::string_view p_name) const;
    int32_t FindBlendShape(std::string_view p_name) const;

    /// Joins meshes into one, in that order, with their sub-meshes kept apart. Bones of the same name become one, and
    /// so do blend shapes.
    static RenderMesh Combine(std::span<const RenderMesh* const> p_meshes);
};

/// A box around the origin. Finish was called already.
RenderMesh BoxMesh(Vector3 p_size, Color p_color = WHITE);
/// This mesh is drawn in place of a broken model.
const std::shared_ptr<const RenderMesh>& StandInMesh();

}
