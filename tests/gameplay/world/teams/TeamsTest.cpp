/*
 * Plays team commands through a server with five connected clients and checks the teams, open
 * questions and messages that result. Most steps go through Send, which makes the input on a
 * client and then runs ten ticks, so an expectation can follow directly. Where events have to fall
 * into one tick or close together, the test makes the commands on the server itself and runs the
 * ticks afterwards. Count without a role reads the server, while SizeOfTeam and WasTold read a
 * client, so these also show that the result has travelled back.
 */
#include "data/audio/Voice.h"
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
        // The ten ticks are time for the input to reach the server and for the result to come
        // back. Two calls of Send therefore cannot put their inputs into the same tick.
        CreateInput<T>(Players.Match.Client(p_player), p_input);
        Players.Match.RunTicks(10);
    }
    void Invite(int p_host, int p_guest) { Send<InvitePlayer>(p_host, {TestPlayers::NameOf(p_guest)}); }
    void Join(int p_guest, int p_host) {
        Invite(p_host, p_guest);
        Send<AcceptPlayerInvitation>(p_guest);
    }
    // Returns the id of the open request, or 0 if there is none. The lookup takes whatever request
    // is pending on the server, not specifically that of p_player, so use it when at most one can
    // be open.
    uint32_t Ask(int p_player, int p_member) {
        Send<JoinTeamRequest>(p_player, {IdOf(TeamOn(p_member))});
        const GameEntity* request = Game().GetGroup(AllOf<PendingJoinTeamRequest>()).Single();
        return request ? IdOf(*request) : 0;
    }
    // Holds while the text is still on show: the mute test finds a question this way and, once it
    // is closed, finds it no more.
    bool WasTold(int p_player, const std::string& p_text) {
        return Drovix::WasTold(Players.Match.Client(p_player), p_text);
    }

    // Stands before Players because members are built in this order: the match has to start with
    // these options, and they outlive it.
    const Replaced Options{CLIOptions::Current, LocalWorld()};
    TestPlayers Players{5};
};

TEST_F(Teaming, AGuestJoinsAndLeavesAndNobodyIsEverWithoutATeam) {
    EXPECT_EQ(Count<Team>(), 5u);
    Join(1, 0);
    EXPECT_EQ(SizeOfTeam(0), 2u);
    // The guest's own team of one ended with the join, which takes five teams to four.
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
    // Asking again while the request is open yields the same id, not a second request.
    EXPECT_EQ(Ask(4, 0), request);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(Players.Match.Client(1)), 1u);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(Players.Match.Client(3)), 0u);
    // The asker's yes to its own request has no effect. Then user0 refuses twice but counts as one
    // of two members, so the request stays open until user1 refuses too.
    Send<AcceptJoinTeamRequest>(4, {request});
    Send<RefuseJoinTeamRequest>(0, {request});
    Send<RefuseJoinTeamRequest>(0, {request});
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 1u);
    Send<RefuseJoinTeamRequest>(1, {request});
    EXPECT_TRUE(WasTold(4, "Your request was refused"));
    EXPECT_EQ(SizeOfTeam(4), 1u);
    EXPECT_EQ(Ask(4, 0), 0u) << "not again at once";

    request = Ask(2, 0);
    // A refusal does not outweigh the later yes of user1: the team grows from two to three.
    Send<RefuseJoinTeamRequest>(0, {request});
    Send<AcceptJoinTeamRequest>(1, {request});
    EXPECT_EQ(SizeOfTeam(2), 3u);
    EXPECT_EQ(Ask(2, 3), 0u);
    EXPECT_TRUE(Players.Match.Log.Contains("Error joining team: already in a team"));
}

TEST_F(Teaming, ARequestTakesNobodyAwayFromNewFriends) {
    const uint32_t request = Ask(1, 0);
    Join(2, 1);
    // This yes comes after user1 has teamed up with user2, so it must not pull user1 out of that
    // team.
    Send<AcceptJoinTeamRequest>(0, {request});
    EXPECT_EQ(SizeOfTeam(0), 1u);
    EXPECT_EQ(SizeOfTeam(1), 2u);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);
}

TEST_F(Teaming, FriendsWhoAskEachOtherAnswerOnlyOnce) {
    Invite(0, 1);
    ASSERT_NE(Ask(1, 0), 0u);
    Send<AcceptPlayerInvitation>(1);
    EXPECT_EQ(SizeOfTeam(0), 2u);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);

    Invite(0, 2);
    // Ask is an argument, so its ten ticks have run before the acceptance is sent. This mirrors
    // the case above: now the request is accepted and the invitation has to go with it.
    Send<AcceptJoinTeamRequest>(0, {Ask(2, 0)});
    EXPECT_EQ(SizeOfTeam(0), 3u);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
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
    // Three guests bring the team to four, which is full, so the request of user4 ends without an
    // answer.
    for (const int guest : {1, 2, 3}) Join(guest, 0);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);
}

TEST_F(Teaming, WhatNobodyAnswersEndsByItself) {
    Configure<TeamConfigComponent>(Players.Match.Server(), [](auto& p_config) {
        p_config.JoinRequestDuration = p_config.PlayerInvitationDuration = {40};
    });
    // Ask and Invite take ten ticks each, so the older question has been open for at most 20 when
    // both are counted. The 40 ticks after that outlast both.
    Ask(1, 0);
    Invite(2, 3);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 1u);
    EXPECT_EQ(Count<PlayerInvitation>(), 1u);
    Players.Match.RunTicks(40);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
    Send<AcceptPlayerInvitation>(3);
    EXPECT_EQ(SizeOfTeam(3), 1u);
}

TEST_F(Teaming, AGuestReadsWhichTeamAsksAlsoRightAfterAnotherOne) {
    const uint32_t guest = IdOf(Players.OnServer(4));
    Invite(0, 4);
    for (const int host : {1, 2, 3}) {  // each comes at another tick between two snapshots
        // Made on the server to keep refusal and next invitation one tick apart. The guest's
        // client may then get both changes in one snapshot and still has to show the new host's
        // name.
        CreateCommand<RefusePlayerInvitation>(Players.Match.Server(), {}, guest);
        Players.Match.RunTicks(1);
        CreateCommand<InvitePlayer>(Players.Match.Server(), {TestPlayers::NameOf(4)}, IdOf(Players.OnServer(host)));
        Players.Match.RunTicks(15);
        EXPECT_TRUE(WasTold(4, "Join the team of " + TestPlayers::NameOf(host) + "?"));
    }
}

TEST_F(Teaming, JoinsOfOneTickDoNotOverfillATeam) {
    const uint32_t request = Ask(4, 0);
    for (int guest = 1; guest < 4; ++guest) Invite(0, guest);
    // No tick runs between these commands, so four acceptances meet a team of one. Together they
    // would make five; expected are a team of four and one player left alone, hence two teams.
    for (int guest = 1; guest < 4; ++guest)
        CreateCommand<AcceptPlayerInvitation>(Players.Match.Server(), {}, IdOf(Players.OnServer(guest)));
    CreateCommand<AcceptJoinTeamRequest>(Players.Match.Server(), {request}, IdOf(Players.OnServer(0)));
    Players.Match.RunTicks(10);
    EXPECT_EQ(SizeOfTeam(0), 4u);
    EXPECT_EQ(Count<Team>(), 2u);
}

TEST_F(Teaming, FriendsWhoInviteEachOtherAndAcceptInOneTickAreOneTeam) {
    Invite(0, 1);
    Invite(1, 0);
    // If both simply moved to the other's team, they would swap places and stay apart.
    for (const int guest : {0, 1})
        CreateCommand<AcceptPlayerInvitation>(Players.Match.Server(), {}, IdOf(Players.OnServer(guest)));
    Players.Match.RunTicks(10);
    for (const int player : {0, 1}) EXPECT_EQ(SizeOfTeam(player), 2u) << player;
}

TEST_F(Teaming, AfterARefusalOnlyOthersCanInviteTheGuest) {
    Invite(0, 1);
    Send<RefusePlayerInvitation>(1);
    Invite(0, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
    EXPECT_TRUE(WasTold(0, "user1 can't be invited right now. Try again in a minute."));
    // The block after a refusal concerns the pair of host and guest, so user2 may still ask.
    Invite(2, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 1u);
    Players.Match.RunTicks(1800);
    Invite(0, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 1u);
}

TEST_F(Teaming, APlayerIsNotAskedByThoseWhomItHasMuted) {
    const auto mute = [&](int p_player) {
        // Puts a list with this one name in place of the former list, so mute(3) no longer covers
        // user0.
        Players.Match.Client(1).network.ReplaceUnique<Audio::Voice::LocalMutes>({{TestPlayers::NameOf(p_player)}});
        Players.Match.RunTicks(10);
    };
    mute(0);
    Invite(0, 1);
    Ask(0, 1);
    // Leaves time for the refusal to get back to the asker.
    Players.Match.RunTicks(10);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);
    EXPECT_TRUE(WasTold(0, "Your request was refused"));
    for (const char* question : {"Join the team of user0?", "user0 wants to join your team"})
        EXPECT_FALSE(WasTold(1, question));

    Invite(3, 1);
    Ask(3, 1);
    EXPECT_TRUE(WasTold(1, "Join the team of user3?"));
    mute(3);
    for (const char* question : {"Join the team of user3?", "user3 wants to join your team"})
        EXPECT_FALSE(WasTold(1, question)) << "it was open already";
    Invite(2, 1);
    EXPECT_TRUE(WasTold(1, "Join the team of user2?"));
    // The muted user3 is now in the inviting team, but the invitation stays because user2 is not
    // muted.
    Join(3, 2);
    EXPECT_EQ(Count<PlayerInvitation>(), 1u) << "a friend is in the team too";
    EXPECT_EQ(Players.Match.Errors(), "") << "one answer is enough";
}

TEST_F(Teaming, ATeamHasOneFaction) {
    Join(1, 0);
    Invite(0, 2);
    ASSERT_NE(Ask(3, 0), 0u);
    for (const char* turncoat : {"user2", "user3"}) SetFaction(Players.Match.Server(), turncoat, "occult");
    Players.Match.RunTicks(10);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u) << "a yes would do nothing";
    EXPECT_EQ(Count<PendingJoinTeamRequest>(), 0u);

    // A member who changes sides drops out of the team and gets one of the new faction, while
    // user0 stays behind alone.
    SetFaction(Players.Match.Server(), "user1", "occult");
    Players.Match.RunTicks(10);
    EXPECT_EQ(SizeOfTeam(0), 1u);
    EXPECT_EQ(TeamOn(1).Get<Factions::FactionNameRef>().FactionName, "occult");

    Invite(0, 1);
    EXPECT_EQ(Count<PlayerInvitation>(), 0u);
    EXPECT_EQ(Ask(1, 0), 0u);
}

TEST_F(Teaming, AMemberOnAnotherServerIsListed) {
    WorldEntity& away = Players.Match.Server().world.CreateEntity();
    away.Add<Players::PlayerName>({"Far"});
    // Sharing the team name of user0 is what makes this entity a member, although it has no player
    // in the server's game context.
    away.Put(Players.OnServer(0).Share<TeamNameRef>());
    away.Add<Users::UserRef>({""});  // for a real user this server would spawn a player
    away.Set<Players::Player>(true);
    Players.Match.RunTicks(10);
    EXPECT_EQ(SizeOfTeam(0), 2u);
}

}
}
