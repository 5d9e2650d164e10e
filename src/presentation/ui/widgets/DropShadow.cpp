/*
 * Builds the graphic a second time with blur, turns that copy into a shifted silhouette in one
 * colour, and appends the original mesh after it, so that the original is drawn on top.
 */
#include "presentation/ui/widgets/DropShadow.h"

#include "core/views/Listed.h"

namespace Drovix::UI::Effects {

using namespace Engine;

void DropShadow::ModifyMesh(UiMesh& p_mesh, AGraphic& p_graphic, const Brush& p_brush) {
    const auto& [color, distance, blur, scale] = Get();
    UiMesh both;
    p_graphic.Build(both, {p_brush.Area, p_brush.Scale, Clamp(blur, 0, 5)});
    for (UiVertex& vertex : both.Vertices) {
        vertex.Position.X = vertex.Position.X * scale + distance.X;
        vertex.Position.Y = vertex.Position.Y * scale + distance.Y;
        // The graphic's own alpha counts too: 0.5 on a half transparent fill gives 0.25.
        vertex.Fill = vertex.Edge = Color32::From({color.R, color.G, color.B, color.A * vertex.Fill.ToColor().A});
        if (vertex.Paint == EPaint::Sprite) vertex.Paint = EPaint::Silhouette;
    }
    both.Append(p_mesh);
    p_mesh = std::move(both);
}

}

LISTED(UI::Effects::DropShadow)
