/*
 * Decides for each frame whether it ticks or only draws, and how long to sleep before it.
 * AwaitFrame comes first: it sends the last tick's results, chooses between an extra picture and a
 * tick, sleeps, and leaves the length of the ended tick in m_lastTick. FrameUpdate takes that
 * value, makes up for missed ticks and runs the new one. LateMilliseconds carries delay from tick
 * to tick, and m_picture holds the time at which the current frame is due.
 */
#include "core/loop/GameUpdate.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <numeric>
#include <stdexcept>
#include <utility>

#include "core/base/CLIOptions.h"
#include "engine/Clock.h"

namespace Drovix {

static float Average(const GameUpdateStats::History& p_values) {
    return static_cast<float>(std::accumulate(p_values.begin(), p_values.end(), 0.0) / p_values.Count());
}

GameUpdateStats::GameUpdateStats(int32_t p_historySize)
    : TickDurations(p_historySize),
      PreRenderDurations(p_historySize),
      PostRenderDurations(p_historySize),
      RenderDurations(p_historySize),
      m_renderTimestamps(p_historySize) {
    // The zero gives each history a first entry, so Average doesn't divide by zero. It counts as a
    // sample: after one tick of 33 ms the average is 16.5.
    for (History* history :
         {&TickDurations, &PreRenderDurations, &PostRenderDurations, &RenderDurations, &m_renderTimestamps})
        history->Push(0);
}

float GameUpdateStats::AvgTickDuration() const { return Average(TickDurations); }
float GameUpdateStats::AvgPreRenderDuration() const { return Average(PreRenderDurations); }
float GameUpdateStats::AvgPostRenderDuration() const { return Average(PostRenderDurations); }
float GameUpdateStats::AvgRenderDuration() const { return Average(RenderDurations); }

float GameUpdateStats::AvgTickRate() const {
    const float duration = AvgTickDuration();
    return duration > 0 ? 1000 / duration : 0;
}

float GameUpdateStats::GetRenderFrameRate() const {
    if (m_renderTimestamps.Count() < 2) return 0;
    const auto [first, last] = std::minmax_element(m_renderTimestamps.begin(), m_renderTimestamps.end());
    return *last > *first ? static_cast<float>(m_renderTimestamps.Count() / (*last - *first)) : 0;
}

PacerClock PacerClock::Real() {
    return {&Engine::SecondsSinceStart,
            [](double p_seconds) { Engine::SleepFor(std::chrono::nanoseconds(std::llround(p_seconds * 1e9))); }};
}

GameUpdate* GameUpdate::s_instance = nullptr;

GameUpdate::GameUpdate(int32_t p_baseTickRate, int32_t p_historySize, PacerClock p_clock)
    : BaseTickRate(p_baseTickRate),
      TickDurationSeconds(1.0f / static_cast<float>(p_baseTickRate)),
      TickDurationMilliseconds(static_cast<int32_t>(std::nearbyint(TickDurationSeconds * 1000))),
      Stats(p_historySize),
      m_clock(std::move(p_clock)),
      m_watch(m_clock),
      m_tickRateWatch(m_clock) {
    // Thrown before s_instance changes. The destructor doesn't run for a half-built object, so the
    // first pacer stays registered.
    if (s_instance) throw std::logic_error("GameUpdate instance already exists");
    s_instance = this;
    SetTargetTickRate(static_cast<float>(p_baseTickRate));
}

GameUpdate::~GameUpdate() { s_instance = nullptr; }

void GameUpdate::SetTargetTickRate(float p_ticksPerSecond) {
    m_targetTickRate = p_ticksPerSecond;
    m_targetTickDurationMilliseconds = 1000.0 / p_ticksPerSecond;
}

void GameUpdate::AwaitFrame(const std::function<void()>& p_postRender) {
    // FrameUpdate restarted this watch after its tick, or the last AwaitFrame did if that frame
    // only rendered.
    const double renderDuration = m_watch.Milliseconds();
    Stats.RenderDurations.Push(renderDuration);
    Stats.IncRenderFrame(m_clock.Now());
    // The flag still describes the previous frame here, since it is set anew only below. A frame
    // that only rendered has nothing to send.
    if (IsLogicUpdate) {
        m_watch.Restart();
        p_postRender();
        Stats.PostRenderDurations.Push(m_watch.Milliseconds());
    }
    const std::optional<double> picture = ExtraPicture(renderDuration);
    IsLogicUpdate = !picture;
    if (picture)
        SleepUntilPicture(*picture);
    else
        m_lastTick = WaitForNextTick();
    m_watch.Restart();
}

void GameUpdate::FrameUpdate(const std::function<void()>& p_tick, const std::function<void()>& p_postRender) {
    if (!IsLogicUpdate) return;
    // Emptied when read, so the same missed ticks can't be made up for twice.
    const auto [length, missed] = std::exchange(m_lastTick, {});
    Stats.TickDurations.Push(length);
    CatchUp(missed, p_tick, p_postRender);

    // The new tick is measured from the planned end of the last one. So when the system sleeps too long, the next tick
    // becomes shorter.
    if (missed > 0)
        m_tickRateWatch.Restart();
    else
        m_tickRateWatch.Advance(length);
    m_watch.Restart();
    p_tick();
    Stats.PreRenderDurations.Push(m_watch.Milliseconds());
    m_watch.Restart();
}

void GameUpdate::SleepUntilPicture(double p_milliseconds, double p_preparation) {
    // This is when the picture is due, not when the sleep ends. With 10 ms to go and 4 ms of
    // preparation, the sleep takes 6 ms.
    m_picture = m_clock.Now() + p_milliseconds / 1000;
    if (p_milliseconds > p_preparation) m_clock.SleepSeconds((p_milliseconds - p_preparation) / 1000);
}

GameUpdate::EndOfTick GameUpdate::WaitForNextTick() {
    // Counted from the planned end of the last tick. If the sleep took 2 ms too long, this starts
    // at 2 and the next wait is 2 ms shorter.
    const double elapsed = m_tickRateWatch.Milliseconds();
    // The limits keep the cast to int32_t in range after a very long pause.
    const double rest = std::clamp(m_targetTickDurationMilliseconds - elapsed, -1e9, 1e9);
    const auto wait = static_cast<int32_t>(rest) - LateMilliseconds;
    // Lateness is counted in whole milliseconds. Without this rest, the game would run up to 3 % too fast.
    const double part = rest - std::trunc(rest);
    const double sleep = wait >= 1 ? wait + part : 0;
    if (DrawsBetweenTicks()) {
        // The tick runs with the picture that is nearest to its time. It begins so early that this picture is not later
        // than the others, and all are evenly spaced.
        const double half = PictureInterval() / 2;
        // At 60 pictures a second, half is 8.33 ms. With a sleep of 20 ms, a picture due in 14 ms
        // lies between 11.67 and 28.33, so the tick runs with it. Taking the smallest of three
        // preparation times limits early waking to one interval.
        SleepUntilPicture(
            std::clamp(UntilNextPicture(), std::max(sleep - half, 0.0), sleep + half),
            std::min({double{Stats.AvgPreRenderDuration()}, Stats.PreRenderDurations.Get(0), PictureInterval()}));
    } else {
        SleepUntilPicture(sleep);
    }
    if (wait >= 1) {
        // The wait was already shortened by the lateness, so the debt is paid. The length uses the
        // planned sleep, not the picture's time, so following pictures doesn't change the tick
        // rate.
        LateMilliseconds = 0;
        return {elapsed + sleep, 0};
    }
    // With a target of 33.33 ms and 110 ms elapsed, late is 76: two ticks of 33 ms are missed and
    // 10 ms stay as lateness. The cap is one second's worth of ticks.
    const int32_t late = -wait;
    LateMilliseconds = late % TickDurationMilliseconds;
    return {elapsed + part, std::min(late / TickDurationMilliseconds, BaseTickRate)};
}

void GameUpdate::CatchUp(int32_t p_ticks, const std::function<void()>& p_tick,
                         const std::function<void()>& p_postRender) {
    // A process that is neither client nor server drops its missed ticks.
    if (p_ticks == 0 || (!CLIOptions::IsClient() && !CLIOptions::IsServer())) return;
    // If one of these ticks fails, the next frame must not make up for the same pause again: the clock would run away.
    m_tickRateWatch.Restart();
    m_watch.Restart();
    for (int32_t i = 0; i < p_ticks; ++i) {
        p_tick();
        p_postRender();
    }
    // Catching up takes time too. It counts as lateness, so the following waits get shorter.
    LateMilliseconds += static_cast<int32_t>(m_watch.Milliseconds());
}

bool GameUpdate::DrawsBetweenTicks() const { return VariableFramerateEnabled && CLIOptions::IsClient(); }

double GameUpdate::UntilNextPicture() const {
    return std::max((m_picture - m_clock.Now()) * 1000 + PictureInterval(), 0.0);
}

std::optional<double> GameUpdate::ExtraPicture(double p_renderDuration) const {
    if (!DrawsBetweenTicks()) return std::nullopt;
    const double next = UntilNextPicture(), interval = PictureInterval();
    const double left = m_targetTickDurationMilliseconds - m_tickRateWatch.Milliseconds() - LateMilliseconds - next;
    // A picture this close to the tick, or after it, is left to the tick itself: WaitForNextTick
    // accepts pictures within the same half interval.
    if (left <= interval / 2) return std::nullopt;
    // A slow machine draws fewer pictures, so that its ticks are in time.
    const double free = left - (Stats.AvgPreRenderDuration() + Stats.AvgPostRenderDuration());
    // The last frame's rendering must fit into one interval or into the time left after a tick's
    // work, whichever is longer.
    return p_renderDuration <= std::max(interval, free) ? std::optional(next) : std::nullopt;
}

float GameUpdate::ShownShare() const {
    if (!DrawsBetweenTicks()) return 1;
    // A tick may run half an interval before its time.
    const double since = m_tickRateWatch.MillisecondsAt(m_picture) + PictureInterval() / 2;
    // At 60 pictures and 30 ticks a second, a picture 6 ms before its tick's time gives (-6 +
    // 8.33) / 33.33, a share of 0.07. Without the added half it would be cut to 0.
    return static_cast<float>(std::clamp(since / m_targetTickDurationMilliseconds, 0.0, 1.0));
}

}
