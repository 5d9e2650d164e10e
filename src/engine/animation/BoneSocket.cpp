/*
 * Hangs an object below a named bone of the figure above it. OnUpdate tries again in every update
 * until the mesh is there, then disables the component, whether the bone was found or not.
 */
#include "engine/animation/BoneSocket.h"

#include "engine/Log.h"
#include "engine/animation/Animator.h"
#include "engine/render/MeshRenderers.h"

namespace Drovix::Engine {

void BoneSocket::OnUpdate() {
    // Searching for a bone would load the model, and a server never needs it.
    if (IsHidden(Owner().Scene())) return SetEnabled(false);
    auto* figure = Owner().Parent() ? Owner().Parent()->FindAbove<SkinnedMeshRenderer>() : nullptr;
    if (figure && !figure->GetMesh()) return;
    SetEnabled(false);
    if (Object* bone = figure ? figure->FindBone(Get().Bone) : nullptr) {
        Owner().SetParent(bone, EParentingMode::KeepLocalValues);
        // Otherwise distant steps would move only the meshes, and this object would stay behind
        // with its bone.
        if (auto* animator = bone->FindAbove<Animator>()) animator->LeavesJoints = false;
    } else {
        WriteLog(ELogLevel::Error, Owner().Name() + ": no figure above it has a bone \"" + Get().Bone + "\"");
    }
}

}
