/*
 * Connects the tracks of clips with the objects below an animated root and poses them. Bind
 * numbers the joints, notes their rest poses and prepares a mask for each layer; Mix then blends
 * the played clips, layer by layer, into one difference from rest for each joint. The result is
 * used in one of two ways: Write sets the transforms of the objects, while PoseMeshes computes
 * bone matrices and hands them straight to the skins. Both read what the last Mix left in s_mixes.
 */
#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/animation/Playback.h"
#include "engine/render/MeshRenderers.h"

namespace Drovix::Engine {
namespace {

// A weighted sum must start from zeros. JointPose() would bring in its identity turn and its scale
// of 1 as an extra share.
constexpr JointPose NOTHING{.Turn = {}, .Scale = {}};

/// Objects with an animator of their own, such as a held weapon, also have joints of their own, so they are skipped.
Object* FindJoint(const Object& p_above, std::string_view p_name) {
    for (Object* child : p_above.Children()) {
        // The name is compared before the animator is looked for, so an object with its own
        // animator can be a joint, though nothing below it can.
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

JointPose Blended(const JointPose& p_one, float p_ofOne, const JointPose& p_other, float p_ofOther) {
    return {WeightedSum(p_one.Turn, p_ofOne, p_other.Turn, p_ofOther), p_one.Move * p_ofOne + p_other.Move * p_ofOther,
            p_one.Scale * p_ofOne + p_other.Scale * p_ofOther};
}

JointPose OnTop(const JointPose& p_below, const JointPose& p_above) {
    return {p_below.Turn * p_above.Turn, p_below.Move + p_above.Move, Scale(p_below.Scale, p_above.Scale)};
}

}

int32_t Joints::NumberOf(Object& p_root, const std::string& p_name) {
    // A name that isn't found stays at -1, so later tracks with the same name cost no second
    // search.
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
    // NumberOf reads the new rest poses from the objects, which must therefore stand at rest
    // first. Otherwise the pose of the moment would become the rest.
    PutToRest();
    *this = {};
    m_skins.assign(skins.begin(), skins.end());
    for (const auto& clip : p_clips) {
        std::vector<int32_t>& joints = m_tracks.emplace_back();
        for (const AnimationClip::Track& track : clip->Tracks) joints.push_back(NumberOf(p_root, track.Joint));
    }
    for (const AnimatorController::Layer& layer : p_controller.Layers) {
        // A mask has one entry for each joint, so all tracks must have been numbered before this.
        std::vector<bool>& mask = m_masks.emplace_back(m_joints.size(), layer.Mask.empty());
        for (const std::string& name : layer.Mask)
            if (const Object* top = FindJoint(p_root, name))
                for (size_t i = 0; i < m_joints.size(); ++i) mask[i] = mask[i] || m_joints[i].Target->IsBelow(*top);
    }
    return true;
}

void Joints::Mix(const AnimatorController& p_controller, std::span<const LayerPlayback> p_layers,
                 const Clips& p_clips) {
    s_mixes.assign(m_joints.size(), {});
    for (size_t layer = 0; layer < p_layers.size(); ++layer) {
        if (p_layers[layer].Played().empty()) continue;
        for (const PlayedClip& played : p_layers[layer].Played()) {
            const std::vector<AnimationClip::Track>& tracks = p_clips[played.Clip]->Tracks;
            for (size_t track = 0; track < tracks.size(); ++track) {
                const int32_t number = m_tracks[played.Clip][track];
                if (number < 0 || !m_masks[layer][number]) continue;
                Mixed& mix = s_mixes[number];
                // A weight of 0 marks the first clip for this joint in this layer. The Sum left
                // over from a layer below is dropped then.
                mix.Sum = Blended(mix.Weight > 0 ? mix.Sum : NOTHING, 1, tracks[track].At(played.Share), played.Weight);
                mix.Weight += played.Weight;
            }
        }
        AddLayer(p_controller.Layers[layer].IsAdditive);
    }
}

/// The layers below stay visible where the clips of this layer don't move a joint.
void Joints::AddLayer(bool p_isAdditive) {
    for (Mixed& mix : s_mixes) {
        if (mix.Weight == 0) continue;
        // Sum is weighted already, hence the 1. The remaining weight goes to the layers below, or
        // to "no change" if additive. With a Weight of 0.25, a Move of 8 over a Now of 4 gives 4 *
        // 0.75 + 2 = 5, while an additive one gives 4 + 2 = 6.
        JointPose pose = Blended(p_isAdditive ? JointPose() : mix.Now, 1 - mix.Weight, mix.Sum, 1);
        pose.Turn = pose.Turn.Normalized();
        mix.Now = p_isAdditive ? OnTop(mix.Now, pose) : pose;
        mix.Weight = 0;
    }
}

bool Joints::Figure::IsShown() const { return Mesh && Mesh->IsEnabled() && Mesh->Owner().IsActive(); }

bool Joints::AreOutOfSight() const {
    return !m_skins.empty() && std::ranges::none_of(m_skins, [](const Ref<SkinnedMeshRenderer>& p_skin) {
        return p_skin && p_skin->WasInPicture();
    });
}

int32_t Joints::LinkOf(const Object& p_root, const Object* p_object) {
    if (!p_object || p_object == &p_root) return -1;
    const auto known = std::ranges::find(m_links, p_object, &Link::Of);
    if (known != m_links.end()) return static_cast<int32_t>(known - m_links.begin());
    // The parent is added first, so its place is lower than those of its children. PoseMeshes
    // relies on this to compute all frames in one pass.
    const int32_t parent = LinkOf(p_root, p_object->Parent());
    const auto joint = std::ranges::find(m_joints, p_object, [](const Joint& p_joint) { return p_joint.Target.Get(); });
    m_links.push_back({p_object, parent, joint == m_joints.end() ? -1 : static_cast<int32_t>(joint - m_joints.begin()),
                       Matrix::From(p_object->LocalPosition(), p_object->LocalRotation(), p_object->LocalScale())});
    return static_cast<int32_t>(m_links.size() - 1);
}

void Joints::FindFigures(const Object& p_root) {
    for (const Ref<SkinnedMeshRenderer>& skin : m_skins) {
        if (!skin) continue;
        Figure& figure = m_figures.emplace_back(Figure{skin});
        // Leads from the space of the animated root to that of the skin's owner. It is computed
        // once, not for each pose.
        figure.Root = skin->Owner().WorldMatrix().Inverse() * p_root.WorldMatrix();
        for (const Ref<Object>& bone : skin->Bones()) figure.Bones.push_back(LinkOf(p_root, bone.Get()));
    }
}

bool Joints::CanPoseMeshes(const Object& p_root) {
    // There is no way back from a scale of 0.
    if (m_figures.empty() && p_root.WorldMatrix().X.SqrLength() > 1e-6f) FindFigures(p_root);
    // A shown mesh whose number of bones has changed no longer fits the stored links. Hidden ones
    // don't matter, because PoseMeshes skips them.
    return !m_figures.empty() && std::ranges::all_of(m_figures, [](const Figure& p_figure) {
        return !p_figure.IsShown() || p_figure.Mesh->Bones().size() == p_figure.Bones.size();
    });
}

void Joints::PoseMeshes(std::span<const Animator::Turn> p_turns) const {
    static thread_local std::vector<Matrix> s_frames, s_bones;  // keep their memory
    s_frames.clear();
    for (const Link& link : m_links) {
        const JointPose pose = link.Joint < 0 ? JointPose() : OnTop(m_joints[link.Joint].Rest, s_mixes[link.Joint].Now);
        const Matrix local = link.Joint < 0 ? link.Pose : Matrix::From(pose.Move, pose.Turn, pose.Scale);
        Matrix& frame = s_frames.emplace_back(link.Parent < 0 ? local : s_frames[link.Parent] * local);
        // Turns the axes but keeps the position, so the joint turns on the spot, in the space of
        // the root. Links below it follow, because their frames are built on this one.
        for (const auto& [joint, turn] : p_turns)
            if (joint.Get() == link.Of) frame = {turn * frame.X, turn * frame.Y, turn * frame.Z, frame.Position};
    }
    for (const Figure& figure : m_figures) {
        if (!figure.IsShown()) continue;
        s_bones.clear();
        for (const int32_t bone : figure.Bones)
            s_bones.push_back(bone < 0 ? figure.Root : figure.Root * s_frames[bone]);
        figure.Mesh->PoseAlone(s_bones);
    }
}

void Joints::PutToRest() {
    // Fresh mixes hold no difference from rest, so Write puts the rest poses back.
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
