// The tracks that know nothing of the game. Each acts on its Target, which is an object below the sequence.
#pragma once
#include <stdexcept>

#include "engine/timeline/Timeline.h"
#include "engine/tweens/Ease.h"

namespace Drovix::Engine {

/// The object is active inside of the clips only.
class ActivationTrack final : public Track<TimelineClip> {
    void OnGraphStart() override { m_target = Target(); }
    void Mix() override;

    Ref<Object> m_target;
};

/// A clip that goes from one value to another. In a gap, the last value of the clip before stays; before the first
/// clip, its first value counts already.
struct EasedClip : TimelineClip {
    EEase Ease = EEase::InOutSine;

    float WayAt(double p_time) const;
};

template <std::derived_from<EasedClip> TClip>
class AEasedTrack : public ComponentWith<TrackSettings<TClip>, ATrack> {
public:
    float End() const final { return this->Get().Clips.empty() ? 0 : this->Get().Clips.back().End(); }

protected:
    virtual void Show(const TClip& p_clip, float p_way) = 0;

private:
    void ProcessFrame(double p_time) final {
        const TClip* latest = nullptr;
        for (const TClip& clip : this->Get().Clips)
            if (!latest || clip.Start <= p_time) latest = &clip;
        if (latest) Show(*latest, latest->WayAt(p_time));
    }
};

/// Places count in the parent of the object.
struct MotionClip : EasedClip {
    std::vector<Vector3> Path;    ///< from the first point to the last; the points between only bend the way
    std::vector<Vector3> LookAt;  ///< a path for the point that the object faces. Empty: it doesn't turn
};
FIELDS(MotionClip, Start, Seconds, Ease, Path, LookAt)

/// For a camera, each clip is a shot, with a cut between one and the next.
class MotionTrack final : public AEasedTrack<MotionClip> {
    void OnGraphStart() override { m_target = Bound(Get().Target); }
    void Show(const MotionClip& p_clip, float p_way) override;

    Ref<Object> m_target;
};

/// Plays a state of a layer, which goes back to "Default" afterwards. Or gives a parameter a value, which goes back to
/// 0.
struct AnimatorClip : TimelineClip {
    std::string Layer, State;
    std::string Parameter;
    float Value = 1;
};
FIELDS(AnimatorClip, Start, Seconds, Layer, State, Parameter, Value)

/// Acts on the first animator below the object. The animator may come later or be replaced.
class AnimatorTrack final : public Track<AnimatorClip> {
    void OnGraphStart() override { m_target = Target(); }
    void Mix() override;
    void Switch(const AnimatorClip& p_clip, bool p_isOn) const;

    Ref<Object> m_target;
    Ref<Animator> m_animator;
    std::vector<bool> m_isOn;
};

struct FieldClip : EasedClip {
    std::string Field;
    float From = 0, To = 0;
};
FIELDS(FieldClip, Start, Seconds, Ease, Field, From, To)

/// Animates a number or a switch in the settings of a component. Content uses the name of a struct that derives from
/// this one.
template <class TComponent>
class FieldTrack : public AEasedTrack<FieldClip> {
    void OnGraphStart() final {
        m_target = Bound(Get().Target).template Find<TComponent>();
        if (!m_target) throw std::runtime_error("\"" + Get().Target + "\" lacks the component that a track animates");
        auto settings = m_target->Get();
        for (const FieldClip& clip : Get().Clips)
            if (!Write(settings, clip.Field, 0))
                throw std::runtime_error("\"" + Get().Target + "\" has no number named \"" + clip.Field + "\"");
    }

    void Show(const FieldClip& p_clip, float p_way) final {
        if (!m_target) return;
        auto settings = m_target->Get();
        Write(settings, p_clip.Field, Lerp(p_clip.From, p_clip.To, p_way));
        m_target->Set(std::move(settings));
    }

    static bool Write(typename TComponent::Settings& p_settings, const std::string& p_name, float p_value) {
        bool isThere = false;
        ForEachField(p_settings, [&]<class T>(const char* p_field, T& p_number) {
            if constexpr (std::is_arithmetic_v<T>) {
                if (p_name != p_field) return;
                p_number = static_cast<T>(std::is_integral_v<T> ? std::round(p_value) : p_value);
                isThere = true;
            }
        });
        return isThere;
    }

    Ref<TComponent> m_target;
};

}
