/*
 * Checks that a world opens and closes by its configured hours and that the waiting line follows.
 * The local tests replace the start options and the clock, so a test sets one number and then runs
 * ticks until the server has noticed. The backend test asks test services for the hours instead
 * and waits for conditions, as an answer may take some ticks. In both, the timer on the session's
 * entity says when the next change is due.
 */
#include "gameplay/world/episodes/OpeningHours.h"

#include "core/life/TimeHelpers.h"
#include "gameplay/world/matchmaking/MatchmakingUtil.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "tests/TestEpisode.h"
#include "tests/TestOnline.h"

namespace Drovix::TimedSessions {
namespace {

using Times::DayTime;

// The session must exist and have its timer, as neither is checked here.
int SecondsLeft(Contexts& p_server) {
    return TimeHelpers::GetRemaining(p_server.game.UniqueEntity<TimedSession>()->Get<Times::Timer>(), p_server)
        .Seconds();
}

struct LocalHours : testing::Test {
    static StartOptions With(const char* p_hours) {
        StartOptions options = LocalWorld();
        options.TimeSessionRange = p_hours;
        return options;
    }
    void SetClock(DayTime p_time, int p_second = 0) {
        // The day is fixed, so the date of the run has no influence. 13:59 with second 30 gives
        // 839 * 60 + 30 = 50370 seconds after midnight.
        Now = int64_t{20'000} * 86400 + p_time.TotalMinutes() * 60 + p_second;
    }

    int64_t Now = std::time(nullptr);
    // Reads Now at each call, so SetClock also works while a match is running. Now stands before
    // it because members are initialized in this order.
    const Replaced Clock{Worlds::ClockAPI::GetTimestamp, [this] { return Now; }};
};

TEST_F(LocalHours, TellTheStateAndItsNextChange) {
    // The end of a range is already outside it: at 18:00 the world is closed, and 09:00 is 15
    // hours or 54000 seconds away. A range may cross midnight: 23:30 leaves 2.5 hours or 9000
    // seconds until 02:00. The two rows at 13:59 hold the edge of the transition, which is off at
    // 30 seconds and on at 29.
    const struct {
        const char* Hours;
        DayTime Now;
        int Second;
        bool IsOpen;
        DayTime Next;
        int SecondsLeft;
        bool IsInTransition;
    } cases[] = {
        {"09:00-12:00;14:00-18:00", {10, 30}, 0, true, {12, 0}, 5400, false},
        {"09:00-12:00;14:00-18:00", {13, 0}, 0, false, {14, 0}, 3600, true},
        {"09:00-12:00;14:00-18:00", {13, 59}, 30, false, {14, 0}, 30, false},
        {"09:00-12:00;14:00-18:00", {13, 59}, 31, false, {14, 0}, 29, true},
        {"09:00-12:00;14:00-18:00", {18, 0}, 0, false, {9, 0}, 54000, true},
        {"22:00-02:00", {23, 30}, 0, true, {2, 0}, 9000, false},
        {"22:00-02:00", {2, 0}, 0, false, {22, 0}, 72000, true},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.Hours + (" at " + expected.Now.ToString()));
        const Replaced options(CLIOptions::Current, With(expected.Hours));
        SetClock(expected.Now, expected.Second);
        TestMatch match({ETarget::Server});
        match.RunTicks(1);
        GameContext& game = match.Server().game;
        EXPECT_EQ(IsOpen(game), expected.IsOpen);
        EXPECT_EQ(game.Unique<TimedSession>().NextState, expected.Next);
        EXPECT_EQ(SecondsLeft(match.Server()), expected.SecondsLeft);
        EXPECT_EQ(game.UniqueEntity<TimedSession>()->Is<TimedSessionInTransition>(), expected.IsInTransition);
    }
}

TEST_F(LocalHours, ThatCannotBeReadAreNamedAndOpenNothing) {
    // The first range is readable, yet one bad end makes the whole setting void.
    const Replaced options(CLIOptions::Current, With("09:00-12:00;14:00-noon"));
    TestMatch match({ETarget::Server});
    match.RunTicks(2);
    EXPECT_TRUE(match.Log.Contains("parse error: noon"));
    EXPECT_FALSE(match.Server().game.HasUnique<TimedSession>());
}

TEST_F(LocalHours, AClosingWorldEmptiesTheLineAndStartsNoMatch) {
    const Replaced options(CLIOptions::Current, With("09:00-12:00"));
    // The clock stands still until the next SetClock, so the line stays open however many ticks
    // the team needs to enter it.
    SetClock({11, 59}, 59);
    TestPlayers players(2);
    const uint32_t team = players.OnServer().Get<Teams::TeamRef>().TeamId;
    CreateCommand<Teams::Inputs::JoinTeam>(players.Match.Server(), {team}, IdOf(players.OnServer(1)));
    CreateInput<Episodes::Spawning::Inputs::ToggleWantToPlay>(players.Match.Client());
    ASSERT_TRUE(players.Match.RunUntil([&] { return players.OnClient().Has<Episodes::InWaitingLine>(); }));
    SetClock({12, 0});
    ASSERT_TRUE(players.Match.RunUntil([&] { return !players.OnClient().Has<Episodes::InWaitingLine>(); }));
    EXPECT_TRUE(IsClosed(players.Match.Client().game));
    GameContext& game = players.Match.Server().game;
    Episodes::Matchmaking::SetSessionUsers(game, {"user0", "user1"});
    CreateCommand<Episodes::Inputs::StartGameSession>(players.Match.Server());
    players.Match.RunTicks(3);
    EXPECT_FALSE(players.Match.Log.Contains("Game Session Started"));
    EXPECT_TRUE(Episodes::Matchmaking::UsersIn<Episodes::EpisodeUserList>(game).empty()) << "kept until it opens";
}

TEST(BackendHours, AreAskedForAtTheMomentOfAChangeUntilTheServicesAnswer) {
    // The huge delay rules out a regular refresh, so the calls counted below come from the timer.
    TestOnline online(TestOnline::ConfigsWith<DB::BackendConfigComponent>(
        [](auto& p_config) { p_config.RefreshWorldOpenDelay = {100'000'000}; }));
    GameContext& game = online.Server().game;
    WAIT(online, IsOpen(game));
    EXPECT_NEAR(SecondsLeft(online.Server()), 12 * 3600, 61);
    online.Services.Fail("world.v1.OpenHours/IsOpen", TestServices::EStatus::Unavailable, 1);
    game.UniqueEntity<TimedSession>()->Replace<Times::Timer>({});
    // The first call opened the world, the second fails as ordered, and the third is the repeat
    // that brings a new timer.
    WAIT(online, online.Services.CallsTo("world.v1.OpenHours/IsOpen") == 3);
    WAIT(online, game.UniqueEntity<TimedSession>()->Has<Times::Timer>());
}

}
}
