/*
 * Checks the way of teams through the waiting line into a match and out of it again. In the local
 * tests one server decides alone, so they run a known number of ticks and compare the line with
 * the session's users. In the online tests the services hold the line and the sessions, and a
 * change travels to their tables and back before a player moves. These tests wait for conditions,
 * and they hold calls, let them fail, skip time or restart servers to bring about rare orders of
 * events.
 */
#include "core/components/NetworkComponents.h"
#include "core/life/TimeHelpers.h"
#include "data/ai/Arena.h"
#include "data/meta/Bank.h"
#include "data/meta/Progression.h"
#include "data/world/EpisodesConfig.h"
#include "data/world/RunningMatch.h"
#include "gameplay/world/matchmaking/MatchmakingUtil.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "tests/TestEpisode.h"
#include "tests/TestOnline.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Episodes::Matchmaking {
namespace {

using Spawning::Inputs::ToggleWantToPlay;
using Names = std::vector<Text>;

// Six clients on one server without a backend. The options come first among the members, since the
// match is built under them, and the constructor's body runs when the server exists.
struct LocalLine : testing::Test {
    LocalLine() {
        Configure<MatchmakingConfigComponent>(Server, [](auto& p_config) { p_config.MaxPlayersPerFaction = 4; });
    }
    // The same input enters the line and leaves it, so what a call does depends on the state of
    // the team.
    void Toggle(int p_player) {
        CreateInput<ToggleWantToPlay>(Players.Match.Client(p_player));
        Players.Match.RunTicks(10);
    }
    // The command is sent in the guest's name and carries the host's team. Both players must
    // already have a team.
    void Join(int p_guest, int p_host) {
        const uint32_t team = Players.OnServer(p_host).Get<Teams::TeamRef>().TeamId;
        CreateCommand<Teams::Inputs::JoinTeam>(Server, {team}, IdOf(Players.OnServer(p_guest)));
        Players.Match.RunTicks(3);
    }
    bool AreTogether() {
        return Players.OnServer(0).Get<Teams::TeamRef>().TeamId == Players.OnServer(1).Get<Teams::TeamRef>().TeamId;
    }
    Names Session() { return UsersIn<EpisodeUserList>(Server.game); }
    // Reads the client's own world, so it shows what has really reached that player. The team must
    // be known there.
    const GameEntity& TeamOnClient(int p_player) {
        return *Teams::TeamOf(Players.Match.Client(p_player).game, Players.OnClient(p_player));
    }

    const Replaced Options{CLIOptions::Current, LocalWorld()};
    TestPlayers Players{6};
    Contexts& Server = Players.Match.Server();
};

TEST_F(LocalLine, AnyMemberPutsTheWholeTeamInAndTakesItOut) {
    Join(1, 0);
    Toggle(0);
    EXPECT_TRUE(Players.OnClient(1).Has<InWaitingLine>());
    EXPECT_EQ(UsersIn<WaitingLine>(Server.game), (Names{"user0", "user1"}));
    // This is the input of an ordinary client. The other tests give the command on the server,
    // which isn't bound to the rights of a player.
    CreateInput<Inputs::FlushWaitingLineInput>(Players.Match.Client());
    // The pause also keeps the next press from being taken for a friend's late press of the same
    // wish.
    Players.Match.RunTicks(30);
    Toggle(1);
    EXPECT_FALSE(Players.OnClient(0).Has<InWaitingLine>());
    EXPECT_EQ(UsersIn<WaitingLine>(Server.game), Names());
    EXPECT_EQ(Session(), Names()) << "only the staff may flush";
    // A message goes to the other member: user1 reads of the start, user0 of the cancellation, and
    // user2 from another team of neither.
    for (const int player : {0, 1, 2}) {
        Contexts& client = Players.Match.Client(player);
        EXPECT_EQ(WasTold(client, "user0 started the search for a match"), player == 1) << player;
        EXPECT_EQ(WasTold(client, "user1 cancelled the search for a match"), player == 0) << player;
    }
}

TEST_F(LocalLine, FriendsWhoPressPlayTogetherWaitAndThoseWhoCancelTogetherDoNot) {
    Join(1, 0);
    // A plain toggle would let the second press undo the first. Presses up to 16 ticks apart,
    // about half a second, must count as one wish, and the 30 ticks after each pair let that time
    // run out before the opposite is meant.
    for (const int ticksBetween : {0, 4, 16}) {  // the press of a far player comes late
        CreateInput<ToggleWantToPlay>(Players.Match.Client(0));
        Players.Match.RunTicks(ticksBetween);
        Toggle(1);
        EXPECT_TRUE(Players.OnServer(0).Has<InWaitingLine>()) << ticksBetween;
        Players.Match.RunTicks(30);
        CreateInput<ToggleWantToPlay>(Players.Match.Client(0));
        Players.Match.RunTicks(ticksBetween);
        Toggle(1);
        EXPECT_FALSE(Players.OnServer(0).Has<InWaitingLine>()) << ticksBetween;
        Players.Match.RunTicks(30);
    }
}

TEST_F(LocalLine, AfterAMinuteTheLongestWaitingThatFitAreTakenAndNoMoreLater) {
    Join(1, 0);
    Join(3, 2);
    SetFaction(Server, "user5", "occult");
    // The order of the presses is the order of waiting. The team of user0 comes second and still
    // stays behind, while user4 and user5 are taken: a team goes whole or not at all, and one that
    // is passed over doesn't block those after it.
    for (const int player : {2, 0, 4, 5}) Toggle(player);
    const uint32_t since = Players.OnServer(2).Get<InWaitingLine>().StartTick;
    ASSERT_TRUE(Players.Match.RunUntil([&] { return !Session().empty(); }, 1800));
    // At 30 ticks a second, 1800 ticks are the minute, counted from the first press and not from
    // the last.
    EXPECT_EQ(TimeHelpers::Now(Server) - since, 1800u);
    // Two more seconds show that nobody is added once the match has been put together.
    Players.Match.RunTicks(60);
    EXPECT_EQ(Session(), (Names{"user2", "user3", "user4", "user5"}));
    EXPECT_TRUE(Players.OnClient(0).Has<InWaitingLine>());
    EXPECT_FALSE(Players.OnClient(2).Has<InWaitingLine>());
}

TEST_F(LocalLine, AYoungMatchIsFilledUpToItsSeats) {
    Configure<MatchmakingConfigComponent>(Server, [](auto& p_config) { p_config = {4, {1}, {200}}; });
    Join(2, 1);
    Join(4, 3);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0"});
    // user0 and the team of user1 hold three of the four seats. The team of user3 would make five
    // and is passed over, so the last seat goes to user5, who pressed after it.
    for (const int player : {1, 3, 5}) Toggle(player);
    EXPECT_EQ(Session(), (Names{"user0", "user1", "user2", "user5"}));

    // From here on the match is too old to be filled up. user5 leaves and waits again, and
    // although a seat is free, the session stays at three.
    Players.Match.RunTicks(200);
    CreateCommand<Inputs::LeaveSession>(Server, {"user5"});
    Players.Match.RunTicks(10);
    EXPECT_FALSE(TeamOnClient(5).Has<RunningMatch>());
    Toggle(5);
    EXPECT_EQ(Session().size(), 3u);
    ASSERT_TRUE(TeamOnClient(5).Has<RunningMatch>());
    const auto& times = Server.config.Unique<EpisodesConfigComponent>();
    const uint32_t start = Server.game.UniqueEntity<Episode>()->Get<Times::Timer>().StartTick;
    EXPECT_GT(TeamOnClient(5).Get<RunningMatch>().LastTick, start + times.UsualExploration.Ticks)
        << "the results also take time";
    // The match has now run for more than 2000 ticks, far beyond a usual time of 100. The estimate
    // must then reach past the full length of the first phase instead of naming a moment that is
    // over.
    Configure<EpisodesConfigComponent>(Server, [](auto& p_config) { p_config.UsualExploration = {100}; });
    Players.Match.RunTicks(1900);
    EXPECT_GT(TeamOnClient(5).Get<RunningMatch>().LastTick, start + times.PhaseConfigs[0].Duration.Ticks)
        << "nobody knows the end of a match that takes longer than usual";
    // The forecast belongs to the waiting and goes when the team leaves the line.
    Toggle(5);
    EXPECT_FALSE(TeamOnClient(5).Has<RunningMatch>());
}

TEST_F(LocalLine, AFreeSeatGoesToTheTeamThatHasWaitedLongest) {
    Configure<MatchmakingConfigComponent>(Server, [](auto& p_config) { p_config = {2, {1}, {900}}; });
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1"});
    // Neither seat is free yet. The presses deliberately don't follow the players' numbers, so a
    // choice by number would give other heirs than user5 and user3.
    for (const int player : {5, 3, 4}) Toggle(player);
    for (const auto& [leaver, heir] : {std::pair("user0", "user5"), {"user1", "user3"}}) {
        CreateCommand<Inputs::LeaveSession>(Server, {leaver});
        Players.Match.RunTicks(5);
        // A new user is added at the end of the list.
        EXPECT_EQ(Session().back(), heir);
    }
}

TEST_F(LocalLine, AFriendWhoJoinsATeamThatPlaysPressesPlayLikeAnybodyElse) {
    Configure<MatchmakingConfigComponent>(Server, [](auto& p_config) { p_config = {4, {1}, {900}}; });
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0"});
    Players.Match.RunTicks(10);
    Join(1, 0);
    // Long enough to show that joining the team alone brings nobody into its match.
    Players.Match.RunTicks(30);
    EXPECT_EQ(Session(), Names{"user0"});
    Toggle(1);
    EXPECT_EQ(Session(), (Names{"user0", "user1"}));
    Players.Match.RunTicks(10);
    EXPECT_FALSE(TeamOnClient(0).Has<InWaitingLine>());
    CreateCommand<Inputs::LeaveSession>(Server, {"user1"});
    Players.Match.RunTicks(10);
    EXPECT_FALSE(AreTogether()) << "who leaves the match also leaves the team";
}

TEST_F(LocalLine, ATeamGoesIntoTheMatchWithAllItsMembersIfOneIsConnected) {
    Join(1, 0);
    for (const int player : {0, 2}) Toggle(player);
    // The team of user1 still has user0 connected and keeps its place with both names. user2 was
    // alone, so that team has nobody left and drops out.
    for (const int player : {1, 2}) Players.Match.Disconnect(player);
    Players.Match.RunTicks(10);
    EXPECT_EQ(UsersIn<WaitingLine>(Server.game), (Names{"user0", "user1"}));
    CreateCommand<Inputs::FlushWaitingLine>(Server);
    Players.Match.RunTicks(10);
    EXPECT_EQ(Session(), (Names{"user0", "user1"}));
}

TEST_F(LocalLine, FriendsWhoWatchTheResultsUntilTheMatchEndsStayATeam) {
    Join(1, 0);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1"});
    Players.Match.RunTicks(10);
    // The match ends for everybody here. Nobody gives the command to leave, which is what would
    // part a friend from the team.
    Server.game.ReplaceUnique<Episode>({EPhase::Ended});
    Players.Match.RunTicks(10);
    EXPECT_TRUE(AreTogether());
}

TEST_F(LocalLine, NobodyIsFlushedIntoAMatchThatIsDecided) {
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0"});
    // In this phase even an explicit flush adds nobody, and the waiting player keeps the place in
    // line.
    Server.game.ReplaceUnique<Episode>({EPhase::Result});
    Toggle(1);
    CreateCommand<Inputs::FlushWaitingLine>(Server);
    Players.Match.RunTicks(5);
    EXPECT_EQ(Session(), Names{"user0"});
    EXPECT_TRUE(Players.OnServer(1).Has<InWaitingLine>());
}

// One server with the test services behind it. The tests look at both sides: the server's
// entities, and the tables in which the services keep the line and the sessions.
struct OnlineLine : testing::Test {
    /// Without configurations no phase ends by itself, however many ticks an answer takes.
    OnlineLine() {
        Configure<EpisodesConfigComponent>(*Server, [](auto& p_config) { p_config.PhaseConfigs.clear(); });
    }
    // Null until the server knows the player, so it can serve as a condition.
    GameEntity* Find(const std::string& p_name) {
        return Server->game.Find<Indices::PlayerByUser>(Online.IdOf(p_name));
    }
    GameEntity& Arrive(const std::string& p_name) {
        Online.AddPlayer(p_name);
        // A missed wait throws, because a fatal assertion can't be used in a function that returns
        // a value. Each wait builds on the one before: without a player there is no place to ask
        // for.
        const auto wait = [&](const char* p_what, const std::function<bool()>& p_isSo) {
            if (!Online.Wait(p_isSo)) throw std::runtime_error(p_name + " has no " + p_what + "\n" + Online.EndOfLog());
        };
        wait("player", [&] { return Find(p_name); });
        wait("place in the hub", [&] { return Find(p_name)->Is<InHQ>(); });
        wait("team", [&] { return Find(p_name)->Has<Teams::TeamRef>(); });
        return *Find(p_name);
    }
    void Toggle(const GameEntity& p_player) { CreateCommand<ToggleWantToPlay>(*Server, {}, IdOf(p_player)); }
    /// A client hangs up, and calls again when the test calls the result.
    std::function<void()> HangUp(int p_client) {
        Contexts& client = Online.Match().Client(p_client);
        // Without a token, the client doesn't call again.
        client.State<Networking::NetworkSetup>().WaitsUntilReady = true;
        const DB::AuthToken token = client.dBIO.Unique<DB::AuthToken>();
        client.dBIO.DestroyUnique<DB::AuthToken>();
        Online.Match().Disconnect(p_client);
        // The closure owns a copy of the token but refers to the client, which must still exist
        // when the test calls it.
        return [&client, token] { client.dBIO.SetUnique(token); };
    }
    EPhase Phase() { return EpisodeUtil::PhaseOf(Server->game); }
    std::string StoredSession() { return Online.Stored("SELECT server FROM sessions"); }
    // Writes into the services' own store, so a session ages without any time passing for the
    // players. The change counts from the commit on.
    void MakeSessionsOlder(int64_t p_time) {
        Services::Call call(Online.Services.Store());
        call.Db.Run("UPDATE sessions SET started = started - ?", {p_time});
        call.Commit();
    }

    TestOnline Online{TestMatch::ConfigsWithRealm()};
    // A pointer, so that a test can turn to the server that replaces a stopped one.
    Contexts* Server = &Online.Server();
};

TEST_F(OnlineLine, AServerThatHasJustStartedTakesNobodyOutOfTheLine) {
    const std::string fullState = "world.v1.SharedState/GetAll";
    const int known = Online.Services.CallsTo(fullState);
    // Without the answer, the second server can't know who is connected elsewhere. A name that it
    // doesn't recognize is then no proof that the player has gone.
    Online.Services.Hold(fullState);
    Contexts& second = Online.AddServer("second");
    // Makes sure that the server is really waiting for this answer while the ticks below run.
    WAIT(Online, Online.Services.CallsTo(fullState) > known);
    second.game.ReplaceUnique<WaitingLine>({{"somebody on another server"}});
    Online.RunTicks(150);
    EXPECT_EQ(Online.Services.CallsTo("world.v1.WaitingLine/RemovePlayers"), 0);
}

TEST_F(OnlineLine, AServerGetsNoMatchWhileAnotherProgramHasItsPort) {
    const std::string watch = "world.v1.Sessions/Watch";
    WAIT(Online, Online.Services.CallsTo(watch) == 1);
    Contexts& second = Online.AddServer("second");
    auto& port = second.State<Networking::NetworkSetup>().Port;
    // Takes the port away and remembers it, as if the server had failed to open it.
    const auto own = std::exchange(port, std::nullopt);
    // With the token, the server could already ask for matches, so a call that doesn't come is due
    // to the port.
    WAIT(Online, second.dBIO.HasUnique<DB::AuthToken>());
    Online.RunTicks(60);
    EXPECT_EQ(Online.Services.CallsTo(watch), 1);
    port = own;
    WAIT(Online, Online.Services.CallsTo(watch) == 2);
}

TEST_F(OnlineLine, APlayerWhoClosesTheWindowWaitsAgainWhenItIsOpen) {
    GameEntity& ann = Arrive("Ann");
    Toggle(ann);
    WAIT(Online, Online.Stored("SELECT user FROM waiting") == Online.IdOf("Ann"));
    const auto returnLater = HangUp(0);
    WAIT(Online, Online.Stored("SELECT user FROM waiting") == "");
    // Ten seconds are enough for a match further down, so a minute would surely have started one
    // if Ann still counted as waiting.
    Online.Services.Skip(std::chrono::seconds(60));
    Online.RunTicks(20);
    EXPECT_EQ(StoredSession(), "");
    returnLater();
    // Ann doesn't press again: the team has kept its wish, and her return alone puts her back.
    WAIT(Online, Online.Stored("SELECT user FROM waiting") == Online.IdOf("Ann"));
    Online.Services.Skip(std::chrono::seconds(10));
    WAIT(Online, HasArrived(ann));
}

TEST_F(OnlineLine, AFriendJoinsATeamThatPlaysAndPressesPlay) {
    // On a slow machine, the services would begin a new match before the usual pause between two checks is over.
    Configure<MatchmakingConfigComponent>(*Server, [](auto& p_config) { p_config.OngoingSessionCheckFrequency = {1}; });
    GameEntity& ann = Arrive("Ann");
    // Bob gets no client. He takes the place between the two in the order of sign-up, so that Cyd
    // ends up on Ann's side.
    Online.Services.Player("Bob");  // of the other faction
    GameEntity& cyd = Arrive("Cyd");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    // An older match and a free second server both speak for a new match, and Cyd still has to go
    // where the team plays.
    MakeSessionsOlder(10 * Services::MINUTE);
    Online.AddServer("second");  // it could begin a new match
    WAIT(Online, Online.Services.CallsTo("world.v1.Sessions/Watch") == 2);
    CreateCommand<Teams::Inputs::JoinTeam>(*Server, {ann.Get<Teams::TeamRef>().TeamId}, IdOf(cyd));
    Online.RunTicks(30);
    Toggle(cyd);
    WAIT(Online, HasArrived(cyd));
    EXPECT_EQ(Teams::TeamOf(Server->game, ann), Teams::TeamOf(Server->game, cyd));
    EXPECT_FALSE(Teams::TeamOf(Server->game, ann)->Has<InWaitingLine>());
}

TEST_F(OnlineLine, APlayerWhoIsAwayAtTheStartComesBackIntoTheMatchOfTheTeam) {
    GameEntity& ann = Arrive("Ann");
    Online.Services.Player("Bob");  // of the other faction
    GameEntity& cyd = Arrive("Cyd");
    CreateCommand<Teams::Inputs::JoinTeam>(*Server, {ann.Get<Teams::TeamRef>().TeamId}, IdOf(cyd));
    WAIT(Online, cyd.Get<Teams::TeamRef>().TeamId == ann.Get<Teams::TeamRef>().TeamId);
    // Cyd is client 1, as Bob has none.
    const auto returnLater = HangUp(1);
    WAIT(Online, cyd.Has<Players::PlayerDisconnected>());
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    EXPECT_TRUE(cyd.Is<InExploration>());
    returnLater();
    WAIT(Online, HasArrived(cyd) && !cyd.Has<Players::PlayerDisconnected>());
}

TEST_F(OnlineLine, AMatchFromTheLineToPointsAndMoneyInTheBackend) {
    GameEntity& ann = Arrive("Ann");
    Contexts& client = Online.Match().Client();
    const std::string user = Online.IdOf("Ann");
    const auto money = [&] { return client.game.Find<Indices::UserWallet>(user)->Get<Bank::UserWallet>().Money; };
    WAIT(Online, client.game.Find<Indices::UserWallet>(user));
    WAIT(Online, client.game.Find<Indices::UserProgression>(user));
    const uint64_t moneyBefore = money();

    // Two failures in a row, so the line is reached if the server tries a third time.
    Online.Services.Fail("world.v1.WaitingLine/AddPlayers", TestServices::EStatus::Unavailable, 2);
    Toggle(ann);
    WAIT(Online, Online.Stored("SELECT user FROM waiting") == user);
    Online.Services.Skip(std::chrono::seconds(10));
    WAIT(Online, HasArrived(ann));
    WAIT(Online, Phase() == EPhase::Exploration);

    // Every core but that of Ann's side is destroyed, so the match ends with her as the winner.
    const uint32_t own = ann.Get<Factions::FactionRef>().FactionId;
    for (GameEntity& faction : Server->game.GetGroup(AllOf<Factions::Faction>()))
        if (IdOf(faction) != own) Server->game.Find<Indices::Core>(IdOf(faction))->Set<Destroyed>(true);
    WAIT(Online, ann.Has<EpisodeGameOver>());
    CreateInput<Episodes::Inputs::OpenEpisodeResults>(client);
    // The reward comes with the opening of the results, so the input above has to be sent before
    // this wait.
    WAIT(Online, money() != moneyBefore);
    const int32_t points = ann.Get<EpisodeResults>().TotalPoints;
    // Each point is worth one unit of money. The experience is compared with the points alone, as
    // a new player starts without any.
    EXPECT_EQ(money(), moneyBefore + points);
    WAIT(Online,
         client.game.Find<Indices::UserProgression>(user)->Get<Progression::UserProgression>().Points == points);

    // If the failed call weren't repeated, the session would stay in the table and the last wait
    // would not end.
    Online.Services.Fail("world.v1.Sessions/RemovePlayer", TestServices::EStatus::Unavailable, 1);
    CreateInput<Episodes::Inputs::QuitEpisodeResults>(client);
    WAIT(Online, ann.Is<InHQ>());
    WAIT(Online, Phase() == EPhase::None);
    WAIT(Online, StoredSession() == "");
}

TEST_F(OnlineLine, ALateTeamJoinsTheRunningMatchAndTwoMayLeaveItAtOnce) {
    GameEntity &ann = Arrive("Ann"), &bob = Arrive("Bob");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    Toggle(bob);
    WAIT(Online, HasArrived(bob));
    EXPECT_TRUE(HasArrived(ann));

    // Held so that all three commands arrive while no removal has been answered. Ann's second
    // command must not lead to another call, which leaves two calls for two players.
    Online.Services.Hold("world.v1.Sessions/RemovePlayer");
    for (const char* name : {"Ann", "Ann", "Bob"}) {
        CreateCommand<Inputs::LeaveSession>(*Server, {Online.IdOf(name)});
        Online.RunTicks(1);
    }
    Online.Services.Heal();
    WAIT(Online, ann.Is<InHQ>());
    WAIT(Online, bob.Is<InHQ>());
    // The match ends when the last of the two has left, without anybody deciding it.
    WAIT(Online, Phase() == EPhase::None);
    EXPECT_EQ(Online.Services.CallsTo("world.v1.Sessions/RemovePlayer"), 2);
}

TEST_F(OnlineLine, ALateTeamGetsANewMatchRatherThanTheEndOfAnOldOne) {
    GameEntity &ann = Arrive("Ann"), &bob = Arrive("Bob");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    // Twice the age used for the friend who joins a playing team. Bob has no ties to this match,
    // so a fresh one is better for him.
    MakeSessionsOlder(20 * Services::MINUTE);
    Online.AddServer("second");
    WAIT(Online, Online.Services.CallsTo("world.v1.Sessions/Watch") == 2);
    Toggle(bob);
    WAIT(Online, bob.Has<InWaitingLine>());
    const auto isInNewMatch = [&] {
        return Online.Stored("SELECT user FROM session_users WHERE server = 'second'") == Online.IdOf("Bob");
    };
    // The calls are counted from the moment at which Bob waits, so looks at the session from
    // before don't count.
    const int passes = Online.Services.CallsTo("world.v1.Sessions/Get");
    // On a busy machine, the new match may begin before the server has looked at the old one twice.
    WAIT(Online, isInNewMatch() || Online.Services.CallsTo("world.v1.Sessions/Get") > passes + 1);
    Online.Services.Skip(std::chrono::seconds(10));
    WAIT(Online, isInNewMatch());
}

TEST_F(OnlineLine, ALateTeamWaitsForTheNextMatchWhenThisOneIsDecided) {
    GameEntity &ann = Arrive("Ann"), &bob = Arrive("Bob");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    Server->game.ReplaceUnique<Episode>({EPhase::Result});
    Toggle(bob);
    WAIT(Online, bob.Has<InWaitingLine>());
    const int passes = Online.Services.CallsTo("world.v1.Sessions/Get");
    // Two more calls are awaited, because the first may have been answered before the server had
    // both the new phase and Bob in line.
    WAIT(Online, Online.Services.CallsTo("world.v1.Sessions/Get") > passes + 1);
    EXPECT_EQ(Online.Services.CallsTo("world.v1.Sessions/JoinPlayer"), 0);
    // Bob isn't let in, but his team still learns that a match is running.
    EXPECT_TRUE(Teams::TeamOf(Server->game, bob)->Has<RunningMatch>());
    WAIT(Online, Online.Stored("SELECT server FROM sessions WHERE is_decided") == "main");
}

TEST_F(OnlineLine, TheEndOfASessionIsReportedUntilTheBackendHasIt) {
    GameEntity& ann = Arrive("Ann");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    Online.Services.Fail("world.v1.Sessions/SessionEnded", TestServices::EStatus::Unavailable, 2);
    Server->game.UniqueEntity<Episode>()->Replace<Episode>({EPhase::Ended});
    WAIT(Online, Phase() == EPhase::None);
    // Not a wait but an immediate check: when the server drops the match, the backend must already
    // have accepted its end.
    EXPECT_EQ(StoredSession(), "");
    // Two more ticks show that the ended session doesn't start the match over again.
    Online.RunTicks(2);
    EXPECT_EQ(Phase(), EPhase::None);
}

TEST_F(OnlineLine, ANewSessionIsANewMatchAlsoWhenTheServerHearsTogetherOfTheOldOnesEnd) {
    GameEntity& ann = Arrive("Ann");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    const std::string user = Online.IdOf("Ann");
    // The server runs no tick before the next session has begun.
    const auto await = [&](Services::Database::Sql p_query, const std::string& p_result) {
        return StepUntil([&] { return Online.Stored(p_query) == p_result; },
                         [] { std::this_thread::sleep_for(std::chrono::milliseconds(1)); });
    };
    // The three calls end the session, put Ann in line and flush her into the next one. When the
    // server ticks again, it finds the same user on the same server, and nothing but the session
    // itself is new.
    DB::Call(Server->dBIO, Api::Sessions::SessionEnded, {"1", "main"});
    ASSERT_TRUE(await("SELECT user FROM session_users", ""));
    DB::Call(Server->dBIO, Api::WaitingLine::AddPlayers, {"1", {user}});
    ASSERT_TRUE(await("SELECT user FROM waiting", user));
    DB::Call(Server->dBIO, Api::WaitingLine::Flush, {"1", true});
    ASSERT_TRUE(await("SELECT user FROM session_users", user));
    // The old match has to end first, although its user is still listed. Otherwise Ann would
    // simply go on playing it.
    WAIT(Online, Phase() == EPhase::None);
    WAIT(Online, HasArrived(ann));
}

TEST_F(OnlineLine, AMatchFromABackupEndsWhenAnotherSessionHasBegun) {
    GameEntity& ann = Arrive("Ann");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    // Gives the match a start that differs from the one in the backend, as if the backup came from
    // an earlier session.
    Server->game.UniqueEntity<EpisodeUserList>()->Change<EpisodeUserList>(
        [](auto& p_list) { p_list.SessionStart = 1; });
    // The server then has to take up the session anew and notices that it isn't the one it is
    // playing.
    Online.Services.Stop();
    Online.Services.Start();
    WAIT(Online, Phase() == EPhase::None);
    WAIT(Online, HasArrived(ann));
}

TEST_F(OnlineLine, ARestartedServerKeepsThePlayersOfItsSession) {
    ASSERT_TRUE(SendIntoMatch(Online, Arrive("Ann"))) << Online.EndOfLog();
    WAIT(Online, Online.Stored("SELECT key FROM shared_state WHERE category = 2") != "");
    Online.AddServer("second");
    Online.StopServer(0);
    // The restarted server gets its session but not yet the shared state, so the players of the
    // session are still unknown to it.
    Online.Services.Hold("world.v1.SharedState/GetAll");
    Server = &Online.AddServer("main");
    WAIT(Online, Server->game.HasUnique<EpisodeUserList>());
    // A team as a backup could leave it: waiting, under this server's authority and without a
    // single player. It must not be reported as missing while the shared state hasn't arrived.
    GameEntity& restored = Server->game.CreateEntity();
    restored.Add<Teams::TeamPlayers>({});
    restored.Add<Factions::FactionNameRef>({"fixers"});
    restored.Add<InWaitingLine>({});
    restored.Set<Networking::Snapshots::Authority>(true);
    Online.RunTicks(20);
    EXPECT_EQ(Online.EndOfLog().find("does not exist in shared state"), std::string::npos);
    Online.Services.Heal();
    WAIT(Online, Find("Ann"));
    WAIT(Online, Find("Ann")->Is<InExploration>());
    // A player who is unknown for the moment must not be taken for one who has left.
    EXPECT_EQ(Online.Services.CallsTo("world.v1.Sessions/RemovePlayer"), 0);
}

struct LineWithBackup {
    const TestFolder Folder;
    const Replaced Options{CLIOptions::Current,
                           {.BackupPath = (Folder / "world.json").string(), .OnlineBackup = false}};
};
// Bases are built in this order, so the first server already starts with the backup path. They are
// destroyed the other way round, so the servers are gone before the folder.
struct UpdatedLine : LineWithBackup, OnlineLine {};

TEST_F(UpdatedLine, ATeamStillWaitsAfterAnUpdateOfItsServer) {
    const auto isAnnInLine = [this] { return Online.Stored("SELECT user FROM waiting") == Online.IdOf("Ann"); };
    Toggle(Arrive("Ann"));
    WAIT(Online, isAnnInLine());
    Online.StopServer(0);
    Server = &Online.AddServer("main");
    // The new server has the team from the backup, but a team without a connected member may not
    // hold a place in the services' line.
    WAIT(Online, !isAnnInLine()) << "nobody is connected";
    Online.AddPlayer("Ann");
    // The wish to play has survived in the backup, so Ann's return is enough and no second press
    // is needed.
    WAIT(Online, isAnnInLine());
    Online.Services.Skip(std::chrono::seconds(10));
    WAIT(Online, HasArrived(*Find("Ann")));
}

}
}
