// The base of all drawn components. Main thread only.
#pragma once
#include <memory>
#include <span>
#include <vector>

#include "engine/render/Enlisted.h"
#include "engine/render/Material.h"

namespace Drovix::Engine {

class DrawList;

/// A renderer is seen while it is enabled, by cameras whose mask has the layer of its object.
class Renderer : public Enlisted<Renderer> {
public:
    /// The material of a sub-mesh. Other renderers may share it.
    const std::shared_ptr<Material>& SharedMaterial(size_t p_index = 0);
    void SetMaterial(std::shared_ptr<Material> p_material, size_t p_index = 0);
    /// A copy of the material for this renderer alone, made at the first call. The renderer then costs a draw call of
    /// its own.
    Material& OwnMaterial(size_t p_index = 0);

    /// The first materials, for a draw list. Valid until the next call.
    std::span<const Material* const> Looks(size_t p_count);

    /// Adds what the renderer shows. Called for each camera and for the shadows, but never without a device.
    virtual void AddTo(DrawList& p_list) = 0;

protected:
    /// The material that the settings or the mesh name. Null while that isn't known yet.
    virtual std::shared_ptr<Material> AuthoredMaterial(size_t /*p_index*/) { return nullptr; }
    /// Called when the settings have changed. Materials that were set or copied stay.
    void ForgetAuthoredMaterials();

private:
    enum class EOrigin : uint8_t { Authored, Set, Copied };
    struct Slot {
        std::shared_ptr<Material> Value;
        EOrigin Origin = EOrigin::Authored;
    };
    Slot& SlotAt(size_t p_index);

    std::vector<Slot> m_materials;
    std::vector<const Material*> m_looks;  // keeps its memory
};

/// A renderer whose settings are a TSettings.
template <class TSettings, class TBase = Renderer>
class RendererWith : public ComponentWith<TSettings, TBase> {
public:
    using ComponentWith<TSettings, TBase>::ComponentWith;

    /// renderer.Change([](auto& p_settings) { p_settings.Tint = red; })
    void Change(auto&& p_edit) {
        TSettings settings = this->Get();
        p_edit(settings);
        this->Set(std::move(settings));
    }
};

}
