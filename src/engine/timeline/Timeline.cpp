/*
 * Moves a sequence's clock and makes its tracks show that moment. OnUpdate adds the frame's
 * seconds, wraps or limits the result, and calls Evaluate, which hands the time to the started
 * tracks. Play, Pause and Evaluate all reach the tracks through StartedTracks, so whichever comes
 * first also starts them. A manual player gets nothing from OnUpdate: its user calls SetTime and
 * then Evaluate.
 */
#include "engine/timeline/Timeline.h"

#include <cmath>

#include "engine/Log.h"
#include "engine/Loop.h"
#include "engine/animation/Animator.h"
#include "engine/ui/Authored.h"

namespace Drovix::Engine {

float TimelineClip::WeightAt(double p_time) const {
    const auto time = static_cast<float>(p_time);
    if (time < Start || time >= End()) return 0;
    // The lowest ramp wins, so blends may overlap. With Start 2, Seconds 4, BlendIn 1 and BlendOut
    // 2, the weight is 0.5 at 2.5 and again at 5. A blend of 0 counts as 1, which avoids a
    // division by zero.
    return std::min({1.f, BlendIn > 0 ? (time - Start) / BlendIn : 1, BlendOut > 0 ? (End() - time) / BlendOut : 1});
}

Object& ATrack::Bound(const std::string& p_name) const {
    if (Object* object = FindPart(Owner(), p_name)) return *object;
    throw std::runtime_error("The sequence \"" + Owner().Name() + "\" has no object named \"" + p_name + "\"");
}

void ATrack::OnDestroy() {
    if (m_isStarted) OnGraphDestroy();
}

const std::vector<Ref<ATrack>>& TimelinePlayer::StartedTracks() {
    if (m_tracks) return *m_tracks;
    m_tracks.emplace();
    for (ATrack* track : Owner().FindAll<ATrack>()) {
        // A track that names a missing object must not stop the other tracks, nor fail again in each frame.
        try {
            track->OnGraphStart();
            // Set only after OnGraphStart returns, so a track that threw gets no OnGraphDestroy.
            track->m_isStarted = true;
            m_tracks->emplace_back(track);
        } catch (const std::exception& error) {
            WriteLog(ELogLevel::Error, error.what());
        }
    }
    return *m_tracks;
}

void TimelinePlayer::Play() {
    if (std::exchange(m_isPlaying, true)) return;
    for (const Ref<ATrack>& track : StartedTracks())
        if (track) track->OnPlay();
}

void TimelinePlayer::Pause() {
    if (!std::exchange(m_isPlaying, false)) return;
    for (const Ref<ATrack>& track : StartedTracks())
        if (track) track->OnPause();
}

double TimelinePlayer::Length() const {
    if (Get().Seconds > 0) return Get().Seconds;
    // Kept after the first call: clips that change later don't move the end.
    if (!m_end) {
        m_end = 0;
        for (const ATrack* track : Owner().FindAll<ATrack>()) m_end = std::max(*m_end, track->End());
    }
    return *m_end;
}

void TimelinePlayer::Evaluate() {
    constexpr double MOMENT = 0.001;
    // A clip has no weight at its very end, so a sequence held there would lose its last clip.
    // With a length of 10, the tracks see at most 9.999.
    const double time = std::min(Time(), Length() - MOMENT);
    for (const Ref<ATrack>& track : StartedTracks())
        if (track) track->ProcessFrame(time);
}

Animator* TimelinePlayer::BoundAnimator() const {
    const Object* object = FindPart(Owner(), Get().Animator);
    return object ? object->FindBelow<Animator>(ESearch::All) : nullptr;
}

void TimelinePlayer::OnStart() {
    if (Get().PlaysOnAwake && !IsManual) Play();
}

void TimelinePlayer::OnUpdate() {
    if (!m_isPlaying || IsManual) return;
    const double time = Time() + FrameSeconds(), length = Length();
    // With a length of 10, a time of 10.02 loops to 0.02, so the surplus isn't lost. A length of 0
    // must not reach fmod, which would give NaN.
    SetTime(Get().Wrap == ETimelineWrap::Loop && length > 0 ? std::fmod(time, length) : std::min(time, length));
    Evaluate();
    // Comes after Evaluate, so the tracks show the last moment before OnPause.
    if (Get().Wrap == ETimelineWrap::None && time >= length) Pause();
}

}
