// Tweens that content describes. Main thread only.
#pragma once
#include <optional>

#include "engine/JAction.h"
#include "engine/Values.h"
#include "engine/tweens/Tween.h"

namespace Drovix::Engine {

enum class EAnimated : uint8_t {
    Wait,
    Call,      ///< OnCall, with Text
    Scale,     ///< x and y
    Position,  ///< anchored
    Rotation,  ///< x: degrees around z
    Alpha,     ///< x: for the target's group, or else for its graphic
    Fill,      ///< x
    PunchScale,
    PunchRotation,  ///< x
};
VALUES(EAnimated, Wait, Call, Scale, Position, Rotation, Alpha, Fill, PunchScale, PunchRotation)

struct AnimationStep {
    EAnimated Of = EAnimated::Wait;
    PartName Target = ".";
    std::optional<Vector2> From;  ///< applied when the sequence starts
    Vector2 To;
    float Seconds = 0.2f;
    EEase Ease = DEFAULT_EASE;
    bool Joins = false;  ///< starts with the step before it instead of after all
    float Delay = 0;
    std::string Text;  ///< of a Call
};
FIELDS(AnimationStep, Of, Target, From, To, Seconds, Ease, Joins, Delay, Text)

struct AnimationSequenceSettings {
    std::string Name;  ///< tells the sequences of one object apart
    std::vector<AnimationStep> Steps;
    bool PlaysOnEnable = false;
    int32_t Loops = 1;  ///< -1 for ever
    ELoop Loop = ELoop::Restart;
};
FIELDS(AnimationSequenceSettings, Name, Steps, PlaysOnEnable, Loops, Loop)

class AnimationSequence final : public ComponentWith<AnimationSequenceSettings> {
public:
    /// The object's sequence of that name, or null.
    static AnimationSequence* Of(const Object& p_object, std::string_view p_name);

    JAction<> OnEnd;
    JAction<std::string> OnCall;

    /// Plays from the start. Play first removes all listeners to the end: add yours afterwards.
    void Play();
    void Kill(bool p_complete = false) { m_tween.Kill(p_complete); }
    bool IsPlaying() const { return m_tween.IsPlaying(); }

private:
    void OnEnable() override;
    void OnDisable() override;
    Tween TweenFor(const AnimationStep& p_step);

    RunningTween m_tween;
};

}
