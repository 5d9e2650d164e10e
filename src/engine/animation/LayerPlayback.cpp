/*
 * Plays the states of one layer and lists the clips to mix, each with a share of its length and a
 * weight. Advance takes a transition if one is possible, moves the fade on and then refills
 * m_played from the running states. The newest state is last in m_running and gains the weight
 * that the others lose. Start must come before the first Advance, because Fade needs a running
 * state.
 */
#include <algorithm>

#include "engine/animation/Playback.h"

namespace Drovix::Engine {
namespace {

using Controller = AnimatorController;

bool Holds(const Controller::Condition& p_condition, const ParameterValues& p_values) {
    using EIs = Controller::Condition::EIs;
    const float value = p_values.Now[p_condition.Parameter];
    switch (p_condition.Is) {
        case EIs::Equal:
            return value == p_condition.Value;
        case EIs::Unequal:
            return value != p_condition.Value;
        case EIs::Less:
            return value < p_condition.Value;
        case EIs::Greater:
            return value > p_condition.Value;
    }
    return false;
}

/// The weight of a clip gets smaller on the way from its own place to the place of any other clip.
float WeightAt(Vector2 p_place, const Controller::Motion& p_motion, const Controller::State& p_state) {
    float weight = 1;
    for (const Controller::Motion& other : p_state.Motions) {
        const Vector2 way = other.At - p_motion.At;
        // For clips at 0, 2 and 6 and a place of 3, the clip at 2 gets 1 - 4 / 16 = 0.75, the one
        // at 6 gets 1 - 12 / 16 = 0.25, and the one at 0 gets 1 - 6 / 4 = -0.5, which AddClips
        // drops.
        if (&other != &p_motion) weight = std::min(weight, 1 - Dot(p_place - p_motion.At, way) / way.SqrLength());
    }
    return weight;
}

/// Adds the clips of a state, with weights whose sum is 1. Returns how often they play in a second.
float AddClips(const Controller::State& p_state, const ParameterValues& p_values, const Clips& p_clips,
               std::vector<PlayedClip>& p_played) {
    Vector2 place{p_state.X ? p_values.Eased[*p_state.X] : 0, p_state.Y ? p_values.Eased[*p_state.Y] : 0};
    if (p_state.IsRadial) place = {place.Length(), 0};
    const size_t first = p_played.size();
    float sum = 0, rate = 0;
    for (const Controller::Motion& motion : p_state.Motions) {
        const float weight = WeightAt(place, motion, p_state);
        if (weight < 0.005f) continue;
        p_played.push_back({.Clip = motion.Clip, .Weight = weight});
        sum += weight;
        // Rates are averaged, not lengths: clips of 1 s and 0.5 s with equal weights give 1.5
        // rounds a second. Both stay in step, because they share the time of their state.
        rate += weight / p_clips[motion.Clip]->Seconds;
    }
    for (PlayedClip& played : std::span(p_played).subspan(first)) played.Weight /= sum;
    // Without motions, time still runs by 1 a second, so that Holds and After keep working.
    return sum > 0 ? p_state.Speed * rate / sum : 1;
}

}

void LayerPlayback::Start(size_t p_state, float p_normalizedTime, float p_fadeSeconds) {
    m_fadeSecondsLeft = std::max(p_fadeSeconds, 0.f);
    if (m_fadeSecondsLeft == 0) m_running.clear();
    // A state that hasn't gained weight yet can be dropped without a jump in the pose.
    std::erase_if(m_running, [](const Running& p_one) { return p_one.Weight == 0; });
    m_running.push_back({p_state, p_normalizedTime, m_running.empty() ? 1.f : 0.f});
}

/// Takes the first possible transition, even if it leads to the present state: their order decides which one counts.
void LayerPlayback::TakeTransition(const Controller& p_controller, const ParameterValues& p_values) {
    if (NormalizedTime() < m_layer->States[State()].Holds) return;
    const auto found = std::ranges::find_if(m_layer->Transitions, [&](const Controller::Transition& p_one) {
        return (p_one.From.empty() || std::ranges::count(p_one.From, State()) > 0) && NormalizedTime() >= p_one.After &&
               std::ranges::all_of(p_one.When, [&](const auto& p_condition) { return Holds(p_condition, p_values); });
    });
    if (found == m_layer->Transitions.end()) return;
    const bool isTriggered = std::ranges::any_of(found->When, [&](const Controller::Condition& p_condition) {
        return p_controller.Parameters[p_condition.Parameter].Type == EParameter::Trigger;
    });
    // Without this check, a lasting condition such as "Speed > 1" could restart its own state at
    // every step. A transition with After above 0 may do so, because the time goes back to 0 and
    // it has to wait again.
    if (found->To != State() || isTriggered || found->After > 0) Start(found->To, 0, found->Seconds);
}

void LayerPlayback::Fade(float p_seconds) {
    // This also protects the division below: a second state runs only if Start was given a fade
    // above 0.
    if (m_running.size() == 1) return;
    // Makes the fade linear: with 0.4 s left, two steps of 0.1 s keep 3/4 and then 2/3 of the old
    // weight, so 1 becomes 0.75 and then 0.5.
    const float kept = std::max(1 - p_seconds / m_fadeSecondsLeft, 0.f);
    m_fadeSecondsLeft -= p_seconds;
    for (Running& running : m_running) running.Weight *= kept;
    m_running.back().Weight += 1 - kept;
    std::erase_if(m_running, [&](const Running& p_one) { return &p_one != &m_running.back() && p_one.Weight < 1e-3f; });
    if (m_running.size() == 1) m_running.back().Weight = 1;
}

void LayerPlayback::Advance(float p_seconds, const Controller& p_controller, const ParameterValues& p_values,
                            const Clips& p_clips) {
    TakeTransition(p_controller, p_values);
    Fade(p_seconds);
    m_played.clear();
    for (Running& running : m_running) {
        const size_t first = m_played.size();
        running.Time += p_seconds * AddClips(m_layer->States[running.State], p_values, p_clips, m_played);
        for (PlayedClip& played : std::span(m_played).subspan(first)) {
            // At a time of 2.3 a looping clip gets the share 0.3. One that doesn't loop keeps 2.3,
            // which Track::At limits to the last frame.
            const double rounds = p_clips[played.Clip]->Loops ? std::floor(running.Time) : 0;
            played.Share = static_cast<float>(running.Time - rounds);
            played.Weight *= running.Weight;
        }
    }
}

float LayerPlayback::Seconds(const ParameterValues& p_values, const Clips& p_clips) const {
    static std::vector<PlayedClip> s_played;  // keeps its memory
    s_played.clear();
    const float rate = AddClips(m_layer->States[State()], p_values, p_clips, s_played);
    return rate > 0 ? 1 / rate : 1;
}

}
