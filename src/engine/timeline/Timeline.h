// Sequences: tracks of clips that are played together. The tracks are components beside their player, so a sequence is
// an object of the content; docs/cinematics.md shows one. Times are seconds. Main thread only.
#pragma once
#include <optional>

#include "engine/Object.h"
#include "engine/Values.h"

namespace Drovix::Engine {

class Animator;

/// The fields that all clips have, whatever their track.
struct TimelineClip {
    float Start = 0, Seconds = 0;
    float BlendIn = 0, BlendOut = 0;  ///< seconds, inside of the clip's length

    float End() const { return Start + Seconds; }
    /// The weight is 1 between the blends, and 0 outside of the clip and at its end.
    float WeightAt(double p_time) const;
};
FIELDS(TimelineClip, Start, Seconds, BlendIn, BlendOut)

/// The player calls its tracks in the order of the object's components.
class ATrack : public Component {
public:
    virtual float End() const = 0;

protected:
    virtual void OnGraphStart() {}  ///< called once, before all other functions
    virtual void OnPlay() {}
    virtual void OnPause() {}
    virtual void ProcessFrame(double p_time) = 0;
    virtual void OnGraphDestroy() {}  ///< called when the object is destroyed, if the track was started

    /// Finds the object of that name below the sequence. Throws when there is none.
    Object& Bound(const std::string& p_name) const;

private:
    friend class TimelinePlayer;
    void OnDestroy() final;

    bool m_isStarted = false;
};

template <class TClip>
struct TrackSettings {
    PartName Target;  ///< the object that the track acts on, if it needs one
    std::vector<TClip> Clips;
};
template <class TClip>
FIELDS(TrackSettings<TClip>, Target, Clips)

/// A track that uses the weights of its clips.
template <std::derived_from<TimelineClip> TClip>
class Track : public ComponentWith<TrackSettings<TClip>, ATrack> {
public:
    float End() const final {
        float end = 0;
        for (const TClip& clip : Clips()) end = std::max(end, clip.End());
        return end;
    }

protected:
    /// Called in each evaluated frame, also outside of all clips.
    virtual void Mix() = 0;

    const std::vector<TClip>& Clips() const { return this->Get().Clips; }
    Object& Target() const { return this->Bound(this->Get().Target); }
    float WeightOf(const TClip& p_clip) const { return p_clip.WeightAt(m_time); }
    int32_t IndexOf(const TClip& p_clip) const { return static_cast<int32_t>(&p_clip - Clips().data()); }

    /// The clip with the most weight among those for which p_counts is true, or null in a gap. The first one wins a
    /// tie.
    const TClip* Top(auto&& p_counts) const {
        const TClip* top = nullptr;
        for (const TClip& clip : Clips())
            if (p_counts(clip) && WeightOf(clip) > (top ? WeightOf(*top) : 0)) top = &clip;
        return top;
    }
    const TClip* Top() const {
        return Top([](const TClip&) { return true; });
    }

private:
    void ProcessFrame(double p_time) final {
        m_time = p_time;
        Mix();
    }

    double m_time = 0;
};

/// The way in which the sequence goes on at its end.
enum class ETimelineWrap : uint8_t { None, Hold, Loop };
VALUES(ETimelineWrap, None, Hold, Loop)

struct TimelineSettings {
    float Seconds = 0;  ///< 0: until the end of the last clip
    float InitialTime = 0;
    ETimelineWrap Wrap = ETimelineWrap::None;
    bool PlaysOnAwake = true;
    PartName Animator;  ///< an object whose animator stands still while the sequence does
};
FIELDS(TimelineSettings, Seconds, InitialTime, Wrap, PlaysOnAwake, Animator)

class TimelinePlayer final : public ComponentWith<TimelineSettings> {
public:
    /// The time of a manual player changes only through SetTime, and it doesn't play on awake. Other players follow
    /// game time.
    bool IsManual = false;

    void Play();
    void Pause();
    bool IsPlaying() const { return m_isPlaying; }

    double Length() const;
    double Time() const { return m_time.value_or(Get().InitialTime); }
    /// The next Evaluate shows this time. A negative time lies before all clips.
    void SetTime(double p_seconds) { m_time = p_seconds; }
    /// Makes every track show the present time, or the last moment when the end has passed.
    void Evaluate();

    /// Null when the settings name none.
    Animator* BoundAnimator() const;

private:
    void OnStart() override;
    void OnUpdate() override;
    const std::vector<Ref<ATrack>>& StartedTracks();

    std::optional<std::vector<Ref<ATrack>>> m_tracks;
    mutable std::optional<float> m_end;  // of the last clip
    std::optional<double> m_time;
    bool m_isPlaying = false;
};

}
