/*
 * Plays tween animations in groups: the director collects them, clears and initialises them all,
 * then starts them in order, waiting between groups for the longest member. An animation keeps its
 * sequence until it is cleared, even when the tween has ended, so each pass must clear before it
 * executes. Callers follow a run through a shared state, which changes from playing to completed
 * or cancelled.
 */
#include "presentation/ui/widgets/AnimDirector.h"

#include "core/base/JDebug.h"
#include "core/views/Listed.h"
#include "presentation/audio/AudioManager.h"

namespace Drovix::UI {

using namespace Engine;

void ATweenAnim::ExecuteAnimation() {
    if (m_animSeq) return JDebug::LogWarning("Animation sequence is not null for gameobject " + Owner().Name());
    PrepareAnimation(false);
    // An inactive tween isn't stored, so the next call tries again without a warning.
    if (const Tween sequence = PlayAnimation(); sequence.IsActive()) m_animSeq = sequence.BoundTo(Owner());
}

void ATweenAnim::ClearAnimation(bool p_forceCompletion) {
    if (const auto sequence = std::exchange(m_animSeq, {})) sequence->Kill(p_forceCompletion);
}

std::vector<Object*> ATweenAnim::Elements() const {
    std::vector<Object*> elements;
    for (const std::string& name : Get().Elements)
        if (Object* element = FindNearest(Owner(), name)) elements.push_back(element);
    return elements;
}

Tween ATweenAnim::WithSounds(const Tween& p_tween) const {
    if (Get().SfxOnAnimStart) p_tween.OnStart([sound = Get().SfxOnAnimStart] { Audio::AudioManager::Play(sound); });
    if (Get().SfxOnAnimEnd) p_tween.OnComplete([sound = Get().SfxOnAnimEnd] { Audio::AudioManager::Play(sound); });
    return p_tween;
}

Tween ATweenAnim::Together(const std::function<Tween(Object&, float)>& p_tweenOf) const {
    const float before = Get().DelayBeforeAnim.Seconds();
    const Tween sequence = Tween::Sequence().AppendInterval(before);
    for (Object* element : Elements())
        sequence.Insert(before, WithSounds(p_tweenOf(*element, Get().AnimDuration.Seconds())));
    // The closing delay comes after the tweens. With delays of 0.2 s and 0.3 s around tweens of
    // 0.5 s, the elements move from 0.2 to 0.7 and the sequence ends at 1.0, which is also the
    // TotalDuration that the director counts with.
    return sequence.AppendInterval(Get().DelayAfterAnim.Seconds());
}

std::vector<Ref<ATweenAnim>> AnimDirector::Animations() const {
    std::vector<Ref<ATweenAnim>> animations;
    if (Get().OrderedAnimations.empty())
        std::ranges::copy(Owner().FindAllBelow<ATweenAnim>(ESearch::All), std::back_inserter(animations));
    for (const std::string& name : Get().OrderedAnimations)
        if (const Object* object = FindNearest(Owner(), name))
            std::ranges::copy(object->FindAll<ATweenAnim>(), std::back_inserter(animations));
    return animations;
}

AnimDirector::Handle AnimDirector::PlayAllAnimations() {
    if (m_state && *m_state == EState::Playing) {
        JDebug::LogWarning("Animation skipped on " + Owner().Name() + ": an animation is already in progress.");
    } else {
        // Each run gets a state of its own, so handles from earlier runs keep their result.
        m_state = std::make_shared<EState>(EState::Playing);
        m_timeline.Start(_Play(m_state));
    }
    return m_state;
}

Routine AnimDirector::_Play(std::shared_ptr<EState> p_state) {
    const auto animations = Animations();
    const int32_t repeats = Get().NbLoops;
    for (int64_t loop = 0;; ++loop) {
        for (const auto& animation : animations) {
            if (animation) animation->ClearAnimation(false);
            if (animation) animation->InitAnimation();
        }
        float longest = 0;
        for (const auto& animation : animations) {
            // A synced animation joins the current group. If that group lasts 1 s and the next
            // animation has an offset of 0.25 s, the wait is 0.75 s, and the new group's length
            // starts again from 0.
            if (animation && longest > 0 && !animation->SyncWithPreviousAnim())
                co_await Seconds(std::exchange(longest, 0.0f) - animation->StartOffset());
            if (!animation) continue;
            animation->ExecuteAnimation();
            longest = std::max(longest, animation->TotalDuration());
        }
        // The first pass isn't counted as a repeat: 2 gives three passes.
        if (repeats >= 0 && loop >= repeats) break;
        co_await Seconds(longest);  // at least one frame, or an endless timeline without length would hang
    }
    *p_state = EState::Completed;
}

void AnimDirector::ClearAllAnimations() {
    m_timeline.Stop();
    if (m_state && *m_state == EState::Playing) *m_state = EState::Cancelled;
    for (const auto& animation : Animations())
        if (animation) animation->ClearAnimation(false);
}

void AnimDirector::OnEnable() {
    if (Get().PlayOnEnable) PlayAllAnimations();
}

void AnimDirector::OnDisable() {
    // Without PlayOnEnable, a timeline that somebody started by a call isn't cleared here.
    if (Get().PlayOnEnable) ClearAllAnimations();
}

}

LISTED(UI::AnimDirector)
