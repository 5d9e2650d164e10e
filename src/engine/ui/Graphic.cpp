#include "engine/ui/Graphic.h"

#include "engine/ui/Stamps.h"

namespace Drovix::Engine {

void AGraphic::SetAlpha(float p_alpha) {
    Color color = GetColor();
    color.A = p_alpha;
    SetColor(color);
}

void AGraphic::SetMaterial(std::shared_ptr<Material> p_material) {
    if (std::exchange(m_material, p_material) != p_material) m_isDirty = true;
}

void AGraphic::SetLayoutDirty() {
    m_isDirty = true;
    if (auto* rect = Owner().Find<RectTransform>()) ReviseLayout(*rect);
}

const UiMesh& AGraphic::Mesh(const Brush& p_brush) {
    static uint64_t lastSerial = 0;
    if (!m_isDirty && p_brush == m_brush) return m_mesh;
    m_isDirty = false;  // before Build: an image that waits for its picture sets this again
    m_brush = p_brush;
    m_serial = ++lastSerial;
    m_mesh.Vertices.clear();
    // The pages of the atlas must live until the new mesh holds them.
    const auto before = std::exchange(m_mesh.Runs, {});
    Build(m_mesh, p_brush);
    for (AMeshEffect* effect : Owner().FindAll<AMeshEffect>())
        if (effect->IsEnabled() && !m_mesh.Vertices.empty()) effect->ModifyMesh(m_mesh, *this, p_brush);
    return m_mesh;
}

void AMeshEffect::SetDirty() {
    if (auto* graphic = Owner().Find<AGraphic>()) graphic->SetVerticesDirty();
}

}
