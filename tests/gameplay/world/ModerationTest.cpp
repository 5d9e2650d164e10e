/*
 * Runs clients, game servers and the services behind them together, and follows reports, mutes,
 * bans and name changes from a client's input to the stored tables, the server's entities and the
 * other clients and servers. Effects arrive some ticks after their cause, so a test waits for what
 * must happen, and for what must not happen it lets ticks pass or waits for a later effect. A
 * player has to join before the tests can read the player's entity, and a level is granted either
 * before that or in the course of the test. The last test needs no services and sets up the
 * world's entity by hand.
 */
#include "data/world/Moderation.h"

#include "backend/api/Moderation.h"
#include "backend/users/UserDBUtil.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "data/body/Players.h"
#include "data/replication/Snapshots.h"
#include "data/world/Episodes.h"
#include "data/world/Spawning.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "net/inputs/InputService.h"
#include "services/Moderation.h"
#include "tests/TestEpisode.h"
#include "tests/TestOnline.h"

namespace Drovix::Moderation {
namespace {

// googletest makes a new fixture for each test, so no player, penalty or level is carried over
// from one to the next through Online.
struct Moderating : testing::Test {
    // Waits for two things that may come at different times: the client has its own player, and
    // the server's cache has the user's record, from which the level is read as well. The checks
    // are EXPECT because a function that returns a value cannot use ASSERT.
    Contexts& Join(const std::string& p_name) {
        Contexts& client = Online.AddPlayer(p_name);
        EXPECT_TRUE(Online.Wait([&] { return client.game.Is<Players::LocalPlayer>(); }));
        EXPECT_TRUE(Online.Wait([&] { return DB::UserDBUtil::Find(Online.Server().dB, Online.IdOf(p_name)); }));
        Online.RunTicks(30);
        return client;
    }
    // The player must be on the server, since the result of the search is dereferenced directly.
    GameEntity& Player(const std::string& p_name) {
        return *Online.Server().game.Find<Indices::PlayerByUser>(Online.IdOf(p_name));
    }
    bool KnowsBanOf(const std::string& p_name, int p_server) {
        DBContext& cache = Online.Server(p_server).dB;
        // A server that has no list yet gives the same answer as one whose list lacks the user. A
        // test that needs the difference must first wait for BannedUsers.
        const auto* banned = cache.TryUnique<BannedUsers>();
        return banned && banned->Has(Online.IdOf(p_name));
    }

    /// Mutes the player without a moderator, as a server does by itself.
    void Mute(const std::string& p_name) {
        // An ASSERT leaves just this method, not the test that called it. After a success the
        // component is already on the player, so callers need not wait for it.
        ASSERT_FALSE(Online.Ended(DB::Call(Online.Server().dBIO, Api::Mutes::Mute, {Online.IdOf(p_name)})).HasFailed());
        WAIT(Online, Player(p_name).Is<ForceMuted>());
    }

    TestOnline Online;
};

TEST_F(Moderating, APlayerCanOnlyReport) {
    Contexts& ann = Join("Ann");
    Join("Bo");
    const std::string bo = Online.IdOf("Bo");
    CreateInput<Ban>(ann, {bo, "Envy"});
    CreateInput<ForceMute>(ann, {bo});
    CreateInput<ForceChangeName>(ann, {bo});
    // The three inputs that must be refused get a head start on the report. Once the report is
    // stored, an effect of theirs would have had time to show.
    Online.RunTicks(15);
    CreateInput<Report>(ann, {bo, "Cheating"});

    WAIT(Online, Online.Stored("SELECT reason FROM reports") == "Cheating");
    EXPECT_EQ(Online.Stored("SELECT user FROM penalties"), "");
    EXPECT_EQ(Online.Stored("SELECT name FROM users WHERE name = 'Bo'"), "Bo");
    EXPECT_FALSE(Player("Bo").Is<ForceMuted>());
}

TEST_F(Moderating, ABanPutsThePlayerOutAndReachesEveryServer) {
    Online.AddServer("second");
    // KnowsBanOf cannot tell a missing list from one without Bo, so the second server must have
    // its list before the ban.
    WAIT(Online, Online.Server(1).dB.HasUnique<BannedUsers>());
    Online.Services.Grant(Online.Services.Player("Ann").Email, "Mod");
    Contexts& ann = Join("Ann");
    Join("Bo");
    // The id is noted because the client finds the entity by it, and because Bo must come back
    // under the same id after the ban is lifted.
    const uint32_t id = Player("Bo").Get<Id>().Value;
    const auto isConnected = [&] { return Online.Server().network.Find<Indices::UniqueUserRef>(Online.IdOf("Bo")); };
    WAIT(Online, ann.game.Find<Indices::Id>(id));

    CreateInput<Ban>(ann, {Online.IdOf("Bo"), "Cheating"});
    WAIT(Online, !isConnected());
    WAIT(Online, !ann.game.Find<Indices::Id>(id));
    WAIT(Online, KnowsBanOf("Bo", 1));
    // Bo has joined the first server only, yet the second one must list him, marked as banned.
    const auto inListOfSecond = [&] {
        return Online.Server(1).game.Find<Indices::PlayerInfoUserId>(Online.IdOf("Bo"));
    };
    WAIT(Online, inListOfSecond() && inListOfSecond()->Get<Players::PlayerInfo>().IsBanned);

    CreateInput<Unban>(ann, {Online.IdOf("Bo")});
    WAIT(Online, !KnowsBanOf("Bo", 1));
    // Nobody calls Join again, so Bo's client has to connect by itself once the ban is gone.
    WAIT(Online, isConnected());
    WAIT(Online, ann.game.Find<Indices::Id>(id));
}

TEST_F(Moderating, WithoutAServiceForMutesTheServerMutes) {
    // With this answer from the services the mute cannot come from them. The server has to set it
    // and lift it on its own.
    Online.Services.Fail("moderation.v1.Mutes/", TestServices::EStatus::Unimplemented);
    Online.Services.Grant(Online.Services.Player("Ann").Email, "Mod");
    Contexts& ann = Join("Ann");
    Join("Bo");
    CreateInput<ForceMute>(ann, {Online.IdOf("Bo")});
    WAIT(Online, Player("Bo").Is<ForceMuted>());
    CreateInput<CancelForceMute>(ann, {Online.IdOf("Bo")});
    WAIT(Online, !Player("Bo").Is<ForceMuted>());
}

TEST_F(Moderating, AModeratorMutesNobodyOfAHigherLevel) {
    Online.Services.Grant(Online.Services.Player("Ann").Email, "Mod");
    Online.Services.Grant(Online.Services.Player("Bo").Email, "Admin");
    Contexts& ann = Join("Ann");
    Join("Bo");
    Join("Cyd");
    CreateInput<ForceMute>(ann, {Online.IdOf("Bo")});
    WAIT(Online, WasTold(ann, "That may not have worked: the services don't allow it, or are away."));
    // Muting Cyd shows that Ann's level does work, and it gives the refused mute of Bo time to
    // show before the last check.
    CreateInput<ForceMute>(ann, {Online.IdOf("Cyd")});
    WAIT(Online, Player("Cyd").Is<ForceMuted>());
    EXPECT_FALSE(Player("Bo").Is<ForceMuted>());
}

TEST_F(Moderating, ARemovedNameIsRefusedAndEverybodyReadsTheNewOne) {
    Online.Services.Grant(Online.Services.Player("Ann").Email, "Mod");
    Contexts &ann = Join("Ann"), &cyd = Join("Cyd");
    // A question mark stands for a player or name that has not arrived, so that waiting for an
    // empty name succeeds only when the name was really removed.
    const auto nameOnClient = [&] {
        const GameEntity* seen = ann.game.Find<Indices::PlayerByUser>(Online.IdOf("Cyd"));
        return seen && seen->Has<Players::PlayerName>() ? seen->Get<Players::PlayerName>().Value : Text("?");
    };
    // The team holds its own copy of the name, which must follow as well. The first entry is read,
    // so Cyd must be the first in the team.
    const auto nameInTeam = [&] {
        const GameEntity* team = Teams::TeamOf(ann.game, *ann.game.Find<Indices::PlayerByUser>(Online.IdOf("Cyd")));
        return team->Get<Teams::TeamPlayers>().PlayersData.begin()->DisplayName;
    };
    WAIT(Online, nameOnClient() == "Cyd");
    CreateInput<ForceChangeName>(ann, {Online.IdOf("Cyd")});
    WAIT(Online, nameOnClient() == "");

    CreateInput<Users::UI::Inputs::SetUserDisplayName>(cyd, {"Cyd"});
    WAIT(Online, Player("Cyd").Has<Users::RefusedName>());
    // The name is refused because it was removed, not because somebody else has it, and the player
    // must be able to tell the two apart.
    EXPECT_FALSE(Player("Cyd").Get<Users::RefusedName>().IsTaken);
    CreateInput<Users::UI::Inputs::SetUserDisplayName>(cyd, {"Robert"});
    WAIT(Online, nameOnClient() == "Robert");
    WAIT(Online, nameInTeam() == "Robert");
}

TEST_F(Moderating, ANewLevelCountsFromTheNextConnectionOn) {
    // The order matters: Bo takes connection 0 and Ann connection 1, the number that comeBackAs
    // disconnects.
    Join("Bo");
    Contexts& ann = Join("Ann");
    const std::string bo = Online.IdOf("Bo");
    const auto comeBackAs = [&](const char* p_level) {
        Online.Services.Grant(Online.Services.Player("Ann").Email, p_level);
        const uint16_t before = Online.Match().ClientId(1);
        Online.Match().Disconnect(1);
        // The old id may still be there just after Disconnect, and 0 stands for no connection, so
        // only a new id other than 0 counts as being back.
        const auto isBack = [&] {
            const uint16_t id = Online.Match().ClientId(1);
            return id != 0 && id != before && ann.game.Is<Players::LocalPlayer>();
        };
        EXPECT_TRUE(Online.Wait(isBack));
        Online.RunTicks(30);
    };
    comeBackAs("Mod");
    // The comma sends the input again with each check, so the test does not depend on the first
    // one being accepted.
    WAIT(Online, (CreateInput<ForceMute>(ann, {bo}), Player("Bo").Is<ForceMuted>()));
    comeBackAs("User");
    // There is no sign to wait for when nothing may happen, so the input is sent for 30 ticks and
    // the mute must outlast them all.
    for (int tick = 0; tick < 30; ++tick, Online.RunTicks(1)) CreateInput<CancelForceMute>(ann, {bo});
    EXPECT_TRUE(Player("Bo").Is<ForceMuted>());
}

TEST_F(Moderating, ANewLevelCountsAtOnceForSomebodyWhoPlays) {
    using Backend::UserAPI::V1::EUserPerms;
    Contexts& ann = Join("Ann");
    Join("Bo");
    const std::string id = Online.IdOf("Ann"), bo = Online.IdOf("Bo");
    // Reads the level from the server's cached record, which has to change while Ann stays
    // connected.
    const auto level = [&] { return DB::UserDBUtil::Find(Online.Server().dB, id)->GetPerms(); };
    Online.Services.Grant(Online.Services.Player("Ann").Email, "Mod");
    WAIT(Online, (CreateInput<ForceMute>(ann, {bo}), Player("Bo").Is<ForceMuted>()));
    Online.Services.Grant(Online.Services.Player("Ann").Email, "User");
    WAIT(Online, level() == EUserPerms::User);
    for (int tick = 0; tick < 30; ++tick, Online.RunTicks(1)) CreateInput<CancelForceMute>(ann, {bo});
    EXPECT_TRUE(Player("Bo").Is<ForceMuted>());

    // When the services start, they announce what has changed before the game servers are connected again.
    {
        Services::Call call(Online.Services.Store());
        call.Db.Run("UPDATE users SET level = 'Mod' WHERE id = ?", {id});
        call.Commit();
    }
    // The block above has ended the call before the store's services stop. After the start, the
    // new level must reach the server without Ann joining again.
    Online.Services.Stop();
    Online.Services.Start();
    WAIT(Online, level() == EUserPerms::Mod);
}

TEST_F(Moderating, AMutedModeratorStaysSoAndABannedOneMutesNobody) {
    for (const char* name : {"Ann", "Bo"}) Online.Services.Grant(Online.Services.Player(name).Email, "Mod");
    Contexts &ann = Join("Ann"), &bo = Join("Bo");
    Join("Cyd");
    const std::string cyd = Online.IdOf("Cyd");
    Mute("Ann");
    CreateInput<CancelForceMute>(ann, {Online.IdOf("Ann")});
    Online.RunTicks(3);
    // This input comes after the one with which Ann tried to lift her own mute. When it has
    // worked, the earlier one has had its chance, and Ann is shown to be a moderator still.
    CreateInput<ForceMute>(ann, {cyd});
    WAIT(Online, Player("Cyd").Is<ForceMuted>());
    EXPECT_TRUE(Player("Ann").Is<ForceMuted>());

    CreateInput<Ban>(ann, {Online.IdOf("Bo"), "Envy"});
    WAIT(Online, Player("Bo").Is<Banned>());
    // Bo was granted the same level as Ann, so it must be the ban that makes both of these inputs
    // fail.
    CreateInput<CancelForceMute>(bo, {cyd});
    CreateInput<Episodes::Spawning::Inputs::ToggleWantToPlay>(bo);
    Online.RunTicks(30);
    EXPECT_TRUE(Player("Cyd").Is<ForceMuted>());
    EXPECT_FALSE(Teams::TeamOf(Online.Server().game, Player("Bo"))->Has<Episodes::InWaitingLine>());
    // The same input from Ann works, which shows that the mute could be lifted and that Bo's
    // attempt failed because of Bo.
    CreateInput<CancelForceMute>(ann, {cyd});
    WAIT(Online, !Player("Cyd").Is<ForceMuted>());
}

TEST_F(Moderating, AMuteLastsLongerThanTheStayAndTheServerUntilAnOperatorLiftsIt) {
    // Makes Bo leave for good without sitting out the despawn time: the timer that the player
    // waits for is replaced by an empty one. The step is done when the world no longer has the
    // player, not merely when the connection is gone.
    const auto leave = [&] {
        Online.Match().Disconnect(0);
        WAIT(Online, Player("Bo").Has<Players::PlayerDespawnTimer>());
        const uint32_t timer = Player("Bo").Get<Players::PlayerDespawnTimer>().TimerId;
        Online.Server().game.Find<Indices::Id>(timer)->Replace<Times::Timer>({});
        WAIT(Online, !Online.Server().world.Find<Indices::WorldPlayerByUser>(Online.IdOf("Bo")));
    };
    // Lifts the mute in the services' store, by the mail address, so the game server has to learn
    // of it from there.
    const auto lift = [&] {
        Services::LiftPenalty(Online.Services.Store(), Services::MUTED, Online.Services.Player("Bo").Email);
    };
    Join("Bo");
    Mute("Bo");
    // A fatal failure inside the lambda would end just the lambda. This macro ends the test too,
    // before it goes on with a player who has not left.
    ASSERT_NO_FATAL_FAILURE(leave());
    // The server that saw the mute is replaced, so the new one must find out about it when Bo
    // joins.
    Online.StopServer(0);
    Online.AddServer("main");
    Join("Bo");
    WAIT(Online, Player("Bo").Is<ForceMuted>());
    lift();
    WAIT(Online, !Player("Bo").Is<ForceMuted>());

    // The second round lifts the mute while Bo is away. The next stay must not bring it back.
    Mute("Bo");
    ASSERT_NO_FATAL_FAILURE(leave());
    lift();
    Join("Bo");
    WAIT(Online, !Player("Bo").Is<ForceMuted>());
}

TEST_F(Moderating, NobodyPlaysOnWithoutAnAccount) {
    Contexts &ann = Join("Ann"), &bo = Join("Bo");
    const uint32_t id = Player("Bo").Get<Id>().Value;
    WAIT(Online, ann.game.Find<Indices::Id>(id));
    const std::string user = Online.IdOf("Bo");
    // The call is made from Bo's own client. The server must then drop the connection and remove
    // the entity from Ann's game as well.
    ASSERT_FALSE(Online.Ended(DB::Call(bo.dBIO, Api::Users::Delete, {user})).HasFailed());
    WAIT(Online, !ann.game.Find<Indices::Id>(id));
    WAIT(Online, !Online.Server().network.Find<Indices::UniqueUserRef>(user));
}

TEST_F(Moderating, AServerKnowsTheBansFromBeforeItsStart) {
    const std::string bo = Online.IdOf("Bo");
    {
        // The ban is written straight into the store before the second server exists, and Bo does
        // not join. What the server knows of it must come with its first list.
        Services::Call call(Online.Services.Store());
        call.Db.Run("INSERT INTO penalties VALUES (?, 'banned', 'Spam', '', 0)", {bo});
        call.Commit();
    }
    Online.AddServer("second");
    WAIT(Online, Online.Server(1).dB.HasUnique<BannedUsers>());
    EXPECT_TRUE(KnowsBanOf("Bo", 1));
}

// The ban is already on the player's entity in the world when the match first sees it, so no
// moderator's input is involved. The game must still make the matching player private.
TEST(Ban, IsolatesAPlayerWhoComesFromAnotherServerToo) {
    const Replaced options(CLIOptions::Current, {.MatchmakingDisabled = true});
    TestMatch match({ETarget::Server});
    match.Server().dB.ReplaceUnique<BannedUsers>({{{"ada"}}});
    WorldEntity& ada = match.Server().world.CreateEntity();
    ada.Add<Users::UserRef>({"ada"});
    ada.Set<Banned>(true);
    ada.Set<Players::Player>(true);
    match.RunTicks(5);
    const GameEntity* player = match.Server().game.Find<Indices::PlayerByUser>("ada");
    ASSERT_TRUE(player);
    EXPECT_TRUE(player->Has<Networking::Snapshots::PrivateToPlayer>());
}

}
}
