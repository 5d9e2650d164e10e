// Small authored animations, and the director that plays them as one timeline. Main thread only.
#pragma once
#include "core/math/Times.h"
#include "engine/Routine.h"
#include "engine/Values.h"
#include "engine/tweens/Tween.h"
#include "engine/ui/Authored.h"

namespace Drovix::UI {

struct TweenAnimSettings {
    std::vector<PartName> Elements{"."};  ///< what it moves
    Times::Duration StartOffset;          ///< it starts that long before the previous group has ended
    Times::Duration DelayBeforeAnim, AnimDuration, DelayAfterAnim;
    AssetReference SfxOnAnimStart, SfxOnAnimEnd;
    Engine::EEase AnimEasing = Engine::EEase::Linear;  ///< of fades, moves and scales
    bool SyncedWithPreviousAnim = false;
    bool LoopAnim = false;  ///< fades and shakes: back and forth for ever
};
FIELDS(TweenAnimSettings, Elements, StartOffset, DelayBeforeAnim, AnimDuration, DelayAfterAnim, SfxOnAnimStart,
       SfxOnAnimEnd, AnimEasing, SyncedWithPreviousAnim, LoopAnim)

/// TweenAnims.cpp has the kinds.
class ATweenAnim : public Engine::Authored<TweenAnimSettings> {
public:
    // Seconds.
    float TotalDuration() const {
        return (Get().DelayBeforeAnim + Get().AnimDuration + Get().DelayAfterAnim).Seconds();
    }
    float StartOffset() const { return Get().StartOffset.Seconds(); }
    bool SyncWithPreviousAnim() const { return Get().SyncedWithPreviousAnim; }

    virtual void InitAnimation() {}
    /// Refused, with a warning, until it was cleared.
    void ExecuteAnimation();
    virtual void ClearAnimation(bool p_forceCompletion);

protected:
    virtual void PrepareAnimation(bool /*p_force*/) {}
    /// Empty when there is nothing to play.
    virtual Engine::Tween PlayAnimation() = 0;

    /// Those that exist.
    std::vector<Engine::Object*> Elements() const;
    Engine::Tween WithSounds(const Engine::Tween& p_tween) const;
    /// One tween for each element, all at once, between the two delays.
    Engine::Tween Together(const std::function<Engine::Tween(Engine::Object&, float p_seconds)>& p_tweenOf) const;

private:
    std::optional<Engine::Tween> m_animSeq;
};

struct AnimDirectorSettings {
    /// Objects whose animations make the timeline. Without any: all from its own object down.
    std::vector<PartName> OrderedAnimations;
    bool PlayOnEnable = false;
    int32_t NbLoops = 0;  ///< repeats; below 0 for ever
};
FIELDS(AnimDirectorSettings, OrderedAnimations, PlayOnEnable, NbLoops)

class AnimDirector final : public Engine::Authored<AnimDirectorSettings> {
public:
    enum class EState : uint8_t { Playing, Completed, Cancelled };
    using Handle = std::shared_ptr<const EState>;

    /// Completed when the last group has started. While it plays: a warning, and the handle that it has.
    Handle PlayAllAnimations();
    void ClearAllAnimations();

private:
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override { ClearAllAnimations(); }
    std::vector<Engine::Ref<ATweenAnim>> Animations() const;
    Engine::Routine _Play(std::shared_ptr<EState> p_state);

    Engine::RunningRoutine m_timeline;
    std::shared_ptr<EState> m_state;
};

}
