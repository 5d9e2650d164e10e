// Finds out whether the world is open, and until when. The backend says so, or the server has opening hours in its
// options.
#include "gameplay/world/episodes/OpeningHours.h"

#include <ranges>

#include "backend/api/Matchmaking.h"
#include "backend/calls/Reads.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/life/Timers.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/backend/Channels.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"
#include "engine/Routine.h"
#include "gameplay/world/sharing/WorldClock.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::TimedSessions {

using namespace std::chrono;
using Avatars::Custo::InAvatarCustomization;
using Cinematics::CinematicRef;
using DB::Universes::WorldIsOpenRequestTimer;
using Networking::Snapshots::Authority;
using Times::DayTime;
using Times::Duration;
using Times::Timer;
using Times::TimeRange;
using Times::TimerFinished;

namespace {

/// If the time of the next change is unknown, the timer ends in half a day.
void SetTimedSession(Contexts& p_server, ETimedSessionState p_state, sys_seconds p_now,
                     std::optional<sys_seconds> p_until) {
    // This function is called again and again, so the fallback is cut to the minute and moves on
    // only once a minute. At 10:30:45 it is 22:30:00, and it stays so until 10:31.
    const sys_seconds until = p_until.value_or(floor<minutes>(p_now) + hours(12));
    p_server.game.ReplaceUniqueIfDifferent<TimedSession>({p_state, DayTime::UtcOf(until)});

    // A change less than a minute ago means now. Older ones only say the time of day.
    seconds left = until - p_now;
    // A remainder keeps the sign of its left side. So 25 hours ago gives -1 hour, the added day
    // makes it 23 hours, and the last remainder turns a full day back into 0. A change 30 seconds
    // ago skips this and is raised to 0 below.
    if (left <= -minutes(1)) left = (left % days(1) + days(1)) % days(1);
    const Duration wait = Duration::FromSeconds(std::clamp<float>(left.count(), 0, Duration::MAX_SECONDS));
    GameEntity& entity = *p_server.game.UniqueEntity<TimedSession>();
    // The clock has only whole seconds. So a timer that is almost equal is correct, and clients needn't get it again.
    if (const auto* timer = entity.TryGet<Timer>())
        if (std::abs((TimeHelpers::GetRemaining(*timer, p_server) - wait).Seconds()) <= 1) return;
    // The finished mark of the old timer must go together with it. Otherwise
    // WorldIsOpenForceRefresh and IsAtAnEdge would take the new timer for one that has ended.
    entity.Replace<Timer>({TimeHelpers::Now(p_server), wait});
    entity.Set<TimerFinished>(false);
}

// IsClosed must come first. It is true only if there is a TimedSession, and the second half relies
// on that entity.
bool IsClosedForLong(GameContext& p_game) {
    return IsClosed(p_game) && !p_game.UniqueEntity<TimedSession>()->Is<TimedSessionInTransition>();
}

}

// Puts the opening hours where TimedSessionSetter finds them: from the option if there is one,
// otherwise from the config. One item that can't be read drops the whole option, and then no hours
// are set here, not even those of the config.
struct TimedSessionRangeInitializer : DrovSystem {
    void Initialize() {
        const Text& option = CLIOptions::TimeSessionRange();
        if (!option)
            return Game().ReplaceUnique<TimedSessionRange>({Config().Unique<TimedSessionConfigComponent>().OpenHours});
        TimedSessionRange ranges;
        for (const auto item : std::views::split(*option, ';')) {
            const std::optional<TimeRange> range = Parse({item.begin(), item.end()});
            if (!range) return;
            ranges.Values.push_back(*range);
        }
        Game().ReplaceUnique(std::move(ranges));
    }

private:
    static std::optional<TimeRange> Parse(const std::string& p_item) {
        const auto refuse = [](const std::string& p_text) {
            JDebug::LogError("parse error: " + p_text);
            return std::nullopt;
        };
        // With exactly one dash the two halves are clear. In "9:00-17:30" the first has 4
        // characters, so the second begins at index 5, behind the dash.
        if (std::ranges::count(p_item, '-') != 1) return refuse(p_item);
        const std::string first = p_item.substr(0, p_item.find('-')), second = p_item.substr(first.size() + 1);
        const std::optional<DayTime> from = DayTime::TryParse(first), to = DayTime::TryParse(second);
        if (!from || !to) return refuse(from ? second : first);
        return TimeRange{*from, *to};
    }
};

// Works out the state anew in each update: open until the end of the first range that holds the
// present time, otherwise closed until the nearest beginning. If ranges overlap, their order in
// the list decides which end counts.
struct TimedSessionSetter : DrovSystem {
    static constexpr auto Whom = AllOf<TimedSessionRange>();

    void Update(GameEntity& p_hours) {
        const sys_seconds now{seconds(Worlds::ClockAPI::GetTimestamp())};
        // Gives the next moment with this time of day. The running minute still counts as today:
        // at 17:30:20, a time of 17:30 is 20 seconds ago, but 17:00 is tomorrow. At 23:00, an end
        // at 02:00 is three hours away.
        const auto next = [&](DayTime p_time) {
            const sys_seconds today = floor<days>(now) + minutes(p_time.TotalMinutes());
            return today < floor<minutes>(now) ? today + days(1) : today;
        };
        std::optional<sys_seconds> opening;
        for (const TimeRange& range : p_hours.Get<TimedSessionRange>().Values) {
            if (range.InRange(DayTime::UtcOf(now)))
                return SetTimedSession(Role(), ETimedSessionState::Open, now, next(range.To));
            opening = std::min(opening.value_or(sys_seconds::max()), next(range.From));
        }
        // A world without hours never closes.
        SetTimedSession(Role(), opening ? ETimedSessionState::Closed : ETimedSessionState::Open, now, opening);
    }
};

// The finished mark on the request's timer is the signal to ask, whoever sets it: Initialize for
// the first time, the timer later, or WorldIsOpenForceRefresh in between. While the backend can't
// be called, the mark stays, so the question is only put off.
struct WorldIsOpenRefresh : DrovSystem {
    static constexpr auto Whom = AllOf<WorldIsOpenRequestTimer, TimerFinished>();

    void Initialize() {
        DBIO().Set<WorldIsOpenRequestTimer>(true);
        DBIO().UniqueEntity<WorldIsOpenRequestTimer>()->Set<TimerFinished>(true);
    }
    bool IsReady() { return DB::CanCall(DBIO(), Api::OpenHours::IsOpen); }
    void Update(DBIOEntity& p_request) {
        m_question.Start(Ask());
        p_request.Replace<Timer>(
            {TimeHelpers::Now(Role()), Config().Unique<DB::BackendConfigComponent>().RefreshWorldOpenDelay});
        // If the mark stayed, the entity would match again in the next tick, and one question
        // would follow the other without a pause.
        p_request.Set<TimerFinished>(false);
    }

private:
    /// No match can start before the first answer. So a server that was started before the services doesn't wait for
    /// its next turn.
    Engine::Routine Ask() {
        for (;; co_await Engine::Seconds(DB::RETRY_SECONDS)) {
            const auto answer =
                DB::Call(DBIO(), Api::OpenHours::IsOpen, {DB().Unique<Worlds::WorldInfos>().World.value_or("")},
                         "Failed to get world open stat ");
            co_await answer;
            if (!answer.HasFailed()) co_return Take(answer.Result());
            // If a later try is no use, the routine ends. The state stays as it was, and the next
            // turn of the timer asks again.
            if (!DB::MayBeReadLater(DB::StatusOf(answer))) co_return;
        }
    }
    void Take(const Api::IsOpenResponse& p_answer) const {
        const auto& [isOpen, until] = p_answer;
        SetTimedSession(Role(), isOpen ? ETimedSessionState::Open : ETimedSessionState::Closed,
                        floor<seconds>(system_clock::now()),
                        until ? std::optional(floor<seconds>(*until)) : std::nullopt);
    }

    Engine::RunningRoutine m_question;
};

/// When the world opens or closes, the server asks the backend at once.
struct WorldIsOpenForceRefresh : DrovSystem {
    static constexpr auto Whom = AllOf<TimedSession, TimerFinished>();

    bool IsReady() { return DB::CanCall(DBIO(), Api::OpenHours::IsOpen); }
    void Update(GameEntity& p_session) {
        Times::RemoveTimer(p_session);
        // This relies on WorldIsOpenRefresh::Initialize, which makes the entity.
        DBIOEntity& request = *DBIO().UniqueEntity<WorldIsOpenRequestTimer>();
        // A timer that is still running would remove the flag again.
        Times::RemoveTimer(request);
        request.Set<TimerFinished>(true);
    }
};

/// Marks the time shortly before and after a closed period.
struct TimedSessionInTransitionUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<TimedSession>();

    void Update(GameEntity& p_session) {
        p_session.Set<TimedSessionInTransition>(IsClosed(Game()) && IsAtAnEdge(p_session));
    }

private:
    // Only the time left is known, not when the closed period began. So much time left means that
    // it has just begun. Say the limits are 10 minutes and 8 hours: of a closed period of 8 hours
    // 10 minutes, the first and the last 10 minutes are marked.
    bool IsAtAnEdge(const GameEntity& p_session) const {
        // The time left can be read only from a timer, so this goes first. WorldIsOpenForceRefresh
        // takes the timer away, and until SetTimedSession adds a new one, a closed world counts as
        // at an edge.
        if (!p_session.Has<Timer>() || p_session.Is<TimerFinished>()) return true;
        const auto& settings = Config().Unique<TimedSessionConfigComponent>();
        const Duration left = TimeHelpers::GetRemaining(p_session.Get<Timer>(), Role());
        return left < settings.TransitionMinWaitDuration || left > settings.TransitionMaxWaitDuration;
    }
};

// Players in avatar customization are left out, because ClosedHoursCinematicStopper would stop
// their cinematic again.
struct ClosedHoursCinematicStarter : DrovSystem {
    static constexpr auto Whom =
        AllOf<Players::Player, Episodes::InHQ, Users::UserRef, Factions::FactionRef, Authority>()
            .NoneOf<Players::InFTUe, CinematicRef, InAvatarCustomization>();

    bool IsReady() { return Config().HasUnique<Cinematics::CinematicConfigComponent>() && IsClosedForLong(Game()); }
    void Update(GameEntity& p_player) {
        const Text key = Config().Unique<Cinematics::CinematicConfigComponent>().ClosedHoursCinematic.RuntimeKey();
        if (!IsEmpty(key))
            CreateCommand<Cinematics::Inputs::StartCinematicRequest>(Role(), {key}, p_player.Get<Id>().Value);
        else if (!std::exchange(m_hasWarned, true))
            JDebug::LogWarning("Cinematic ClosedHours is null in Cinematic Config. Cinematic skipped.");
    }

private:
    // Update comes back for the same players as long as they have no cinematic. Without this flag,
    // a missing key would fill the log with one warning.
    bool m_hasWarned = false;
};

// The counterpart of ClosedHoursCinematicStarter. It acts when the world opens, when a transition
// begins, or when the player turns to avatar customization. Other cinematics go on.
struct ClosedHoursCinematicStopper : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, CinematicRef, Authority>();

    // Unknown hours don't count as closed, so without this check the cinematic would be stopped
    // while there is no TimedSession.
    bool IsReady() { return Game().HasUnique<TimedSession>(); }
    void Update(GameEntity& p_player) {
        if (IsClosedForLong(Game()) && !p_player.Is<InAvatarCustomization>()) return;
        const uint32_t id = p_player.Get<CinematicRef>().Id;
        const GameEntity* cinematic = Game().Find<Indices::Id>(id);
        if (cinematic && cinematic->Is<ClosedHoursCinematic>())
            CreateCommand<Cinematics::Inputs::CinematicStop>(Role(), {id, true}, p_player.Get<Id>().Value);
    }
};

}

SCHEDULED(TimedSessions::TimedSessionRangeInitializer)
SCHEDULED(TimedSessions::TimedSessionSetter)
SCHEDULED(TimedSessions::WorldIsOpenRefresh)
SCHEDULED(TimedSessions::WorldIsOpenForceRefresh)
SCHEDULED(TimedSessions::TimedSessionInTransitionUpdater)
SCHEDULED(TimedSessions::ClosedHoursCinematicStarter)
SCHEDULED(TimedSessions::ClosedHoursCinematicStopper)
