/*
 * Builds one tween from the steps that content lists, and plays it. Play walks through the steps,
 * gets a tween for each from TweenFor, and inserts it at a start time that it works out from the
 * steps before. Enabling and disabling the component drive this only if the settings say so;
 * otherwise the caller uses Play and Kill.
 */
#include "engine/tweens/AnimationSequence.h"

#include "engine/tweens/Tweens.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"

namespace Drovix::Engine {

AnimationSequence* AnimationSequence::Of(const Object& p_object, std::string_view p_name) {
    for (AnimationSequence* sequence : p_object.FindAll<AnimationSequence>())
        if (sequence->Get().Name == p_name) return sequence;
    return nullptr;
}

Tween AnimationSequence::TweenFor(const AnimationStep& p_step) {
    const auto& [of, name, from, to, seconds, ease, joins, delay, text] = p_step;
    // Wait and Call return before the target is looked up, so they need none.
    if (of == EAnimated::Wait) return Tween::Sequence().AppendInterval(seconds);
    // The text is copied into the callback, which runs long after this function has returned.
    if (of == EAnimated::Call) return Tween::Sequence().OnComplete([this, called = text] { OnCall.Invoke(called); });
    Object& target = PartOf(Owner(), name);
    const auto eased = [&](Tween p_tween, auto p_valueOf) {
        // A step's From goes through the same conversion as its To: for a rotation, an x of 90
        // becomes a turn of 90 degrees around z. Without From, the tween gets no start value here.
        return (p_step.From ? p_tween.From(p_valueOf(*p_step.From)) : p_tween).Ease(p_step.Ease);
    };
    const auto scale = [](Vector2 p_value) { return Vector3{p_value.X, p_value.Y, 1}; };
    const auto turn = [](Vector2 p_value) { return Quaternion::FromEuler({0, 0, p_value.X}); };
    const auto number = [](Vector2 p_value) { return p_value.X; };
    switch (of) {
        case EAnimated::Scale:
            return eased(TweenScale(target, scale(to), seconds), scale);
        case EAnimated::Rotation:
            return eased(TweenLocalRotation(target, turn(to), seconds), turn);
        case EAnimated::Fill:
            return eased(TweenFill(PartOf<Image>(target, "."), to.X, seconds), number);
        case EAnimated::PunchScale:
            // The punches bypass eased, so From and Ease have no effect on them.
            return PunchScale(target, {to.X, to.Y, 0}, seconds);
        case EAnimated::PunchRotation:
            return PunchRotation(target, {0, 0, to.X}, seconds);
        case EAnimated::Alpha:
            if (auto* group = target.Find<CanvasGroup>()) return eased(TweenAlpha(*group, to.X, seconds), number);
            return eased(TweenAlpha(PartOf<AGraphic>(target, "."), to.X, seconds), number);
        default:
            // Position is the one kind left for the default.
            return eased(TweenAnchoredPosition(PartOf<RectTransform>(target, "."), to, seconds), std::identity());
    }
}

void AnimationSequence::Play() {
    OnEnd = {};
    m_tween = Tween::Sequence().BoundTo(Owner()).Loops(Get().Loops, Get().Loop).OnComplete([this] { OnEnd.Invoke(); });
    float start = 0;
    for (const AnimationStep& step : Get().Steps) {
        // A joined step keeps the start of the step before, without that step's delay. After steps
        // of 0.2 and a joined 0.5 seconds, the next one starts at 0.5.
        if (!step.Joins) start = m_tween.Duration();
        m_tween.Insert(start + step.Delay, TweenFor(step));
    }
}

void AnimationSequence::OnEnable() {
    if (Get().PlaysOnEnable) Play();
}

void AnimationSequence::OnDisable() {
    // Passes true to complete the tween instead of leaving it halfway. A sequence that was started
    // by hand isn't touched.
    if (Get().PlaysOnEnable) Kill(true);
}

}
