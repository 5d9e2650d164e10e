// Moves the objects below its own object, also bones, which it finds by their names. Main thread only.
//
//     "Components": {"SkinnedMeshRenderer": {"Model": "Minion"}, "Animator": {"Controller": "MinionAnimation"}}
//
// Meshes, bones and blend shapes are in engine/render/: RenderMesh (with Combine) and SkinnedMeshRenderer.
#pragma once
#include <span>

#include "engine/Object.h"
#include "engine/animation/Controller.h"

namespace Drovix::Engine {

enum class EAnimatorCulling : uint8_t {
    WhenShown,     ///< in a hidden scene, as on a server, it loads nothing and behaves as without a controller
    AlwaysAnimate  ///< for poses that the game's rules read
};
VALUES(EAnimatorCulling, WhenShown, AlwaysAnimate)

struct AnimatorSettings {
    AnimationReference Controller;
    EAnimatorCulling Culling = EAnimatorCulling::WhenShown;
};
FIELDS(AnimatorSettings, Controller, Culling)

/// While a layer changes to another state, this is the new state.
struct AnimatorState {
    std::string Name;          ///< empty when there is no such layer
    float NormalizedTime = 0;  ///< 1 at its end, and more after it
    float Seconds = 0;         ///< its length
};

/// The name of a parameter, for code that uses it in every frame: the animator searches for it only once. Keep it as a
/// member beside that animator, because two animators would search in turns.
///
///     AnimatorParameter m_isSad{"IsSad"};
///     if (m_animator->GetBool(m_isSad)) ...
class AnimatorParameter {
public:
    constexpr explicit AnimatorParameter(const char* p_literal) : m_name(p_literal) {}

private:
    friend class Animator;
    const char* m_name;
    uint64_t m_searchedIn = 0;  // the number of a controller's playback
    std::optional<size_t> m_place;
};

/// The names of a layer and of one of its states, for which the animator also searches only once.
class AnimatorLayerState {
public:
    constexpr AnimatorLayerState(const char* p_layer, const char* p_state) : m_layer(p_layer), m_state(p_state) {}

private:
    friend class Animator;
    const char *m_layer, *m_state;
    uint64_t m_searchedIn = 0;
    int32_t m_layerPlace = -1;
    std::optional<size_t> m_place;
};

/// While it is enabled it advances after the routines and before any OnLateUpdate, and writes the whole pose of every
/// joint that a clip of its controller names. It does so in each frame, but less often far away and out of sight.
/// Joints are searched when the meshes below the object are loaded. The pose that they have then is their rest. Unknown
/// names of parameters, layers and states are ignored, and read as zero.
class Animator final : public ComponentWith<AnimatorSettings> {
public:
    Animator();
    explicit Animator(AnimatorSettings p_settings);
    ~Animator() override;

    /// Null when the animator has no controller.
    const std::shared_ptr<const AnimatorController>& Controller();
    /// Layers start again, and overrides end. Parameters with the same name keep their values.
    void SetController(std::shared_ptr<const AnimatorController> p_controller);
    void SetController(const AnimationReference& p_controller);
    void SetCulling(EAnimatorCulling p_culling);

    std::span<const AnimatorController::Parameter> Parameters();
    void SetFloat(std::string_view p_name, float p_value);
    void SetInt(std::string_view p_name, int32_t p_value) { SetFloat(p_name, static_cast<float>(p_value)); }
    void SetBool(std::string_view p_name, bool p_value) { SetFloat(p_name, p_value); }
    /// The trigger is set for the next step only.
    void SetTrigger(std::string_view p_name) { SetFloat(p_name, 1); }
    float GetFloat(std::string_view p_name);
    int32_t GetInt(std::string_view p_name) { return static_cast<int32_t>(GetFloat(p_name)); }
    bool GetBool(std::string_view p_name) { return GetFloat(p_name) != 0; }
    void SetFloat(AnimatorParameter& p_parameter, float p_value);
    bool GetBool(AnimatorParameter& p_parameter);

    int32_t LayerCount();
    /// -1 when there is none of that name.
    int32_t LayerIndex(std::string_view p_name);
    bool HasState(int32_t p_layer, std::string_view p_state);
    AnimatorState CurrentState(int32_t p_layer = 0);
    /// True when this is the present state of its layer.
    bool IsIn(AnimatorLayerState& p_state);
    /// Changes to a state at once, without a fade. The pose changes in the next step.
    void Play(std::string_view p_state, int32_t p_layer = 0, float p_normalizedTime = 0);
    /// Fades to the start of a state. p_normalizedDuration is a share of the old state's length.
    void CrossFade(std::string_view p_state, float p_normalizedDuration, int32_t p_layer = 0);

    /// The clip that is played for this name of the controller. Null when there is none.
    std::shared_ptr<const AnimationClip> GetClip(std::string_view p_name);
    /// Replaces a clip only for this animator. Null restores the controller's own clip.
    void OverrideClip(std::string_view p_name, std::shared_ptr<const AnimationClip> p_clip);

    /// Runs one step, even while the animator is disabled.
    void Advance(float p_seconds);
    /// True when it has made a step in this frame.
    bool HasPosed() const;
    /// Searches the joints again, because new objects may have been added below.
    void Rebind();

    float Speed = 1;
    /// Turns joints further, on top of each pose. The axes are those of the animator's object.
    struct Turn {
        Ref<Object> Joint;
        Quaternion Further;
    };
    std::vector<Turn> Turns;
    /// Some metres away, only the meshes get new poses, and the objects of their joints stay behind: a crowd has
    /// thousands of them. Only for a figure on whose joints nothing hangs.
    bool LeavesJoints = false;

private:
    struct Playback;
    friend void StepAnimators(float p_seconds);
    /// Leaves out steps that nobody sees. p_pause: seconds between two steps of somebody in sight.
    bool IsDue(float p_seconds, float p_pause);
    /// When the meshes can be posed without the objects of their joints, other threads may do it.
    bool CanPoseAlone() const;
    void Step(float p_seconds, bool p_posesAlone);
    void OnEnable() override;
    void OnDisable() override;
    bool IsCulled() const;
    void Install(std::shared_ptr<const AnimatorController> p_controller);
    Playback& Playing();
    static std::optional<size_t> PlaceOf(AnimatorParameter& p_parameter, const Playback& p_playing);

    std::unique_ptr<Playback> m_playback;
    Text m_controllerKey;  // the controller for which m_playback was made
};

/// The frame loop calls this.
void StepAnimators(float p_seconds);

}
