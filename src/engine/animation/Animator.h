// Moves the objects below its own, and bones among them, by their names. Main thread only.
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
    WhenShown,     ///< in a hidden scene, as a server's, it loads nothing and acts as one without a controller
    AlwaysAnimate  ///< for poses that a rule reads
};
VALUES(EAnimatorCulling, WhenShown, AlwaysAnimate)

struct AnimatorSettings {
    AnimationReference Controller;
    EAnimatorCulling Culling = EAnimatorCulling::WhenShown;
};
FIELDS(AnimatorSettings, Controller, Culling)

/// While a layer fades, its state is the one that it fades to.
struct AnimatorState {
    std::string Name;          ///< empty when there is no such layer
    float NormalizedTime = 0;  ///< 1 at its end; counts on from there
    float Seconds = 0;         ///< its length
};

/// While it is enabled it advances in each frame, after the routines and before any OnLateUpdate, and writes the whole
/// pose of every joint that a clip of its controller names: what OnLateUpdate turns on top of that lasts one frame.
/// Joints are looked for once the meshes below it have come. Their rest is the pose that they have then.
/// Names of parameters, layers and states that the controller lacks are ignored, and read as zero.
class Animator final : public ComponentWith<AnimatorSettings> {
public:
    Animator();
    explicit Animator(AnimatorSettings p_settings);
    ~Animator() override;

    /// Null without one.
    const std::shared_ptr<const AnimatorController>& Controller();
    /// Layers start anew and overrides end. Parameters of the same name keep their values.
    void SetController(std::shared_ptr<const AnimatorController> p_controller);
    void SetController(const AnimationReference& p_controller);
    void SetCulling(EAnimatorCulling p_culling);

    std::span<const AnimatorController::Parameter> Parameters();
    void SetFloat(std::string_view p_name, float p_value);
    void SetInt(std::string_view p_name, int32_t p_value) { SetFloat(p_name, static_cast<float>(p_value)); }
    void SetBool(std::string_view p_name, bool p_value) { SetFloat(p_name, p_value); }
    /// Holds for the next step.
    void SetTrigger(std::string_view p_name) { SetFloat(p_name, 1); }
    float GetFloat(std::string_view p_name);
    int32_t GetInt(std::string_view p_name) { return static_cast<int32_t>(GetFloat(p_name)); }
    bool GetBool(std::string_view p_name) { return GetFloat(p_name) != 0; }

    int32_t LayerCount();
    /// -1 when there is none of that name.
    int32_t LayerIndex(std::string_view p_name);
    bool HasState(int32_t p_layer, std::string_view p_state);
    AnimatorState CurrentState(int32_t p_layer = 0);
    /// At once, without a fade. The pose follows with the next step.
    void Play(std::string_view p_state, int32_t p_layer = 0, float p_normalizedTime = 0);
    /// To the start of that state, over a share of the length of the state that it leaves.
    void CrossFade(std::string_view p_state, float p_normalizedDuration, int32_t p_layer = 0);

    /// The clip that plays for the controller's clip of that name. Null when it has none.
    std::shared_ptr<const AnimationClip> GetClip(std::string_view p_name);
    /// For this animator alone. Null puts the controller's own back.
    void OverrideClip(std::string_view p_name, std::shared_ptr<const AnimationClip> p_clip);

    /// One step by hand, also while it is disabled.
    void Advance(float p_seconds);
    /// Looks for its joints again: for objects that came below it later.
    void Rebind();

    float Speed = 1;

private:
    struct Playback;
    void OnEnable() override;
    void OnDisable() override;
    bool IsCulled() const;
    void Install(std::shared_ptr<const AnimatorController> p_controller);
    Playback& Playing();

    std::unique_ptr<Playback> m_playback;
    Text m_controllerKey;  // that which m_playback was made for
};

/// For the frame loop.
void StepAnimators(float p_seconds);

}
