/*
 * Collects quads and groups neighbours with the same texture into runs. A run stores just its end
 * and begins where the one before it ends, so vertices and runs must grow together.
 */
#include "engine/ui/drawing/UiMesh.h"

namespace Drovix::Engine {

std::span<UiVertex, 4> UiMesh::AddQuad(const Rect& p_area, const Rect& p_uv, const UiVertex& p_like,
                                       const std::shared_ptr<Texture>& p_map) {
    for (const Vector2 corner : {Vector2{0, 0}, {0, 1}, {1, 1}, {1, 0}}) {
        UiVertex& vertex = Vertices.emplace_back(p_like);
        vertex.FromCenter = {p_area.X + p_area.Width * corner.X, p_area.Y + p_area.Height * corner.Y};
        vertex.Position = {vertex.FromCenter.X, vertex.FromCenter.Y, 0};
        vertex.Uv = {p_uv.X + p_uv.Width * corner.X, p_uv.Y + p_uv.Height * corner.Y};
    }
    if (Runs.empty() || Runs.back().Map != p_map) Runs.push_back({p_map});
    Runs.back().End = Vertices.size();
    return std::span(Vertices).last<4>();
}

void UiMesh::Append(const UiMesh& p_other) {
    // The ends are shifted by the vertices already here, so this must come before the insertion: 8
    // present and an end of 4 give 12.
    for (const Run& run : p_other.Runs) Runs.push_back({run.Map, Vertices.size() + run.End});
    Vertices.insert(Vertices.end(), p_other.Vertices.begin(), p_other.Vertices.end());
}

}
