#include "engine/devices/BatchDrawer.h"

#include <array>
#include <bit>
#include <cmath>
#include <concepts>
#include <cstddef>
#include <optional>

#include "engine/devices/Graphics.h"

namespace Drovix::Engine {
namespace {

/// A vertex of a mesh as the device keeps it. It takes a quarter less memory.
struct PackedVertex {
    explicit PackedVertex(const Vertex& p_vertex)
        : Position(p_vertex.Position),
          Uv(p_vertex.Uv),
          Normal{Packed(p_vertex.Normal.X), Packed(p_vertex.Normal.Y), Packed(p_vertex.Normal.Z),
                 Packed(static_cast<float>(p_vertex.Openness) / 255)},
          Color(p_vertex.Color),
          Tint(p_vertex.Tint),
          Glow(p_vertex.Glow),
          Gloss(p_vertex.Gloss),
          Wind(p_vertex.Wind) {}

    Vector3 Position;
    Vector2 Uv;
    std::array<int8_t, 4> Normal;  ///< the fourth value is the openness
    Color32 Color;
    uint8_t Tint, Glow, Gloss, Wind;

private:
    static int8_t Packed(float p_share) {
        const float value = 127 * Clamp(p_share, -1, 1);
        return static_cast<int8_t>(value + std::copysign(0.5f, value));  // std::lround takes most of an upload
    }
};

/// The numbers are those in Mesh.glsl.
enum ELocation : GLuint { Position, Normal, Uv, Colors, Look, Bones = 6, Weights, FirstOfInstance };

template <class TVertex>
void SetVertexAttributes() {
    constexpr size_t STRIDE = sizeof(TVertex);
    constexpr bool IS_PACKED = std::same_as<TVertex, PackedVertex>;
    Gl::Attribute(Position, 3, GL_FLOAT, STRIDE, offsetof(TVertex, Position));
    // Without a fourth value, the openness is 1.
    Gl::Attribute(Normal, IS_PACKED ? 4 : 3, IS_PACKED ? GL_BYTE : GL_FLOAT, STRIDE, offsetof(TVertex, Normal));
    Gl::Attribute(Uv, 2, GL_FLOAT, STRIDE, offsetof(TVertex, Uv));
    Gl::Attribute(Colors, 4, GL_UNSIGNED_BYTE, STRIDE, offsetof(TVertex, Color));
    Gl::Attribute(Look, 4, GL_UNSIGNED_BYTE, STRIDE, offsetof(TVertex, Tint));
}

/// The buffer with the instances of the list that is being drawn. All meshes read them from here.
GLuint InstanceBuffer() {
    static const Gl::Name buffer(Gl::EKind::Buffer);
    return buffer;
}

/// Tells the bound vertex array where its instances begin.
void SetInstances(size_t p_first) {
    constexpr size_t STRIDE = sizeof(DrawList::Instance);
    glBindBuffer(GL_ARRAY_BUFFER, InstanceBuffer());
    for (GLuint i = 0; i < 4; ++i)
        Gl::Attribute(FirstOfInstance + i, 4, GL_FLOAT, STRIDE, p_first * STRIDE + i * sizeof(Float4), 1);
}

/// The values in another type, until the next call. New memory would take longer than the copy, so the vector keeps
/// its memory.
template <class T>
const std::vector<T>& As(const auto& p_values) {
    static std::vector<T> s_values;
    s_values.clear();
    s_values.reserve(p_values.size());
    for (const auto& value : p_values) s_values.emplace_back(value);
    return s_values;
}

struct UploadedMesh {
    explicit UploadedMesh(const RenderMesh& p_mesh) : HasShortIndices(p_mesh.Vertices.size() <= UINT16_MAX) {
        glBindVertexArray(Array);
        if (HasShortIndices)
            Gl::Fill(GL_ELEMENT_ARRAY_BUFFER, Indices, As<uint16_t>(p_mesh.Indices), GL_STATIC_DRAW);
        else
            Gl::Fill(GL_ELEMENT_ARRAY_BUFFER, Indices, p_mesh.Indices, GL_STATIC_DRAW);
        Gl::Fill(GL_ARRAY_BUFFER, Vertices, As<PackedVertex>(p_mesh.Vertices), GL_STATIC_DRAW);
        SetVertexAttributes<PackedVertex>();
        SetInstances(0);
        if (p_mesh.Skin.empty()) return;
        for (const VertexSkin& skin : p_mesh.Skin) HasFourBones |= skin.Weights[2] + skin.Weights[3] > 0;
        Gl::Fill(GL_ARRAY_BUFFER, Skin = Gl::Name(Gl::EKind::Buffer), p_mesh.Skin, GL_STATIC_DRAW);
        Gl::Attribute(Bones, 4, GL_UNSIGNED_BYTE, sizeof(VertexSkin), offsetof(VertexSkin, Bones));
        Gl::Attribute(Weights, 4, GL_UNSIGNED_BYTE, sizeof(VertexSkin), offsetof(VertexSkin, Weights));
    }

    Gl::Name Array{Gl::EKind::VertexArray};
    Gl::Name Vertices{Gl::EKind::Buffer}, Indices{Gl::EKind::Buffer}, Skin;
    bool HasShortIndices;
    bool HasFourBones = false;  ///< a vertex has them. Most meshes have two bones a vertex, which cost half
};

const UploadedMesh& Uploaded(const RenderMesh& p_mesh) {
    if (!p_mesh.OnDevice.Value) {
        p_mesh.OnDevice.Value = std::make_shared<UploadedMesh>(p_mesh);
        p_mesh.LeaveToDevice();
    }
    return *static_cast<const UploadedMesh*>(p_mesh.OnDevice.Value.get());
}

void Switch(GLenum p_feature, bool p_isOn) { p_isOn ? glEnable(p_feature) : glDisable(p_feature); }

void SetMasking(EMasking p_masking) {
    const bool isMask = p_masking == EMasking::IsMask;
    Switch(GL_STENCIL_TEST, p_masking != EMasking::None);
    glColorMask(!isMask, !isMask, !isMask, !isMask);
    glStencilFunc(isMask ? GL_ALWAYS : p_masking == EMasking::InsideMask ? GL_EQUAL : GL_NOTEQUAL, 1, 1);
    glStencilOp(GL_KEEP, GL_KEEP, isMask ? GL_REPLACE : GL_KEEP);
}

void SetState(bool p_isTransparent) {
    Switch(GL_BLEND, p_isTransparent);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glDepthMask(!p_isTransparent);
    glDepthFunc(GL_LEQUAL);
}

/// Most solid things test depth and have one side, so the device hears only of changes.
struct Surface {
    bool TestsDepth = false, IsTwoSided = false, IsInFront = false;
    bool operator==(const Surface&) const = default;

    static void Set(Surface p_wanted, std::optional<Surface>& p_now) {
        if (p_now == p_wanted) return;
        p_now = p_wanted;
        Switch(GL_DEPTH_TEST, p_wanted.TestsDepth);
        Switch(GL_CULL_FACE, !p_wanted.IsTwoSided);
        // Things in front of the world get the nearest tenth of the depth. The world itself is as near only where the
        // near plane cuts it.
        glDepthRangef(0, p_wanted.IsInFront ? 0.1f : 1);
    }
};

/// A crowd asks for hundreds of materials in each picture, and a search by name is slow.
bool HasMap(const Material& p_material) {
    struct Answer {
        uint64_t Content = 0;
        bool HasMap = false;
    };
    static std::array<Answer, 1024> s_answers;
    Answer& known = s_answers[p_material.Content() % s_answers.size()];
    if (known.Content != p_material.Content()) known = {p_material.Content(), p_material.Find("_BaseMap") != nullptr};
    return known.HasMap;
}

void Count(uint64_t p_triangles) {
    ++Graphics::Stats().DrawCalls;
    Graphics::Stats().Triangles += p_triangles;
}

}

BatchDrawer::BatchDrawer() {
    glBindVertexArray(m_quads);
    glBindBuffer(GL_ARRAY_BUFFER, m_corners);
    SetVertexAttributes<Vertex>();
}

void BatchDrawer::Begin(const DrawList& p_list, int32_t p_shadowTaps) {
    m_list = &p_list;
    m_shadowTaps = p_shadowTaps;
    Gl::Fill(GL_ARRAY_BUFFER, InstanceBuffer(), p_list.Instances);
    if (p_list.Corners.empty()) return;
    Gl::Fill(GL_ARRAY_BUFFER, m_corners, p_list.Corners);
    if (p_list.Corners.size() <= m_indexedCorners) return;
    m_indexedCorners = std::bit_ceil(p_list.Corners.size());
    std::vector<uint32_t> indices;
    for (uint32_t first = 0; first < m_indexedCorners; first += 4)
        for (const uint32_t corner : {0, 1, 2, 2, 3, 0}) indices.push_back(first + corner);
    glBindVertexArray(m_quads);
    Gl::Fill(GL_ELEMENT_ARRAY_BUFFER, m_quadIndices, indices, GL_STATIC_DRAW);
}

void BatchDrawer::DrawOpaque() {
    m_prepared = {};
    SetState(false);
    std::optional<Surface> surface;
    const std::span<const DrawList::Batch> batches = m_list->Opaque;
    for (size_t i = 0; i < batches.size(); ++i) {
        // In a crowd, each draw call reads other memory, so the processor fetches it ahead.
        constexpr size_t AHEAD = 4;
        if (i + 2 * AHEAD < batches.size()) __builtin_prefetch(&batches[i + 2 * AHEAD].Mesh->OnDevice);
        if (i + AHEAD < batches.size()) __builtin_prefetch(batches[i + AHEAD].Mesh->OnDevice.Value.get());
        const DrawList::Batch& batch = batches[i];
        Surface::Set({!batch.Look->ShowsThroughWalls, batch.Look->IsTwoSided, batch.IsInFront}, surface);
        Draw(batch);
    }
    glDepthRangef(0, 1);
}

void BatchDrawer::DrawTransparent() {
    m_prepared = {};
    for (const DrawList::Batch& batch : m_list->Transparent) {
        SetMasking(batch.Masking);
        SetState(true);
        std::optional<Surface> unknown;
        Surface::Set(
            {batch.Custom || !batch.Look->ShowsThroughWalls, !batch.Mesh || batch.Look->IsTwoSided, batch.IsInFront},
            unknown);
        if (!batch.Custom) {
            Draw(batch);
            continue;
        }
        batch.Custom->Draw(m_list->View());
        m_prepared = {};
    }
    SetMasking(EMasking::None);
    glDepthRangef(0, 1);
}

const Gl::Program* BatchDrawer::ProgramFor(const DrawList::Batch& p_batch, const Material& p_material) {
    static const Material shadow({.Shader = "Shadow"});
    const bool isShadow = m_list->IsForShadows(), hasBones = p_batch.BoneRows > 0;
    const Material& material = isShadow ? shadow : p_material;
    const std::pair<bool, std::string_view> variants[] = {
        {hasBones, "SKIN"},
        // Things fade only for a moment, so they need no faster program for two bones.
        {hasBones && (p_batch.IsFading || Uploaded(*p_batch.Mesh).HasFourBones), "FOUR_BONES"},
        {m_shadowTaps == 1, "SHADOW_TAPS 1"},
        {m_shadowTaps > 1, "SHADOW_TAPS 4"},
        {!isShadow && (p_batch.Map || HasMap(material)), "MAP"},
        {material.Blend == EBlend::Transparent, "TRANSPARENT"},
        {material.Blend == EBlend::Additive, "ADDITIVE"},
        {p_batch.Masking == EMasking::IsMask, "CUT_OUT"},
        {p_batch.IsFading, "FADING"},
    };
    uint32_t variant = 0;
    for (const auto& [isWanted, word] : variants) variant = 2 * variant + isWanted;
    // A crowd needs hundreds of looks in each picture. That is too often to compose the text and to search by it.
    std::vector<Known>& known = m_known[variant];
    for (const Known& one : known)
        if (one.Shader == material.Shader && one.Keywords == material.Keywords) return one.Program;
    std::string defines;
    for (const auto& [isWanted, word] : variants)
        if (isWanted && (!word.starts_with("SHADOW_TAPS") || Gl::Program::TakesShadows(material.Shader)))
            defines.append("#define ").append(word) += '\n';
    const Gl::Program* program = Gl::Program::Find(material.Shader, material.Keywords, defines);
    known.push_back({material.Shader, material.Keywords, program});
    return program;
}

const Gl::Program* BatchDrawer::Prepare(const DrawList::Batch& p_batch) {
    const bool hasBones = p_batch.BoneRows > 0;
    const Prepared wanted{p_batch.Look,     p_batch.Map, p_batch.Masking,
                          p_batch.IsFading, hasBones,    hasBones && Uploaded(*p_batch.Mesh).HasFourBones};
    if (std::exchange(m_prepared, wanted) == wanted) return m_program;
    static const Material standIn({.Colors = {{"_BaseColor", Rgb(0xff00ff)}}});
    const Material* material = p_batch.Look;
    m_program = ProgramFor(p_batch, *material);
    if (!m_program) m_program = ProgramFor(p_batch, *(material = &standIn));
    if (!m_program) return nullptr;
    m_program->Use();
    m_program->Apply(*material, p_batch.Map);
    return m_program;
}

void BatchDrawer::Draw(const DrawList::Batch& p_batch) {
    const Gl::Program* program = Prepare(p_batch);
    if (!program) return;
    if (p_batch.Mesh)
        DrawMesh(p_batch, *program);
    else
        DrawQuads(p_batch);
}

void BatchDrawer::DrawMesh(const DrawList::Batch& p_batch, const Gl::Program& p_program) {
    const UploadedMesh& mesh = Uploaded(*p_batch.Mesh);
    glBindVertexArray(mesh.Array);
    if (p_batch.BoneRows > 0)
        glUniform4fv(p_program.At().Bones, static_cast<GLsizei>(p_batch.BoneRows),
                     m_list->BoneRows[p_batch.FirstBoneRow].data());
    glFrontFace(p_batch.IsMirrored ? GL_CCW : GL_CW);
    const auto indexCount = static_cast<GLsizei>(p_batch.Triangles.IndexCount);
    const GLenum indexType = mesh.HasShortIndices ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT;
    const size_t indexSize = mesh.HasShortIndices ? sizeof(uint16_t) : sizeof(uint32_t);
    const auto* firstIndex = reinterpret_cast<const void*>(p_batch.Triangles.FirstIndex * indexSize);
    const auto count = static_cast<GLsizei>(p_batch.Count);
    // Mesa compiles a second program, for 60 ms, when a vertex array changes often.
    static const bool STARTS_ANYWHERE = epoxy_has_gl_extension("GL_EXT_base_instance");
    if (STARTS_ANYWHERE) {
        glDrawElementsInstancedBaseInstanceEXT(GL_TRIANGLES, indexCount, indexType, firstIndex, count, p_batch.First);
    } else {
        SetInstances(p_batch.First);
        glDrawElementsInstanced(GL_TRIANGLES, indexCount, indexType, firstIndex, count);
    }
    Count(uint64_t{p_batch.Count} * p_batch.Triangles.IndexCount / 3);
}

void BatchDrawer::DrawQuads(const DrawList::Batch& p_batch) {
    glBindVertexArray(m_quads);
    // The corners of quads are in the world already, and untinted: the instance changes nothing.
    for (GLuint row = 0; row < 3; ++row) glVertexAttrib4f(FirstOfInstance + row, row == 0, row == 1, row == 2, 0);
    glVertexAttrib4f(FirstOfInstance + 3, 1, 1, 1, 1);
    glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(p_batch.Count / 4 * 6), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(p_batch.First / 4 * 6 * sizeof(uint32_t)));
    Count(p_batch.Count / 2);
}

}
