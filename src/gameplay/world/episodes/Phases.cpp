// Leads a server's match from phase to phase. To start the next phase, set `PhaseCompleted`.
#include "backend/calls/Call.h"
#include "core/components/NetworkComponents.h"
#include "core/life/Timers.h"
#include "core/systems/Scheduled.h"
#include "data/world/EpisodesConfig.h"
#include "engine/Routine.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/world/episodes/OpeningHours.h"
#include "gameplay/world/matchmaking/MatchmakingUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Episodes {

using Episodes::Inputs::StartGameSession;
using Episodes::Inputs::StopGameSession;
using Networking::Snapshots::Authority;
using Times::Timer;

// NextPhaseSetter doesn't step beyond this phase, and reaching it makes
// LastPhaseGameSessionStopper ask for the end.
static constexpr EPhase LAST_PHASE = EPhase::Ended;

// Makes the Episode once the world's hours are known. The config must be there first, because
// PhaseTimerAdder relies on it as soon as an Episode exists.
struct EpisodeInitializer : DrovSystem {
    void Execute() {
        if (Game().HasUnique<Episode>() || !Game().HasUnique<TimedSessions::TimedSession>()) return;
        if (Config().HasUnique<EpisodesConfigComponent>()) Game().SetUnique<Episode>({EPhase::None});
    }
};

struct LastPhaseGameSessionStopper : DrovSystem {
    void Execute() {
        if (EpisodeUtil::PhaseOf(Game()) == LAST_PHASE) CreateCommand<StopGameSession>(Role(), {"Last phase reached"});
    }
};

// A match starts only from None. The handler just sets the flag, and NextPhaseSetter does the
// step. Commands that come while a match runs, or while the world isn't open, are dropped.
struct StartGameSessionHandler : CommandHandler<StartGameSession> {
    void Handle(const StartGameSession&, const Command&) override {
        GameEntity* episode = Game().UniqueEntity<Episode>();
        if (!episode || episode->Get<Episode>().CurrentPhase != EPhase::None || episode->Is<PhaseCompleted>()) return;
        if (!TimedSessions::IsOpen(Game())) return;
        episode->Set<PhaseCompleted>(true);
        JDebug::Log("Game Session Started");
    }
};

struct StopGameSessionHandler : CommandHandler<StopGameSession> {
    void Handle(const StopGameSession& p_stop, const Command&) override {
        // LastPhaseGameSessionStopper repeats its command as long as the last phase lasts. While
        // the routine runs, or once the phase is None, another command has no effect.
        if (m_routine.IsRunning() || EpisodeUtil::PhaseOf(Game()) == EPhase::None) return;
        JDebug::Log("Stop game session (Reason: " + p_stop.Reason.value_or("") + ")");
        GameEntity* users = Game().UniqueEntity<EpisodeUserList>();
        if (users && !CLIOptions::MatchmakingDisabled())
            m_routine.Start(EndSession(*users));
        else
            EndEpisode(users);
    }

private:
    /// After a failure this is called again, because the systems that want the end ask for it in every tick.
    Engine::Routine EndSession(EntityHandle<GameEntity> p_users) {
        JDebug::Log("Send SessionEnded request");
        const auto call =
            DB::Call(DBIO(), Api::Sessions::SessionEnded, Matchmaking::OwnSessionOf(Role()), "Failed to end session");
        // The services also report the end to all who follow the session, and that may come before the answer.
        co_await Engine::Until([&] { return call.IsDone() || !p_users; });
        // If the list is gone, the end has been reported already, and a failed call no longer
        // matters. If it is still there, the phase stays as it is. The routine counts as running
        // during the pause, so commands are ignored until it is over, and the next one after that
        // tries again.
        if (p_users && call.HasFailed()) co_return co_await Engine::Seconds(DB::RETRY_SECONDS);
        EndEpisode(p_users.Get());
    }

    void EndEpisode(GameEntity* p_users) {
        GameEntity* episode = Game().UniqueEntity<Episode>();
        if (!episode) return JDebug::LogError("Episode not found");
        if (episode->Get<Episode>().CurrentPhase == EPhase::None) return JDebug::LogError("Episode not running");
        episode->Replace<Episode>({EPhase::None});
        // A flag left over would let NextPhaseSetter lead None to the next phase, and a new match
        // would begin. A timer left over would do the same through PhaseTimerEnded.
        episode->Set<PhaseCompleted>(false);
        Times::RemoveTimer(*episode);
        // The list must go now. If it stayed until the backend reports the end, it would start a new match for the same
        // users.
        if (p_users) Game().Destroy(*p_users);
        JDebug::Log("Game Session Ended");
    }

    Engine::RunningRoutine m_routine;
};

// Turns the end of a phase's time into the same flag that StartGameSessionHandler sets, so
// NextPhaseSetter needs to know only one signal.
struct PhaseTimerEnded : DrovSystem {
    static constexpr auto Whom = AllOf<Episode, Authority, Timer, Times::TimerFinished>();
    void Update(GameEntity& p_episode) {
        Times::RemoveTimer(p_episode);
        p_episode.Set<PhaseCompleted>(true);
    }
};

// A phase can be completed before its time is up. Its timer must go then, because PhaseTimerAdder
// passes over an episode that has one, and the next phase would run on the rest of the old time.
struct PhaseTimerRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Episode, Authority, PhaseCompleted, Timer>();
    void Update(GameEntity& p_episode) { Times::RemoveTimer(p_episode); }
};

struct NextPhaseSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Episode, Authority, PhaseCompleted>();
    void Update(GameEntity& p_episode) {
        const EPhase phase = p_episode.Get<Episode>().CurrentPhase;
        // The flag stays set in the last phase. EndEpisode clears it.
        if (phase == LAST_PHASE) return;
        // This needs phases that are numbered without gaps, in the order of the match.
        p_episode.Replace<Episode>({static_cast<EPhase>(static_cast<int>(phase) + 1)});
        p_episode.Set<PhaseCompleted>(false);
    }
};

struct PhaseTimerAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Episode, Authority>().NoneOf<Timer>();
    void Update(GameEntity& p_episode) {
        const std::vector<PhaseConfig>& phases = Config().Unique<EpisodesConfigComponent>().PhaseConfigs;
        // A phase without an entry, or with a duration of 0, gets no timer. It lasts until
        // something else sets PhaseCompleted or the match is stopped.
        const auto phase = std::ranges::find(phases, p_episode.Get<Episode>().CurrentPhase, &PhaseConfig::Phase);
        if (phase != phases.end() && phase->Duration.Ticks != 0)
            p_episode.Add<Timer>({TimeHelpers::Now(Role()), phase->Duration});
    }
};

}

SCHEDULED(Episodes::EpisodeInitializer)
SCHEDULED(Episodes::LastPhaseGameSessionStopper)
SCHEDULED(Episodes::StartGameSessionHandler)
SCHEDULED(Episodes::StopGameSessionHandler)
SCHEDULED(Episodes::PhaseTimerEnded)
SCHEDULED(Episodes::PhaseTimerRemover)
SCHEDULED(Episodes::NextPhaseSetter)
SCHEDULED(Episodes::PhaseTimerAdder)
