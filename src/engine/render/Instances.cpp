/*
 * Draws groups of still instances, culled in steps from coarse to fine. OnSet makes one kind for
 * each group, Place puts its instances into the world once the model is there and cuts them into
 * clusters, and MakeCells gathers the clusters of all kinds by square. AddTo tests the whole, then
 * cells, then clusters, and hands the draw list the instances that are left, with their spheres.
 * The placing is kept between lists and done anew when the settings or the object's matrix change.
 */
#include "engine/render/Instances.h"

#include <algorithm>
#include <map>

namespace Drovix::Engine {

// Takes the place within the object, so moving the object changes no cell. Floor keeps both sides
// of zero apart: X = -5 is in column -1, X = 5 in column 0.
static std::pair<float, float> CellOf(const MeshInstance& p_instance) {
    constexpr float SIDE = 16;
    return {std::floor(p_instance.Pose.Position.X / SIDE), std::floor(p_instance.Pose.Position.Z / SIDE)};
}

void MeshGroup::Sort() { std::ranges::stable_sort(Instances, {}, CellOf); }

/// A sphere around all these spheres.
static Sphere Around(std::span<const Sphere> p_parts) {
    Sphere all;
    for (const Sphere& part : p_parts) all.Center += part.Center / static_cast<float>(p_parts.size());
    for (const Sphere& part : p_parts)
        all.Radius = std::max(all.Radius, Distance(all.Center, part.Center) + part.Radius);
    return all;
}

void InstancesRenderer::OnSet() {
    m_isPlaced = false;
    m_kinds.clear();
    if (!Get().Groups) return;
    for (const MeshGroup& group : *Get().Groups) {
        m_kinds.emplace_back().Group = &group;
        m_kinds.back().Model.Set(group.Look.Model, group.Look.Mesh);
    }
}

/// Models are loaded one after the other, so this is called until all of them are there.
void InstancesRenderer::Place() {
    if (const Matrix& at = Owner().WorldMatrix(); m_placedAt != at) {
        m_placedAt = at;
        // An empty view marks a kind that has to be placed again.
        for (Kind& kind : m_kinds) kind.InWorld = {};
    }
    m_isPlaced = true;
    for (Kind& kind : m_kinds) {
        const RenderMesh* mesh = kind.Model.Get().get();
        if (mesh && kind.InWorld.empty()) Place(kind, *mesh);
        m_isPlaced &= mesh != nullptr;
    }
    MakeCells();
}

void InstancesRenderer::MakeCells() {
    std::map<std::pair<float, float>, std::vector<Cluster*>> cells;
    for (Kind& kind : m_kinds)
        for (Cluster& cluster : kind.Clusters) cells[CellOf(kind.Group->Instances[cluster.First])].push_back(&cluster);
    m_cells.clear();
    std::vector<Sphere> reaches, all;
    for (const auto& [place, clusters] : cells) {
        reaches.clear();
        for (Cluster* cluster : clusters) {
            // The cell itself is added after this loop, so its index is the present size.
            cluster->Cell = m_cells.size();
            reaches.push_back(cluster->Reach);
        }
        m_cells.push_back({Around(reaches)});
        all.push_back(m_cells.back().Reach);
    }
    m_reach = Around(all);
}

void InstancesRenderer::Place(Kind& p_kind, const RenderMesh& p_mesh) const {
    const std::vector<MeshInstance>& own = p_kind.Group->Instances;
    p_kind.InWorld = own;
    // With the identity matrix, InWorld views the group's own list. Otherwise it views Moved,
    // which must then stay as it is.
    if (m_placedAt != Matrix()) {
        p_kind.Moved.clear();
        for (const auto& [pose, tint] : own) p_kind.Moved.push_back({m_placedAt * pose, tint});
        p_kind.InWorld = p_kind.Moved;
    }
    p_kind.Looks.clear();
    for (size_t i = 0; i < p_mesh.SubMeshes.size(); ++i)
        p_kind.Looks.push_back(NamedMaterial(p_kind.Group->Look, p_mesh, i).get());
    p_kind.Reaches.clear();
    for (const MeshInstance& instance : p_kind.InWorld)
        p_kind.Reaches.push_back(Sphere::Around(p_mesh.Box, instance.Pose));
    p_kind.Clusters.clear();
    // A cluster is a run of instances in one cell: cells A, A, B give a cluster of 2 and one of 1.
    // Unsorted instances only make more and smaller clusters.
    for (size_t first = 0, end = 0; first < own.size(); first = end) {
        do ++end;
        while (end < own.size() && CellOf(own[end]) == CellOf(own[first]));
        const auto reaches = std::span(p_kind.Reaches).subspan(first, end - first);
        p_kind.Clusters.push_back({Around(reaches), first, end - first});
    }
}

void InstancesRenderer::AddTo(DrawList& p_list) {
    if (!m_isPlaced || m_placedAt != Owner().WorldMatrix()) Place();
    if (!p_list.Sees(m_reach)) return;
    // These answers hold for this list only. MaxDistance differs between kinds, so it is tested
    // with the clusters.
    for (Cell& cell : m_cells) cell.IsSeen = p_list.Sees(cell.Reach);
    for (Kind& kind : m_kinds) {
        const MeshRendererSettings& look = kind.Group->Look;
        const RenderMesh* mesh = kind.Model.Get().get();
        if (!mesh || !IsFor(p_list, look, *mesh)) continue;
        for (const auto& [reach, first, count, cell] : kind.Clusters)
            if (m_cells[cell].IsSeen && p_list.Sees(reach, look.MaxDistance))
                p_list.AddMeshes(kind.Looks, *mesh, kind.InWorld.subspan(first, count),
                                 std::span(kind.Reaches).subspan(first, count), look.MaxDistance);
    }
}

}
