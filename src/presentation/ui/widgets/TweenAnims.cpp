// The animations that a director plays, and one that moves up and down without a director.
#include "core/base/JDebug.h"
#include "core/views/Listed.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/Canvas.h"
#include "presentation/ui/widgets/AnimDirector.h"

namespace Drovix::UI {

using namespace Engine;

struct FadeAnimSettings : TweenAnimSettings {
    float EndFadeValue = 0;
};
DERIVED_FIELDS(FadeAnimSettings, TweenAnimSettings, EndFadeValue)

struct FadeAnim : Extending<FadeAnimSettings, ATweenAnim> {
    // Only the end value is given, and nothing here puts the opacity back before another play.
    Tween PlayAnimation() override {
        const auto fade = [this](Object& p_element, float p_seconds) {
            return TweenAlpha(Ensure<CanvasGroup>(p_element), Own().EndFadeValue, p_seconds).Ease(Own().AnimEasing);
        };
        // Yoyo runs every second loop backwards, so an endless fade goes to EndFadeValue and back
        // again. Without LoopAnim it stops at the end value.
        return Together(fade).Loops(Own().LoopAnim ? Tween::FOREVER : 1, ELoop::Yoyo);
    }
};

struct MoveAnimSettings : TweenAnimSettings {
    Vector2 RelativeMoveFrom, RelativeMoveTo;  ///< where it starts and ends, relative to its authored place
    bool ResetPosOnStart = false, SetStartPosOnInit = false;
};
DERIVED_FIELDS(MoveAnimSettings, TweenAnimSettings, RelativeMoveFrom, RelativeMoveTo, ResetPosOnStart,
               SetStartPosOnInit)

struct MoveAnim : Extending<MoveAnimSettings, ATweenAnim> {
    // The places are read before any animation of this component has moved the elements. Later
    // they would include what an earlier play has left behind.
    void OnAwake() override {
        for (Object* element : Elements()) Places[element] = Ensure<RectTransform>(*element).AnchoredPosition();
    }
    // Forced, so the elements go to their start here even when ResetPosOnStart is false.
    void InitAnimation() override {
        if (Own().SetStartPosOnInit) PrepareAnimation(true);
    }
    // Without force and without ResetPosOnStart, the elements stay where they are, and the next
    // play sets out from there.
    void PrepareAnimation(bool p_force) override {
        if (!p_force && !Own().ResetPosOnStart) return;
        for (Object* element : Elements())
            Ensure<RectTransform>(*element).SetAnchoredPosition(Places[element] - Own().RelativeMoveFrom);
    }
    Tween PlayAnimation() override {
        return Together([this](Object& p_element, float p_seconds) {
            // Counted from the authored place and not from the present one, so that repeated plays
            // don't drift. An element authored at (10, 0) with RelativeMoveTo (0, 50) ends at (10,
            // 50) each time.
            const Vector2 end = Places[&p_element] + Own().RelativeMoveTo;
            return TweenAnchoredPosition(Ensure<RectTransform>(p_element), end, p_seconds).Ease(Own().AnimEasing);
        });
    }
    // Filled once, in OnAwake. Elements() must not give other objects later, because a lookup with
    // [] would enter them with a default place.
    std::map<const Object*, Vector2> Places;  ///< the authored places
};

struct PunchRotationAnimSettings : TweenAnimSettings {
    float Angle = 0;
    int32_t Vibrato = 10;
    float Elasticity = 1;
};
DERIVED_FIELDS(PunchRotationAnimSettings, TweenAnimSettings, Angle, Vibrato, Elasticity)

struct PunchRotationAnim : Extending<PunchRotationAnimSettings, ATweenAnim> {
    Tween PlayAnimation() override {
        return Together([this](Object& p_element, float p_seconds) {
            // Turns around the z axis only, which keeps the element flat on the screen. Vibrato
            // and Elasticity shape the swing, so no easing is set here.
            return PunchRotation(p_element, {0, 0, Own().Angle}, p_seconds, Own().Vibrato, Own().Elasticity);
        });
    }
};

struct PunchScaleAnimSettings : TweenAnimSettings {
    Vector3 RelativePunchScale;
    int32_t Vibrato = 5;
    float Elasticity = 0.5f;
};
DERIVED_FIELDS(PunchScaleAnimSettings, TweenAnimSettings, RelativePunchScale, Vibrato, Elasticity)

struct PunchScaleAnim : Extending<PunchScaleAnimSettings, ATweenAnim> {
    Tween PlayAnimation() override {
        return Together([this](Object& p_element, float p_seconds) {
            // As with the rotation, there is no end value: a punch springs back to the scale from
            // which it started.
            return PunchScale(p_element, Own().RelativePunchScale, p_seconds, Own().Vibrato, Own().Elasticity);
        });
    }
};

struct ScaleAnimSettings : TweenAnimSettings {
    Vector3 StartScale = ONE, EndScale = ONE;
    bool ResetScaleOnInit = true, ResetScaleOnClear = false;
};
DERIVED_FIELDS(ScaleAnimSettings, TweenAnimSettings, StartScale, EndScale, ResetScaleOnInit, ResetScaleOnClear)

struct ScaleAnim : Extending<ScaleAnimSettings, ATweenAnim> {
    void InitAnimation() override {
        if (Own().ResetScaleOnInit) PrepareAnimation(true);
    }
    // The argument is ignored: each call sets StartScale. ResetScaleOnInit and ResetScaleOnClear
    // only decide whether the two methods around this one call it.
    void PrepareAnimation(bool) override {
        for (Object* element : Elements()) element->SetLocalScale(Own().StartScale);
    }
    // The base clears first. In the other order, whatever clearing does to the scale would replace
    // StartScale.
    void ClearAnimation(bool p_forceCompletion) override {
        ATweenAnim::ClearAnimation(p_forceCompletion);
        if (Own().ResetScaleOnClear) PrepareAnimation(true);
    }
    Tween PlayAnimation() override {
        // The squared length is compared, so scales that differ by less than 0.00001 count as the
        // same. That holds for the default settings, where both are ONE, and an empty tween is
        // returned after the warning.
        if ((Own().StartScale - Own().EndScale).SqrLength() < 1e-10f) {
            JDebug::LogWarning("Skipping animation: starting scale is the same as end scale on gameobject " +
                               Owner().Name());
            return {};
        }
        return Together([this](Object& p_element, float p_seconds) {
            return TweenScale(p_element, Own().EndScale, p_seconds).Ease(Own().AnimEasing);
        });
    }
};

struct ShakeAnimSettings : TweenAnimSettings {
    Times::Duration ScaleDuration;
    float EndScale = 1;
    float ShakeStrengh = 0;  ///< degrees
    int32_t Vibrato = 10;
    float Randomness = 90;
};
DERIVED_FIELDS(ShakeAnimSettings, TweenAnimSettings, ScaleDuration, EndScale, ShakeStrengh, Vibrato, Randomness)

/// Shakes its elements one after the other.
struct ShakeRotationAndScaleAnim : Extending<ShakeAnimSettings, ATweenAnim> {
    // Takes the poses to which ClearAnimation returns. The list is emptied first, so that another
    // call replaces the poses and doesn't add them twice.
    void InitAnimation() override {
        Defaults.clear();
        for (Object* element : Elements())
            Defaults.push_back({element, element->WorldRotation(), element->LocalScale()});
    }
    // The poses are written after the base has cleared, so that they have the last word. Shaking
    // and scaling may stop halfway, and the element would otherwise stay crooked or too large.
    void ClearAnimation(bool p_forceCompletion) override {
        ATweenAnim::ClearAnimation(p_forceCompletion);
        for (const auto& [element, rotation, scale] : Defaults) {
            // The rotation is the one in the world. If the parent has turned since InitAnimation,
            // the element still gets its old direction, not its old angle to the parent.
            if (element) element->SetWorldRotation(rotation);
            if (element) element->SetLocalScale(scale);
        }
    }
    Tween PlayAnimation() override {
        const ShakeAnimSettings& own = Own();
        // Append changes the sequence behind this handle, so the loop can drop what it returns.
        const Tween sequence = Tween::Sequence();
        // Each element first scales and then shakes, and the next one waits for it. With a
        // ScaleDuration of 0.2 seconds and an AnimDuration of 0.5, the second element starts 0.7
        // seconds after the first.
        for (Object* element : Elements())
            sequence.Append(TweenScale(*element, ONE * own.EndScale, own.ScaleDuration.Seconds()))
                .Append(ShakeRotation(*element, {0, 0, own.ShakeStrengh}, own.AnimDuration.Seconds(), own.Vibrato,
                                      own.Randomness))
                .Insert(own.DelayBeforeAnim.Seconds(), WithSounds(Tween::Sequence()));
        return sequence.Loops(own.LoopAnim ? Tween::FOREVER : 1, ELoop::Yoyo)
            .PrependInterval(own.DelayBeforeAnim.Seconds())
            .AppendInterval(own.DelayAfterAnim.Seconds());
    }

    struct Pose {
        // A Ref and not a plain pointer, because an element may be destroyed between InitAnimation
        // and ClearAnimation, which tests it.
        Ref<Object> Element;
        Quaternion Rotation;
        Vector3 Scale;
    };
    std::vector<Pose> Defaults;
};

struct TweenLoopBobbingSettings {
    float Scale = 1.1f;
    int32_t Vibrato = 10;
    float Elasticity = 1;
    float Duration = 1;  ///< seconds
};
FIELDS(TweenLoopBobbingSettings, Scale, Vibrato, Elasticity, Duration)

struct TweenLoopBobbing : ComponentWith<TweenLoopBobbingSettings> {
    void OnEnable() override {
        // Read before the punch begins, and again each time it is enabled, so a scale that was set
        // while it was disabled is kept.
        Resting = Owner().LocalScale();
        Bobbing = PunchScale(Owner(), ONE * Get().Scale, Get().Duration, Get().Vibrato, Get().Elasticity)
                      .Loops(Tween::FOREVER, ELoop::Yoyo);
    }
    void OnDisable() override {
        // The tween loops forever and wouldn't end by itself. It is killed before the scale is
        // restored, so that it can't write another one afterwards.
        Bobbing.Kill();
        Owner().SetLocalScale(Resting);  // otherwise it would grow each time it is shown
    }
    RunningTween Bobbing;
    Vector3 Resting;
};

}

LISTED(UI::FadeAnim)
LISTED(UI::MoveAnim)
LISTED(UI::PunchRotationAnim)
LISTED(UI::PunchScaleAnim)
LISTED(UI::ScaleAnim)
LISTED(UI::ShakeRotationAndScaleAnim)
LISTED(UI::TweenLoopBobbing)
