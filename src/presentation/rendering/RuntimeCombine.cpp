/*
 * Gathers the enabled mesh renderers below its object once, at the start, and draws them through
 * one InstancesRenderer for each layer. Parts are grouped by layer first and then by look, and
 * each becomes an instance with its own matrix and tint. The parts remain in the scene with their
 * renderers switched off, so moving one later changes nothing on the screen.
 */
#include <algorithm>

#include "core/views/Listed.h"
#include "engine/render/Instances.h"

namespace Drovix::Rendering::BatchProcessor {

using namespace Engine;

/// For scenery whose parts never move or hide. Equal parts become instances of one renderer. Instances that are out of
/// sight are then left out in groups, not one by one.
class RuntimeCombine final : public Component {
    static bool AreAlike(const MeshRendererSettings& p_one, const MeshRendererSettings& p_other) {
        // The tint is left out on purpose: it is stored with each instance, so parts that differ
        // only in tint share a group.
        return p_one.Model == p_other.Model && p_one.Mesh == p_other.Mesh && p_one.Materials == p_other.Materials &&
               p_one.CastsShadows == p_other.CastsShadows && p_one.MaxDistance == p_other.MaxDistance;
    }

    void OnStart() override {
        std::map<int32_t, std::vector<MeshGroup>> layers;
        // Instances are stored relative to the owner, since the combined object is its child. With
        // an owner at x = 10 and no rotation or scale, a part at x = 12 is stored at x = 2.
        const Matrix toOwn = Owner().WorldMatrix().Inverse();
        for (MeshRenderer* part : Owner().FindAllBelow<MeshRenderer>()) {
            if (!part->IsEnabled()) continue;
            std::vector<MeshGroup>& groups = layers[part->Owner().Layer()];
            auto group =
                std::ranges::find_if(groups, [&](const MeshGroup& p_one) { return AreAlike(p_one.Look, part->Get()); });
            if (group == groups.end()) group = groups.insert(group, MeshGroup{part->Get(), {}});
            group->Instances.push_back({toOwn * part->Owner().WorldMatrix(), part->Get().Tint});
            part->SetEnabled(false);
        }
        for (auto& [layer, groups] : layers) {
            // Sorting must come before the groups move into the shared vector, which is const.
            for (MeshGroup& group : groups) group.Sort();
            Object& combined = Object::Create("Combined");
            combined.SetParent(&Owner(), EParentingMode::Reset);
            combined.SetLayer(layer);
            combined.Add<InstancesRenderer>(
                InstancesSettings{std::make_shared<const std::vector<MeshGroup>>(std::move(groups))});
        }
    }
};

}

LISTED(Rendering::BatchProcessor::RuntimeCombine)
