#include "data/cinematics/Cinematics.h"
#include "data/world/LastTeam.h"
#include "data/world/Moderation.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "tests/TestEpisode.h"

namespace Drovix::Teams {
namespace {

using namespace Teams::Inputs;

struct Teaming : testing::Test {
    GameContext& Game() { return Players.Match.Server().game; }
    GameEntity& TeamOn(int p_player) { return *TeamOf(Game(), Players.OnServer(p_player)); }
    /// The size of the team as the player's own client sees it.
    size_t SizeOfTeam(int p_player) {
        return TeamOf(Players.Match.Client(p_player).game, Players.OnClient(p_player))
            ->Get<TeamPlayers>()
            .PlayersData.size();
    }
    template <class T>
    static size_t Count(Contexts& p_role) {
        return p_role.game.GetGroup(AllOf<T>()).size();
    }
    template <class T>
    size_t Count() {
        return Count<T>(Players.Match.Server());
    }

    template <class T>
    void Send(int p_player, T p_input = {}) {
        CreateInput<T>(Players.Match.Client(p_player), p_input);
        Players.Match.RunTicks(10);
    }
    void Invite(int p_host, int p_guest) { Send<InvitePlayer>(p_host, {TestPlayers::NameOf(p_guest)}); }
    void Join(int p_guest, int p_host) {
        Invite(p_host, p_guest);
        Players.Match.RunTicks(10);  // to read it
        Send<AcceptPlayerInvitation>(p_guest);
    }
    uint32_t Ask(int p_player, int p_member) {
        Send<JoinTeamRequest>(p_player, {IdOf(TeamOn(p_member))});
        const GameEntity* request = Game().GetGroup(AllOf<PendingJoinTeamRequest>()).Single();
        return request ? IdOf(*request) : 0;
    }
    void Ban(int p_player) {
        Moderation::BannedUsers banned = Players.Match.Server().dB.UniqueOrDefault<Moderation::BannedUsers>();
        banned.Ids.emplace_back(TestPlayers::NameOf(p_player));
        Players.Match.Server().dB.ReplaceUnique(std::move(banned));
        Players.Match.RunTicks(10);
    }
    bool WasTold(int p_player, const std::string& p_text) {
        return Drovix::WasTold(Players.Match.Client(p_player), p_text);
    }

    const Replaced Options{CLIOptions::Current, LocalWorld()};
    TestPlayers Players{5};
};

TEST_F(Teaming, AGuestJoinsAndLeavesAndNobodyIsEverWithoutATeam) {
    EXPECT_EQ(Count<Team>(), 5u);
    Join(1, 0);
    EXPECT_EQ(SizeOfTeam(0), 2u);
    EXPECT_EQ(Count<Team>(), 4u);
    EXPECT_TRUE(WasTold(0, "user1 joined the team"));
    EXPECT_TRUE(WasTold(1, "You joined the team"));

    Send<LeaveTeam>(0);
    for (const int player : {0, 1}) EXPECT_EQ(SizeOfTeam(player), 1u) << player;
    EXPECT_TRUE(WasTold(1, "user0 left the team"));
    EXPECT_EQ(Players.Match.Errors(), "");
}

TEST_F(Teaming, OneMemberAcceptsARequestAndOnlyAllRefuseIt) {
    Join(1, 0);
    uint32_t request = Ask(4, 0);
    EXPECT_EQ(Ask(4, 0), request);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(Players.Match.Client(1)), 1u);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(Players.Match.Client(3)), 0u);
    Send<AcceptJoinTeamRequest>(4, {request});
    Send<RefuseJoinTeamRequest>(0, {request});
    Send<RefuseJoinTeamRequest>(0, {request});
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 1u);
    Send<RefuseJoinTeamRequest>(1, {request});
    EXPECT_TRUE(WasTold(4, "Your request was refused"));
    EXPECT_EQ(SizeOfTeam(4), 1u);
    EXPECT_EQ(Ask(4, 0), 0u) << "not again at once";

    request = Ask(2, 0);
    Send<RefuseJoinTeamRequest>(0, {request});
    Send<AcceptJoinTeamRequest>(1, {request});
    EXPECT_EQ(SizeOfTeam(2), 3u);
    EXPECT_EQ(Ask(2, 3), 0u);
    EXPECT_TRUE(Players.Match.Log.Contains("Error joining team: already in a team"));

    request = Ask(3, 0);
    for (const int away : {1, 2}) Players.Match.Disconnect(away);
    Players.Match.RunTicks(10);
    Send<RefuseJoinTeamRequest>(0, {request});
    EXPECT_TRUE(WasTold(3, "Your request was refused")) << "nobody else can answer";
}

TEST_F(Teaming, ARequestTakesNobodyAwayFromNewFriends) {
    const uint32_t request = Ask(1, 0);
    Join(2, 1);
    Send<AcceptJoinTeamRequest>(0, {request});
    EXPECT_EQ(SizeOfTeam(0), 1u);
    EXPECT_EQ(SizeOfTeam(1), 2u);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);
}

TEST_F(Teaming, FriendsWhoAskEachOtherAnswerOnlyOnce) {
    Invite(0, 1);
    ASSERT_NE(Ask(1, 0), 0u);
    Players.Match.RunTicks(10);  // to read it
    Send<AcceptPlayerInvitation>(1);
    EXPECT_EQ(SizeOfTeam(0), 2u);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);

    Invite(0, 2);
    Send<AcceptJoinTeamRequest>(0, {Ask(2, 0)});
    EXPECT_EQ(SizeOfTeam(0), 3u);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
    for (const int guest : {1, 2}) EXPECT_FALSE(WasTold(guest, "Nobody has answered your request"));
}

TEST_F(Teaming, AHostWhoGoesToAnotherTeamCanInviteTheSameGuestThere) {
    Invite(0, 1);
    Join(0, 2);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
    Invite(0, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 1u);
}

TEST_F(Teaming, NobodyIsAskedAboutARequestWhenTheTeamIsFull) {
    ASSERT_NE(Ask(4, 0), 0u);
    for (const int guest : {1, 2, 3}) Join(guest, 0);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);
    EXPECT_TRUE(WasTold(4, "The team is full"));
}

TEST_F(Teaming, NobodyAsksAllTeamsAtOnce) {
    for (int member = 0; member < 4; ++member) Send<JoinTeamRequest>(4, {IdOf(TeamOn(member))});
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 3u);
    EXPECT_TRUE(WasTold(4, "Three teams already have your request. Wait for an answer."));
}

TEST_F(Teaming, FriendsHearOfAMemberWhoGoesToAnotherTeam) {
    Invite(0, 1);
    Join(2, 1);
    Send<AcceptPlayerInvitation>(1);
    EXPECT_EQ(SizeOfTeam(1), 2u);
    EXPECT_TRUE(WasTold(2, "user1 left the team"));
    EXPECT_FALSE(WasTold(1, "user1 left the team"));
    Invite(3, 1);
    EXPECT_TRUE(WasTold(3, "user1 can't be invited right now. Try again in a minute."))
        << "the menu showed user1 alone";
}

TEST_F(Teaming, WhatNobodyAnswersEndsByItself) {
    Configure<TeamConfigComponent>(Players.Match.Server(), [](auto& p_config) {
        p_config.JoinRequestDuration = p_config.PlayerInvitationDuration = {40};
    });
    Ask(1, 0);
    Invite(2, 3);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 1u);
    EXPECT_EQ(Count<PlayerInvitation>(), 1u);
    Players.Match.RunTicks(40);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);
    EXPECT_TRUE(WasTold(1, "Nobody has answered your request"));
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
    Send<AcceptPlayerInvitation>(3);
    EXPECT_EQ(SizeOfTeam(3), 1u);
}

TEST_F(Teaming, AGuestReadsWhichTeamAsksAlsoRightAfterAnotherOne) {
    const uint32_t guest = IdOf(Players.OnServer(4));
    Invite(0, 4);
    for (const int host : {1, 2, 3}) {  // each comes at another tick between two snapshots
        CreateCommand<RefusePlayerInvitation>(Players.Match.Server(), {}, guest);
        Players.Match.RunTicks(1);
        CreateCommand<InvitePlayer>(Players.Match.Server(), {TestPlayers::NameOf(4)}, IdOf(Players.OnServer(host)));
        Players.Match.RunTicks(15);
        EXPECT_TRUE(WasTold(4, "Join the team of " + TestPlayers::NameOf(host) + "?"));
    }
}

TEST_F(Teaming, ALateAnswerIsNotForTheNextHost) {
    Invite(0, 4);
    CreateCommand<RefusePlayerInvitation>(Players.Match.Server(), {}, IdOf(Players.OnServer(4)));
    Players.Match.RunTicks(1);
    CreateCommand<InvitePlayer>(Players.Match.Server(), {TestPlayers::NameOf(4)}, IdOf(Players.OnServer(1)));
    Send<AcceptPlayerInvitation>(4);
    EXPECT_EQ(SizeOfTeam(4), 1u) << "the guest has read only the name of user0";
    Players.Match.RunTicks(10);
    Send<AcceptPlayerInvitation>(4);
    EXPECT_EQ(SizeOfTeam(1), 2u);
}

TEST_F(Teaming, JoinsOfOneTickDoNotOverfillATeam) {
    const uint32_t request = Ask(4, 0);
    for (int guest = 1; guest < 4; ++guest) Invite(0, guest);
    for (int guest = 1; guest < 4; ++guest)
        CreateCommand<AcceptPlayerInvitation>(Players.Match.Server(), {}, IdOf(Players.OnServer(guest)));
    CreateCommand<AcceptJoinTeamRequest>(Players.Match.Server(), {request}, IdOf(Players.OnServer(0)));
    Players.Match.RunTicks(10);
    EXPECT_EQ(SizeOfTeam(0), 4u);
    EXPECT_EQ(Count<Team>(), 2u);
    for (int guest = 1; guest < 5; ++guest)
        EXPECT_EQ(WasTold(guest, "The team is full"), SizeOfTeam(guest) == 1) << guest;
}

TEST_F(Teaming, FriendsWhoInviteEachOtherAndAcceptInOneTickAreOneTeam) {
    Invite(0, 1);
    Invite(1, 0);
    for (const int guest : {0, 1})
        CreateCommand<AcceptPlayerInvitation>(Players.Match.Server(), {}, IdOf(Players.OnServer(guest)));
    Players.Match.RunTicks(10);
    for (const int player : {0, 1}) EXPECT_EQ(SizeOfTeam(player), 2u) << player;
}

TEST_F(Teaming, FriendsAreOneTeamAgainWithoutAWord) {
    for (const int player : {0, 1}) Players.OnServer(player).Add<LastTeam>({"Owls"});
    Players.Match.RunTicks(10);
    EXPECT_EQ(SizeOfTeam(0), 2u);
    EXPECT_FALSE(WasTold(0, "user1 joined the team"));
    EXPECT_FALSE(WasTold(1, "You joined the team"));
}

TEST_F(Teaming, NobodyCanUseUpTheInvitationsOfOthers) {
    for (int guest = 1; guest < 5; ++guest) Invite(0, guest);
    EXPECT_EQ(Count<PlayerInvitation>(), 3u) << "a team invites only as many as it has room for";
    EXPECT_TRUE(WasTold(0, "user4 can't be invited right now. Try again in a minute."));
    for (int guest = 1; guest < 4; ++guest) Send<RefusePlayerInvitation>(guest);
    Invite(0, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u) << "not again at once";
    Invite(4, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 1u);
    Join(4, 3);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u) << "the host has left that team";

    Players.Match.Disconnect(2);
    Invite(4, 2);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u) << "the guest has left the game";
}

TEST_F(Teaming, AHostHearsThatAGuestWhoWatchesAFilmCannotAnswer) {
    GameEntity& film = Game().CreateEntity();
    Players.OnServer(1).Add<Cinematics::CinematicRef>({IdOf(film)});
    Invite(0, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
    EXPECT_TRUE(WasTold(0, "user1 can't be invited right now. Try again in a minute."));
    film.Set<TimedSessions::ClosedHoursCinematic>(true);
    Invite(0, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 1u) << "guests in a closed world wait for its opening";
}

TEST_F(Teaming, AGuestFollowsFriendsIntoTheirMatchAndNobodyLeavesItsTeamInOne) {
    using namespace Episodes;
    Game().ReplaceUnique<TimedSessions::TimedSession>({TimedSessions::ETimedSessionState::Open, {}});
    Invite(2, 0);
    EXPECT_EQ(Count<PlayerInvitation>(), 1u);
    EXPECT_NE(Ask(0, 3), 0u);
    Game().ReplaceUnique<EpisodeUserList>({{TestPlayers::NameOf(0)}});
    CreateCommand<Episodes::Inputs::StartGameSession>(Players.Match.Server());
    Players.OnServer(0).Set<Realms::InRealm>(true);
    ASSERT_TRUE(Players.Match.RunUntil([&] { return TeamOn(0).Is<InExploration>(); }));
    Players.Match.RunTicks(2);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u) << "the guest's match has begun";
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u) << "the asker's match has begun";
    const uint32_t request = Ask(1, 0);
    Send<AcceptJoinTeamRequest>(0, {request});
    EXPECT_TRUE(WasTold(1, "Your request was accepted"));
    EXPECT_EQ(SizeOfTeam(0), 2u);
    ASSERT_TRUE(Players.Match.RunUntil([&] { return Players.OnServer(1).Is<InExploration>(); }, 3000));

    Send<LeaveTeam>(1);
    EXPECT_EQ(SizeOfTeam(0), 2u);
    Join(3, 2);
    EXPECT_EQ(Ask(1, 2), 0u);
    Invite(4, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
}

TEST_F(Teaming, ATeamHasOneFaction) {
    Join(1, 0);
    Invite(0, 2);
    ASSERT_NE(Ask(3, 0), 0u);
    for (const char* turncoat : {"user2", "user3"}) SetFaction(Players.Match.Server(), turncoat, "occult");
    Players.Match.RunTicks(10);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u) << "a yes would do nothing";
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);

    SetFaction(Players.Match.Server(), "user1", "occult");
    Players.Match.RunTicks(10);
    EXPECT_EQ(SizeOfTeam(0), 1u);
    EXPECT_EQ(TeamOn(1).Get<Factions::FactionNameRef>().FactionName, "occult");

    Invite(0, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
    EXPECT_EQ(Ask(1, 0), 0u);
}

TEST_F(Teaming, FriendsHearOfAMemberWhoHasBeenAwayForTooLong) {
    for (const int guest : {1, 2}) Join(guest, 0);
    Players.Match.Disconnect(1);
    ASSERT_TRUE(Players.Match.RunUntil([&] { return SizeOfTeam(0) == 2; }, 4000));
    Players.Match.RunTicks(10);
    for (const int member : {0, 2}) EXPECT_TRUE(WasTold(member, "user1 left the team")) << member;
}

TEST_F(Teaming, ABannedMemberLeavesAndDoesNotComeBackAfterTheMatch) {
    for (const int guest : {1, 2}) Join(guest, 0);
    Ban(1);
    EXPECT_EQ(SizeOfTeam(0), 2u);
    EXPECT_TRUE(WasTold(0, "user1 left the team"));

    StartEpisode(Players.Match);
    Ban(2);
    CreateCommand<Episodes::Matchmaking::Inputs::LeaveSession>(Players.Match.Server(), {TestPlayers::NameOf(0)});
    Players.Match.RunTicks(20);
    EXPECT_FALSE(Players.OnServer(0).Is<Episodes::InExploration>());
    EXPECT_EQ(SizeOfTeam(0), 1u);
}

TEST_F(Teaming, ABannedPlayerTakesNoPlaceInATeam) {
    const uint32_t request = Ask(1, 0);
    EXPECT_NE(request, 0u);
    Ban(1);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u) << "nobody needs to be asked any more";
    Send<AcceptJoinTeamRequest>(0, {request});
    EXPECT_EQ(SizeOfTeam(0), 1u);
    Invite(0, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
}

TEST_F(Teaming, AMemberOnAnotherServerIsListed) {
    WorldEntity& away = Players.Match.Server().world.CreateEntity();
    away.Add<Players::PlayerName>({"Far"});
    away.Put(Players.OnServer(0).Share<TeamNameRef>());
    away.Add<Users::UserRef>({""});  // for a real user this server would spawn a player
    away.Set<Players::Player>(true);
    Players.Match.RunTicks(10);
    EXPECT_EQ(SizeOfTeam(0), 2u);
}

}
}
