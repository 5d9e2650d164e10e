// The clock of a cinematic is a timer that exists while it plays. The watching client predicts it.
#include "core/components/NetworkComponents.h"
#include "core/life/Timers.h"
#include "core/systems/Scheduled.h"
#include "data/cinematics/Cinematics.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Cinematics {

using namespace Cinematics::Inputs;
using Networking::Snapshots::Authority;
using Times::Timer;

namespace {

/// For a command that names the present cinematic of its player.
template <class T>
class ACinematicHandler : public CommandHandler<T, HandlerOptions{.NeedCommandTarget = true}> {
    virtual void HandleFor(GameEntity& p_cinematic, const T& p_value, const Command& p_command) = 0;

    void Handle(const T& p_value, const Command& p_command) final {
        const auto* present = p_command.Target().TryGet<CinematicRef>();
        // A command can arrive after the player has moved on to another cinematic. It names the
        // old one then, and is dropped.
        if (!present || present->Id != p_value.CinematicId) return;
        if (GameEntity* cinematic = this->Game().template Find<Indices::Id>(present->Id))
            HandleFor(*cinematic, p_value, p_command);
    }
};

CinematicTimeOffset OffsetOf(const GameEntity& p_cinematic) { return p_cinematic.GetOrDefault<CinematicTimeOffset>(); }

}

struct CinematicPlayHandler : ACinematicHandler<CinematicPlay> {
    void HandleFor(GameEntity& p_cinematic, const CinematicPlay& p_play, const Command&) override {
        // The start time stays through pauses, so a second play command can't start the cinematic
        // anew.
        if (!p_cinematic.Is<Authority>() || p_cinematic.Has<CinematicStartTime>()) return;
        p_cinematic.Add<CinematicStartTime>({p_play.PlayTick});
        if (p_play.StartTick != 0) p_cinematic.Replace<CinematicTimeOffset>({0, p_play.StartTick});
        // A duration below one tick stands for a cinematic without a fixed end. No
        // CinematicDuration is written for it, and CinematicTimerAdder takes ENDLESS when it finds
        // none.
        if (p_play.TotalDuration.Ticks < 1)
            p_cinematic.Set<CinematicWithInfiniteDuration>(true);
        else
            p_cinematic.Replace<CinematicDuration>({p_play.TotalDuration});
        p_cinematic.Set<CinematicPlaying>(true);
    }
};

struct CinematicPauseHandler : ACinematicHandler<CinematicPause> {
    void HandleFor(GameEntity& p_cinematic, const CinematicPause& p_pause, const Command&) override {
        // A second pause must not get through. Its tick would replace that of the first, and the
        // time between them would count as played.
        if (!p_cinematic.Is<CinematicPlaying>()) return;
        // The ticks lost in earlier pauses are kept. What this pause costs is known only when it
        // ends, so its tick is stored beside them.
        p_cinematic.Replace<CinematicTimeOffset>({p_pause.Tick, OffsetOf(p_cinematic).Ticks});
        p_cinematic.Replace<CinematicPaused>({p_pause.PauseId});
        p_cinematic.Set<CinematicPlaying>(false);
    }
};

struct CinematicResumeHandler : ACinematicHandler<CinematicResume> {
    void HandleFor(GameEntity& p_cinematic, const CinematicResume&, const Command&) override {
        if (!p_cinematic.Is<Authority>() || !p_cinematic.Has<CinematicPaused>()) return;
        const uint32_t now = TimeHelpers::Now(Role());
        const auto [pauseTick, behind] = OffsetOf(p_cinematic);
        // Played from tick 100, paused at 150 and resumed at 180, the cinematic is 180 + 0 - 150 =
        // 30 ticks behind. Its new timer starts at 130, so at 180 it has run for 50 ticks, as it
        // had at the pause.
        p_cinematic.Replace<CinematicTimeOffset>({now, now + behind - pauseTick});
        // The id of the pause must be read before CinematicPaused is removed.
        p_cinematic.Replace<CinematicResumed>({p_cinematic.Get<CinematicPaused>().PauseId});
        p_cinematic.Remove<CinematicPaused>();
        p_cinematic.Set<CinematicPlaying>(true);
        // If the pause began in this same tick, the timer from before it is still there.
        Times::RemoveTimer(p_cinematic);
    }
};

struct CinematicEndHandler : ACinematicHandler<CinematicEnd> {
    void HandleFor(GameEntity& p_cinematic, const CinematicEnd& p_end, const Command& p_command) override {
        const CinematicStop stop{p_end.CinematicId, false};
        // The first end only turns a playing endless cinematic into an ending one. It doesn't play
        // after that, so another end command goes on to the branches below.
        if (p_cinematic.Is<CinematicWithInfiniteDuration>() && p_cinematic.Is<CinematicPlaying>()) {
            p_cinematic.Set<CinematicPlaying>(false);
            p_cinematic.Set<CinematicEnding>(true);
        } else if (IsServer()) {
            CreateCommand(Role(), stop, p_command.Target().Get<Id>().Value);
        } else if (!Role().IsReplaying && std::exchange(m_stopped, p_end.CinematicId) != p_end.CinematicId) {
            // The exchange has stored the id already, so further ends of the same cinematic send
            // nothing. A replay is ruled out before the exchange and leaves m_stopped as it is.
            CreateInput(Role(), stop);
        }
    }

private:
    /// The cinematic that this client has stopped. It sees the end in each tick until the server has answered.
    uint32_t m_stopped = 0;
};

struct CinematicTimerAdder : DrovSystem {
    static constexpr auto ENDLESS = Times::Duration::FromHours(2);
    static constexpr auto Whom =
        AllOf<Cinematic, CinematicStartTime, CinematicPlaying>().NoneOf<Timer, Times::TimerFinished>();

    void Update(GameEntity& p_cinematic) {
        const auto* length = p_cinematic.TryGet<CinematicDuration>();
        // Pauses move the start and leave the length alone. The start may lie in the past, as it
        // does after each resume.
        p_cinematic.Add<Timer>({p_cinematic.Get<CinematicStartTime>().Tick + OffsetOf(p_cinematic).Ticks,
                                length ? length->Value : ENDLESS});
    }
};

struct CinematicTimerRemover : DrovSystem {
    // Both a pause and the end of an endless cinematic clear CinematicPlaying, and so lose their
    // timer here.
    static constexpr auto Whom = AllOf<Cinematic, Timer>().NoneOf<CinematicPlaying>();
    void Update(GameEntity& p_cinematic) { Times::RemoveTimer(p_cinematic); }
};

}

SCHEDULED(Cinematics::CinematicPlayHandler)
SCHEDULED(Cinematics::CinematicPauseHandler)
SCHEDULED(Cinematics::CinematicResumeHandler)
SCHEDULED(Cinematics::CinematicEndHandler)
SCHEDULED(Cinematics::CinematicTimerAdder)
SCHEDULED(Cinematics::CinematicTimerRemover)
