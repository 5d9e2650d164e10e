/*
 * Plays the controllers of animators and writes the poses to joints, or straight to the meshes.
 * Calls reach the state of the playing controller through Playing(), which installs the controller
 * on first use, and setters of parameters only store values for the next step. In each frame
 * StepAnimators asks every living enabled animator whether it is due. A step eases the parameters,
 * advances the layers, binds the joints if needed, and mixes and writes the pose. Distant figures
 * whose joints may stay behind are gathered first and then posed on several threads.
 */
#include "engine/animation/Animator.h"

#include <algorithm>

#include "engine/Loop.h"
#include "engine/RareUpdates.h"
#include "engine/Workers.h"
#include "engine/animation/Playback.h"
#include "engine/render/Enlisted.h"

namespace Drovix::Engine {

template <class T>
static std::optional<size_t> IndexOf(const std::vector<T>& p_all, std::string_view p_name) {
    const auto found = std::ranges::find(p_all, p_name, &T::Name);
    return found == p_all.end() ? std::nullopt : std::optional(static_cast<size_t>(found - p_all.begin()));
}

// All that belongs to one installed controller: values, layers, overrides and joints. It is
// replaced as a whole, so indices found in one playback mean nothing in the next.
struct Animator::Playback {
    // Without a controller, Rules refers to the empty NONE, so the other methods need no test for
    // null. The initializers rely on the order of the fields: Controller, then Rules, then
    // Overridden.
    explicit Playback(std::shared_ptr<const AnimatorController> p_controller)
        : Controller(std::move(p_controller)), Rules(Controller ? *Controller : NONE), Overridden(Rules.Clips) {
        Values.Now.resize(Rules.Parameters.size());
        Values.Eased = Values.Now;
        for (const AnimatorController::Layer& layer : Rules.Layers) Layers.emplace_back(layer);
    }

    bool HasLayer(int32_t p_layer) const { return p_layer >= 0 && std::cmp_less(p_layer, Layers.size()); }
    std::optional<size_t> FindState(int32_t p_layer, std::string_view p_name) const {
        return HasLayer(p_layer) ? IndexOf(Rules.Layers[p_layer].States, p_name) : std::nullopt;
    }

    /// False while a mesh with bones is still loading.
    bool Bind(Object& p_root) {
        if (!IsBound) IsBound = Skeleton.Bind(p_root, Rules, Overridden);
        return IsBound;
    }

    static inline const AnimatorController NONE;
    static inline uint64_t s_count = 0;
    // Counts from 1, so the 0 in a new AnimatorParameter or AnimatorLayerState matches no playback
    // and leads to a first search.
    const uint64_t Number = ++s_count;
    const std::shared_ptr<const AnimatorController> Controller;
    const AnimatorController& Rules;
    Clips Overridden;
    ParameterValues Values;
    std::vector<LayerPlayback> Layers;
    Joints Skeleton;
    bool IsBound = false;
    bool HasStepped = false;
    float Waited = 0;      // seconds since the last step
    uint64_t PosedIn = 0;  // the frame
};

Animator::Animator() = default;
Animator::Animator(AnimatorSettings p_settings) : ComponentWith(std::move(p_settings)) {}
Animator::~Animator() = default;

// --- The controller

bool Animator::IsCulled() const { return Get().Culling == EAnimatorCulling::WhenShown && IsHidden(Owner().Scene()); }

// While the animator is culled, a changed key stays unhandled, and the first call after that loads
// the controller. Until then the old playback goes on, or an empty one if there was none. The
// reference holds only until the next Install.
Animator::Playback& Animator::Playing() {
    if (const Text key = Get().Controller.RuntimeKey(); key != m_controllerKey && !IsCulled()) {
        m_controllerKey = key;
        Install(key ? AnimatorController::Named(*key) : nullptr);
    }
    if (!m_playback) Install(nullptr);
    return *m_playback;
}

void Animator::Install(std::shared_ptr<const AnimatorController> p_controller) {
    const auto old = std::exchange(m_playback, std::make_unique<Playback>(std::move(p_controller)));
    if (!old) return;
    // Must come before the new playback binds, because the pose that the joints have then becomes
    // their rest.
    old->Skeleton.PutToRest();
    for (size_t i = 0; i < old->Values.Now.size(); ++i)
        if (const auto same = IndexOf(m_playback->Rules.Parameters, old->Rules.Parameters[i].Name))
            m_playback->Values.Now[*same] = old->Values.Now[i];
}

const std::shared_ptr<const AnimatorController>& Animator::Controller() { return Playing().Controller; }

// Both the setting and m_controllerKey end up absent. So Playing() sees no difference and keeps
// this controller instead of replacing it.
void Animator::SetController(std::shared_ptr<const AnimatorController> p_controller) {
    Set({.Culling = Get().Culling});
    m_controllerKey.reset();
    Install(std::move(p_controller));
}

// Loads nothing yet. The absent key differs from that of the reference, so the next Playing()
// installs it, even when it is the same reference as before.
void Animator::SetController(const AnimationReference& p_controller) {
    if (!p_controller) return SetController(std::shared_ptr<const AnimatorController>());
    Set({p_controller, Get().Culling});
    m_controllerKey.reset();
}

void Animator::SetCulling(EAnimatorCulling p_culling) { Set({Get().Controller, p_culling}); }

// --- Parameters

std::span<const AnimatorController::Parameter> Animator::Parameters() { return Playing().Rules.Parameters; }

void Animator::SetFloat(std::string_view p_name, float p_value) {
    Playback& playing = Playing();
    // Not-a-number would stay in the eased value for ever.
    if (const auto index = IndexOf(playing.Rules.Parameters, p_name); index && std::isfinite(p_value))
        playing.Values.Now[*index] = p_value;
}

float Animator::GetFloat(std::string_view p_name) {
    const Playback& playing = Playing();
    const auto index = IndexOf(playing.Rules.Parameters, p_name);
    return index ? playing.Values.Now[*index] : 0;
}

// A failed search is remembered as well: an unknown name costs one search for each playback, not
// one for each call.
std::optional<size_t> Animator::PlaceOf(AnimatorParameter& p_parameter, const Playback& p_playing) {
    if (std::exchange(p_parameter.m_searchedIn, p_playing.Number) != p_playing.Number)
        p_parameter.m_place = IndexOf(p_playing.Rules.Parameters, p_parameter.m_name);
    return p_parameter.m_place;
}

void Animator::SetFloat(AnimatorParameter& p_parameter, float p_value) {
    Playback& playing = Playing();
    if (const auto place = PlaceOf(p_parameter, playing); place && std::isfinite(p_value))
        playing.Values.Now[*place] = p_value;
}

bool Animator::GetBool(AnimatorParameter& p_parameter) {
    const Playback& playing = Playing();
    const auto place = PlaceOf(p_parameter, playing);
    return place && playing.Values.Now[*place] != 0;
}

// --- States

int32_t Animator::LayerCount() { return static_cast<int32_t>(Playing().Layers.size()); }

int32_t Animator::LayerIndex(std::string_view p_name) {
    const auto index = IndexOf(Playing().Rules.Layers, p_name);
    return index ? static_cast<int32_t>(*index) : -1;
}

bool Animator::HasState(int32_t p_layer, std::string_view p_state) {
    return Playing().FindState(p_layer, p_state).has_value();
}

AnimatorState Animator::CurrentState(int32_t p_layer) {
    const Playback& playing = Playing();
    if (!playing.HasLayer(p_layer)) return {};
    const LayerPlayback& layer = playing.Layers[p_layer];
    return {playing.Rules.Layers[p_layer].States[layer.State()].Name, layer.NormalizedTime(),
            layer.Seconds(playing.Values, playing.Overridden)};
}

// An unknown layer gives -1, for which FindState finds nothing. So the last line never uses -1 as
// an index.
bool Animator::IsIn(AnimatorLayerState& p_state) {
    const Playback& playing = Playing();
    if (std::exchange(p_state.m_searchedIn, playing.Number) != playing.Number) {
        p_state.m_layerPlace = LayerIndex(p_state.m_layer);
        p_state.m_place = playing.FindState(p_state.m_layerPlace, p_state.m_state);
    }
    return p_state.m_place && playing.Layers[p_state.m_layerPlace].State() == *p_state.m_place;
}

void Animator::Play(std::string_view p_state, int32_t p_layer, float p_normalizedTime) {
    Playback& playing = Playing();
    if (const auto state = playing.FindState(p_layer, p_state))
        playing.Layers[p_layer].Start(*state, std::max(p_normalizedTime, 0.f), 0);
}

// A share of 0.25 while a state of 2 seconds is current fades for 0.5 seconds.
void Animator::CrossFade(std::string_view p_state, float p_normalizedDuration, int32_t p_layer) {
    Playback& playing = Playing();
    if (const auto state = playing.FindState(p_layer, p_state))
        playing.Layers[p_layer].Start(*state, 0, p_normalizedDuration * CurrentState(p_layer).Seconds);
}

// --- Clips

std::shared_ptr<const AnimationClip> Animator::GetClip(std::string_view p_name) {
    const Playback& playing = Playing();
    const auto clip = playing.Rules.FindClip(p_name);
    return clip ? playing.Overridden[*clip] : nullptr;
}

// The clip keeps its index in the controller, so states that play it need no change. The joints
// are bound again because the new clip may move others than the old one.
void Animator::OverrideClip(std::string_view p_name, std::shared_ptr<const AnimationClip> p_clip) {
    Playback& playing = Playing();
    const auto clip = playing.Rules.FindClip(p_name);
    if (!clip) return;
    playing.Overridden[*clip] = p_clip ? std::move(p_clip) : playing.Rules.Clips[*clip];
    Rebind();
}

// --- Steps

static std::vector<Animator*>& EnabledAnimators() {
    static auto& all = *new std::vector<Animator*>;
    return all;
}

void Animator::OnEnable() { EnabledAnimators().push_back(this); }
void Animator::OnDisable() { std::erase(EnabledAnimators(), this); }

// Only clears the flag. The search itself happens in the next step that isn't culled, or already
// in CanPoseAlone.
void Animator::Rebind() { Playing().IsBound = false; }

void Animator::Advance(float p_seconds) { Step(p_seconds, false); }

void Animator::Step(float p_seconds, bool p_posesAlone) {
    constexpr float EASING_SECONDS = 0.07f;
    Playback& playing = Playing();
    if (playing.Layers.empty() || IsCulled()) return;
    const float seconds = std::max(p_seconds * Speed, 0.f);
    auto& [now, eased] = playing.Values;
    // The eased values approach the set ones at the same pace for any frame rate: after 0.07
    // seconds, 63% of the way is done. The first step takes the values over at once, so that
    // nothing eases in from zero.
    const float share = std::exchange(playing.HasStepped, true) ? 1 - std::exp(-seconds / EASING_SECONDS) : 1;
    for (size_t i = 0; i < now.size(); ++i) eased[i] = Lerp(eased[i], now[i], share);
    for (LayerPlayback& layer : playing.Layers)
        layer.Advance(seconds, playing.Rules, playing.Values, playing.Overridden);
    // Triggers end only after all layers have advanced, so that each layer can react to the same
    // one.
    for (size_t i = 0; i < now.size(); ++i)
        if (playing.Rules.Parameters[i].Type == EParameter::Trigger) now[i] = 0;
    // Comes after the layers, so their time runs on while a mesh is loading, and only the pose is
    // missing.
    if (!playing.Bind(Owner())) return;
    playing.Skeleton.Mix(playing.Rules, playing.Layers, playing.Overridden);
    playing.PosedIn = FrameCount();
    if (p_posesAlone) return playing.Skeleton.PoseMeshes(Turns);
    playing.Skeleton.Write();
    for (const auto& [joint, turn] : Turns) {
        const Quaternion whole = Owner().WorldRotation();
        // Turning back by the object's rotation, further, and forth again applies the turn about
        // the axes of the object instead of those of the world.
        if (joint) joint->SetWorldRotation(whole * turn * whole.Inverse() * joint->WorldRotation());
    }
}

// A pause of 0.01 seconds becomes 0.1 out of sight, and one of 0.05 becomes 0.2. An animator that
// isn't bound yet is due in every frame, so that it binds as soon as its meshes are there. The
// cheap comparison with p_pause comes before the test of visibility.
bool Animator::IsDue(float p_seconds, float p_pause) {
    // Out of sight, the pauses are ten times as long, but not longer than a fifth of a second. So somebody who comes
    // into the picture has an old pose in the first frame, but never a much older one.
    constexpr float OUT_OF_SIGHT = 10, LONGEST = 0.2f;
    Playback& playing = Playing();
    playing.Waited += p_seconds;
    if (playing.IsBound && Get().Culling != EAnimatorCulling::AlwaysAnimate) {
        if (playing.Waited < p_pause) return false;
        if (playing.Waited < std::min(p_pause * OUT_OF_SIGHT, LONGEST) && playing.Skeleton.AreOutOfSight())
            return false;
    }
    return true;
}

// Binds here, on the main thread, so that a step on another thread finds the joints already bound.
// m_playback must exist, which the call of Playing() in IsDue ensures.
bool Animator::CanPoseAlone() const {
    return LeavesJoints && !m_playback->Layers.empty() && !IsCulled() && m_playback->Bind(Owner()) &&
           m_playback->Skeleton.CanPoseMeshes(Owner());
}

bool Animator::HasPosed() const { return m_playback && m_playback->PosedIn == FrameCount(); }

void StepAnimators(float p_seconds) {
    // Among hundreds of figures, the pauses between steps are longer, because nobody watches a single pair of feet.
    constexpr float MANY = 200, LONGER_AT_MOST = 1.5f;
    // Up to 200 enabled animators change nothing, 260 make the pauses 1.3 times as long, and from
    // 300 on it stays at 1.5.
    const float longer = Clamp(static_cast<float>(EnabledAnimators().size()) / MANY, 1, LONGER_AT_MOST);
    constexpr float PAUSE_FAR = 0.01f;      // some 6 m away, for eyes that don't look through a lens
    static std::vector<Animator*> s_alone;  // keeps its memory
    s_alone.clear();
    // The list doesn't change during the loop: a step creates bones and moves objects, and that runs no hooks.
    for (Animator* animator : EnabledAnimators()) {
        if (!animator->Anchor().IsAlive()) continue;
        const float pause = longer * UnseenSeconds(animator->Owner().WorldPosition());
        if (!animator->IsDue(p_seconds, pause)) continue;
        if (pause > PAUSE_FAR && animator->CanPoseAlone())
            s_alone.push_back(animator);
        else
            animator->Step(std::exchange(animator->m_playback->Waited, 0.f), false);
    }
    // Each index has its own animator, as ForEachAtOnce demands. The call returns after the last
    // pose, before s_alone is used again.
    ForEachAtOnce(s_alone.size(), [](size_t p_index) {
        Animator& animator = *s_alone[p_index];
        animator.Step(std::exchange(animator.m_playback->Waited, 0.f), true);
    });
}

}
