// The two halves of an animator: the clips that play with their weights, and their effect on the joints. For
// Animator.cpp.
#pragma once
#include <span>

#include "engine/Object.h"
#include "engine/animation/Animator.h"
#include "engine/animation/Controller.h"

namespace Drovix::Engine {

class SkinnedMeshRenderer;

using Clips = std::vector<std::shared_ptr<const AnimationClip>>;

struct PlayedClip {
    size_t Clip = 0;
    float Share = 0;  ///< of its length
    float Weight = 0;
};

struct ParameterValues {
    std::vector<float> Now;
    /// Smooth values for blends, because the game changes its values only once a tick, and a released stick jumps to 0.
    std::vector<float> Eased;
};

/// The states of one layer.
class LayerPlayback {
public:
    explicit LayerPlayback(const AnimatorController::Layer& p_layer) : m_layer(&p_layer), m_running{{.Weight = 1}} {}

    void Start(size_t p_state, float p_normalizedTime, float p_fadeSeconds);
    void Advance(float p_seconds, const AnimatorController& p_controller, const ParameterValues& p_values,
                 const Clips& p_clips);

    size_t State() const { return m_running.back().State; }
    float NormalizedTime() const { return static_cast<float>(m_running.back().Time); }
    /// The length of the present state. A state without clips lasts a second.
    float Seconds(const ParameterValues& p_values, const Clips& p_clips) const;
    /// The clips of the last step. The sum of their weights is at most 1.
    std::span<const PlayedClip> Played() const { return m_played; }

private:
    struct Running {
        size_t State = 0;
        double Time = 0;  // a float would lose its steps when somebody stands idle for hours
        float Weight = 0;
    };
    void TakeTransition(const AnimatorController& p_controller, const ParameterValues& p_values);
    void Fade(float p_seconds);

    const AnimatorController::Layer* m_layer;
    std::vector<Running> m_running;  // the last one fades in, all others out
    float m_fadeSecondsLeft = 0;
    std::vector<PlayedClip> m_played;
};

/// The objects that clips name.
class Joints {
public:
    /// Known joints keep their rest. False while a mesh with bones is still loading.
    bool Bind(Object& p_root, const AnimatorController& p_controller, const Clips& p_clips);
    /// Works out the pose of each joint. The next call of the same thread for any animator forgets it.
    void Mix(const AnimatorController& p_controller, std::span<const LayerPlayback> p_layers, const Clips& p_clips);
    void Write() const;
    /// True when the meshes can be posed without the objects of the joints.
    bool CanPoseMeshes(const Object& p_root);
    /// Poses the meshes in this way. Any thread.
    void PoseMeshes(std::span<const Animator::Turn> p_turns) const;
    void PutToRest();
    /// True when they bend meshes, and none of these was in the last picture.
    bool AreOutOfSight() const;

private:
    struct Joint {
        Ref<Object> Target;
        JointPose Rest;
    };
    /// The state of a joint during one step.
    struct Mixed {
        JointPose Now;
        JointPose Sum;  // the sum over the clips of one layer
        float Weight = 0;
    };
    /// A joint, or an object between two of them. Its parent stands before it.
    struct Link {
        const Object* Of;
        int32_t Parent = -1;  ///< -1: the animator's object
        int32_t Joint = -1;   ///< -1: it has always the same pose
        Matrix Pose;
    };
    /// A mesh with the links that are its bones.
    struct Figure {
        Ref<SkinnedMeshRenderer> Mesh;
        std::vector<int32_t> Bones;
        Matrix Root;  ///< the animator's object in the frame of the mesh

        bool IsShown() const;
    };
    int32_t NumberOf(Object& p_root, const std::string& p_name);
    static void AddLayer(bool p_isAdditive);
    int32_t LinkOf(const Object& p_root, const Object* p_object);
    void FindFigures(const Object& p_root);

    std::vector<Joint> m_joints;
    /// One for each joint of the animator that makes a step. All animators of a thread share the list, so that it stays
    /// in the cache.
    static inline thread_local std::vector<Mixed> s_mixes;
    std::vector<Ref<SkinnedMeshRenderer>> m_skins;
    std::map<std::string, int32_t> m_numbers;    // -1: there is no such joint
    std::vector<std::vector<int32_t>> m_tracks;  // for each clip, the joints of its tracks
    std::vector<std::vector<bool>> m_masks;      // for each layer, whether it moves a joint
    std::vector<Link> m_links;                   // made when the figure is first far away
    std::vector<Figure> m_figures;
};

}
