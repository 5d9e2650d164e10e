/*
 * Builds one mesh from a body and its clothes on a worker thread. The constructor collects shapes,
 * bone numbers, materials and dyes; Start queues the object, and the worker runs Merge. Once
 * IsDone returns true, ShowOn hands the result to the renderer, or throws the worker's exception.
 * Sub-meshes are appended in a fixed order, the body's first and then those of the items, and
 * materials and dyes rely on it.
 */
#include "presentation/avatars/MergedMesh.h"

#include <algorithm>
#include <functional>

#include "core/base/JDebug.h"
#include "core/loop/Turns.h"
#include "core/threads/IOThreadPool.h"

namespace Drovix::Avatars {

using Engine::RenderMesh;

// The last entry with the key wins, and a key without an entry gives 0. A weight of 3 becomes 1,
// and one that isn't finite becomes 0.
float AvatarUtility::WeightOf(std::string_view p_key, std::span<const Custo::Deformation> p_deformations) {
    float weight = 0;
    // A value may come from another player: with a huge weight, that player's body would fill everybody's screen.
    for (const Custo::Deformation& deformation : p_deformations)
        if (View(deformation.Key) == p_key)
            weight = std::isfinite(deformation.Value) ? Clamp(deformation.Value, 0, 1) : 0;
    return weight;
}

namespace {

const std::shared_ptr<Engine::Material>& ClothingMaterial() {
    static const auto material = Engine::Material::Named("AvatarClothing");
    return material;
}

// Drops everything up to the first point: "Body.Big Nose" becomes "Big_Nose".
std::string KeyOf(std::string_view p_blendShape) {
    const size_t point = p_blendShape.find('.');
    std::string key(p_blendShape.substr(point == p_blendShape.npos ? 0 : point + 1));
    std::ranges::replace(key, ' ', '_');
    return key;
}

bool IsValidToMerge(const Mergeable& p_item) {
    if (!p_item.Mesh) return false;
    const bool hasBones = !p_item.Mesh->Bones.empty() && !p_item.Mesh->Skin.empty();
    if (!hasBones) JDebug::Log("No bones serialized on " + p_item.Name + ".");
    return hasBones;
}

void Apply(const Engine::BlendShape& p_shape, float p_weight, std::span<Engine::Vertex> p_vertices) {
    for (size_t i = 0; i < p_vertices.size(); ++i) p_vertices[i].Position += p_shape.Offsets[i] * p_weight;
}

/// From afar, the simple figure is drawn. So nobody would ever see the coarsest triangles.
bool IsNeeded(const Engine::CoarseTriangles& p_triangles) { return p_triangles.Error <= 2 * SIMPLE_ERROR; }

// Must count by the same rule by which AppendTriangles copies, or the reservation in Merge no
// longer fits.
size_t CountNeededIndices(const RenderMesh& p_part) {
    size_t count = 0;
    for (const Engine::SubMesh& part : p_part.SubMeshes) {
        count += part.IndexCount;
        for (const Engine::CoarseTriangles& coarse : part.Coarser) count += IsNeeded(coarse) ? coarse.IndexCount : 0;
    }
    return count;
}

void AppendTriangles(const RenderMesh& p_part, uint32_t p_firstVertex, RenderMesh& p_merged) {
    const auto append = [&](uint32_t& p_firstIndex, uint32_t p_count) {
        const auto triangles = std::span(p_part.Indices).subspan(p_firstIndex, p_count);
        // The parameter refers to the copied sub-mesh, so this moves its range to the new place in
        // the merged list. The indices shift too: 5 becomes 1005 when the part's vertices start at
        // 1000.
        p_firstIndex = static_cast<uint32_t>(p_merged.Indices.size());
        p_merged.Indices.resize(p_firstIndex + p_count);
        std::ranges::transform(triangles, p_merged.Indices.begin() + p_firstIndex,
                               [&](uint32_t p_index) { return p_index + p_firstVertex; });
    };
    for (Engine::SubMesh part : p_part.SubMeshes) {
        append(part.FirstIndex, part.IndexCount);
        std::erase_if(part.Coarser, std::not_fn(IsNeeded));
        for (Engine::CoarseTriangles& coarse : part.Coarser) append(coarse.FirstIndex, coarse.IndexCount);
        p_merged.SubMeshes.push_back(std::move(part));
    }
}

}

Merging::Merging(Engine::SkinnedMeshRenderer& p_body, const Skeleton& p_skeleton, std::span<const Mergeable> p_items,
                 std::span<const Custo::Deformation> p_deformations)
    : m_body(p_body.GetMesh()) {
    if (!m_body || m_body->Skin.empty()) return;
    if (const auto& skin = p_body.SharedMaterial()) m_covered.emplace(*skin);
    for (const Engine::BlendShape& shape : m_body->BlendShapes) {
        std::string key = KeyOf(shape.Name);
        if (const float weight = AvatarUtility::WeightOf(key, p_deformations); weight != 0)
            m_shapes.push_back({&shape, std::move(key), weight});
    }
    for (const Mergeable& item : p_items) {
        if (!IsValidToMerge(item)) continue;
        std::vector<uint8_t>& bones = m_items.emplace_back(Part{item.Mesh}).Bones;
        // Translates the item's own bone numbers into those of the skeleton. A negative index
        // becomes bone 0.
        for (const Engine::Bone& bone : item.Mesh->Bones)
            bones.push_back(static_cast<uint8_t>(std::max(p_skeleton.GetBoneIndex(bone.Name), 0)));
        // One entry for each sub-mesh, so that entry i belongs to the sub-mesh i places after the
        // body's last one, counted from 0 at the first item. TakeDyes and ShowOn depend on this.
        m_materials.resize(m_materials.size() + item.Mesh->SubMeshes.size(), item.Material);
    }
    // This changes the materials, so it stays out of Work, which runs on another thread.
    m_dyes = TakeDyes(m_materials, *ClothingMaterial());
}

/// The triangles of the skin that the clothes don't cover. Coarser ones reach from a bare ankle to a covered knee, and
/// so would show through the clothes.
Engine::CoarseTriangles Merging::AppendBareSkin() {
    constexpr float ERROR = 0.02f;
    std::vector<uint32_t>& indices = m_merged.Indices;
    const auto [first, count] = std::pair(m_merged.SubMeshes.front().FirstIndex, m_merged.SubMeshes.front().IndexCount);
    const auto begin = static_cast<uint32_t>(indices.size());
    const auto isCovered = [&](uint32_t p_vertex) { return m_covered->At(m_merged.Vertices[p_vertex].Position) >= 1; };
    // One bare corner is enough to keep a triangle, so no gap opens at the edge of the clothes.
    // The loop uses numbers instead of iterators, because push_back may move the list.
    for (uint32_t i = first; i < first + count; i += 3)
        if (!isCovered(indices[i]) || !isCovered(indices[i + 1]) || !isCovered(indices[i + 2]))
            for (uint32_t corner = i; corner < i + 3; ++corner) indices.push_back(indices[corner]);
    return {begin, static_cast<uint32_t>(indices.size()) - begin, ERROR};
}

void Merging::Append(const Part& p_item) {
    const RenderMesh& mesh = *p_item.Mesh;
    const auto firstVertex = static_cast<uint32_t>(m_merged.Vertices.size());
    m_merged.Skin.insert(m_merged.Skin.end(), mesh.Skin.begin(), mesh.Skin.end());
    // A skin entry names bones by their number in the item: with Bones {0, 7, 3}, a 1 becomes 7.
    for (Engine::VertexSkin& skin : std::span(m_merged.Skin).subspan(firstVertex))
        for (uint8_t& bone : skin.Bones) bone = p_item.Bones[bone];
    AppendTriangles(mesh, firstVertex, m_merged);
    m_merged.Vertices.insert(m_merged.Vertices.end(), mesh.Vertices.begin(), mesh.Vertices.end());
    for (const auto& [ofBody, key, weight] : m_shapes) {
        // The name of the item's shape only has to contain the key, and the first match counts. It
        // gets the body's weight, so the clothes change along with the body.
        const auto own = std::ranges::find_if(mesh.BlendShapes, [&](const Engine::BlendShape& p_own) {
            return p_own.Name.find(key) != std::string::npos;
        });
        if (own != mesh.BlendShapes.end()) Apply(*own, weight, std::span(m_merged.Vertices).subspan(firstVertex));
    }
}

void Merging::Merge() {
    if (!m_body || m_body->Skin.empty()) return;
    size_t vertices = m_body->Vertices.size(), indices = CountNeededIndices(*m_body);
    if (m_covered) indices += m_body->SubMeshes.front().IndexCount;  // for the bare skin
    for (const Part& item : m_items) {
        vertices += item.Mesh->Vertices.size();
        indices += CountNeededIndices(*item.Mesh);
    }
    m_merged = {.Bones = m_body->Bones, .CastsShadows = m_body->CastsShadows};
    m_merged.Vertices.reserve(vertices);
    m_merged.Skin.reserve(vertices);
    m_merged.Indices.reserve(indices);
    m_merged.Vertices = m_body->Vertices;
    m_merged.Skin = m_body->Skin;
    AppendTriangles(*m_body, 0, m_merged);
    // The shapes come before the bare skin, which tests the changed positions. The bare skin comes
    // before the items, because JoinClothes leaves only the indices in front of the first item
    // where they are.
    for (const auto& [ofBody, key, weight] : m_shapes) Apply(*ofBody, weight, m_merged.Vertices);
    std::optional<Engine::CoarseTriangles> bareSkin;
    if (m_covered) bareSkin = AppendBareSkin();
    for (const Part& item : m_items) Append(item);
    std::optional<Engine::SubMesh> clothes;
    if (!m_dyes.empty()) clothes = JoinClothes(m_merged, m_dyes);
    m_merged.Finish();
    if (!clothes) return;
    m_pieces.assign(m_merged.SubMeshes.begin(), m_merged.SubMeshes.begin() + std::ssize(m_body->SubMeshes));
    // Only the piece gets the bare skin as its sole coarser level; the sub-mesh in m_merged keeps
    // its own levels.
    if (bareSkin) m_pieces.front().Coarser = {*bareSkin};
    m_pieces.push_back(std::move(*clothes));
}

void Merging::Work() {
    try {
        Merge();
    } catch (...) {
        m_error = std::current_exception();
    }
}

/// One thread keeps up with all avatars that are dressed in a second.
static auto& Workers() {
    static IOThreadPool<std::shared_ptr<Merging>, EmptyOutput> workers(
        [](const std::shared_ptr<Merging>& p_one) {
            p_one->Work();
            return EmptyOutput();
        },
        "avatars", 1);
    return workers;
}

// The queue shares ownership, so the object outlives a caller that lets go of it. It must already
// be held by a shared_ptr.
void Merging::Start() { Workers().AddInput(shared_from_this()); }

bool Merging::IsDone() {
    // This marks whatever has finished, also for other avatars, so one caller's question can end
    // the wait of another.
    for (const auto& done : Workers().GetOuputs()) done->Input->m_isDone = true;
    return m_isDone;
}

static bool IsItsTurn(const Engine::SkinnedMeshRenderer& p_figure, float p_distance) {
    static Turns s_turns(120);
    return s_turns.IsMine(&p_figure, p_distance);
}

void Merging::ShowOn(Engine::SkinnedMeshRenderer& p_body) {
    if (m_error) std::rethrow_exception(m_error);
    if (m_merged.Vertices.empty()) return;
    for (size_t i = 0; i < m_materials.size(); ++i) p_body.SetMaterial(m_materials[i], m_body->SubMeshes.size() + i);
    // The merged mesh has the bone list of the body mesh, so the same objects fit it again in the
    // same order.
    std::vector<Engine::Ref<Engine::Object>> bones(p_body.Bones().begin(), p_body.Bones().end());
    // Moves the result out, so an object can be shown only once.
    p_body.SetMesh(std::make_shared<const RenderMesh>(std::move(m_merged)));
    p_body.SetBones(std::move(bones));
    p_body.SetPieces(std::move(m_pieces), ClothingMaterial());
    p_body.SetSimple({SimpleFigure, ClothingMaterial(), SIMPLE_ERROR, IsItsTurn});
}

}
