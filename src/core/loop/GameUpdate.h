// Turns frames into ticks of fixed length.
#pragma once
#include <functional>
#include <optional>

#include "core/collections/Historic.h"

namespace Drovix {

/// The pacer's figures of the last five seconds, in milliseconds.
class GameUpdateStats {
public:
    using History = Collections::Historic<double>;

    explicit GameUpdateStats(int32_t p_historySize);

    History TickDurations;        ///< from one tick to the next
    History PreRenderDurations;   ///< the logic of a tick
    History PostRenderDurations;  ///< sending what it produced
    History RenderDurations;      ///< the frame around the ticks

    void IncRenderFrame(double p_seconds) { m_renderTimestamps.Push(p_seconds); }

    float AvgTickDuration() const;
    float AvgPreRenderDuration() const;
    float AvgPostRenderDuration() const;
    float AvgRenderDuration() const;
    float AvgTickRate() const;         ///< ticks a second
    float GetRenderFrameRate() const;  ///< frames a second; 0 before the second one

private:
    History m_renderTimestamps;  // seconds
};

/// Real time, replaceable by tests.
struct PacerClock {
    std::function<double()> Now;  ///< seconds
    std::function<void(double)> SleepSeconds;
    static PacerClock Real();
};

/// The process has one. Main thread only.
class GameUpdate {
public:
    GameUpdate(int32_t p_baseTickRate, int32_t p_historySize, PacerClock p_clock = PacerClock::Real());
    ~GameUpdate();
    GameUpdate(const GameUpdate&) = delete;
    GameUpdate& operator=(const GameUpdate&) = delete;

    /// Null before the runner exists.
    static GameUpdate* Instance() { return s_instance; }

    /// Call it before a frame. It sends what the last tick produced, and sleeps until the next picture or tick is due.
    /// Only then should the program read what its user did, so that nothing is older than it must be.
    void AwaitFrame(const std::function<void()>& p_postRender);
    /// One frame. Makes up for ticks that were missed, and runs one tick. Some frames of a client only render.
    void FrameUpdate(const std::function<void()>& p_tick, const std::function<void()>& p_postRender);

    const int32_t BaseTickRate;  ///< 30, or 60 in a process that is only a relay
    const float TickDurationSeconds;
    const int32_t TickDurationMilliseconds;
    GameUpdateStats Stats;
    int32_t LateMilliseconds = 0;
    bool VariableFramerateEnabled = false;
    int32_t PicturesASecond = 60;  ///< of a client with a variable frame rate: as many as its monitor shows
    bool IsLogicUpdate = true;     ///< false in a frame that only renders

    /// True when this process shows more pictures than it makes ticks.
    bool DrawsBetweenTicks() const;
    /// Says where the picture of this frame lies between the last two ticks: 0 is the older one, 1 the newer one.
    /// Always 1 when there is a picture for each tick.
    float ShownShare() const;

    /// A client drifts towards its server by aiming a little higher or lower.
    void SetTargetTickRate(float p_ticksPerSecond);
    float TargetTickRate() const { return m_targetTickRate; }
    /// The seconds since the start, by the clock of this pacer.
    double Now() const { return m_clock.Now(); }

private:
    class Stopwatch {
    public:
        explicit Stopwatch(const PacerClock& p_clock) : m_clock(p_clock) { Restart(); }
        void Restart() { m_start = m_clock.Now(); }
        void Advance(double p_milliseconds) { m_start += p_milliseconds / 1000; }
        double Milliseconds() const { return MillisecondsAt(m_clock.Now()); }
        double MillisecondsAt(double p_seconds) const { return (p_seconds - m_start) * 1000; }

    private:
        const PacerClock& m_clock;
        double m_start = 0;
    };

    double PictureInterval() const { return 1000.0 / PicturesASecond; }
    /// The milliseconds until the next picture, if it comes before the next tick and there is time for it.
    std::optional<double> ExtraPicture(double p_renderDuration) const;
    double UntilNextPicture() const;
    struct EndOfTick {
        double Length = 0;        // in milliseconds
        int32_t MissedTicks = 0;  // to make up for
    };
    EndOfTick WaitForNextTick();
    /// Wakes earlier by the time that the picture needs before it can be drawn.
    void SleepUntilPicture(double p_milliseconds, double p_preparation = 0);
    void CatchUp(int32_t p_ticks, const std::function<void()>& p_tick, const std::function<void()>& p_postRender);

    static GameUpdate* s_instance;
    const PacerClock m_clock;
    float m_targetTickRate;
    double m_targetTickDurationMilliseconds;
    Stopwatch m_watch;          // the steps of a frame
    Stopwatch m_tickRateWatch;  // since the current tick began
    EndOfTick m_lastTick;
    double m_picture = 0;  // when this frame was due, in seconds
};

}
