// Draws meshes in a scene. All instances that share mesh and material are one draw call, whichever renderer they belong
// to.
//
//     "MeshRenderer": {"Model": "Turret", "Tint": "#3d9bff"}
#pragma once
#include <string_view>

#include "engine/render/DrawList.h"
#include "engine/render/RenderMesh.h"
#include "engine/render/Renderer.h"

namespace Drovix::Engine {

struct MeshRendererSettings {
    ModelReference Model;
    std::shared_ptr<const RenderMesh> Mesh;    ///< a mesh that code has built, in place of a model
    std::vector<MaterialReference> Materials;  ///< for the sub-meshes in order; the last one also for further ones
    Color Tint = WHITE;  ///< multiplies vertices that have a share of tint; its alpha, all of a transparent material
    bool CastsShadows = true;
    float MaxDistance = 0;   ///< from the camera; 0: as far as the camera sees
    bool IsInFront = false;  ///< drawn before the world, for the player's own hands: see DrawList::PutInFront
};
FIELDS(MeshRendererSettings, Model, Mesh, Materials, Tint, CastsShadows, MaxDistance, IsInFront)

/// The material that the settings, or else the mesh, name for a sub-mesh.
std::shared_ptr<Material> NamedMaterial(const MeshRendererSettings& p_settings, const RenderMesh& p_mesh,
                                        size_t p_index);
/// True when such a thing is in that list: not everything casts shadows.
bool IsFor(const DrawList& p_list, const MeshRendererSettings& p_settings, const RenderMesh& p_mesh);

class AMeshRenderer : public RendererWith<MeshRendererSettings> {
public:
    using RendererWith::RendererWith;

    /// Starts to load the model. Null until it is loaded.
    const std::shared_ptr<const RenderMesh>& GetMesh() { return m_model.Get(); }
    void SetMesh(std::shared_ptr<const RenderMesh> p_mesh);
    void SetTint(Color p_tint);
    /// Draws only that share of the pixels, from 0 to 1, so that one sees what is behind. Transparent materials and the
    /// shadow stay whole.
    void SetShownShare(float p_share) { m_shownShare = p_share; }

protected:
    void OnAwake() override { OnSet(); }
    void OnSet() override;
    std::shared_ptr<Material> AuthoredMaterial(size_t p_index) final;
    /// p_seen is the list's answer to ShareSeen.
    float ShareShown(const DrawList& p_list, float p_seen) const {
        return p_seen > m_shownShare && !p_list.IsForShadows() ? m_shownShare : p_seen;
    }

private:
    LazyModel m_model;
    float m_shownShare = 1;
};

class MeshRenderer final : public AMeshRenderer {
public:
    using AMeshRenderer::AMeshRenderer;
    void AddTo(DrawList& p_list) override;

private:
    DrawList::Trail m_trail;
};

/// A mesh that follows bones. Each bone is an object with the bone's name, below the renderer's own object or else
/// below its parent, so that several meshes can share a skeleton. Bones without an object get one, at rest, as soon as
/// the loaded mesh is drawn or asked for its bones.
class SkinnedMeshRenderer final : public AMeshRenderer {
public:
    using AMeshRenderer::AMeshRenderer;

    /// The bones in the order of the mesh. Empty until the mesh is loaded.
    std::span<const Ref<Object>> Bones();
    /// Sets other objects than those that were found by name, for the present mesh only.
    void SetBones(std::vector<Ref<Object>> p_bones);
    /// Null when the mesh has no bone of that name, or isn't loaded yet.
    Object* FindBone(std::string_view p_name);
    /// An animator says this when it has written the poses of bones.
    void NoteBonesPosed() {
        m_hasAnimator = m_areBonesNew = true;
        m_posed.clear();
    }
    /// Poses the mesh without its bones' objects, which stay behind until the next NoteBonesPosed. The frames are those
    /// of the bones in the frame of the renderer's object.
    void PoseAlone(std::span<const Matrix> p_frames);

    /// Weights go from 0 to 100. They are kept by name, also for a mesh that is set later.
    void SetBlendShapeWeight(std::string_view p_name, float p_weight);
    float GetBlendShapeWeight(std::string_view p_name) const { return m_weights.GetFloat(p_name); }

    /// A figure of one piece with the same bones, which has the colours of all materials in its vertices. It is drawn
    /// in place of the mesh where nobody sees the difference: from afar, and as a shadow.
    struct Simple {
        RenderMesh (*Make)(SkinnedMeshRenderer& p_figure, const RenderMesh& p_mesh) = nullptr;
        std::shared_ptr<Material> Look;
        float Error = 0;  ///< how far it is from the true surface, in metres
        /// The device takes a while for a new mesh, and a turn of the eye may show a hundred of them. So each asks in
        /// every picture whether it is its turn, and is simple until then. Null when there is no need to wait.
        bool (*IsItsTurn)(const SkinnedMeshRenderer& p_figure, float p_distance) = nullptr;
    };
    /// The figure is made at once, with the materials of that moment, and again when a picture shows it with another
    /// mesh or shape.
    void SetSimple(Simple p_simple);

    /// Parts of the present mesh that show the same surface in fewer pieces. In pictures they take the place of its own
    /// sub-meshes. The last one has that look, and the others have the materials of their places.
    void SetPieces(std::vector<SubMesh> p_pieces, std::shared_ptr<Material> p_lastLook);

    /// True when a camera has seen it in the last picture. True as long as there is no picture.
    bool WasInPicture() const;

    void AddTo(DrawList& p_list) override;

private:
    const RenderMesh& SimpleOf(const std::shared_ptr<const RenderMesh>& p_mesh);
    void AddWhole(DrawList& p_list, const Matrix& p_pose, float p_share, std::span<const Rows> p_bones);
    const RenderMesh& Shaped(const std::shared_ptr<const RenderMesh>& p_mesh);

    std::span<const Rows> BentBones(const Viewpoint& p_view);
    void BendBones();

    std::shared_ptr<const RenderMesh> m_boundMesh;
    std::vector<Ref<Object>> m_bones;
    std::vector<Matrix> m_fromRest;
    std::vector<Rows> m_posed;  // each bone from rest to the renderer's object; empty: the bones' objects say it
    Matrix m_posedRoot;         // the first of them
    std::vector<Rows> m_bent;   // each bone from rest to the world
    uint64_t m_bentAt = 0;      // the moment of a view, which is drawn twice: for the shadows and for the eye
    Matrix m_bentFrom;          // the pose of the object that belongs to them
    double m_askedAt = 0;       // when the bones were last asked for their poses
    bool m_hasAnimator = false, m_areBonesNew = true;
    uint64_t m_lastFrame = 0;  // of a picture with it
    DrawList::Trail m_trail;
    ShaderValues m_weights;
    std::shared_ptr<const RenderMesh> m_shapedFrom;  // null when the weights have changed
    RenderMesh m_shaped;
    std::vector<SubMesh> m_pieces;
    std::shared_ptr<const RenderMesh> m_piecesOf;  // the mesh that was present
    std::shared_ptr<Material> m_lastLook;
    Simple m_simple;
    std::shared_ptr<const RenderMesh> m_simplifiedFrom;  // null when the weights have changed
    RenderMesh m_simplified;
};

}
