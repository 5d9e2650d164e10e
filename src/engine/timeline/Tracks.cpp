/*
 * Turns the sequence's time into changes of objects and animators. The mixing tracks ask for the
 * weights of their clips in each frame, while the motion track gets one clip and its eased share
 * of the way. Targets are kept as references and tested before use, because an object can go away
 * while the sequence lives on.
 */
#include "engine/timeline/Tracks.h"

#include "engine/animation/Animator.h"

namespace Drovix::Engine {

void ActivationTrack::Mix() {
    if (m_target) m_target->SetActive(Top() != nullptr);
}

float EasedClip::WayAt(double p_time) const {
    if (p_time < Start) return 0;
    // A clip of 0 seconds ends where it starts and gives 1 here, before the division.
    return p_time >= End() ? 1 : Eased(Ease, static_cast<float>(p_time - Start) / Seconds);
}

/// The place on the Bézier curve of these points.
static Vector3 PointAt(std::vector<Vector3> p_points, float p_way) {
    // Each round blends neighbours and leaves one point fewer. Halfway along 0, 10, 10, the rounds
    // give 5, 10 and then 7.5. The list must not be empty, which Show checks.
    for (size_t left = p_points.size(); left > 1; --left)
        for (size_t i = 0; i + 1 < left; ++i) p_points[i] = Lerp(p_points[i], p_points[i + 1], p_way);
    return p_points.front();
}

void MotionTrack::Show(const MotionClip& p_clip, float p_way) {
    if (!m_target) return;
    if (!p_clip.Path.empty()) m_target->SetLocalPosition(PointAt(p_clip.Path, p_way));
    // Uses the position set just above, so the object faces the point from its new place.
    if (!p_clip.LookAt.empty())
        m_target->SetLocalRotation(Quaternion::LookRotation(PointAt(p_clip.LookAt, p_way) - m_target->LocalPosition()));
}

void AnimatorTrack::Mix() {
    if (!m_animator && m_target) {
        m_animator = m_target->FindBelow<Animator>();
        // A newly found animator has no clips on yet, so those under way are switched on again.
        m_isOn.assign(Clips().size(), false);
    }
    if (!m_animator) return;
    // Clips that end are switched off first: the next clip may use the same layer or parameter.
    for (const bool isOn : {false, true}) {
        for (const AnimatorClip& clip : Clips()) {
            if ((WeightOf(clip) > 0) != isOn || m_isOn[IndexOf(clip)] == isOn) continue;
            m_isOn[IndexOf(clip)] = isOn;
            Switch(clip, isOn);
        }
    }
}

void AnimatorTrack::Switch(const AnimatorClip& p_clip, bool p_isOn) const {
    constexpr float FADE = 0.1f;
    if (!p_clip.Parameter.empty()) m_animator->SetFloat(p_clip.Parameter, p_isOn ? p_clip.Value : 0);
    if (!p_clip.State.empty())
        m_animator->CrossFade(p_isOn ? p_clip.State : "Default", FADE, m_animator->LayerIndex(p_clip.Layer));
}

}
