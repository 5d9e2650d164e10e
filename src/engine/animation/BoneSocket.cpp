#include "engine/animation/BoneSocket.h"

#include "engine/Log.h"
#include "engine/render/MeshRenderers.h"

namespace Drovix::Engine {

void BoneSocket::OnUpdate() {
    // Asking for a bone would load the model, which a server never needs.
    if (IsHidden(Owner().Scene())) return SetEnabled(false);
    auto* figure = Owner().Parent() ? Owner().Parent()->FindAbove<SkinnedMeshRenderer>() : nullptr;
    if (figure && !figure->GetMesh()) return;
    SetEnabled(false);
    if (Object* bone = figure ? figure->FindBone(Get().Bone) : nullptr)
        Owner().SetParent(bone, EParentingMode::KeepLocalValues);
    else
        WriteLog(ELogLevel::Error, Owner().Name() + ": no figure above it has a bone \"" + Get().Bone + "\"");
}

}
