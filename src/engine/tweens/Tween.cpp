/*
 * Moves values on as game time passes, alone or as parts of sequences. Handles and the list of
 * running tweens share one state, so a tween goes on without its handles. StepTweens calls Run,
 * which calls Seek to find the loop and the time inside it, and Show then moves the value or seeks
 * the parts of a sequence. Callbacks may kill tweens or start new ones on the way, so liveness is
 * asked again after them. A killed state never comes back to life.
 */
#include "engine/tweens/Tween.h"

#include <algorithm>
#include <optional>

#include "engine/Log.h"
#include "engine/MainThread.h"
#include "engine/ObjectTable.h"

namespace Drovix::Engine {

struct TweenState {
    struct Part {
        float At;
        std::shared_ptr<TweenState> State;
    };

    // A negative count is taken as one loop here, which gives an endless tween inside a sequence a
    // finite length. Three loops of 2 seconds make 6.
    float Length() const { return Duration * static_cast<float>(std::max(LoopCount, 1)); }
    bool IsEndless() const { return LoopCount < 0 && !IsPart; }
    void Seek(double p_time);
    void Show(float p_time);
    void Rewind();
    void Kill();
    void Run(double p_time);
    void Call(const std::function<void()>& p_call) {
        if (const auto call = p_call; call && IsAlive()) call();  // a copy: the call may kill the tween
    }
    bool IsAlive() const { return !IsKilled && (!Target || *Target); }

    std::unique_ptr<ATweened> Tweened;
    std::vector<Part> Parts;  // sorted by their start
    float Duration = 0, LastAppended = 0;
    EEase Ease = DEFAULT_EASE;
    int LoopCount = 1;
    ELoop Loop = ELoop::Restart;
    std::optional<Ref<Object>> Target;
    std::function<void()> OnStart, OnStep, OnComplete;

    double Time = 0;  // a float would lose the steps of a tween that loops for days
    int Round = 0;
    bool HasBegun = false, HasStarted = false, IsComplete = false;
    bool IsPaused = false, IsKept = false, IsKilled = false, IsPart = false, IsListed = false;
};

// Allocated once and never freed, so that code which runs during static destruction can still
// reach the list.
static std::vector<std::shared_ptr<TweenState>>& Running() {
    static auto& running = *new std::vector<std::shared_ptr<TweenState>>;
    return running;
}

static void List(const std::shared_ptr<TweenState>& p_state) {
    AssertMainThread();
    // The flag keeps a state from being listed twice, which would step it twice in a frame.
    if (!std::exchange(p_state->IsListed, true)) Running().push_back(p_state);
}

/// p_time lies inside one loop.
void TweenState::Show(float p_time) {
    // Without a duration there is nothing to divide by, and the end value is shown at once.
    if (Tweened) Tweened->Show(Duration > 0 ? Eased(Ease, p_time / Duration) : 1);
    // When a sequence goes back, parts are reset from the last to the first: the earliest one decides.
    for (size_t i = Parts.size(); i-- > 0 && IsAlive();)
        if (TweenState& part = *Parts[i].State; p_time < Parts[i].At && part.Time > 0) part.Seek(0);
    // The parts are sorted, so the loop may stop at the first one that starts later. A part at 1
    // that lasts 0.5 is sought to 0.2 when the sequence is at 1.2, and to 0.5 from 1.5 on. After
    // that its time no longer differs, and it is left alone. The test of HasStarted lets a part
    // without length through, whose time is 0 from the beginning.
    for (size_t i = 0; i < Parts.size() && IsAlive() && p_time >= Parts[i].At; ++i) {
        TweenState& part = *Parts[i].State;
        const float time = p_time >= Parts[i].At + part.Length() ? part.Length() : p_time - Parts[i].At;
        if (time != part.Time || !part.HasStarted) part.Seek(time);
    }
}

void TweenState::Seek(double p_time) {
    if (!IsAlive()) return;
    if (!std::exchange(HasStarted, true)) Call(OnStart);
    if (!IsAlive()) return;
    // Begin comes after OnStart, so the start value includes what that call has changed. Rewind
    // leaves HasBegun set: later loops and restarts use the same start value.
    if (!std::exchange(HasBegun, true) && Tweened) Tweened->Begin();
    const bool isAtEnd = !IsEndless() && static_cast<float>(p_time) >= Length();
    Time = isAtEnd ? Length() : p_time;
    // The end belongs to the last loop. With 3 loops of 2 seconds, time 6 gives round 2 and not 3,
    // while 4.5 gives round 2 with 0.5 seconds in it.
    const int round = isAtEnd ? std::max(LoopCount, 1) - 1 : Duration > 0 ? static_cast<int>(Time / Duration) : 0;
    // A step that enters a new loop first brings the parts to the end of the one before, or their
    // last values and calls would be skipped. In a yoyo, an even round follows one that ran
    // backwards, so that end is 0. A restarting sequence then goes back to 0 and rewinds its
    // parts, so that they make their calls again.
    if (std::exchange(Round, round) < round && !Parts.empty()) {
        Show(Loop == ELoop::Yoyo && round % 2 == 0 ? 0 : Duration);
        if (Loop == ELoop::Restart) {
            Show(0);
            for (const Part& part : Parts) part.State->Rewind();
        }
    }
    const float time = isAtEnd ? Duration : static_cast<float>(Time - double{Duration} * round);
    // Odd rounds of a yoyo are mirrored: with a duration of 2, time 3.5 is 1.5 into round 1 and
    // shows 0.5.
    Show(Loop == ELoop::Yoyo && round % 2 == 1 ? Duration - time : time);
    Call(OnStep);
    if (isAtEnd && !std::exchange(IsComplete, true)) Call(OnComplete);
}

// Changes only the bookkeeping and moves no value. To go back visibly, call Show(0) first, because
// Show resets only parts whose Time is above 0.
void TweenState::Rewind() {
    Time = 0;
    Round = 0;
    HasStarted = IsComplete = false;
    for (const Part& part : Parts) part.State->Rewind();
}

void TweenState::Kill() {
    IsKilled = true;
    // These functions may hold a handle of this very tween, which would then never be freed.
    OnStart = OnStep = OnComplete = nullptr;
    for (const Part& part : Parts) part.State->Kill();
}

// An exception ends only this tween, and the others in the frame still get their step. One from a
// part arrives here through the sequence and ends all of it.
void TweenState::Run(double p_time) {
    const DestroyLater later;
    try {
        Seek(p_time);
    } catch (...) {
        WriteLog(ELogLevel::Error, "Tween: " + TextOf(std::current_exception()), Target ? Target->Get() : nullptr);
        Kill();
    }
    if (!IsAlive() || (IsComplete && !IsKept)) Kill();
}

// The tween is listed at once and needs no call of Play. A negative time counts as 0.
Tween::Tween(std::unique_ptr<ATweened> p_tweened, float p_seconds) : m_state(std::make_shared<TweenState>()) {
    m_state->Tweened = std::move(p_tweened);
    m_state->Duration = std::max(p_seconds, 0.0f);
    List(m_state);
}

Tween Tween::Sequence() { return {nullptr, 0}; }

ATweened* Tween::Tweened() const { return m_state ? m_state->Tweened.get() : nullptr; }

Tween Tween::Ease(EEase p_ease) const {
    if (IsActive()) m_state->Ease = p_ease;
    return *this;
}

Tween Tween::Loops(int p_count, ELoop p_loop) const {
    if (IsActive()) std::tie(m_state->LoopCount, m_state->Loop) = std::pair(p_count, p_loop);
    return *this;
}

Tween Tween::BoundTo(Object& p_object) const {
    if (IsActive()) m_state->Target = p_object;
    return *this;
}

Tween Tween::KeepAfterCompletion() const {
    if (IsActive()) m_state->IsKept = true;
    return *this;
}

Tween Tween::OnStart(std::function<void()> p_call) const {
    if (IsActive()) m_state->OnStart = std::move(p_call);
    return *this;
}

Tween Tween::OnStep(std::function<void()> p_call) const {
    if (IsActive()) m_state->OnStep = std::move(p_call);
    return *this;
}

Tween Tween::OnComplete(std::function<void()> p_call) const {
    if (IsActive()) m_state->OnComplete = std::move(p_call);
    return *this;
}

Tween Tween::Insert(float p_seconds, const Tween& p_part) const {
    if (!IsActive() || !p_part.IsActive()) return *this;
    auto& parts = m_state->Parts;
    // From now on the sequence seeks the part, and StepTweens drops it from the list.
    p_part.m_state->IsPart = true;
    // Parts with the same start keep the order in which they were added.
    parts.insert(std::ranges::upper_bound(parts, p_seconds, {}, &TweenState::Part::At), {p_seconds, p_part.m_state});
    m_state->Duration = std::max(m_state->Duration, p_seconds + p_part.m_state->Length());
    // A sequence that loops forever must end with the object that it moves.
    if (!m_state->Target) m_state->Target = p_part.m_state->Target;
    return *this;
}

Tween Tween::Append(const Tween& p_part) const {
    // The old end becomes the start of the new part. After parts of 0.2 and 0.3 seconds,
    // LastAppended is 0.2, where Join then adds, and the duration is 0.5.
    return IsActive() ? Insert(m_state->LastAppended = m_state->Duration, p_part) : *this;
}

Tween Tween::Join(const Tween& p_part) const { return IsActive() ? Insert(m_state->LastAppended, p_part) : *this; }

Tween Tween::AppendInterval(float p_seconds) const {
    // LastAppended becomes the start of the interval, so a Join after this begins together with
    // the pause.
    if (IsActive()) m_state->LastAppended = std::exchange(m_state->Duration, m_state->Duration + p_seconds);
    return *this;
}

Tween Tween::PrependInterval(float p_seconds) const {
    if (!IsActive()) return *this;
    m_state->Duration += p_seconds;
    m_state->LastAppended += p_seconds;
    for (TweenState::Part& part : m_state->Parts) {
        part.At += p_seconds;
        m_state->Duration = std::max(m_state->Duration, part.At + part.State->Length());  // against rounding
    }
    return *this;
}

// A sequence without length completes in its first Seek, which makes the call when the outer
// sequence gets there.
Tween Tween::AppendCall(std::function<void()> p_call) const { return Append(Sequence().OnComplete(std::move(p_call))); }

Tween Tween::Pause() const {
    if (IsActive()) m_state->IsPaused = true;
    return *this;
}

void Tween::Play() const {
    if (!IsActive()) return;
    m_state->IsPaused = false;
    // A paused or completed tween has left the list in StepTweens, so it must be listed again.
    List(m_state);
}

void Tween::Restart() const {
    if (!IsActive()) return;
    // Before Begin there is no start value to show, and with no duration Show would give the end
    // value.
    if (m_state->HasBegun && m_state->Duration > 0) m_state->Show(0);
    m_state->Rewind();
    Play();
}

void Tween::Complete() const {
    if (!IsActive() || m_state->IsEndless() || m_state->IsComplete) return;
    const auto state = m_state;  // a call may assign to this handle
    state->Run(state->Length());
}

void Tween::Kill(bool p_complete) const {
    // The copy keeps the state reachable when OnComplete assigns to this handle or destroys it.
    const Tween tween = *this;
    if (p_complete) tween.Complete();
    if (tween.m_state) tween.m_state->Kill();
}

bool Tween::IsActive() const { return m_state && m_state->IsAlive(); }
bool Tween::IsPlaying() const { return IsActive() && !m_state->IsPaused && !m_state->IsComplete; }
float Tween::Elapsed() const { return m_state ? static_cast<float>(m_state->Time) : 0; }
float Tween::Duration() const { return m_state ? m_state->Duration : 0; }

void StepTweens(float p_seconds) {
    auto& running = Running();
    // These tweens get no step and leave the list below.
    const auto rests = [](const TweenState& p_state) {
        return p_state.IsPart || p_state.IsKilled || p_state.IsPaused || p_state.IsComplete;
    };
    // Tweens that are started during this loop have their first step in the next frame.
    for (size_t i = 0, count = running.size(); i < count && i < running.size(); ++i)
        if (const auto state = running[i]; !rests(*state)) state->Run(state->Time + p_seconds);
    // The predicate also clears IsListed for each tween that it removes, or List would refuse to
    // add it again.
    std::erase_if(running, [&](const auto& p_state) { return !(p_state->IsListed = !rests(*p_state)); });
}

void KillAllTweens() {
    // The list is emptied before the first kill, so nothing that a kill sets off can change the
    // vector being walked.
    for (const auto& state : std::exchange(Running(), {})) state->Kill();
}

}
