/*
 * Keeps a material for each sub-mesh in a slot, with its origin. An empty slot asks
 * AuthoredMaterial when it is first read, and the origin decides what ForgetAuthoredMaterials
 * drops and whether OwnMaterial must still copy.
 */
#include "engine/render/Renderer.h"

namespace Drovix::Engine {

Renderer::Slot& Renderer::SlotAt(size_t p_index) {
    if (p_index >= m_materials.size()) m_materials.resize(p_index + 1);
    return m_materials[p_index];
}

const std::shared_ptr<Material>& Renderer::SharedMaterial(size_t p_index) {
    if (!SlotAt(p_index).Value) {
        std::shared_ptr<Material> authored = AuthoredMaterial(p_index);
        // The default isn't stored, so the next call asks again and finds a material that has
        // become known since.
        if (!authored) return Material::Default();
        SlotAt(p_index) = {std::move(authored)};
    }
    return m_materials[p_index].Value;
}

void Renderer::SetMaterial(std::shared_ptr<Material> p_material, size_t p_index) {
    // Null gives the slot back to the authored material.
    const EOrigin origin = p_material ? EOrigin::Set : EOrigin::Authored;
    SlotAt(p_index) = {std::move(p_material), origin};
}

Material& Renderer::OwnMaterial(size_t p_index) {
    if (SlotAt(p_index).Origin != EOrigin::Copied) {
        std::shared_ptr<Material> copy = SharedMaterial(p_index)->Copy();
        SlotAt(p_index) = {std::move(copy), EOrigin::Copied};
    }
    return *m_materials[p_index].Value;
}

std::span<const Material* const> Renderer::Looks(size_t p_count) {
    m_looks.clear();
    for (size_t i = 0; i < p_count; ++i) m_looks.push_back(SharedMaterial(i).get());
    return m_looks;
}

void Renderer::ForgetAuthoredMaterials() {
    for (Slot& slot : m_materials)
        if (slot.Origin == EOrigin::Authored) slot = {};
}

}
