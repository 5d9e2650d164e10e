#include "core/components/NetworkComponents.h"
#include "core/life/TimeHelpers.h"
#include "data/ai/Arena.h"
#include "data/cinematics/Cinematics.h"
#include "data/meta/Bank.h"
#include "data/meta/Progression.h"
#include "data/world/EpisodesConfig.h"
#include "data/world/LastTeam.h"
#include "data/world/Moderation.h"
#include "data/world/RunningMatch.h"
#include "gameplay/world/matchmaking/MatchmakingUtil.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "tests/TestEpisode.h"
#include "tests/TestOnline.h"

namespace Drovix::Episodes::Matchmaking {
namespace {

using Spawning::Inputs::ToggleWantToPlay;
using Names = std::vector<Text>;

struct LocalLine : testing::Test {
    LocalLine() {
        Configure<MatchmakingConfigComponent>(Server, [](auto& p_config) { p_config.MaxPlayersPerFaction = 4; });
    }
    void Toggle(int p_player) {
        CreateInput<ToggleWantToPlay>(Players.Match.Client(p_player));
        Players.Match.RunTicks(10);
    }
    void Join(int p_guest, int p_host) {
        const uint32_t team = Players.OnServer(p_host).Get<Teams::TeamRef>().TeamId;
        CreateCommand<Teams::Inputs::JoinTeam>(Server, {team}, IdOf(Players.OnServer(p_guest)));
        Players.Match.RunTicks(3);
    }
    bool AreTogether() {
        return Players.OnServer(0).Get<Teams::TeamRef>().TeamId == Players.OnServer(1).Get<Teams::TeamRef>().TeamId;
    }
    Names Session() { return UsersIn<EpisodeUserList>(Server.game); }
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
    CreateInput<Inputs::FlushWaitingLineInput>(Players.Match.Client());
    Players.Match.RunTicks(20);
    Toggle(1);
    EXPECT_FALSE(Players.OnClient(0).Has<InWaitingLine>());
    EXPECT_EQ(UsersIn<WaitingLine>(Server.game), Names());
    EXPECT_EQ(Session(), Names()) << "only the staff may flush";
    for (const int player : {0, 1, 2})
        EXPECT_EQ(WasTold(Players.Match.Client(player), "user1 cancelled the search for a match"), player == 0)
            << player;
}

TEST_F(LocalLine, FriendsWhoPressPlayTogetherWaitAndThoseWhoCancelTogetherDoNot) {
    Join(1, 0);
    for (const int ticksBetween : {0, 4, 16}) {  // the press of a far player comes late
        CreateInput<ToggleWantToPlay>(Players.Match.Client(0));
        Players.Match.RunTicks(ticksBetween);
        Toggle(1);
        EXPECT_TRUE(Players.OnServer(0).Has<InWaitingLine>()) << ticksBetween;
        Players.Match.RunTicks(20);
        CreateInput<ToggleWantToPlay>(Players.Match.Client(0));
        Players.Match.RunTicks(ticksBetween);
        Toggle(1);
        EXPECT_FALSE(Players.OnServer(0).Has<InWaitingLine>()) << ticksBetween;
        Players.Match.RunTicks(20);
    }
}

TEST_F(LocalLine, AfterAMinuteTheLongestWaitingThatFitAreTakenAndNoMoreLater) {
    Join(1, 0);
    Join(3, 2);
    SetFaction(Server, "user5", "occult");
    for (const int player : {2, 0, 4, 5}) Toggle(player);
    const uint32_t since = Players.OnServer(2).Get<InWaitingLine>().StartTick;
    ASSERT_TRUE(Players.Match.RunUntil([&] { return !Session().empty(); }, 1800));
    EXPECT_EQ(TimeHelpers::Now(Server) - since, 1800u);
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
    for (const int player : {1, 3, 5}) Toggle(player);
    EXPECT_EQ(Session(), (Names{"user0", "user1", "user2", "user5"}));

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
    Configure<EpisodesConfigComponent>(Server, [](auto& p_config) { p_config.UsualExploration = {100}; });
    Players.Match.RunTicks(1900);
    EXPECT_GT(TeamOnClient(5).Get<RunningMatch>().LastTick, start + times.PhaseConfigs[0].Duration.Ticks)
        << "nobody knows the end of a match that takes longer than usual";
    Toggle(5);
    EXPECT_FALSE(TeamOnClient(5).Has<RunningMatch>());
}

TEST_F(LocalLine, AFreeSeatGoesToTheTeamThatHasWaitedLongest) {
    Configure<MatchmakingConfigComponent>(Server, [](auto& p_config) { p_config = {2, {1}, {900}}; });
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1"});
    for (const int player : {5, 3, 4}) Toggle(player);
    for (const auto& [leaver, heir] : {std::pair("user0", "user5"), {"user1", "user3"}}) {
        CreateCommand<Inputs::LeaveSession>(Server, {leaver});
        Players.Match.RunTicks(5);
        EXPECT_EQ(Session().back(), heir);
    }
}

TEST_F(LocalLine, AMemberWhoMissedTheStartFollowsTheTeamAndOneWhoHasLeftItDoesNot) {
    Configure<MatchmakingConfigComponent>(Server, [](auto& p_config) { p_config = {4, {1}, {900}}; });
    Join(1, 0);
    Join(2, 0);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user2"});
    Players.Match.RunTicks(10);
    EXPECT_EQ(Session(), (Names{"user0", "user2", "user1"}));
    CreateCommand<Inputs::LeaveSession>(Server, {"user2"});
    Players.Match.RunTicks(20);
    EXPECT_EQ(Session(), (Names{"user0", "user1"}));
}

TEST_F(LocalLine, AFriendWhoFindsNoSeatReadsHowLongTheMatchLastsUntilOneIsFreeOrTheFriendGivesUp) {
    Configure<MatchmakingConfigComponent>(Server, [](auto& p_config) { p_config = {2, {1}, {900}}; });
    Join(1, 0);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1"});
    for (const int friends : {2, 3}) Join(friends, 0);
    Players.Match.RunTicks(10);
    EXPECT_EQ(Session(), (Names{"user0", "user1"}));
    EXPECT_TRUE(TeamOnClient(2).Has<RunningMatch>());
    CreateCommand<Inputs::LeaveSession>(Server, {"user1"});
    Players.Match.RunTicks(10);
    EXPECT_EQ(Session(), (Names{"user0", "user2"})) << "one seat is enough for one of them";
    EXPECT_TRUE(TeamOnClient(3).Has<RunningMatch>());
    Toggle(3);
    EXPECT_FALSE(TeamOnClient(3).Is<InExploration>()) << "a friend who waits no more leaves the team";
    EXPECT_FALSE(TeamOnClient(2).Has<RunningMatch>()) << "nobody waits any more";
    CreateCommand<Inputs::LeaveSession>(Server, {"user0"});
    Players.Match.RunTicks(10);
    EXPECT_EQ(Players.OnServer(3).Get<Teams::TeamRef>().TeamId, Players.OnServer(0).Get<Teams::TeamRef>().TeamId);
}

TEST_F(LocalLine, AFriendWhoFoundNoSeatKeepsThePlaceForTheNextMatchAndTheOthersAreAsked) {
    Configure<MatchmakingConfigComponent>(Server, [](auto& p_config) { p_config = {2, {1}, {900}}; });
    Join(1, 0);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1"});
    Join(2, 0);
    Players.Match.RunTicks(10);
    ASSERT_TRUE(Players.OnClient(2).Has<InWaitingLine>());
    const uint32_t since = Players.OnServer(2).Get<InWaitingLine>().StartTick;
    Server.game.ReplaceUnique<Episode>({EPhase::Ended});
    Players.Match.RunTicks(10);
    EXPECT_EQ(UsersIn<WaitingLine>(Server.game), Names()) << "the others can still answer";
    ASSERT_TRUE(TeamOnClient(2).Has<InWaitingLine>());
    EXPECT_EQ(TeamOnClient(2).Get<InWaitingLine>().StartTick, since);
    size_t asked = 0;
    for (const GameEntity& invitation : Server.game.GetGroup(AllOf<Teams::PlayerInvitation>())) {
        EXPECT_EQ(invitation.Get<Teams::PlayerInvitation>().TeamId, IdOf(TeamOnClient(2)));
        ++asked;
    }
    EXPECT_EQ(asked, 2);
    EXPECT_TRUE(AreTogether()) << "whatever they answer";
    ASSERT_TRUE(Players.Match.RunUntil([&] { return !Session().empty(); }, 1800));
    EXPECT_EQ(Session(), Names{"user2"});
}

TEST_F(LocalLine, FriendsWhoComeBackOneByOneAreOneTeamAgainWithoutStrangers) {
    Join(1, 0);
    Join(2, 0);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1", "user2", "user3"});
    Players.Match.RunTicks(10);
    Join(4, 0);  // finds no seat in the match
    for (const char* user : {"user3", "user1", "user0", "user2"}) {
        CreateCommand<Inputs::LeaveSession>(Server, {user});
        Players.Match.RunTicks(10);
        for (const GameEntity& invitation : Server.game.GetGroup(AllOf<Teams::PlayerInvitation>())) {
            const uint32_t guest = invitation.Get<Teams::PlayerInvitation>().PlayerId;
            EXPECT_EQ(guest, IdOf(Players.OnServer(4))) << "only a friend who waits for the next match is asked";
            CreateCommand<Teams::Inputs::AcceptPlayerInvitation>(Server, {}, guest);
        }
        Players.Match.RunTicks(10);
    }
    const uint32_t team = Players.OnServer(1).Get<Teams::TeamRef>().TeamId;
    EXPECT_EQ(Players.OnServer(4).Get<Teams::TeamRef>().TeamId, team);
    EXPECT_EQ(Players.OnServer(0).Get<Teams::TeamRef>().TeamId, team);
    EXPECT_EQ(Players.OnServer(2).Get<Teams::TeamRef>().TeamId, team);
    EXPECT_NE(Players.OnServer(3).Get<Teams::TeamRef>().TeamId, team);
    EXPECT_EQ(Players.Match.Errors(), "");
}

TEST_F(LocalLine, AFriendWhoComesFromTheFilmOfTheResultsIsAskedToJoinTheOneWhoWaits) {
    Join(1, 0);
    StartEpisode(Players.Match);
    Server.game.ReplaceUnique<Episode>({EPhase::Result});
    CreateCommand<Inputs::LeaveSession>(Server, {"user1"});
    Players.Match.RunTicks(10);
    Toggle(1);
    Players.OnServer(0).Add<Cinematics::CinematicRef>({IdOf(Server.game.CreateEntity())});
    CreateCommand<Inputs::LeaveSession>(Server, {"user0"});
    Players.Match.RunTicks(10);
    EXPECT_TRUE(Server.game.Find<Indices::PlayerInvitation>(IdOf(Players.OnServer(0))));
}

TEST_F(LocalLine, AFriendWhoIsAwayForAMomentAfterTheMatchIsInTheTeamToo) {
    Join(1, 0);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1"});
    Players.Match.RunTicks(10);
    CreateCommand<Inputs::LeaveSession>(Server, {"user0"});
    Players.Match.RunTicks(10);
    Players.Match.Disconnect(0);
    Players.Match.RunTicks(10);
    CreateCommand<Inputs::LeaveSession>(Server, {"user1"});
    Players.Match.RunTicks(10);
    EXPECT_FALSE(AreTogether());
    Players.Match.LogIn(0, "user0");
    Players.Match.RunTicks(10);
    EXPECT_TRUE(AreTogether());
}

struct LocalLineAfterAnAbsence : LocalLine, testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(WithAndWithoutTheResults, LocalLineAfterAnAbsence, testing::Bool());

TEST_P(LocalLineAfterAnAbsence, AFriendFollowsTheOthersIntoTheNextMatch) {
    Configure<MatchmakingConfigComponent>(Server, [](auto& p_config) { p_config = {4, {1}, {900}}; });
    for (const int guest : {1, 2}) Join(guest, 0);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1", "user2"});
    Players.Match.RunTicks(10);
    Players.Match.Disconnect(0);
    for (const char* user : {"user1", "user2"}) {
        CreateCommand<Inputs::LeaveSession>(Server, {user});
        Players.Match.RunTicks(10);
    }
    Server.game.ReplaceUnique<Episode>({EPhase::Result});
    if (GetParam()) CreateCommand<Inputs::LeaveSession>(Server, {"user0"});  // the server has closed the results
    Toggle(1);
    Players.Match.RunTicks(10);
    Server.game.ReplaceUnique<Episode>({EPhase::Ended});
    Players.Match.RunTicks(10);
    EXPECT_EQ(UsersIn<WaitingLine>(Server.game), (Names{"user1", "user2"}));
    CreateCommand<Inputs::FlushWaitingLine>(Server);
    Players.Match.RunTicks(10);
    EXPECT_EQ(Session(), (Names{"user1", "user2"}));
    CreateCommand<Episodes::Inputs::StartGameSession>(Server);
    Players.Match.LogIn(0, "user0");
    EXPECT_TRUE(Players.Match.RunUntil([&] { return Session().size() == 3; }));
    EXPECT_TRUE(AreTogether());
}

TEST_F(LocalLine, FriendsWhoLeaveTheMatchTogetherStayATeam) {
    for (const int guest : {1, 2}) Join(guest, 0);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1", "user2"});
    Players.Match.RunTicks(10);
    for (const char* user : {"user0", "user1", "user2"}) CreateCommand<Inputs::LeaveSession>(Server, {user});
    Players.Match.RunTicks(10);
    EXPECT_EQ(Teams::TeamOf(Server.game, Players.OnServer(0))->Get<Teams::TeamPlayers>().PlayersData.size(), 3u)
        << "all have left in one tick";
}

TEST_F(LocalLine, TwoFriendsFindEachOtherAfterTheMatchThoughTheThirdHasGone) {
    const auto changeSides = [&] { SetFaction(Server, "user0", "occult"); };
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"changes sides", changeSides},
        {"leaves the team", [&] { CreateInput<Teams::Inputs::LeaveTeam>(Players.Match.Client(0)); }},
        {"closes the window", [&] { Players.Match.Disconnect(0); }}};
    for (const bool isEarly : {true, false}) {
        for (const auto& [way, go] : ways) {
            Players.Match.LogIn(0, "user0");
            SetFaction(Server, "user0", "fixers");
            Players.Match.RunTicks(10);
            for (const int guest : {1, 2}) Join(guest, 0);
            StartEpisode(Players.Match);
            SetSessionUsers(Server.game, {"user0", "user1", "user2"});
            Players.Match.RunTicks(10);
            for (const char* user : {"user0", "user1", "user2"}) {
                CreateCommand<Inputs::LeaveSession>(Server, {user});
                Players.Match.RunTicks(10);
                if (user == std::string(isEarly ? "user0" : "user1")) go();
                Players.Match.RunTicks(10);
            }
            EXPECT_EQ(Players.OnServer(1).Get<Teams::TeamRef>().TeamId,
                      Players.OnServer(2).Get<Teams::TeamRef>().TeamId)
                << way << ", early: " << isEarly;
        }
    }
}

TEST_F(LocalLine, FriendsWhoBecomeATeamInTheMatchAreOneAfterItToo) {
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1"});
    Players.Match.RunTicks(10);
    Join(1, 0);
    ASSERT_TRUE(AreTogether());
    for (const char* user : {"user0", "user1"}) {
        CreateCommand<Inputs::LeaveSession>(Server, {user});
        Players.Match.RunTicks(10);
    }
    EXPECT_TRUE(AreTogether());
}

TEST_F(LocalLine, FriendsAreATeamAgainAlsoWhenTheBackendTakesItsTimeToEndTheirSession) {
    Join(1, 0);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1", "user2"});
    Players.Match.RunTicks(10);
    for (const int player : {0, 1}) CreateCommand<Teams::Inputs::LeaveTeam>(Server, {}, IdOf(Players.OnServer(player)));
    Players.Match.RunTicks(10);
    EXPECT_FALSE(AreTogether());
    SetSessionUsers(Server.game, {"user2"});
    Players.Match.RunTicks(10);
    EXPECT_TRUE(AreTogether());
}

TEST_F(LocalLine, FriendsWhoLeaveTheResultsEarlyAreInTheTeamOfTheOthers) {
    for (const std::vector<std::string>& early : {std::vector<std::string>{"user0"}, {"user0", "user1"}}) {
        for (const int guest : {1, 2, 3}) Join(guest, 0);
        StartEpisode(Players.Match);
        SetSessionUsers(Server.game, {"user0", "user1", "user2", "user3"});
        Players.Match.RunTicks(10);
        for (const std::string& user : early) {
            CreateCommand<Inputs::LeaveSession>(Server, {user});
            Players.Match.RunTicks(10);
        }
        Server.game.ReplaceUnique<Episode>({EPhase::Ended});
        Players.Match.RunTicks(15);
        EXPECT_EQ(Teams::TeamOf(Server.game, Players.OnServer(0))->Get<Teams::TeamPlayers>().PlayersData.size(), 4u)
            << early.size();
    }
}

TEST_F(LocalLine, FriendsWhoWatchTheResultsUntilTheMatchEndsStayATeam) {
    Join(1, 0);
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0", "user1"});
    Players.Match.RunTicks(10);
    Server.game.ReplaceUnique<Episode>({EPhase::Ended});
    Players.Match.RunTicks(10);
    EXPECT_TRUE(AreTogether());
}

TEST_F(LocalLine, ABannedPlayerIsPutIntoNoMatchAndLosesTheSeatInOne) {
    Join(1, 0);
    Players.OnServer(1).Set<Moderation::Banned>(true);
    Players.OnServer(2).Set<Moderation::Banned>(true);
    for (const int player : {0, 2}) Toggle(player);
    EXPECT_EQ(UsersIn<WaitingLine>(Server.game), Names{"user0"});
    CreateCommand<Inputs::FlushWaitingLine>(Server);
    Players.Match.RunTicks(5);
    EXPECT_EQ(Session(), Names{"user0"});

    SetSessionUsers(Server.game, {"user0", "user3"});
    Players.OnServer(3).Set<Moderation::Banned>(true);
    Players.Match.RunTicks(5);
    EXPECT_EQ(Session(), Names{"user0"});
}

TEST_F(LocalLine, NobodyIsFlushedIntoAMatchThatIsDecided) {
    StartEpisode(Players.Match);
    SetSessionUsers(Server.game, {"user0"});
    Server.game.ReplaceUnique<Episode>({EPhase::Result});
    Toggle(1);
    CreateCommand<Inputs::FlushWaitingLine>(Server);
    Players.Match.RunTicks(5);
    EXPECT_EQ(Session(), Names{"user0"});
    EXPECT_TRUE(Players.OnServer(1).Has<InWaitingLine>());
}

struct OnlineLine : testing::Test {
    /// Without configurations no phase ends by itself, however many ticks an answer takes.
    OnlineLine() {
        Configure<EpisodesConfigComponent>(*Server, [](auto& p_config) { p_config.PhaseConfigs.clear(); });
    }
    GameEntity* Find(const std::string& p_name) {
        return Server->game.Find<Indices::PlayerByUser>(Online.IdOf(p_name));
    }
    GameEntity& Arrive(const std::string& p_name) {
        Online.AddPlayer(p_name);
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
        return [&client, token] { client.dBIO.SetUnique(token); };
    }
    EPhase Phase() { return EpisodeUtil::PhaseOf(Server->game); }
    std::string StoredSession() { return Online.Stored("SELECT server FROM sessions"); }
    void MakeSessionsOlder(int64_t p_time) {
        Services::Call call(Online.Services.Store());
        call.Db.Run("UPDATE sessions SET started = started - ?", {p_time});
        call.Commit();
    }

    TestOnline Online{TestMatch::ConfigsWithRealm()};
    Contexts* Server = &Online.Server();
};

TEST_F(OnlineLine, AServerThatHasJustStartedTakesNobodyOutOfTheLine) {
    const std::string fullState = "world.v1.SharedState/GetAll";
    const int known = Online.Services.CallsTo(fullState);
    Online.Services.Hold(fullState);
    Contexts& second = Online.AddServer("second");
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
    const auto own = std::exchange(port, std::nullopt);
    WAIT(Online, second.dBIO.HasUnique<DB::AuthToken>());
    Online.RunTicks(60);
    EXPECT_EQ(Online.Services.CallsTo(watch), 1);
    port = own;
    WAIT(Online, Online.Services.CallsTo(watch) == 2);
}

TEST_F(OnlineLine, APlayerWhoClosesTheWindowIsPutIntoNoMatchAndFindsTheOldPlaceAgain) {
    GameEntity& ann = Arrive("Ann");
    Toggle(ann);
    WAIT(Online, Online.Stored("SELECT user FROM waiting") == Online.IdOf("Ann"));
    const auto returnLater = HangUp(0);
    WAIT(Online, Online.Stored("SELECT user FROM waiting WHERE away_since > 0") != "");
    Online.Services.Skip(std::chrono::seconds(60));
    Online.RunTicks(20);
    EXPECT_EQ(StoredSession(), "");
    returnLater();
    WAIT(Online, HasArrived(ann)) << "she has waited long enough";
}

TEST_F(OnlineLine, AMatchTakesNobodyWhileFriendsFromTheLastOneAskEachOther) {
    GameEntity& ann = Arrive("Ann");
    Online.Services.Player("Bob");  // of the other faction
    GameEntity& cyd = Arrive("Cyd");
    for (const GameEntity* player : {&ann, &cyd}) Toggle(*player);
    WAIT(Online, Online.Stored("SELECT CAST(COUNT(*) AS TEXT) FROM waiting WHERE away_since IS NULL") == "2");
    for (GameEntity* player : {&ann, &cyd}) player->Add<Teams::LastTeam>({"Owls"});
    WAIT(Online, Online.Stored("SELECT CAST(COUNT(*) AS TEXT) FROM waiting WHERE away_since > 0") == "2");
    Online.Services.Skip(std::chrono::seconds(10));
    Online.RunTicks(20);
    EXPECT_EQ(StoredSession(), "");
    EXPECT_TRUE(ann.Has<InWaitingLine>());
    GameEntity& guest = Server->game.Find<Indices::PlayerInvitation>(IdOf(ann)) ? ann : cyd;
    CreateCommand<Teams::Inputs::AcceptPlayerInvitation>(*Server, {}, IdOf(guest));
    WAIT(Online, StoredSession() != "");
    EXPECT_EQ(Online.Stored("SELECT CAST(COUNT(*) AS TEXT) FROM session_users"), "2");
    EXPECT_EQ(Teams::TeamOf(Server->game, ann), Teams::TeamOf(Server->game, cyd));
}

TEST_F(OnlineLine, WhoeverPressesPlayJoinsTheFriendsWhoWaitAndHaveAsked) {
    GameEntity& ann = Arrive("Ann");
    Online.Services.Player("Bob");  // of the other faction
    GameEntity& cyd = Arrive("Cyd");
    Toggle(ann);
    Online.RunTicks(30);
    for (GameEntity* player : {&ann, &cyd}) player->Add<Teams::LastTeam>({"Owls"});
    WAIT(Online, Server->game.Find<Indices::PlayerInvitation>(IdOf(cyd)));
    Toggle(cyd);
    WAIT(Online, Teams::TeamOf(Server->game, ann) == Teams::TeamOf(Server->game, cyd));
    EXPECT_TRUE(Teams::TeamOf(Server->game, ann)->Has<InWaitingLine>());
}

TEST_F(OnlineLine, APlayerWhoHasCancelledIsInNoMatchAlsoWhenTheServicesHearOfItLate) {
    GameEntity& ann = Arrive("Ann");
    for (const bool changesMind : {false, true}) {
        Toggle(ann);
        WAIT(Online, ann.Has<InWaitingLine>());
        Online.RunTicks(15);
        Online.Services.Hold("world.v1.WaitingLine/RemovePlayers");
        Toggle(ann);
        Online.Services.Skip(std::chrono::seconds(100));
        WAIT(Online, StoredSession() == "main");
        Online.RunTicks(60);
        EXPECT_FALSE(ann.Is<InExploration>());
        if (changesMind) Toggle(ann);
        Online.Services.Heal();
        WAIT(Online, StoredSession() == "");
        EXPECT_TRUE(ann.Is<InHQ>());
    }
    WAIT(Online, ann.Has<InWaitingLine>());
    Online.Services.Skip(std::chrono::seconds(100));
    WAIT(Online, HasArrived(ann)) << "she wants to play again";
}

TEST_F(OnlineLine, AFriendWhoCancelsTheSearchTakesNobodyOutOfAMatchOnAnotherServer) {
    GameEntity& ann = Arrive("Ann");
    Online.Services.Player("Bob");
    const std::string bob = Online.IdOf("Bob");
    {
        Services::Call call(Online.Services.Store());
        call.Db.Run("INSERT INTO sessions (server, started) VALUES ('second', ?)", {call.Now});
        call.Db.Run("INSERT INTO session_users (user, server) VALUES (?, 'second')", {bob});
        call.Commit();
    }
    WorldEntity& playing = Server->world.CreateEntity();
    playing.Add<Users::UserRef>({bob});
    playing.Add<Players::PlayerName>({"Bob"});
    playing.Add<Teams::TeamNameRef>(ann.Get<Teams::TeamNameRef>());
    playing.Set<Players::Player>(true);
    const auto& team = *Teams::TeamOf(Server->game, ann);
    WAIT(Online, team.Get<Teams::TeamPlayers>().PlayersData.size() == 2);

    Toggle(ann);
    WAIT(Online, ann.Has<InWaitingLine>());
    Online.RunTicks(15);
    Toggle(ann);
    WAIT(Online, !ann.Has<InWaitingLine>());
    WAIT(Online, Server->State<LateCancels>().Users.empty());
    EXPECT_EQ(Online.Stored("SELECT user FROM session_users"), bob);
}

TEST_F(OnlineLine, APlayerWhoIsAwayAtTheStartFollowsTheTeamIntoTheMatch) {
    GameEntity& ann = Arrive("Ann");
    Online.Services.Player("Bob");  // of the other faction
    GameEntity& cyd = Arrive("Cyd");
    CreateCommand<Teams::Inputs::JoinTeam>(*Server, {ann.Get<Teams::TeamRef>().TeamId}, IdOf(cyd));
    WAIT(Online, cyd.Get<Teams::TeamRef>().TeamId == ann.Get<Teams::TeamRef>().TeamId);
    const auto returnLater = HangUp(1);
    WAIT(Online, cyd.Has<Players::PlayerDisconnected>());
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    EXPECT_FALSE(cyd.Is<InExploration>());
    returnLater();
    WAIT(Online, HasArrived(cyd));
    EXPECT_TRUE(HasArrived(ann));
}

TEST_F(OnlineLine, AMatchFromTheLineToPointsAndMoneyInTheBackend) {
    GameEntity& ann = Arrive("Ann");
    Contexts& client = Online.Match().Client();
    const std::string user = Online.IdOf("Ann");
    const auto money = [&] { return client.game.Find<Indices::UserWallet>(user)->Get<Bank::UserWallet>().Money; };
    WAIT(Online, client.game.Find<Indices::UserWallet>(user));
    WAIT(Online, client.game.Find<Indices::UserProgression>(user));
    const uint64_t moneyBefore = money();

    Online.Services.Fail("world.v1.WaitingLine/AddPlayers", TestServices::EStatus::Unavailable, 2);
    Toggle(ann);
    WAIT(Online, Online.Stored("SELECT user FROM waiting") == user);
    Online.Services.Skip(std::chrono::seconds(10));
    WAIT(Online, HasArrived(ann));
    WAIT(Online, Phase() == EPhase::Exploration);

    const uint32_t own = ann.Get<Factions::FactionRef>().FactionId;
    for (GameEntity& faction : Server->game.GetGroup(AllOf<Factions::Faction>()))
        if (IdOf(faction) != own) Server->game.Find<Indices::Core>(IdOf(faction))->Set<Destroyed>(true);
    WAIT(Online, ann.Has<EpisodeGameOver>());
    CreateInput<Episodes::Inputs::OpenEpisodeResults>(client);
    WAIT(Online, money() != moneyBefore);
    const int32_t points = ann.Get<EpisodeResults>().TotalPoints;
    EXPECT_EQ(money(), moneyBefore + points);
    WAIT(Online,
         client.game.Find<Indices::UserProgression>(user)->Get<Progression::UserProgression>().Points == points);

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

    Online.Services.Hold("world.v1.Sessions/RemovePlayer");
    for (const char* name : {"Ann", "Ann", "Bob"}) {
        CreateCommand<Inputs::LeaveSession>(*Server, {Online.IdOf(name)});
        Online.RunTicks(1);
    }
    Online.Services.Heal();
    WAIT(Online, ann.Is<InHQ>());
    WAIT(Online, bob.Is<InHQ>());
    WAIT(Online, Phase() == EPhase::None);
    EXPECT_EQ(Online.Services.CallsTo("world.v1.Sessions/RemovePlayer"), 2);
}

TEST_F(OnlineLine, ALateTeamWaitsForTheNextMatchWhenThisOneIsDecided) {
    Configure<EpisodesConfigComponent>(*Server, [](auto& p_config) {
        p_config.PhaseConfigs = {{EPhase::Exploration, Times::Duration::FromMinutes(600)}};
    });
    Configure<MatchmakingConfigComponent>(*Server, [](auto& p_config) { p_config.MaxPlayersPerFaction = 1; });
    GameEntity &ann = Arrive("Ann"), &bob = Arrive("Bob");
    Online.Services.Player("Cyd");  // of the other faction than Bob
    GameEntity& dan = Arrive("Dan");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    Server->game.ReplaceUnique<Episode>({EPhase::Result});
    Toggle(bob);
    WAIT(Online, bob.Has<InWaitingLine>());
    const int passes = Online.Services.CallsTo("world.v1.Sessions/Get");
    WAIT(Online, Online.Services.CallsTo("world.v1.Sessions/Get") > passes + 1);
    EXPECT_EQ(Online.Services.CallsTo("world.v1.Sessions/JoinPlayer"), 0);
    EXPECT_TRUE(Teams::TeamOf(Server->game, bob)->Has<RunningMatch>());
    Toggle(dan);
    const auto endOfWait = [&](const GameEntity& p_player) {
        return Teams::TeamOf(Server->game, p_player)->GetOrDefault<RunningMatch>().LastTick;
    };
    WAIT(Online, endOfWait(dan) != 0);
    EXPECT_GT(endOfWait(dan), endOfWait(bob) + 10'000) << "Bob comes first, and his match takes its time";
    WAIT(Online, Online.Stored("SELECT server FROM sessions WHERE is_decided") == "main");
}

TEST_F(OnlineLine, AFriendWhoComesLateGetsAFreeServerAndWithoutOneTheSeatOfABot) {
    GameEntity &ann = Arrive("Ann"), &bob = Arrive("Bob"), &cyd = Arrive("Cyd"), &dan = Arrive("Dan");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    MakeSessionsOlder(20 * Services::MINUTE);
    Online.AddServer("second");
    WAIT(Online, Online.Services.CallsTo("world.v1.Sessions/Watch") == 2);
    Toggle(bob);
    WAIT(Online, Online.Stored("SELECT user FROM waiting") == Online.IdOf("Bob"));
    Online.Services.Skip(std::chrono::seconds(10));
    WAIT(Online, Online.Stored("SELECT user FROM session_users WHERE server = 'second'") == Online.IdOf("Bob"));
    EXPECT_EQ(Online.Services.CallsTo("world.v1.Sessions/JoinPlayer"), 0) << "a new match is better than an old one";
    Toggle(dan);
    const auto serverOfDan = [&] {
        return Online.Stored("SELECT server FROM session_users JOIN users ON users.id = user WHERE name = 'Dan'");
    };
    WAIT(Online, serverOfDan() != "");
    EXPECT_EQ(serverOfDan(), "second") << "the younger match";
    Online.StopServer(1);
    Toggle(cyd);
    WAIT(Online, HasArrived(cyd)) << "not sent to a server that is away";
    EXPECT_TRUE(HasArrived(ann));
}

TEST_F(OnlineLine, InACrowdNobodyLosesThePlaceInTheLineForTheEndOfAMatch) {
    Configure<MatchmakingConfigComponent>(*Server, [](auto& p_config) { p_config.MaxPlayersPerFaction = 1; });
    GameEntity &ann = Arrive("Ann"), &bob = Arrive("Bob");
    Online.Services.Player("Cyd");  // of the other faction than Bob
    GameEntity& dan = Arrive("Dan");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    MakeSessionsOlder(20 * Services::MINUTE);
    for (const GameEntity* player : {&bob, &dan}) Toggle(*player);
    WAIT(Online, bob.Has<InWaitingLine>());
    const int passes = Online.Services.CallsTo("world.v1.Sessions/Get");
    WAIT(Online, Online.Services.CallsTo("world.v1.Sessions/Get") > passes + 1);
    EXPECT_EQ(Online.Services.CallsTo("world.v1.Sessions/JoinPlayer"), 0);
    Toggle(dan);
    WAIT(Online, HasArrived(bob));
}

TEST_F(OnlineLine, AMatchIsNoOlderAfterItsHostHasSlept) {
    Configure<EpisodesConfigComponent>(*Server, [](auto& p_config) {
        p_config.PhaseConfigs = {{EPhase::Exploration, Times::Duration::FromMinutes(600)}};
    });
    GameEntity &ann = Arrive("Ann"), &bob = Arrive("Bob");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    MakeSessionsOlder(60 * Services::MINUTE);
    Toggle(bob);
    WAIT(Online, Online.Services.CallsTo("world.v1.Sessions/JoinPlayer") == 1);
}

TEST_F(OnlineLine, AFriendWhoCameTooLateForTheTeamsMatchGetsIntoTheNextOne) {
    GameEntity& ann = Arrive("Ann");
    Online.Services.Player("Bob");  // of the other faction
    GameEntity& cyd = Arrive("Cyd");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    Server->game.ReplaceUnique<Episode>({EPhase::Result});
    WAIT(Online, Online.Stored("SELECT server FROM sessions WHERE is_decided") == "main");
    CreateCommand<Teams::Inputs::JoinTeam>(*Server, {ann.Get<Teams::TeamRef>().TeamId}, IdOf(cyd));
    WAIT(Online, cyd.Has<InWaitingLine>());
    Online.Services.Skip(std::chrono::seconds(10));
    Server->game.ReplaceUnique<Episode>({EPhase::Ended});
    WAIT(Online, HasArrived(cyd));
    EXPECT_FALSE(ann.Is<InExploration>()) << "nobody has asked her";
}

TEST_F(OnlineLine, TheReasonToWaitOutlastsACallThatFails) {
    GameEntity &ann = Arrive("Ann"), &bob = Arrive("Bob");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    Server->game.ReplaceUnique<Episode>({EPhase::Result});
    Toggle(bob);
    const auto team = [&] { return Teams::TeamOf(Server->game, bob); };
    WAIT(Online, team()->Has<RunningMatch>());
    const std::string get = "world.v1.Sessions/Get";
    Online.Services.Fail(get);
    const int calls = Online.Services.CallsTo(get);
    WAIT(Online, Online.Services.CallsTo(get) >= calls + 3);
    EXPECT_TRUE(team()->Has<RunningMatch>());
    EXPECT_FALSE(team()->Is<NoMatchServer>());
    WAIT(Online, team()->Is<NoMatchServer>());
    Online.Services.Heal();
    WAIT(Online, !team()->Is<NoMatchServer>());
    WAIT(Online, team()->Has<RunningMatch>());
}

TEST_F(OnlineLine, TheEndOfASessionIsReportedUntilTheBackendHasIt) {
    GameEntity& ann = Arrive("Ann");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    Online.Services.Fail("world.v1.Sessions/SessionEnded", TestServices::EStatus::Unavailable, 2);
    Server->game.UniqueEntity<Episode>()->Replace<Episode>({EPhase::Ended});
    WAIT(Online, Phase() == EPhase::None);
    EXPECT_EQ(StoredSession(), "");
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
    DB::Call(Server->dBIO, Api::Sessions::SessionEnded, {"1", "main"});
    ASSERT_TRUE(await("SELECT user FROM session_users", ""));
    DB::Call(Server->dBIO, Api::WaitingLine::AddPlayers, {"1", {user}});
    ASSERT_TRUE(await("SELECT user FROM waiting", user));
    DB::Call(Server->dBIO, Api::WaitingLine::Flush, {"1", true});
    ASSERT_TRUE(await("SELECT user FROM session_users", user));
    WAIT(Online, Phase() == EPhase::None);
    WAIT(Online, HasArrived(ann));
}

TEST_F(OnlineLine, AMatchFromABackupEndsWhenAnotherSessionHasBegun) {
    GameEntity& ann = Arrive("Ann");
    ASSERT_TRUE(SendIntoMatch(Online, ann)) << Online.EndOfLog();
    Server->game.UniqueEntity<EpisodeUserList>()->Change<EpisodeUserList>(
        [](auto& p_list) { p_list.SessionStart = 1; });
    Online.Services.Stop();
    Online.Services.Start();
    WAIT(Online, Phase() == EPhase::None);
    WAIT(Online, HasArrived(ann));
}

TEST_F(OnlineLine, ATeamStillWaitsAfterACrashOfItsServer) {
    Toggle(Arrive("Ann"));
    WAIT(Online, Online.Stored("SELECT user FROM waiting") != "");
    WAIT(Online, Online.Stored("SELECT key FROM shared_state WHERE category = 2") != "");
    Online.AddServer("second");
    Online.StopServer(0);
    Server = &Online.AddServer("main");
    const auto isTeamWaiting = [&] {
        const GameEntity* ann = Find("Ann");
        const GameEntity* team = ann ? Teams::TeamOf(Server->game, *ann) : nullptr;
        return team && team->Has<InWaitingLine>();
    };
    WAIT(Online, isTeamWaiting());
    EXPECT_NE(Online.Stored("SELECT user FROM waiting"), "") << "the old place";
}

TEST_F(OnlineLine, ARestartedServerKeepsThePlayersOfItsSession) {
    ASSERT_TRUE(SendIntoMatch(Online, Arrive("Ann"))) << Online.EndOfLog();
    WAIT(Online, Online.Stored("SELECT key FROM shared_state WHERE category = 2") != "");
    Online.AddServer("second");
    Online.StopServer(0);
    Online.Services.Hold("world.v1.SharedState/GetAll");
    Server = &Online.AddServer("main");
    WAIT(Online, Server->game.HasUnique<EpisodeUserList>());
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
    EXPECT_EQ(Online.Services.CallsTo("world.v1.Sessions/RemovePlayer"), 0);
}

}
}
