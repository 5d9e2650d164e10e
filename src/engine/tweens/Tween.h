// Values that move over game time, alone or in sequences. Main thread only.
//
//     RunningTween m_pop;    // a member: the tween ends with its owner, or when another one is started
//     m_pop = Tween::Sequence()
//                 .Append(TweenScale(card, ONE, 0.2f).From(Vector3{}).Ease(EEase::OutBack))
//                 .Join(TweenAlpha(group, 1, 0.1f))
//                 .OnComplete([this] { ... });
//
// A tween runs from the next step of the frame loop on, and takes its start value when it first runs. It ends without
// calling OnComplete when the object that it moves, or that it is bound to, is destroyed. Tweens.h has ready-made
// tweens.
#pragma once
#include <functional>
#include <memory>
#include <stdexcept>
#include <utility>

#include "engine/Object.h"
#include "engine/tweens/Ease.h"

namespace Drovix::Engine {

enum class ELoop : uint8_t { Restart, Yoyo };
VALUES(ELoop, Restart, Yoyo)

/// The thing that a tween moves.
class ATweened {
public:
    virtual ~ATweened() = default;
    virtual void Begin() {}
    /// p_way is 0 at the start and 1 at the end; some easings go beyond.
    virtual void Show(float p_way) = 0;
};

template <class T>
T Between(const T& p_from, const T& p_to, float p_way) {
    if (p_way == 1) return p_to;
    if constexpr (std::is_same_v<T, Quaternion>)
        return Slerp(p_from, p_to, p_way);
    else if constexpr (std::is_same_v<T, Color>)
        return {Lerp(p_from.R, p_to.R, p_way), Lerp(p_from.G, p_to.G, p_way), Lerp(p_from.B, p_to.B, p_way),
                Lerp(p_from.A, p_to.A, p_way)};
    else
        return p_from + (p_to - p_from) * p_way;
}

template <class T>
struct TweenedValue final : ATweened {
    TweenedValue(std::function<T()> p_get, std::function<void(T)> p_set, T p_end)
        : Get(std::move(p_get)), Set(std::move(p_set)), End(p_end) {}
    void Begin() override {
        if (Get) Start = Get();
    }
    void Show(float p_way) override { Set(Between(Start, End, p_way)); }

    std::function<T()> Get;  ///< empty when the start is given
    std::function<void(T)> Set;
    T Start{}, End;
};

struct TweenState;

/// A Tween is a handle: copies are the same tween, and the tween goes on when all of them are gone. All functions may
/// be called on an empty handle or an ended tween, and then do nothing.
class Tween {
public:
    static constexpr int FOREVER = -1;

    Tween() = default;
    Tween(std::unique_ptr<ATweened> p_tweened, float p_seconds);
    /// Makes a tween of a float, a vector, a colour or a rotation.
    template <class T>
    static Tween Of(std::function<T()> p_get, std::function<void(T)> p_set, T p_end, float p_seconds) {
        return {std::make_unique<TweenedValue<T>>(std::move(p_get), std::move(p_set), p_end), p_seconds};
    }
    static Tween Sequence();

    // --- Before it runs

    /// Sets the start value at once. T must be exactly the type of the value.
    template <class T>
    Tween From(T p_start) const {
        auto* value = dynamic_cast<TweenedValue<T>*>(Tweened());
        if (!value) throw std::logic_error("Tween::From: the tween moves a value of another type");
        value->Get = nullptr;
        value->Set(value->Start = p_start);
        return *this;
    }
    Tween Ease(EEase p_ease) const;
    /// How often the tween plays in all. Inside a sequence, FOREVER counts as once.
    Tween Loops(int p_count, ELoop p_loop = ELoop::Restart) const;
    Tween BoundTo(Object& p_object) const;
    /// The tween can be restarted after its end, until it is killed.
    Tween KeepAfterCompletion() const;
    Tween OnStart(std::function<void()> p_call) const;
    Tween OnStep(std::function<void()> p_call) const;
    Tween OnComplete(std::function<void()> p_call) const;

    // ---- For sequences. A tween that is added belongs to the sequence, and no longer runs by itself.

    Tween Append(const Tween& p_part) const;
    /// The part starts together with the part that was appended last.
    Tween Join(const Tween& p_part) const;
    Tween Insert(float p_seconds, const Tween& p_part) const;
    Tween AppendInterval(float p_seconds) const;
    Tween PrependInterval(float p_seconds) const;
    Tween AppendCall(std::function<void()> p_call) const;

    // --- At any time

    Tween Pause() const;
    void Play() const;
    void Restart() const;
    /// Jumps to the end, with all calls on the way. A tween that loops forever stays as it is.
    void Complete() const;
    void Kill(bool p_complete = false) const;

    bool IsActive() const;   ///< neither killed nor ended for good
    bool IsPlaying() const;  ///< active, and neither paused nor at its end
    float Elapsed() const;   ///< seconds, over all loops
    float Duration() const;  ///< seconds of one loop

private:
    ATweened* Tweened() const;
    std::shared_ptr<TweenState> m_state;
};

/// The tween that an object has started, and that ends with it.
class RunningTween : public Tween {
public:
    RunningTween() = default;
    RunningTween(RunningTween&& p_other) noexcept : Tween(std::exchange(static_cast<Tween&>(p_other), {})) {}
    ~RunningTween() { Kill(); }
    /// Kills the former tween.
    RunningTween& operator=(const Tween& p_next) {
        Kill();
        Tween::operator=(p_next);
        return *this;
    }
    RunningTween& operator=(RunningTween&& p_other) noexcept {
        return *this = std::exchange(static_cast<Tween&>(p_other), {});
    }
};

/// The frame loop calls these two functions.
void StepTweens(float p_seconds);
void KillAllTweens();

}
