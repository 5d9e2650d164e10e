#include "engine/render/MeshRenderers.h"

#include <algorithm>
#include <array>

#include "engine/Loop.h"

namespace Drovix::Engine {

void AMeshRenderer::SetMesh(std::shared_ptr<const RenderMesh> p_mesh) {
    Change([&](MeshRendererSettings& p_settings) {
        p_settings.Model = {};
        p_settings.Mesh = std::move(p_mesh);
    });
}

void AMeshRenderer::SetTint(Color p_tint) {
    if (p_tint != Get().Tint) Change([&](MeshRendererSettings& p_settings) { p_settings.Tint = p_tint; });
}

void AMeshRenderer::OnSet() {
    m_model.Set(Get().Model, Get().Mesh);
    ForgetAuthoredMaterials();
}

std::shared_ptr<Material> NamedMaterial(const MeshRendererSettings& p_settings, const RenderMesh& p_mesh,
                                        size_t p_index) {
    const std::vector<MaterialReference>& named = p_settings.Materials;
    if (!named.empty())
        if (const Text key = named[std::min(p_index, named.size() - 1)].RuntimeKey()) return Material::Named(*key);
    if (p_index >= p_mesh.SubMeshes.size()) return nullptr;
    const Text key = p_mesh.SubMeshes[p_index].Material.RuntimeKey();
    return key ? Material::Named(*key) : Material::Default();
}

bool IsFor(const DrawList& p_list, const MeshRendererSettings& p_settings, const RenderMesh& p_mesh) {
    return !p_list.IsForShadows() || (p_mesh.CastsShadows && p_settings.CastsShadows);
}

std::shared_ptr<Material> AMeshRenderer::AuthoredMaterial(size_t p_index) {
    static const RenderMesh NONE;  // until the mesh is loaded, only the settings can name a material
    const RenderMesh* mesh = GetMesh().get();
    return NamedMaterial(Get(), mesh ? *mesh : NONE, p_index);
}

/// Null when the renderer has nothing for that list.
static const RenderMesh* MeshFor(const DrawList& p_list, AMeshRenderer& p_renderer) {
    const RenderMesh* mesh = p_renderer.GetMesh().get();
    return mesh && IsFor(p_list, p_renderer.Get(), *mesh) ? mesh : nullptr;
}

void MeshRenderer::AddTo(DrawList& p_list) {
    const RenderMesh* mesh = MeshFor(p_list, *this);
    if (!mesh) return;
    const Matrix& pose = Owner().WorldMatrix();
    const Sphere reach = Sphere::Around(mesh->Box, pose);
    p_list.Follow(m_trail, reach.Center);
    if (Get().IsInFront) p_list.PutInFront();
    if (const float share = ShareShown(p_list, p_list.ShareSeen(reach, Get().MaxDistance)); share != 0)
        p_list.AddMesh(Looks(mesh->SubMeshes.size()), *mesh, pose, Get().Tint, share);
}

// --- Skins

/// p_entersFigures is false where other figures may be below the object: their bones have the same names.
static Object* FindBoneBelow(const Object& p_object, std::string_view p_name, bool p_entersFigures) {
    for (Object* child : p_object.Children()) {
        if (!p_entersFigures && child->Find<SkinnedMeshRenderer>()) continue;
        if (child->Name() == p_name) return child;
        if (Object* found = FindBoneBelow(*child, p_name, p_entersFigures)) return found;
    }
    return nullptr;
}

static Object& CreateBone(const std::string& p_name, Object& p_parent, const Matrix& p_local) {
    Object& bone = Object::Create(p_name, p_parent.Scene());
    bone.SetParent(&p_parent, EParentingMode::Reset);
    bone.SetLayer(p_parent.Layer());
    bone.SetLocalPosition(p_local.Position);
    bone.SetLocalRotation(p_local.Rotation());
    bone.SetLocalScale({p_local.X.Length(), p_local.Y.Length(), p_local.Z.Length()});
    return bone;
}

std::span<const Ref<Object>> SkinnedMeshRenderer::Bones() {
    if (GetMesh() == m_boundMesh) return m_bones;
    SetBones({});
    if (!m_boundMesh) return m_bones;
    for (const Bone& bone : m_boundMesh->Bones) {
        const bool isRoot = bone.Parent < 0;
        Object& parent = isRoot ? Owner() : *m_bones[bone.Parent];
        Object* found = FindBoneBelow(parent, bone.Name, true);
        if (!found && isRoot && parent.Parent()) found = FindBoneBelow(*parent.Parent(), bone.Name, false);
        if (!found) found = &CreateBone(bone.Name, parent, isRoot ? bone.Rest : m_fromRest[bone.Parent] * bone.Rest);
        m_bones.emplace_back(found);
    }
    return m_bones;
}

void SkinnedMeshRenderer::SetBones(std::vector<Ref<Object>> p_bones) {
    if (p_bones != m_bones) m_posed.clear();
    m_boundMesh = GetMesh();
    m_bones = std::move(p_bones);
    m_areBonesNew = true;
    m_fromRest.clear();
    if (m_boundMesh)
        for (const Bone& bone : m_boundMesh->Bones) m_fromRest.push_back(bone.Rest.Inverse());
}

Object* SkinnedMeshRenderer::FindBone(std::string_view p_name) {
    const std::span<const Ref<Object>> bones = Bones();
    const auto index = static_cast<size_t>(m_boundMesh ? m_boundMesh->FindBone(p_name) : -1);
    return index < bones.size() ? bones[index].Get() : nullptr;
}

void SkinnedMeshRenderer::SetBlendShapeWeight(std::string_view p_name, float p_weight) {
    if (p_weight == GetBlendShapeWeight(p_name)) return;
    m_weights.SetFloat(p_name, p_weight);
    if (GetMesh() && GetMesh()->BlendShapes.empty()) return;
    m_shapedFrom.reset();
    m_simplifiedFrom.reset();
}

void SkinnedMeshRenderer::SetSimple(Simple p_simple) {
    m_simple = std::move(p_simple);
    m_simplifiedFrom.reset();
    if (m_simple.Make && GetMesh()) SimpleOf(GetMesh());
}

void SkinnedMeshRenderer::SetPieces(std::vector<SubMesh> p_pieces, std::shared_ptr<Material> p_lastLook) {
    m_pieces = std::move(p_pieces);
    m_lastLook = std::move(p_lastLook);
    m_piecesOf = GetMesh();
}

const RenderMesh& SkinnedMeshRenderer::SimpleOf(const std::shared_ptr<const RenderMesh>& p_mesh) {
    if (m_simplifiedFrom != p_mesh) {
        m_simplified = m_simple.Make(*this, Shaped(p_mesh));
        m_simplifiedFrom = p_mesh;
    }
    return m_simplified;
}

/// Weights change seldom, and a face has dozens of shapes: they are mixed once, here, and not for each picture.
const RenderMesh& SkinnedMeshRenderer::Shaped(const std::shared_ptr<const RenderMesh>& p_mesh) {
    if (m_weights.All().empty() || p_mesh->BlendShapes.empty()) return *p_mesh;
    if (m_shapedFrom == p_mesh) return m_shaped;
    m_shapedFrom = p_mesh;
    m_shaped = {p_mesh->Vertices, p_mesh->Indices, p_mesh->SubMeshes, p_mesh->Skin};
    for (const BlendShape& shape : p_mesh->BlendShapes) {
        const float share = GetBlendShapeWeight(shape.Name) / 100;
        for (size_t i = 0; share != 0 && i < shape.Offsets.size(); ++i)
            m_shaped.Vertices[i].Position += shape.Offsets[i] * share;
    }
    return m_shaped;
}

bool SkinnedMeshRenderer::WasInPicture() const {
    // A camera may have drawn something else since, in the middle of a frame.
    return m_lastFrame + 1 >= DrawList::LastFrame();
}

void SkinnedMeshRenderer::PoseAlone(std::span<const Matrix> p_frames) {
    m_posed.clear();
    if (!p_frames.empty() && !m_fromRest.empty()) m_posedRoot = p_frames[0] * m_fromRest[0];
    for (size_t i = 0; i < std::min(p_frames.size(), m_fromRest.size()); ++i)
        m_posed.push_back(RowsOf(p_frames[i] * m_fromRest[i]));
    m_areBonesNew = true;
}

void SkinnedMeshRenderer::BendBones() {
    for (size_t i = 0; i < m_bent.size(); ++i) {
        const Object* bone = i < m_bones.size() ? m_bones[i].Get() : nullptr;
        m_bent[i] = RowsOf(bone ? bone->WorldMatrix() * m_fromRest[i] : Owner().WorldMatrix());
    }
    m_areBonesNew = false;
    m_askedAt = GameTime();
}

std::span<const Rows> SkinnedMeshRenderer::BentBones(const Viewpoint& p_view) {
    const size_t count = m_boundMesh->Skin.empty() ? 0 : m_boundMesh->Bones.size();
    if (m_bent.size() == count && m_bentAt == p_view.Moment && p_view.Moment != 0) return m_bent;
    m_bentAt = p_view.Moment;
    const Matrix& pose = Owner().WorldMatrix();
    if (!m_posed.empty()) {
        m_bent.resize(count);
        const Rows rows = RowsOf(pose);
        for (size_t i = 0; i < std::min(count, m_posed.size()); ++i) m_bent[i] = Product(rows, m_posed[i]);
        return m_bent;
    }
    // Between two steps of its animator, a figure moves as a whole. To ask its bones would fetch the memory of all of
    // them. Near the eye, something else may have moved a bone.
    constexpr float NEAR = 10;
    constexpr double LONGEST = 0.25;
    const bool canMove = m_hasAnimator && !m_areBonesNew && m_bent.size() == count &&
                         m_bentFrom.X.SqrLength() > 1e-6f;  // there is no way back from a scale of 0
    const bool isWhole =
        canMove && GameTime() - m_askedAt < LONGEST && Distance(pose.Position, p_view.Pose.Position) > NEAR;
    m_bent.resize(count);
    if (!isWhole) {
        BendBones();
    } else if (pose != m_bentFrom) {
        const Rows way = RowsOf(pose * m_bentFrom.Inverse());
        for (Rows& bone : m_bent) bone = Product(way, bone);
    }
    m_bentFrom = pose;
    return m_bent;
}

/// Frees the triangles if the device has its copy. A mesh with shapes still needs them for its other shapes.
static void FreeIfOnDevice(const RenderMesh& p_mesh) {
    if (!p_mesh.OnDevice.Value || !p_mesh.BlendShapes.empty()) return;
    p_mesh.Vertices = {};
    p_mesh.Indices = {};
}

/// Adds the figure in its true shape, as it is seen from near.
void SkinnedMeshRenderer::AddWhole(DrawList& p_list, const Matrix& p_pose, float p_share,
                                   std::span<const Rows> p_bones) {
    const std::shared_ptr<const RenderMesh>& mesh = GetMesh();
    const bool hasPieces = m_piecesOf == mesh && !m_pieces.empty();
    static std::vector<const Material*> s_looks;  // keeps its memory
    const auto looks = Looks(hasPieces ? m_pieces.size() : mesh->SubMeshes.size());
    s_looks.assign(looks.begin(), looks.end());
    if (hasPieces) s_looks.back() = m_lastLook.get();
    p_list.AddMesh(s_looks, Shaped(mesh), p_pose, Get().Tint, p_share, p_bones,
                   hasPieces ? m_pieces : std::span<const SubMesh>());
}

void SkinnedMeshRenderer::AddTo(DrawList& p_list) {
    const RenderMesh* mesh = MeshFor(p_list, *this);
    if (!mesh) return;
    const Matrix& pose = Owner().WorldMatrix();
    // In a crowd, half of the figures are out of sight, and most are so far away that their eyes aren't drawn. To ask
    // the bones would fetch their memory. An animation moves the mesh by some metres at most.
    constexpr float FARTHEST_MOVE = 4;
    Sphere around = Sphere::Around(mesh->Box, pose);
    around.Radius = around.Radius * 2 + FARTHEST_MOVE;
    if (!p_list.Sees(around, Get().MaxDistance)) return;
    FreeIfOnDevice(m_simplified);
    // A merged figure's mesh is its own. The meshes of the content stay, because avatars are merged from them.
    if (m_simple.Make && m_simplifiedFrom.get() == mesh) FreeIfOnDevice(*mesh);
    const std::span<const Ref<Object>> objects = Bones();
    const bool hasRoot = !objects.empty() && objects[0];
    // Limbs reach beyond the box of the mesh at rest.
    Sphere reach = Sphere::Around(mesh->Box, !m_posed.empty() ? pose * m_posedRoot
                                             : hasRoot        ? objects[0]->WorldMatrix() * m_fromRest[0]
                                                              : pose);
    reach.Radius *= 1.5f;
    p_list.Follow(m_trail, reach.Center);
    const float share = ShareShown(p_list, p_list.ShareSeen(reach, Get().MaxDistance));
    if (share == 0) return;
    if (Get().IsInFront) p_list.PutInFront();
    if (!p_list.IsForShadows()) m_lastFrame = DrawList::LastFrame();
    const std::span<const Rows> bones = BentBones(p_list.View());
    float simple = m_simple.Make ? p_list.ShareSimple(m_simple.Error, reach.Center) : 0;
    if (simple != 1 && m_simple.IsItsTurn && !mesh->OnDevice.Value &&
        (p_list.IsForShadows() || !m_simple.IsItsTurn(*this, Distance(reach.Center, p_list.View().Pose.Position))))
        simple = 1;
    if (simple != 1) AddWhole(p_list, pose, simple == 0 ? share : -simple, bones);
    if (simple == 0) return;
    p_list.AddMesh(std::array<const Material*, 1>{m_simple.Look.get()}, SimpleOf(GetMesh()), pose, Get().Tint,
                   simple == 1 ? share : simple, bones);
    // In a crowd, most figures are far away: the memory for their true shape is free until somebody comes near.
    if (simple == 1 && !p_list.IsForShadows()) {
        m_shaped = {};
        m_shapedFrom.reset();
    }
}

}
