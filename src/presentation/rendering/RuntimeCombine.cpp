#include <algorithm>

#include "core/views/Listed.h"
#include "engine/render/MeshRenderers.h"

namespace Drovix::Rendering::BatchProcessor {

using namespace Engine;

/// For scenery whose parts never move or hide. Equal parts become instances of one renderer. Instances that are out of
/// sight are then left out in groups, not one by one.
class RuntimeCombine final : public Component {
    struct Batch {
        const MeshRenderer* Like;
        std::vector<MeshInstance> Instances{};
    };

    static bool AreAlike(const MeshRenderer& p_one, const MeshRenderer& p_other) {
        const MeshRendererSettings &one = p_one.Get(), &other = p_other.Get();
        return one.Model == other.Model && one.Mesh == other.Mesh && one.Materials == other.Materials &&
               one.CastsShadows == other.CastsShadows && one.MaxDistance == other.MaxDistance &&
               p_one.Owner().Layer() == p_other.Owner().Layer();
    }

    void OnStart() override {
        std::vector<Batch> batches;
        const Matrix toOwn = Owner().WorldMatrix().Inverse();
        for (MeshRenderer* part : Owner().FindAllBelow<MeshRenderer>()) {
            if (!part->IsEnabled()) continue;
            auto batch =
                std::ranges::find_if(batches, [&](const Batch& p_one) { return AreAlike(*p_one.Like, *part); });
            if (batch == batches.end()) batch = batches.insert(batch, {part});
            batch->Instances.push_back({toOwn * part->Owner().WorldMatrix(), part->Get().Tint});
            part->SetEnabled(false);
        }
        for (auto& [like, instances] : batches) {
            Object& combined = Object::Create("Combined");
            combined.SetParent(&Owner(), EParentingMode::Reset);
            combined.SetLayer(like->Owner().Layer());
            combined.Add<InstancesRenderer>(like->Get()).SetInstances(std::move(instances));
        }
    }
};

}

LISTED(Rendering::BatchProcessor::RuntimeCombine)
