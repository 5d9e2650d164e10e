/*
 * Recolours and retextures the renderers of body pieces. A Colorable looks its materials up anew
 * for each call, while a ColorableCollection remembers the last colour and texture and passes them
 * to the pieces that still exist.
 */
#include "presentation/avatars/Colorable.h"

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/views/Listed.h"
#include "engine/render/MeshRenderers.h"
#include "engine/ui/Authored.h"

namespace Drovix::Avatars {

using Engine::AMeshRenderer;

std::vector<Engine::Material*> Colorable::Materials() {
    std::vector<AMeshRenderer*> renderers;
    for (const std::string& name : Get().Renderers) renderers.push_back(FindPart<AMeshRenderer>(Owner(), name));
    // This is only for an empty list of names. Names that aren't found give null entries, which
    // the loop below skips without a fallback.
    if (renderers.empty()) renderers.push_back(Owner().FindBelow<AMeshRenderer>());
    std::vector<Engine::Material*> materials;
    for (AMeshRenderer* renderer : renderers) {
        if (!renderer) continue;
        // Without a mesh, 0 is the only valid id.
        const size_t count = renderer->GetMesh() ? renderer->GetMesh()->SubMeshes.size() : 1;
        for (const int32_t id : Get().MaterialId.empty() ? std::vector{0} : Get().MaterialId) {
            // The cast turns a negative id into a huge number, so -1 fails this test too.
            if (static_cast<size_t>(id) < count)
                materials.push_back(&renderer->OwnMaterial(id));
            else
                JDebug::LogError(
                    Format("Invalid materialId on %s (id=%d, materials=%zu)", Owner().Name().c_str(), id, count));
        }
    }
    return materials;
}

void Colorable::SetColor(Color p_color) {
    for (Engine::Material* material : Materials()) material->SetColor(Get().ColorPropertyName, p_color);
}

void Colorable::SetTexture(const std::shared_ptr<Engine::Texture>& p_texture) {
    for (Engine::Material* material : Materials()) material->SetTexture(Get().TexturePropertyName, p_texture);
}

void ColorableCollection::Add(Colorable& p_colorable) {
    m_colorables.emplace_back(p_colorable);
    p_colorable.SetColor(m_color);
}

void ColorableCollection::SetColor(Color p_color) {
    // Kept even without pieces, because Add gives it to later ones.
    m_color = p_color;
    for (const auto& colorable : m_colorables)
        if (colorable) colorable->SetColor(m_color);
}

void ColorableCollection::SetTexture(std::shared_ptr<Engine::Texture> p_texture) {
    m_texture = std::move(p_texture);
    for (const auto& colorable : m_colorables)
        if (colorable) colorable->SetTexture(m_texture);
}

}

LISTED(Avatars::Colorable)
