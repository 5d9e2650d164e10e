// Small authored animations, and the director that plays them as one timeline. Main thread only.
#pragma once
#include "core/math/Times.h"
#include "engine/Routine.h"
#include "engine/Values.h"
#include "engine/tweens/Tween.h"
#include "engine/ui/Authored.h"

namespace Drovix::UI {

struct TweenAnimSettings {
    std::vector<PartName> Elements{"."};  ///< the objects that it moves
    Times::Duration StartOffset;          ///< it starts so long before the end of the previous group
    Times::Duration DelayBeforeAnim, AnimDuration, DelayAfterAnim;
    AssetReference SfxOnAnimStart, SfxOnAnimEnd;
    Engine::EEase AnimEasing = Engine::EEase::Linear;  ///< for fades, moves and scales
    bool SyncedWithPreviousAnim = false;
    bool LoopAnim = false;  ///< for fades and shakes: repeats back and forth for ever
};
FIELDS(TweenAnimSettings, Elements, StartOffset, DelayBeforeAnim, AnimDuration, DelayAfterAnim, SfxOnAnimStart,
       SfxOnAnimEnd, AnimEasing, SyncedWithPreviousAnim, LoopAnim)

/// The base of the animations in TweenAnims.cpp.
class ATweenAnim : public Engine::Authored<TweenAnimSettings> {
public:
    // Seconds.
    float TotalDuration() const {
        return (Get().DelayBeforeAnim + Get().AnimDuration + Get().DelayAfterAnim).Seconds();
    }
    float StartOffset() const { return Get().StartOffset.Seconds(); }
    bool SyncWithPreviousAnim() const { return Get().SyncedWithPreviousAnim; }

    virtual void InitAnimation() {}
    /// A second call only logs a warning, until the animation was cleared.
    void ExecuteAnimation();
    virtual void ClearAnimation(bool p_forceCompletion);

protected:
    virtual void PrepareAnimation(bool /*p_force*/) {}
    /// The tween is empty when there is nothing to play.
    virtual Engine::Tween PlayAnimation() = 0;

    /// The elements that exist.
    std::vector<Engine::Object*> Elements() const;
    Engine::Tween WithSounds(const Engine::Tween& p_tween) const;
    /// Starts one tween for each element, all at the same time, between the two delays.
    Engine::Tween Together(const std::function<Engine::Tween(Engine::Object&, float p_seconds)>& p_tweenOf) const;

private:
    std::optional<Engine::Tween> m_animSeq;
};

struct AnimDirectorSettings {
    /// The objects whose animations form the timeline. When it is empty, its own object and all objects below it are
    /// used.
    std::vector<PartName> OrderedAnimations;
    bool PlayOnEnable = false;
    int32_t NbLoops = 0;  ///< repeats; below 0 for ever
};
FIELDS(AnimDirectorSettings, OrderedAnimations, PlayOnEnable, NbLoops)

class AnimDirector final : public Engine::Authored<AnimDirectorSettings> {
public:
    enum class EState : uint8_t { Playing, Completed, Cancelled };
    using Handle = std::shared_ptr<const EState>;

    /// The handle is completed when the last group has started. If the timeline already plays, this logs a warning and
    /// returns the existing handle.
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
