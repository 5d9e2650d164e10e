#pragma once
#include <string>

#include "engine/Fields.h"
#include "engine/Object.h"

namespace Drovix::Engine {

struct BoneSocketSettings {
    std::string Bone;
};
FIELDS(BoneSocketSettings, Bone)

/// Bones are created when their mesh is loaded, so content can't put objects below them. An object with this component
/// moves below a bone as soon as the bone exists, and keeps its local pose. The bone belongs to the nearest
/// SkinnedMeshRenderer above the object.
class BoneSocket final : public ComponentWith<BoneSocketSettings> {
public:
    using ComponentWith::ComponentWith;

private:
    void OnUpdate() override;
};

}
