// All that one camera or the sun sees, gathered from the renderers. Knows no device.
#pragma once
#include <span>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "engine/MemoryPool.h"
#include "engine/render/Camera.h"
#include "engine/render/Material.h"
#include "engine/render/RenderMesh.h"

namespace Drovix::Engine {

class Renderer;

/// A camera at the moment of a picture.
struct Viewpoint {
    const Camera* Source = nullptr;
    Matrix Pose;
    Matrix4 WorldToClip;
    float Aspect = 1;
    uint64_t Moment = 0;  ///< a number that no other has

    static Viewpoint Of(const Camera& p_camera, float p_aspect);
};

/// Something that uses the device itself, and is drawn among the transparent things: a canvas in the world.
class ICustomDraw {
public:
    /// Before the call, depth is tested but not written, blending is premultiplied, and both sides are drawn. Draw may
    /// leave all that changed.
    virtual void Draw(const Viewpoint& p_view) = 0;

protected:
    ~ICustomDraw() = default;
};

enum class EMasking : uint8_t { None, InsideMask, OutsideMask, IsMask };
VALUES(EMasking, None, InsideMask, OutsideMask, IsMask)

/// Transparent things are drawn by their order, and those of the same order from far to near.
struct Layering {
    Vector3 Center;
    int32_t Order = 0;
    EMasking Masking = EMasking::None;
};

struct MeshInstance {
    Matrix Pose;
    Color Tint = WHITE;
};

/// A list keeps its memory from picture to picture.
class DrawList {
public:
    /// Asks every renderer what to draw.
    void Gather(const Viewpoint& p_view) { Gather(p_view, nullptr, {}); }
    /// Also puts the things that cast shadows into another list. p_sun is the projection of the sun. Each renderer is
    /// asked for both lists at once, while its memory is in the processor's cache.
    void Gather(const Viewpoint& p_view, DrawList& p_shadows, const Matrix4& p_sun) {
        Gather(p_view, &p_shadows, p_sun);
    }

    // --- For renderers

    const Viewpoint& View() const { return m_view; }
    bool IsForShadows() const { return m_isForShadows; }
    /// How much to draw of something at that place, for AddMesh: 0 when it is out of sight, too far away or too small,
    /// and a part of it for a moment after that has changed. The renderer asks this about its own things.
    float ShareSeen(const Sphere& p_reach, float p_maxDistance = 0) const;
    bool Sees(const Sphere& p_reach, float p_maxDistance = 0) const { return ShareSeen(p_reach, p_maxDistance) != 0; }
    /// Where a thing was at the last two steps of a camera.
    struct Trail {
        uint64_t Step = 0;
        Vector3 Before, Now;
    };
    /// Comes before the questions about a thing that may move. Without it, only the steps of the camera would lead it
    /// over from one look to the next.
    void Follow(Trail& p_trail, Vector3 p_place);
    /// How much to draw of a simple shape that is so many metres away from the true surface: 1 when nobody sees the
    /// difference, 0 when somebody would, and a part for a moment after that has changed. The true shape takes the
    /// other pixels.
    float ShareSimple(float p_error, Vector3 p_place) const;

    /// The materials of the sub-meshes. The last one is also for further ones.
    using Looks = std::span<const Material* const>;
    /// Adds the sub-meshes of a mesh. An opaque mesh is drawn with only that share of its pixels; a negative share
    /// leaves out these pixels, and draws all others. Bones, if there are any, take the place of the pose: each leads
    /// from rest to the world. Parts, if there are any, take the place of the mesh's own sub-meshes.
    void AddMesh(Looks p_looks, const RenderMesh& p_mesh, const Matrix& p_pose, Color p_tint, float p_share,
                 std::span<const Rows> p_bones = {}, std::span<const SubMesh> p_parts = {});
    /// Does the same as ShareSeen and AddMesh for each of many things, but several times as fast.
    void AddMeshes(Looks p_looks, const RenderMesh& p_mesh, std::span<const MeshInstance> p_instances,
                   std::span<const Sphere> p_reaches, float p_maxDistance);
    /// Gives room for the corners of that many quads in the world, each clockwise. Valid until the next call.
    std::span<Vertex> AddQuads(size_t p_count, const Material& p_material, Texture* p_map, const Layering& p_layering);
    void AddCustom(ICustomDraw& p_draw, const Layering& p_layering);
    /// All meshes and quads that this renderer adds from now on are drawn before the world. Players who stand at a
    /// wall then see their own hands, although these are inside of it.
    void PutInFront() { m_isInFront = !m_isForShadows; }

    /// The frame in which the last list was gathered.
    static uint64_t LastFrame() { return s_lastFrame; }

    // --- For the device

    /// The layout is that of the shaders.
    struct Instance {
        Engine::Rows Pose;
        Color Tint;
    };
    struct Triangles {
        uint32_t FirstIndex = 0, IndexCount = 0;
        bool operator==(const Triangles&) const = default;
    };
    /// One draw call: instances of a sub-mesh, or quads, or something custom.
    struct Batch {
        const Material* Look = nullptr;
        Texture* Map = nullptr;
        const RenderMesh* Mesh = nullptr;
        const SubMesh* Part = nullptr;
        ICustomDraw* Custom = nullptr;
        bool IsMirrored = false;
        bool IsFading = false;  ///< the alpha of each tint is the share of its pixels: see AddMesh
        bool IsInFront = false;
        EMasking Masking = EMasking::None;
        struct Triangles Triangles;
        uint32_t FirstBoneRow = 0, BoneRows = 0;
        uint32_t First = 0, Count = 0;  ///< instances, or corners of quads
    };
    std::vector<Batch> Opaque;
    std::vector<Batch> Transparent;
    std::vector<Instance> Instances;
    std::vector<Vertex> Corners;
    std::vector<Float4> BoneRows;

private:
    struct Item {
        Batch What;
        int32_t Order = 0;
        float Distance = 0;
    };
    /// Opaque instances that become one batch.
    struct Bucket {
        Batch What;
        float Nearest = 0;
        std::vector<std::pair<float, uint32_t>> Members;  // distance, and place among the gathered instances
    };
    /// Instances must have this in common to be drawn in one call.
    using Kind = std::tuple<const SubMesh*, uint32_t, const Material*, Texture*, bool, bool, bool, EMasking>;
    struct KindHash {
        size_t operator()(const Kind& p_kind) const;
    };
    static Kind KindOf(const Batch& p_batch);
    static bool CanJoin(const Batch& p_left, const Batch& p_right);
    /// Decides how much detail things get.
    struct Standpoint {
        Vector3 Eye;
        float SmallestRatio = 0;  ///< of radius to distance
        float UnseenError = 0;    ///< so many metres that nobody sees, for each metre of distance
        float SimpleError = 0;    ///< the same for a simple shape, which may lack a face
        bool operator==(const Standpoint&) const = default;
    };
    struct Steps {
        static constexpr uint64_t NONE = ~0ull;

        Standpoint Before, Now;
        double Start = 0;      ///< of the present step, in seconds
        uint64_t Number = 0;   ///< no other camera's step has it
        uint64_t Last = NONE;  ///< the number of the step before
        Standpoint Seen;       ///< in the last picture, like the next two
        double SeenAt = 0;
        float DetailBias = 0;
    };
    /// A look from one standpoint goes over to the look from the next.
    struct Passage {
        Standpoint Before, Now;
        float Share = 1;  ///< of the way
    };
    void Gather(const Viewpoint& p_view, DrawList* p_shadows, const Matrix4& p_sun);
    void Begin(const Viewpoint& p_view, const Matrix4& p_projection, bool p_isForShadows);
    void Ask(Renderer& p_renderer);
    void Finish();
    void Walk(const Standpoint& p_here);
    Passage Between(const Standpoint& p_before, const Standpoint& p_now) const;
    bool IsNear(const Sphere& p_reach, float p_maxDistance, const Standpoint& p_from) const;
    static Triangles TrianglesFrom(const Standpoint& p_from, const SubMesh& p_part, const Sphere& p_reach,
                                   float p_scale);
    size_t BucketFor(const Batch& p_batch);
    void AddOpaque(const Batch& p_batch, float p_distance);
    void AddFading(Batch p_batch, float p_distance, float p_share);
    void FinishOpaque();
    void FinishTransparent();

    Viewpoint m_view;
    Frustum m_frustum{Matrix4()};
    Frustum m_casting{Matrix4()};  // for shadows: all things whose shadow can reach the picture
    bool m_isForShadows = false;
    bool m_isInFront = false;
    float m_layerDistance = 0;
    Steps m_steps;       // of the present camera
    Passage m_standing;  // of things that stand still
    Passage m_passage;   // of the thing that is asked about
    std::unordered_map<const Camera*, Steps> m_walks;

    std::vector<Bucket> m_buckets;
    size_t m_bucketCount = 0, m_lastBucket = 0;
    PooledMap<Kind, size_t, KindHash> m_bucketOf;  // without those that nothing can join
    std::vector<uint32_t> m_bucketOrder;
    std::vector<Item> m_items;
    std::vector<Instance> m_gatheredInstances;
    std::vector<Vertex> m_gatheredCorners;
    static inline uint64_t s_lastFrame = 0;
};

}
