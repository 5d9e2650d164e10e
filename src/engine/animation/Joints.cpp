#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/animation/Playback.h"
#include "engine/render/MeshRenderers.h"

namespace Drovix::Engine {
namespace {

constexpr JointPose NOTHING{.Turn = {}, .Scale = {}};

/// Objects with an animator of their own, such as a held weapon, also have joints of their own, so they are skipped.
Object* FindJoint(const Object& p_above, std::string_view p_name) {
    for (Object* child : p_above.Children()) {
        if (child->Name() == p_name) return child;
        if (child->Find<Animator>()) continue;
        if (Object* found = FindJoint(*child, p_name)) return found;
    }
    return nullptr;
}

bool MakeBones(std::span<SkinnedMeshRenderer* const> p_skins) {
    bool areAllThere = true;
    for (SkinnedMeshRenderer* renderer : p_skins) {
        renderer->Bones();
        areAllThere &= renderer->GetMesh() || !renderer->Get().Model;
    }
    return areAllThere;
}

JointPose Mixed(const JointPose& p_one, float p_ofOne, const JointPose& p_other, float p_ofOther) {
    return {WeightedSum(p_one.Turn, p_ofOne, p_other.Turn, p_ofOther), p_one.Move * p_ofOne + p_other.Move * p_ofOther,
            p_one.Scale * p_ofOne + p_other.Scale * p_ofOther};
}

JointPose OnTop(const JointPose& p_below, const JointPose& p_above) {
    return {p_below.Turn * p_above.Turn, p_below.Move + p_above.Move, Scale(p_below.Scale, p_above.Scale)};
}

}

int32_t Joints::NumberOf(Object& p_root, const std::string& p_name) {
    const auto [known, isNew] = m_numbers.try_emplace(p_name, -1);
    Object* target = isNew ? FindJoint(p_root, p_name) : nullptr;
    if (target) {
        known->second = static_cast<int32_t>(m_joints.size());
        m_joints.push_back({target, {target->LocalRotation(), target->LocalPosition(), target->LocalScale()}});
    }
    return known->second;
}

bool Joints::Bind(Object& p_root, const AnimatorController& p_controller, const Clips& p_clips) {
    const auto skins = p_root.FindAllBelow<SkinnedMeshRenderer>(ESearch::All);
    if (!MakeBones(skins)) return false;
    PutToRest();
    *this = {};
    m_skins.assign(skins.begin(), skins.end());
    for (const auto& clip : p_clips) {
        std::vector<int32_t>& joints = m_tracks.emplace_back();
        for (const AnimationClip::Track& track : clip->Tracks) joints.push_back(NumberOf(p_root, track.Joint));
    }
    for (const AnimatorController::Layer& layer : p_controller.Layers) {
        std::vector<bool>& mask = m_masks.emplace_back(m_joints.size(), layer.Mask.empty());
        for (const std::string& name : layer.Mask)
            if (const Object* top = FindJoint(p_root, name))
                for (size_t i = 0; i < m_joints.size(); ++i) mask[i] = mask[i] || m_joints[i].Target->IsBelow(*top);
    }
    return true;
}

void Joints::Pose(const AnimatorController& p_controller, std::span<const LayerPlayback> p_layers,
                  const Clips& p_clips) {
    s_mixes.assign(m_joints.size(), {});
    for (size_t layer = 0; layer < p_layers.size(); ++layer) {
        if (p_layers[layer].Played().empty()) continue;
        for (const PlayedClip& played : p_layers[layer].Played()) {
            const std::vector<AnimationClip::Track>& tracks = p_clips[played.Clip]->Tracks;
            for (size_t track = 0; track < tracks.size(); ++track) {
                const int32_t number = m_tracks[played.Clip][track];
                if (number < 0 || !m_masks[layer][number]) continue;
                Mix& mix = s_mixes[number];
                mix.Sum = Mixed(mix.Weight > 0 ? mix.Sum : NOTHING, 1, tracks[track].At(played.Share), played.Weight);
                mix.Weight += played.Weight;
            }
        }
        AddLayer(p_controller.Layers[layer].IsAdditive);
    }
    Write();
}

/// The layers below stay visible where the clips of this layer don't move a joint.
void Joints::AddLayer(bool p_isAdditive) {
    for (Mix& mix : s_mixes) {
        if (mix.Weight == 0) continue;
        JointPose pose = Mixed(p_isAdditive ? JointPose() : mix.Now, 1 - mix.Weight, mix.Sum, 1);
        pose.Turn = pose.Turn.Normalized();
        mix.Now = p_isAdditive ? OnTop(mix.Now, pose) : pose;
        mix.Weight = 0;
    }
}

bool Joints::AreOutOfSight() const {
    return !m_skins.empty() && std::ranges::none_of(m_skins, [](const Ref<SkinnedMeshRenderer>& p_skin) {
        return p_skin && p_skin->WasInPicture();
    });
}

void Joints::PutToRest() {
    s_mixes.assign(m_joints.size(), {});
    Write();
}

void Joints::Write() const {
    for (size_t i = 0; i < m_joints.size(); ++i) {
        Object* target = m_joints[i].Target.Get();
        if (!target) continue;
        const JointPose pose = OnTop(m_joints[i].Rest, s_mixes[i].Now);
        target->SetLocalRotation(pose.Turn);
        target->SetLocalPosition(pose.Move);
        target->SetLocalScale(pose.Scale);
    }
    for (const Ref<SkinnedMeshRenderer>& skin : m_skins)
        if (skin) skin->NoteBonesPosed();
}

}
