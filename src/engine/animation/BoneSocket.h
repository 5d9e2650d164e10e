#pragma once
#include <string>

#include "engine/Fields.h"
#include "engine/Object.h"

namespace Drovix::Engine {

struct BoneSocketSettings {
    std::string Bone;
};
FIELDS(BoneSocketSettings, Bone)

/// Bones are made when their mesh has come, so content can't put anything below them. An object with this moves there
/// as soon as it can, with its local pose: below that bone of the nearest SkinnedMeshRenderer above it.
class BoneSocket final : public ComponentWith<BoneSocketSettings> {
public:
    using ComponentWith::ComponentWith;

private:
    void OnUpdate() override;
};

}
