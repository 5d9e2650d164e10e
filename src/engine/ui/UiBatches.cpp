/*
 * Turns the gathered elements into one list of vertices and the batches that draw it. Each update
 * first collects an item for every graphic that may be seen and compares the items and clips with
 * those of the last update; only a difference rebuilds the output. Items are added in the order of
 * drawing, and a run can join only the last batch, so that order is kept.
 */
#include "engine/ui/UiBatches.h"

#include <algorithm>

#include "engine/input/Screen.h"

namespace Drovix::Engine {

bool UiBatches::UpdateScreen() {
    m_shown.GatherScreen();
    return Update(RectAt({}, Screen::Size()));
}

bool UiBatches::Update(const Canvas& p_root) {
    m_shown.Gather(p_root);
    return Update(std::nullopt);
}

// Without p_screen nothing is left out for its position, as for a canvas in the world.
bool UiBatches::Update(const std::optional<Rect>& p_screen) {
    constexpr float REACH = 64;  // how far shadows and text may reach out of their rectangle
    // Parallel to the clips, so that an element's clip index fits both lists.
    m_clipBounds.clear();
    for (const Clip& clip : m_shown.Clips) m_clipBounds.push_back(BoundsOf(clip.Area, clip.Frame));
    std::swap(m_items, m_itemsBefore);
    m_items.clear();
    for (const ShownElement& element : m_shown.Elements) {
        AGraphic* graphic = element.Rect->Parts.Graphic;
        if (!graphic || !graphic->IsEnabled() || element.Alpha <= 0) continue;
        const Matrix& frame = graphic->Owner().WorldMatrix();
        if (p_screen && !BoundsOf(Grown(element.Area, REACH), frame)
                             .Overlaps(element.Clip < 0 ? *p_screen : m_clipBounds[element.Clip]))
            continue;
        // Fetched before the serial is read. Items compare meshes by address, so a mesh refilled
        // in place is noticed only by its serial.
        const UiMesh& mesh = graphic->Mesh({element.Area, element.Scale});
        if (!mesh.Vertices.empty())
            m_items.push_back({graphic, &mesh, graphic->MeshSerial(), frame, element.Alpha, element.Clip});
    }
    // Items hold only the index of their clip, so a mask that moved shows up only in the second
    // comparison.
    if (m_items == m_itemsBefore && Clips == m_shown.Clips) return false;
    Clips = m_shown.Clips;
    Vertices.clear();
    Batches.clear();
    for (const Item& item : m_items) Add(item);
    return true;
}

static Rect UvBoundsOf(std::span<const UiVertex> p_vertices) {
    // Needs at least one vertex, which starts both bounds.
    Vector2 low = p_vertices[0].Uv, high = low;
    for (const UiVertex& vertex : p_vertices) {
        low = {std::min(low.X, vertex.Uv.X), std::min(low.Y, vertex.Uv.Y)};
        high = {std::max(high.X, vertex.Uv.X), std::max(high.Y, vertex.Uv.Y)};
    }
    return RectAt(low, high - low);
}

void UiBatches::Add(const Item& p_item) {
    const std::shared_ptr<Material>& look = p_item.Graphic->GetMaterial();
    const size_t base = Vertices.size();
    size_t first = 0;
    for (const UiMesh::Run& run : p_item.Mesh->Runs) {
        const Batch* last = Batches.empty() ? nullptr : &Batches.back();
        // A material gets a batch for each run, and nothing joins it afterwards. Otherwise only
        // another clip or a second map splits: runs with map A, no map, A and B give two batches,
        // the first with three runs.
        if (!last || look || last->Look || last->Clip != p_item.Clip || (run.Map && last->Map && run.Map != last->Map))
            Batches.push_back({.Look = look, .Clip = p_item.Clip, .First = base + first});
        // Taken only now, because the push may have moved the batches.
        Batch& batch = Batches.back();
        if (run.Map && !batch.Map) batch.Map = run.Map;
        if (look) batch.Uv = UvBoundsOf(std::span(p_item.Mesh->Vertices).subspan(first, run.End - first));
        batch.Count += run.End - first;
        first = run.End;
    }
    Vertices.insert(Vertices.end(), p_item.Mesh->Vertices.begin(), p_item.Mesh->Vertices.end());
    for (UiVertex& vertex : std::span(Vertices).subspan(base)) {
        // Positions go to the world here, so elements with different frames can share a batch.
        vertex.Position = p_item.Frame.Point(vertex.Position);
        if (p_item.Alpha >= 1) continue;
        vertex.Fill.A = static_cast<uint8_t>(vertex.Fill.A * p_item.Alpha + 0.5f);
        vertex.Edge.A = static_cast<uint8_t>(vertex.Edge.A * p_item.Alpha + 0.5f);
    }
}

}
