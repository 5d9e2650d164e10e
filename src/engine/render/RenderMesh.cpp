/*
 * Completes, checks and joins meshes before they are shared. Finish refuses wrong indices first,
 * because the boxes are then worked out by reading vertices without a check. Combine appends mesh
 * after mesh, the vertices last, so that the vertex count so far is the offset for the rest.
 * LeaveToDevice empties lists that Finish and Combine read, so it comes after both.
 */
#include "engine/render/RenderMesh.h"

#include <algorithm>
#include <stdexcept>

namespace Drovix::Engine {

// Goes through the indices, so vertices that no triangle uses don't widen the box. The result is
// the middle and half the size: corners at 0 and 4 on an axis give 2 and 2.
static Bounds BoxAround(const std::vector<Vertex>& p_vertices, std::span<const uint32_t> p_indices) {
    if (p_indices.empty()) return {};
    Vector3 low = p_vertices[p_indices[0]].Position, high = low;
    for (const uint32_t index : p_indices) {
        const Vector3 point = p_vertices[index].Position;
        low = {std::min(low.X, point.X), std::min(low.Y, point.Y), std::min(low.Z, point.Z)};
        high = {std::max(high.X, point.X), std::max(high.Y, point.Y), std::max(high.Z, point.Z)};
    }
    return {(low + high) / 2, (high - low) / 2};
}

static void Require(bool p_isSound, const char* p_problem) {
    if (!p_isSound) throw std::invalid_argument(p_problem);
}

static void CheckSkin(const RenderMesh& p_mesh) {
    Require(p_mesh.Bones.size() <= RenderMesh::MAX_BONES, "the mesh has more than 64 bones");
    Require(p_mesh.Skin.empty() || p_mesh.Skin.size() == p_mesh.Vertices.size(), "the skin doesn't fit the vertices");
    for (size_t i = 0; i < p_mesh.Bones.size(); ++i)
        Require(p_mesh.Bones[i].Parent < static_cast<int32_t>(i), "a bone comes before its parent");
    // Places with the weight 0 count, too: a default entry names bone 0, so a skin needs at least
    // one bone.
    for (const VertexSkin& skin : p_mesh.Skin)
        Require(std::ranges::max(skin.Bones) < p_mesh.Bones.size(), "a vertex follows a bone that isn't there");
    for (const BlendShape& shape : p_mesh.BlendShapes)
        Require(shape.Offsets.size() == p_mesh.Vertices.size(), "a blend shape doesn't fit the vertices");
}

void RenderMesh::Finish() {
    Require(Indices.empty() || std::ranges::max(Indices) < Vertices.size(), "a triangle has a vertex that isn't there");
    CheckSkin(*this);
    if (SubMeshes.empty()) SubMeshes.push_back({.IndexCount = static_cast<uint32_t>(Indices.size())});
    for (SubMesh& part : SubMeshes) {
        // Added as size_t, since two large 32-bit numbers could wrap around to a small sum and
        // pass.
        Require(size_t{part.FirstIndex} + part.IndexCount <= Indices.size(), "a sub-mesh ends beyond the indices");
        part.Box = BoxAround(Vertices, std::span(Indices).subspan(part.FirstIndex, part.IndexCount));
    }
    Box = BoxAround(Vertices, Indices);
}

void RenderMesh::LeaveToDevice() const {
    if (!Skin.empty() || !BlendShapes.empty()) return;
    Vertices = {};
    Indices = {};
}

template <class T>
static int32_t IndexOfName(const std::vector<T>& p_all, std::string_view p_name) {
    const auto found = std::ranges::find(p_all, p_name, &T::Name);
    return found == p_all.end() ? -1 : static_cast<int32_t>(found - p_all.begin());
}

int32_t RenderMesh::FindBone(std::string_view p_name) const { return IndexOfName(Bones, p_name); }
int32_t RenderMesh::FindBlendShape(std::string_view p_name) const { return IndexOfName(BlendShapes, p_name); }

// Must run before the vertices of p_mesh are appended, as the resize pads the skin for earlier
// vertices that had none. If p_to has the bones Hip and Arm, and p_mesh has Hip and Leg, numbers
// is {0, 2}, and a vertex on bone 1 moves to bone 2. A bone that is already known keeps its first
// parent and rest.
static void AppendSkin(const RenderMesh& p_mesh, RenderMesh& p_to) {
    std::vector<int32_t> numbers;
    for (const Bone& bone : p_mesh.Bones) {
        if (p_to.FindBone(bone.Name) < 0)
            p_to.Bones.push_back({bone.Name, bone.Parent < 0 ? -1 : numbers[bone.Parent], bone.Rest});
        numbers.push_back(p_to.FindBone(bone.Name));
    }
    p_to.Skin.resize(p_to.Vertices.size());
    for (VertexSkin skin : p_mesh.Skin) {
        for (uint8_t& bone : skin.Bones) bone = static_cast<uint8_t>(numbers[bone]);
        p_to.Skin.push_back(skin);
    }
}

static void AppendBlendShapes(const RenderMesh& p_mesh, RenderMesh& p_to) {
    for (const BlendShape& shape : p_mesh.BlendShapes) {
        if (p_to.FindBlendShape(shape.Name) < 0) p_to.BlendShapes.push_back({shape.Name});
        std::vector<Vector3>& offsets = p_to.BlendShapes[p_to.FindBlendShape(shape.Name)].Offsets;
        // Earlier vertices without this shape get default offsets, so that the new ones begin at
        // their own vertex.
        offsets.resize(p_to.Vertices.size());
        offsets.insert(offsets.end(), shape.Offsets.begin(), shape.Offsets.end());
    }
}

RenderMesh RenderMesh::Combine(std::span<const RenderMesh* const> p_meshes) {
    RenderMesh all;
    for (const RenderMesh* mesh : p_meshes) {
        AppendSkin(*mesh, all);
        AppendBlendShapes(*mesh, all);
        for (SubMesh part : mesh->SubMeshes) {
            // With 36 indices and 24 vertices so far, a sub-mesh that began at 0 begins at 36, and
            // index 5 becomes 29.
            part.MoveBehind(all.Indices.size());
            all.SubMeshes.push_back(std::move(part));
        }
        for (const uint32_t index : mesh->Indices)
            all.Indices.push_back(index + static_cast<uint32_t>(all.Vertices.size()));
        all.Vertices.insert(all.Vertices.end(), mesh->Vertices.begin(), mesh->Vertices.end());
    }
    // Pads the end if the last meshes had no skin. Without bones the padding goes, as CheckSkin
    // would refuse it.
    all.Skin.resize(all.Bones.empty() ? 0 : all.Vertices.size());
    for (BlendShape& shape : all.BlendShapes) shape.Offsets.resize(all.Vertices.size());
    all.Finish();
    return all;
}

RenderMesh BoxMesh(Vector3 p_size, Color p_color) {
    RenderMesh mesh;
    for (const Vector3 normal : {RIGHT, -RIGHT, UP, -UP, FORWARD, -FORWARD}) {
        // Up must not be parallel to the normal, or the cross product would be zero.
        const Vector3 up = normal.Y == 0 ? UP : FORWARD, right = Cross(normal, up);
        for (const uint32_t corner : {0, 1, 2, 2, 3, 0})
            mesh.Indices.push_back(static_cast<uint32_t>(mesh.Vertices.size()) + corner);
        for (const Vector2 uv : {Vector2{0, 0}, {0, 1}, {1, 1}, {1, 0}}) {
            const Vector3 corner = normal / 2 + right * (uv.X - 0.5f) + up * (uv.Y - 0.5f);
            mesh.Vertices.push_back({Scale(corner, p_size), normal, uv, Color32::From(p_color), 255});
        }
    }
    mesh.Finish();
    return mesh;
}

const std::shared_ptr<const RenderMesh>& StandInMesh() {
    static const auto mesh = std::make_shared<const RenderMesh>(BoxMesh(ONE, Rgb(0xff00ff)));
    return mesh;
}

}
