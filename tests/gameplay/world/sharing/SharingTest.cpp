/*
 * Runs whole servers in one process against a backend test double and checks that what they share
 * comes to agree. The SharedWorld tests change an entity on one server and wait until the other
 * server and the backend's tables show it, also while calls fail, hang or carry bad records. The
 * RestartedServer tests stop and restart a lone server whose backup is older or newer than the
 * backend's state. The WorldClock and WorldPlayer tests need no second server: they write world
 * entities straight into a match and step it by ticks. Waiting comes before checking, since
 * changes travel over several ticks.
 */
#include "gameplay/world/sharing/Sharing.h"

#include "backend/api/Accounts.h"
#include "backend/api/Worlds.h"
#include "backend/users/UserDBUtil.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "data/body/Players.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Health.h"
#include "data/meta/Cards.h"
#include "data/net/NetworkConfig.h"
#include "data/realm/Markers.h"
#include "data/replication/Snapshots.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Moderation.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"
#include "net/inputs/InputService.h"
#include "services/Belongings.h"
#include "services/Users.h"
#include "tests/TestOnline.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Worlds {
namespace {

using Networking::NetworkConfigComponent;
using Players::PlayerName;
using Teams::TeamNameRef;
/// A flag that servers share, and that nothing changes on a player.
using SharedFlag = IgnoreCascadeDestroyFilter;

/// Two servers that know the world and its clock.
struct SharedWorld : testing::Test {
    // Without the shared clock the second server would still count its own ticks, and Apart would
    // compare unrelated numbers.
    void SetUp() override { WAIT(Online, Second.world.HasUnique<WorldClock>()); }

    // The new entity already has its WorldId, which is the key by which other servers find the
    // same entity.
    static Guid Create(Contexts& p_server, const char* p_name) {
        WorldEntity& entity = p_server.world.CreateEntity();
        entity.Add<PlayerName>({p_name});
        return entity.Get<WorldId>().Value;
    }
    // Gives "(none)" for an unknown entity, so that a test can join several names and compare them
    // in one go. An entity that exists must have a PlayerName, which is read without a check.
    static std::string NameOn(Contexts& p_server, const Guid& p_id) {
        const WorldEntity* entity = p_server.world.Find<Indices::WorldId>(p_id);
        return entity ? *entity->Get<PlayerName>().Value : "(none)";
    }
    // Ticks are unsigned, so the subtraction is done in 64 bits. Otherwise a left server that is
    // one tick behind would seem about four billion ticks away.
    static int64_t Apart(Contexts& p_left, Contexts& p_right) {
        return std::abs(int64_t{TimeHelpers::Now(p_left)} - TimeHelpers::Now(p_right));
    }
    /// Sends values as a third server would.
    void Upload(std::map<std::string, std::string> p_values) {
        // A failed ASSERT leaves just this helper, not the test that called it, and it needs a
        // function that returns void.
        ASSERT_FALSE(
            Online.Ended(DB::Call(Main.dBIO, Api::SharedState::BatchUpdate, {"1", {{16, p_values}}})).HasFailed());
    }

    /// Runs for several intervals. True when no server has sent anything meanwhile.
    bool IsSettled() {
        // Each call takes 90 ticks and judges that stretch alone. Under WAIT it is asked again
        // until one stretch is quiet, while a plain EXPECT demands that the very first is.
        const int uploads = Uploads();
        Online.RunTicks(90);
        return Uploads() == uploads;
    }
    // Counts the calls of all servers together since the start, so tests compare it with an
    // earlier count.
    int Uploads() const { return Online.Services.CallsTo("world.v1.SharedState/BatchUpdate"); }

    // Has to be declared before the two references, because their initialisers start and fetch
    // servers through it.
    TestOnline Online;
    Contexts& Main = Online.Server();
    Contexts& Second = Online.AddServer("second");
};

// Follows one player through her whole life: joining, a team change, a flag set and cleared, then
// leaving. At each stage the other server and the players table have to follow.
TEST_F(SharedWorld, APlayerIsKnownToBothServersAndTheTableUntilItIsDespawned) {
    Online.AddPlayer("Ann");
    const std::string ann = Online.IdOf("Ann");
    // Looks the entity up anew at each use, because it does not exist at first and is gone at the
    // end. The waits below go from existence to component to value, so none of them reads what is
    // not there yet.
    const auto onSecond = [&] { return Second.world.Find<Indices::WorldPlayerByUser>(ann); };
    WAIT(Online, onSecond());
    WAIT(Online, onSecond()->Has<PlayerName>());
    WAIT(Online, onSecond()->Get<PlayerName>().Value == "Ann");
    EXPECT_FALSE(Second.game.Find<Indices::PlayerByUser>(ann)) << "she is on the hub's whitelist only";

    GameEntity& player = *Main.game.Find<Indices::PlayerByUser>(ann);
    EXPECT_EQ(player.Get<WorldId>().Value, onSecond()->Get<WorldId>().Value);
    // Nothing heals the service in this test, so "Owls" gets into the table only if the server
    // tries again after the failures.
    Online.Services.Fail("world.v1.Players", TestServices::EStatus::Unavailable, 2);
    player.Replace<TeamNameRef>({"Owls"});
    WAIT(Online, onSecond()->Has<TeamNameRef>());
    WAIT(Online, Online.Stored("SELECT team FROM players") == "Owls");
    // Clearing comes second because taking a flag away must be shared just like setting it.
    for (const bool isSet : {true, false}) {
        player.Set<Episodes::PartOfOneExploration>(isSet);
        WAIT(Online, onSecond()->Is<Episodes::PartOfOneExploration>() == isSet);
    }

    const auto ownRecords = [&] { return Main.game.GetGroup(AllOf<Networking::Snapshots::PrivateToUser>()).size(); };
    WAIT(Online, ownRecords() == 2);
    Online.Match().Client().dB.Set<Users::LocalUser>(false);
    Online.Match().Disconnect();
    WAIT(Online, player.Has<Players::PlayerDespawnTimer>());
    // The countdown is an entity of its own, found by TimerId. An empty Timer is over at once,
    // which saves running through the real delay.
    Main.game.Find<Indices::Id>(player.Get<Players::PlayerDespawnTimer>().TimerId)->Replace<Times::Timer>({});
    // The records private to her stay while she is merely disconnected, and go together with the
    // player.
    EXPECT_EQ(ownRecords(), 2);
    WAIT(Online, !onSecond());
    WAIT(Online, Online.Stored("SELECT user FROM players") == "");
    WAIT(Online, ownRecords() == 0);
    EXPECT_FALSE(Main.game.Find<Indices::PlayerByUser>(ann));
}

// A change that could not be sent is still pending when its player goes. It must be dropped with
// her, or the first call after the recovery would write her into the table once more.
TEST_F(SharedWorld, APlayerWhoLeavesWhileTheBackendIsAwayIsNotInItsTableAgain) {
    Online.AddPlayer("Ann");
    const std::string ann = Online.IdOf("Ann");
    const auto player = [&] { return Main.game.Find<Indices::PlayerByUser>(ann); };
    WAIT(Online, Online.Stored("SELECT user FROM players WHERE team <> ''") == ann);
    const int calls = Online.Services.CallsTo("world.v1.Players");
    Online.Services.Fail("world.v1.Players");
    player()->Replace<TeamNameRef>({"Owls"});
    // One more call than before proves that the new team was tried and refused, so there really is
    // something left over.
    WAIT(Online, Online.Services.CallsTo("world.v1.Players") > calls);
    Online.Match().Client().dB.Set<Users::LocalUser>(false);
    Online.Match().Disconnect();
    WAIT(Online, player()->Has<Players::PlayerDespawnTimer>());
    // Destroying the world entity takes the game player along, with no need to wait for the
    // despawn timer.
    Main.world.Find<Indices::WorldPlayerByUser>(ann)->Set<Destroyed>(true);
    WAIT(Online, !player());

    Online.Services.Heal();
    Online.AddPlayer("Bo");
    // A second row can appear only after Ann's old one has been joined by Bo's, so uploads work
    // again and a leftover "Owls" has had its chance to arrive.
    WAIT(Online, Online.Stored("SELECT user FROM players LIMIT 1 OFFSET 1") != "");
    EXPECT_EQ(Online.Stored("SELECT user FROM players WHERE team = 'Owls'"), "");
}

// Main runs the player, while Second merely holds a copy. Second falsifies that copy, and Main has
// to restore it there without taking over the change itself.
TEST_F(SharedWorld, TheServerFromWhichAPlayerComesHasNotTheLastWord) {
    Online.AddPlayer("Ann");
    const auto on = [&](Contexts& p_server) {
        return p_server.world.Find<Indices::WorldPlayerByUser>(Online.IdOf("Ann"));
    };
    WAIT(Online, on(Second));
    WAIT(Online, on(Second)->Has<TeamNameRef>());
    // Main must have nothing left to send. Otherwise an upload that was already under way could
    // repair the copy, and the test would prove nothing.
    WAIT(Online, !on(Main)->Has<ModifiedLocally>());
    const std::string team = *on(Main)->Get<TeamNameRef>().TeamName;
    WAIT(Online, Online.Stored("SELECT team FROM players") == team);
    {
        // Empties the team behind the servers' backs, so that finding it in the table again at the
        // end means it was written anew.
        Services::Call call(Online.Services.Store());
        call.Db.Run("UPDATE players SET team = ''");
        call.Commit();
    }
    on(Second)->Remove<TeamNameRef>();
    on(Second)->Set<Episodes::InExploration>(true);
    // Once this mark is gone the wrong state has been sent, so the waits that follow see an answer
    // to it.
    WAIT(Online, !on(Second)->Has<ModifiedLocally>());
    WAIT(Online, on(Second)->Has<TeamNameRef>());
    WAIT(Online, !on(Second)->Is<Episodes::InExploration>());
    EXPECT_TRUE(on(Main)->Has<TeamNameRef>());
    EXPECT_FALSE(on(Main)->Is<Episodes::InExploration>());
    WAIT(Online, Online.Stored("SELECT team FROM players") == team);

    // Two servers that corrected each other for ever would never have a quiet stretch.
    WAIT(Online, IsSettled());
}

TEST_F(SharedWorld, AChangeIsSentOnceHoweverLongTheAnswerTakes) {
    Online.AddPlayer("Ann");
    const auto player = [&] { return Main.game.Find<Indices::PlayerByUser>(Online.IdOf("Ann")); };
    WAIT(Online, player());
    WAIT(Online, player()->Has<TeamNameRef>());
    WAIT(Online, IsSettled());
    const int uploads = Uploads();
    // From here on the first upload stays unanswered, while the player changes a second time.
    Online.Services.Hold("world.v1.SharedState/BatchUpdate");
    player()->Set<Episodes::PartOfOneExploration>(true);
    WAIT(Online, Uploads() == uploads + 1);
    player()->Set<SharedFlag>(true);
    Online.RunTicks(60);  // so the newer state is ready when the older one comes back
    Online.Services.Heal();
    const auto onSecond = [&] { return Second.world.Find<Indices::WorldPlayerByUser>(Online.IdOf("Ann")); };
    WAIT(Online, onSecond()->Is<SharedFlag>());
    WAIT(Online, IsSettled());
    // Two changes make two uploads. A third would mean that the first was repeated while its
    // answer was pending, or that the late answer caused a needless one.
    EXPECT_EQ(Uploads(), uploads + 2);
}

// Second knows the player before she joins Main. A team that Second sets is taken over by Main,
// but other components that Second changes are undone, and a newer team chosen on Main wins.
TEST_F(SharedWorld, ATeamFromTheLastMomentOnAnotherServerStillCounts) {
    using Episodes::InExploration;
    const std::string ann = Online.IdOf("Ann");
    WorldEntity& onSecond = Second.world.CreateEntity();
    onSecond.Add<Users::UserRef>({ann});
    onSecond.Add<PlayerName>({"Ann"});
    onSecond.Add<TeamNameRef>({"Owls"});
    onSecond.Set<Players::Player>(true);
    // Main has to know the world record before she joins, because her game player gets its team
    // from there.
    WAIT(Online, Main.world.Find<Indices::WorldPlayerByUser>(ann));
    Online.AddPlayer("Ann");
    const auto player = [&] { return Main.game.Find<Indices::PlayerByUser>(ann); };
    // A change can be pending in three places: on Second's record, on Main's game player before it
    // reaches the world record, and on that world record before it is sent.
    const auto areSettled = [&] {
        return !onSecond.Has<ModifiedLocally>() && !player()->Has<WorldComponentsModified>() &&
               !Main.world.Find<Indices::WorldPlayerByUser>(ann)->Has<ModifiedLocally>();
    };
    WAIT(Online, player());
    WAIT(Online, player()->Is<Networking::Snapshots::Authority>());
    WAIT(Online, areSettled());
    ASSERT_EQ(player()->Get<TeamNameRef>().TeamName, "Owls");

    // This server, too, has something to send at that moment.
    player()->Set<Episodes::PartOfOneExploration>(true);
    onSecond.Replace<TeamNameRef>({"Larks"});
    onSecond.Set<InExploration>(true);
    WAIT(Online, player()->Get<TeamNameRef>().TeamName == "Larks");
    // The first state of this server may not have it yet.
    WAIT(Online, !onSecond.Is<InExploration>());
    WAIT(Online, onSecond.Is<Episodes::PartOfOneExploration>());
    WAIT(Online, onSecond.Get<TeamNameRef>().TeamName == "Larks");
    EXPECT_FALSE(player()->Is<InExploration>());

    // The player has changed the team here before the other server's next state arrives. Each server sends its change,
    // and then this one corrects the other.
    WAIT(Online, areSettled());
    const int uploads = Uploads();
    player()->Replace<TeamNameRef>({"Owls"});
    // Second still has "Larks" here, and this change makes it send its state, so the old team
    // meets the newer "Owls" on Main.
    onSecond.Set<InExploration>(true);
    WAIT(Online, Uploads() >= uploads + 3);
    WAIT(Online, !onSecond.Is<InExploration>());
    WAIT(Online, onSecond.Get<TeamNameRef>().TeamName == "Owls");
    EXPECT_EQ(player()->Get<TeamNameRef>().TeamName, "Owls");
}

// An entity that arrives from elsewhere must not count as changed locally. If it did, Second would
// upload it again and the count would rise within the quiet stretch.
TEST_F(SharedWorld, WhatIsReceivedIsNotSentBack) {
    const Guid id = Create(Main, "Ada");
    WAIT(Online, NameOn(Second, id) == "Ada");
    EXPECT_TRUE(IsSettled());
    EXPECT_EQ(Online.Match().Errors(), "");
}

TEST_F(SharedWorld, NothingIsLostWhileTheBackendIsAway) {
    const Guid changed = Create(Main, "Ada"), deleted = Create(Main, "Bob");
    WAIT(Online, NameOn(Second, deleted) == "Bob");
    Online.Services.Stop();
    // Covers the three kinds of change, a creation, an edit and a deletion, and spreads them over
    // both servers.
    const Guid created = Create(Second, "Cid");
    Main.world.Find<Indices::WorldId>(changed)->Replace<PlayerName>({"Adele"});
    Main.world.Find<Indices::WorldId>(deleted)->Set<Destroyed>(true);
    Online.RunTicks(30 * 30);
    WAIT(Online, Online.Match().Log.Contains("Failed to update shared state"));

    // The full state comes first: it has Ada and Bob, and lacks Cid.
    Online.Services.Fail("world.v1.SharedState/BatchUpdate");
    const int fullStates = Online.Services.CallsTo("world.v1.SharedState/GetAll");
    Online.Services.Start();
    WAIT(Online, Online.Services.CallsTo("world.v1.SharedState/GetAll") >= fullStates + 2);
    WAIT(Online, !Main.State<Sharing>().NewerThanFullState);
    WAIT(Online, !Second.State<Sharing>().NewerThanFullState);
    // First each server is asked about its own changes, which the old state must not have undone.
    // After the healing the same question goes to the opposite server.
    EXPECT_EQ(NameOn(Main, changed) + NameOn(Main, deleted) + NameOn(Second, created), "Adele(none)Cid");
    Online.Services.Heal();
    WAIT(Online, NameOn(Second, changed) + NameOn(Second, deleted) + NameOn(Main, created) == "Adele(none)Cid");
}

// The third server starts while all calls are held, so it creates Ada before it has any full
// state. Then the answer to GetAll comes, without her, while her upload is still under way. Being
// absent from it must not count as deleted.
TEST_F(SharedWorld, AFullStateSparesWhatIsOnItsWayUp) {
    Online.Services.Hold("world.v1.SharedState/");
    Contexts& third = Online.AddServer("third");
    const Guid id = Create(third, "Ada");
    WAIT(Online, third.State<Sharing>().Uploading.contains(id));
    Online.Services.Slow("world.v1.SharedState/GetAll", {});
    WAIT(Online, third.State<Sharing>().HasFullState);
    EXPECT_EQ(NameOn(third, id), "Ada");
}

TEST_F(SharedWorld, ABadRecordIsSkippedAndTheOthersArrive) {
    // The five records below are a key that is no GUID, text that is no JSON, two players with the
    // same user, and one that is fine. They travel in one batch, so Bob's arrival shows that the
    // others did not stop it.
    const Guid broken{1, 1}, first{2, 2}, twin{3, 3}, sound{4, 4};
    const std::string player = R"({"Player":{},"PlayerName":{"Value":"Ada"},"UserRef":{"UserID":"ada"}})";
    Upload({{"00", "{}"},
            {broken.ToText(), "{"},
            {first.ToText(), player},
            {twin.ToText(), player},
            {sound.ToText(), R"({"PlayerName":{"Value":"Bob"}})"}});
    WAIT(Online, NameOn(Second, sound) == "Bob");
    EXPECT_EQ(NameOn(Second, broken) + NameOn(Second, first) + NameOn(Second, twin), "(none)Ada(none)");
    // The index by user holds one entity per user, so it must still lead to the first record and
    // not to its rejected twin.
    EXPECT_EQ(Second.world.Find<Indices::WorldPlayerByUser>("ada"), Second.world.Find<Indices::WorldId>(first));
    // Each skipped record has to be named by its key in the errors, or nobody could find it in the
    // backend.
    for (const std::string& key : {std::string("no GUID: 00"), broken.ToText(), twin.ToText()})
        EXPECT_THAT(Online.Match().Errors(), testing::HasSubstr(key));
}

TEST_F(SharedWorld, FollowersJoinTheLeadersClockAndARestartedLeaderGoesOnWithIt) {
    // A tick far from anything Second could have counted by itself, so the two agree only if
    // Second jumps to the leader's clock.
    Main.game.ReplaceUnique<Times::Tick>({1'000'000});
    WAIT(Online, Apart(Main, Second) <= 30);
    const Guid clock = Second.world.UniqueEntity<WorldClock>()->Get<WorldId>().Value;

    Online.StopServer(0);
    Contexts& restarted = Online.AddServer("main");
    // Players may not come in before the server knows the clock, so it must not wait for the next exchange.
    restarted.config.UniqueEntity<NetworkConfigComponent>()->Change<NetworkConfigComponent>([](auto& p_config) {
        p_config.SharedStateInterval = Times::Duration::FromSeconds(Times::Duration::MAX_SECONDS);
    });
    WAIT(Online, Apart(restarted, Second) <= 30);
    Online.RunTicks(120);
    EXPECT_GT(TimeHelpers::Now(Second), 1'000'000u);
    // The restarted leader has to adopt the existing clock entity. One of its own would leave the
    // world with two clocks.
    EXPECT_EQ(restarted.world.UniqueEntity<WorldClock>()->Get<WorldId>().Value, clock);
}

// As the first base of RestartedServer it is built before the Online member, so the backup path is
// set before any server starts. Folder comes before Options because the path lies in it, and the
// empty backup is written once both are there.
struct SavedWorld {
    SavedWorld() { WriteDeviceFile(*CLIOptions::BackupPath(), ""); }

    const TestFolder Folder;
    const Replaced Options{CLIOptions::Current,
                           StartOptions{.BackupPath = (Folder / "world.json").string(), .OnlineBackup = false}};
};

/// The world's only server, which keeps a backup. Ann and Bob are there, and the backend knows it.
struct RestartedServer : SavedWorld, testing::Test {
    void SetUp() override {
        for (const char* name : {"Ann", "Bob"}) Online.AddPlayer(name);
        for (const std::string& user : {Ann, Bob}) {
            WAIT(Online, Find(user));
            WAIT(Online, Find(user)->Has<TeamNameRef>());
            WAIT(Online, Find(user)->Is<InSharedState>());
        }
        // Their names come a moment later.
        for (const char* name : {"Ann", "Bob"}) WAIT(Online, Has(Shared(), name));
    }

    // Asks whichever server is running now, so it also works after a restart, and gives null when
    // the player is not there.
    GameEntity* Find(const std::string& p_user) { return Online.Server().game.Find<Indices::PlayerByUser>(p_user); }
    /// Bob leaves, and the server has waited for him long enough.
    void SendBobAway() {
        Online.Match().Client(1).dB.Set<Users::LocalUser>(false);
        Online.Match().Disconnect(1);
        WAIT(Online, Find(Bob)->Has<Players::PlayerDespawnTimer>());
        const uint32_t timer = Find(Bob)->Get<Players::PlayerDespawnTimer>().TimerId;
        Online.Server().game.Find<Indices::Id>(timer)->Replace<Times::Timer>({});
        WAIT(Online, !Find(Bob));
        Online.RunTicks(2);
    }
    /// The state of all players that the backend has.
    std::string Shared() {
        // Joins the values into one string, in which the tests search for names and components
        // with Has.
        return Online.Stored("SELECT GROUP_CONCAT(CAST(value AS TEXT)) FROM shared_state WHERE category = 2");
    }
    /// True when the user is in the table that matchmaking reads.
    bool IsInTable(const std::string& p_user) {
        return Has(Online.Stored("SELECT GROUP_CONCAT(user) FROM players"), p_user.c_str());
    }
    static bool Has(const std::string& p_text, const char* p_part) { return p_text.find(p_part) != p_text.npos; }

    // Comes before the two IDs, which are obtained from it.
    TestOnline Online;
    const std::string Ann = Online.IdOf("Ann"), Bob = Online.IdOf("Bob");
};

// The server comes back an hour later without the backend and first counts on from its backup.
// When it learns the world's clock it jumps ahead, and the ticks kept in its components must move
// by the same amount, or all timers would have run out.
TEST_F(RestartedServer, JoinsTheClockLateAndTakesTimeFromNobody) {
    const auto player = [&] { return Find(Ann); };

    // The ticks that a server runs are the time that has passed for its players.
    const auto ran = [&] { return Online.Server().game.Unique<Times::LocalTick>().Current; };
    const uint32_t start = TimeHelpers::Now(Online.Server()), ranBefore = ran();
    // The four components keep ticks in different forms: a start with a duration, a single tick, a
    // list, and an end where 0 stands for no end and must not be moved.
    player()->Replace<Times::Timer>({start, Times::Duration::FromMinutes(9)});
    player()->Replace<Combat::Weapon::WeaponLastShoot>({start});
    player()->Replace<Markers::MarkersCreator>({{start, start - 1}});
    player()->Replace<Combat::Damages::Immortal>({0});
    Online.RunTicks(30);
    Online.StopServer(0);

    // A copy of the function, taken before it is replaced. Calling through ClockAPI inside the
    // lambda would make it call itself.
    const std::function<int64_t()> usual = *ClockAPI::GetTimestamp;
    const Replaced clock(ClockAPI::GetTimestamp, [&] { return usual() + 3600; });
    Online.Services.Fail("");
    Online.AddServer("main");
    Online.RunTicks(90);
    EXPECT_FALSE(player()->Has<Players::PlayerDisconnected>()) << "nobody can come back yet";
    // Without the backend it cannot know about the hour, which would be 3600 * 30 = 108,000 ticks.
    EXPECT_LT(TimeHelpers::Now(Online.Server()), start + 1000);
    Online.Services.Heal();
    WAIT(Online, TimeHelpers::Now(Online.Server()) > start + 3600 * 30);
    Online.RunTicks(30);

    ASSERT_TRUE(player()) << "she was taken for long gone";
    // The present tick less the ticks really run since the start. If 100 ticks have run and the
    // clock now says 108,300, a timer must look as if it had started at 108,200.
    const uint32_t moved = TimeHelpers::Now(Online.Server()) - (ran() - ranBefore);
    EXPECT_EQ(player()->Get<Times::Timer>().StartTick, moved);
    EXPECT_EQ(player()->Get<Combat::Weapon::WeaponLastShoot>().Value, moved);
    EXPECT_EQ(player()->Get<Markers::MarkersCreator>().LastCreationTicks, (std::vector{moved, moved - 1}));
    EXPECT_EQ(player()->Get<Combat::Damages::Immortal>().EndTick, 0u) << "for good";
    EXPECT_FALSE(player()->Is<Times::Steps::OneMinute>());
    EXPECT_TRUE(player()->Has<Players::PlayerDisconnected>());
}

// Here the backup is older than the backend's state, so the server starts with Bob and without
// Ann's flag, and has to correct both from the full state.
TEST_F(RestartedServer, LearnsWhatHappenedAfterItsBackup) {
    std::string backup;
    // Puts the last backup far into the past, so that the next one is due now.
    Online.Server().dB.ReplaceUnique<LastBackup>({-1e6f});
    // The assignment inside the condition keeps the text that was read last, which is the first
    // backup to contain Bob.
    WAIT(Online, Has(backup = ReadDeviceFile(*CLIOptions::BackupPath()).value_or(""), "Bob"));
    Find(Ann)->Set<SharedFlag>(true);
    SendBobAway();
    WAIT(Online, Has(Shared(), "IgnoreCascadeDestroyFilter"));
    WAIT(Online, !Has(Shared(), "Bob"));
    Online.StopServer(0);
    // Has to wait until the server has stopped, since a running one could overwrite the old backup
    // with a newer one.
    WriteDeviceFile(*CLIOptions::BackupPath(), backup);

    Contexts& server = Online.AddServer("main");
    ASSERT_TRUE(Find(Bob));
    ASSERT_FALSE(Find(Ann)->Is<SharedFlag>());
    WAIT(Online, server.State<Sharing>().HasFullState);
    Online.RunTicks(2);
    EXPECT_FALSE(Find(Bob));
    ASSERT_TRUE(Find(Ann));
    EXPECT_TRUE(Find(Ann)->Is<SharedFlag>());
}

// The opposite case: the backup has the news and the backend is behind. The full state must
// neither bring Bob back nor undo Ann's changes, and the server has to send both after the
// restart.
TEST_F(RestartedServer, TellsWhatHappenedWhileTheBackendWasAway) {
    Online.Services.Stop();
    Find(Ann)->Set<SharedFlag>(true);
    Find(Ann)->Replace<TeamNameRef>({"Larks"});
    Online.Match().Disconnect(1);
    Online.Server().world.Find<Indices::WorldPlayerByUser>(Bob)->Set<Destroyed>(true);
    Find(Bob)->Set<Destroyed>(true);
    Online.RunTicks(2);
    Online.StopServer(0);
    Online.Services.Start();
    // Makes sure that none of the changes got out before the server stopped. Otherwise the
    // restarted one would have nothing left to tell.
    ASSERT_TRUE(Has(Shared(), "Bob"));
    ASSERT_FALSE(Has(Shared(), "Larks"));
    ASSERT_TRUE(IsInTable(Bob));

    Contexts& server = Online.AddServer("main");
    WAIT(Online, server.State<Sharing>().HasFullState);
    EXPECT_FALSE(server.world.Find<Indices::WorldPlayerByUser>(Bob));
    for (const char* news : {"IgnoreCascadeDestroyFilter", "Larks"}) WAIT(Online, Has(Shared(), news));
    WAIT(Online, !Has(Shared(), "Bob"));
    WAIT(Online, Online.Stored("SELECT team FROM players WHERE team = 'Larks'") != "");
    WAIT(Online, !IsInTable(Bob));
    EXPECT_TRUE(Find(Ann)->Is<SharedFlag>());
    EXPECT_EQ(Find(Ann)->Get<TeamNameRef>().TeamName, "Larks");
}

// The account goes before the restart, and the new server has to find that out for a player it
// knows from its backup. Ann shows that the ban hits nobody else.
TEST_F(RestartedServer, HidesPlayersWhoseAccountIsDeleted) {
    Services::DeleteAccount(Online.Services.Store(), Online.Services.Player("Bob").Email);
    Online.StopServer(0);
    Online.AddServer("main");
    WAIT(Online, Find(Bob)->Is<Moderation::Banned>());
    EXPECT_FALSE(Find(Ann)->Is<Moderation::Banned>());
}

TEST_F(RestartedServer, ReadsTheCardsOfItsPlayersAgain) {
    // The cards lie on a companion entity that is found by the player's Id. While the player or
    // the companion is missing, the count is 0 and the waits go on.
    const auto count = [&]() -> size_t {
        const GameEntity* companion =
            Find(Ann) ? Online.Server().game.Find<Indices::CardsCollection>(Find(Ann)->Get<Id>().Value) : nullptr;
        return companion ? companion->Get<Cards::CardsCollection>().Cards.size() : 0;
    };
    WAIT(Online, count() > 0);
    const size_t before = count();
    Online.StopServer(0);
    {
        // Given while no server runs, so the new one can learn of the card only by reading the
        // backend again.
        Services::Call call(Online.Services.Store());
        Services::GiveCard(call, Ann, "TestCard");
        call.Commit();
    }
    Online.AddServer("main");
    WAIT(Online, count() == before + 1);
}

TEST_F(SharedWorld, OfTwoClocksTheNewerStays) {
    // A second clock as another server might have left it. Its timestamp of 5 is far older than
    // the one the servers use, so it has to go, although its tick is high.
    Upload({{Guid{1, 1}.ToText(), R"({"WorldClock":{"Timestamp":5,"Tick":99999}})"}});
    WAIT(Online, Online.Stored("SELECT CAST(count(*) AS TEXT) FROM shared_state") == "1");
    WAIT(Online, Second.world.GetGroup(AllOf<WorldClock>()).size() == 1);
    // 180 ticks are six seconds. Had one server followed the tick 99999, they would be much
    // further apart.
    EXPECT_LE(Apart(Main, Second), 180);
}

TEST(WorldClock, IsCorrectedOnlyBeyondItsTolerance) {
    const Replaced clock(ClockAPI::GetTimestamp, [] { return 100; });
    // The clock was 700 at second 90 and it is now second 100, so it should show 700 + 10 * 30 =
    // 1000. The leader keeps its tick and, when off by 90 or more, moves the anchor to it: 1089
    // leaves 700, 1090 becomes the anchor. Another server leaves the anchor alone and, when off by
    // 180 or more, jumps: 1179 stays, 1180 becomes 1000.
    const struct {
        const char* Name;
        uint32_t Tick, TickAfter, AnchorAfter;
    } cases[] = {{"main", 1089, 1089, 700},  {"main", 1090, 1090, 1090}, {"main", 910, 910, 910},
                 {"other", 1179, 1179, 700}, {"other", 1180, 1000, 700}, {"other", 5, 1000, 700}};
    for (const auto& [name, tick, tickAfter, anchorAfter] : cases) {
        const Replaced options(CLIOptions::Current, {.ServerName = name, .WorldLeader = "main"});
        TestMatch match({ETarget::Server});
        match.RunTicks(1);
        match.Server().world.ReplaceUnique<WorldClock>({90, 700});
        // One less than the tick under test, because running the match for a tick adds one.
        match.Server().game.ReplaceUnique<Times::Tick>({tick - 1});
        GameEntity& player = match.Server().game.CreateEntity();
        player.Add<Times::CreationTick>({tick - 3});
        match.RunTicks(1);
        EXPECT_EQ(TimeHelpers::Now(match.Server()), tickAfter) << name << tick;
        EXPECT_EQ(player.Get<Times::CreationTick>().Tick, tickAfter - 3) << "it grows no older by that";
        EXPECT_EQ(match.Server().world.Unique<WorldClock>().Tick, anchorAfter) << name << tick;
    }
}

TEST(WorldClock, TimersGoOnWhenTheClocksOfTheMachinesAreSet) {
    int64_t time = 1'000'000;
    const Replaced clock(ClockAPI::GetTimestamp, [&] { return time; });
    const Replaced options(CLIOptions::Current, {.ServerName = "other", .WorldLeader = "main"});
    TestMatch match({ETarget::Server});
    match.RunTicks(1);
    match.Server().world.ReplaceUnique<WorldClock>({time, 500'000});
    match.RunTicks(1);
    uint32_t tick = TimeHelpers::Now(match.Server());
    EXPECT_EQ(tick, 500'000u);
    // Measured against the old anchor, the first hour alone would be 108,000 ticks, far beyond the
    // tolerance. Still the tick may advance by just one, both before the leader has written a new
    // anchor and after.
    for (const int hours : {1, -2, 3}) {
        time += hours * 3600;
        match.RunTicks(1);
        EXPECT_EQ(TimeHelpers::Now(match.Server()), ++tick) << "the leader's answer is on its way";
        match.Server().world.ReplaceUnique<WorldClock>({time, tick});
        match.RunTicks(1);
        EXPECT_EQ(TimeHelpers::Now(match.Server()), ++tick);
    }
}

TEST(WorldClock, TimersKeepTheirTimeWhenAServerStartsBeforeTheLeadersClockIsRight) {
    constexpr int64_t TIME = 1'000'000;
    const Replaced clock(ClockAPI::GetTimestamp, [] { return TIME; });
    const Replaced options(CLIOptions::Current, {.ServerName = "other", .WorldLeader = "main"});
    TestMatch match({ETarget::Server});
    GameEntity& timed = match.Server().game.CreateEntity();
    timed.Add<Times::Timer>({1, {900}});
    // The first clock was written an hour in the future, so its tick would lie before zero. The
    // second is right and far ahead. The timer, begun at tick 1 with 900 ticks to go, must be
    // moved along, as at tick 500,000 it would otherwise be long over.
    for (const WorldClock& known : {WorldClock{TIME + 3600, 100}, WorldClock{TIME, 500'000}}) {
        match.Server().world.ReplaceUnique<WorldClock>(known);
        match.RunTicks(1);
    }
    EXPECT_EQ(TimeHelpers::Now(match.Server()), 500'000u);
    EXPECT_GT(TimeHelpers::GetRemaining(timed.Get<Times::Timer>(), match.Server()).Ticks, 890);
}

TEST(WorldClock, NeverComesNearTheLastTick) {
    constexpr int64_t TIME = 1'000'000'000, HOUR = 3600, YEAR = 365 * 24 * HOUR;
    const Replaced clock(ClockAPI::GetTimestamp, [] { return TIME; });
    // An hour adds 108,000 ticks to the 100. A clock from two hours ahead is not believed and
    // starts again at 1. So does one from three years ago, which would stand at about 2.8 billion,
    // beyond the quarter of the range that is checked below.
    const struct {
        int64_t Written;
        uint32_t Tick, After;
    } cases[] = {{TIME - HOUR, 100, 100 + 30 * HOUR}, {TIME + 2 * HOUR, 100, 1}, {TIME - 3 * YEAR, 100, 1}};
    for (const auto& [written, tick, after] : cases) {
        TestMatch match({ETarget::Server});
        WorldEntity& known = match.Server().world.CreateEntity();
        // A new world entity already has an ID, hence Replace and not Add.
        known.Replace<WorldId>({Guid{1, 1}});
        known.Add<WorldClock>({written, tick});
        match.RunTicks(1);
        EXPECT_EQ(TimeHelpers::Now(match.Server()), after) << written;
        // The anchor is written anew when the clock starts over, and stays as it was when it is
        // merely followed.
        EXPECT_EQ(known.Get<WorldClock>().Timestamp, after == 1 ? TIME : written);

        GameEntity& timed = match.Server().game.CreateEntity();
        timed.Add<Times::Timer>({UINT32_MAX - 100, {900}});
        match.Server().game.ReplaceUnique<Times::Tick>({UINT32_MAX - 10});
        known.Replace<WorldClock>({TIME, UINT32_MAX - 10});
        match.RunTicks(1);
        EXPECT_LT(TimeHelpers::Now(match.Server()), UINT32_MAX / 4);
        // One tick is run from UINT32_MAX - 10, which makes it 91 ticks since the timer's start at
        // UINT32_MAX - 100. The clock falls back to a low tick, and the timer has to keep its
        // remaining 809.
        EXPECT_EQ(TimeHelpers::GetRemaining(timed.Get<Times::Timer>(), match.Server()).Ticks, 900 - 91);
    }
}

TEST(WorldPlayer, GetsAGamePlayerWhereItsUserMayPlayAndTakesItAlongWhenDestroyed) {
    // Without matchmaking there is no list of admitted users, so a record in the world is enough
    // to get a game player.
    const Replaced options(CLIOptions::Current, {.MatchmakingDisabled = true});
    TestMatch match({ETarget::Server});
    WorldEntity& inWorld = match.Server().world.CreateEntity();
    inWorld.Add<Users::UserRef>({"ada"});
    inWorld.Add<TeamNameRef>({"Owls"});
    inWorld.Set<Players::Player>(true);
    match.RunTicks(5);
    // Both entities carry the same WorldId, which ties the game player to its world record.
    const GameEntity* player = match.Server().game.Find<Indices::WorldId>(inWorld.Get<WorldId>().Value);
    ASSERT_TRUE(player);
    EXPECT_EQ(player->Get<TeamNameRef>().TeamName, "Owls");
    inWorld.Set<Destroyed>(true);
    match.RunTicks(2);
    EXPECT_FALSE(match.Server().game.Find<Indices::PlayerByUser>("ada"));
    EXPECT_EQ(match.Errors(), "");
}

// The user record names another faction and another name than the world entity does. The world is
// newer and must win, as a player put back into "fixers" could not stay in a team of "occult".
TEST(WorldPlayer, APlayerWhoHasChangedSidesElsewhereStaysInTheTeamThoughTheRecordHereIsOlder) {
    const Replaced options(CLIOptions::Current, {.MatchmakingDisabled = true});
    TestMatch match({ETarget::Server}, TestMatch::ConfigsOfGame());
    Contexts& server = match.Server();
    server.dB.ReplaceUnique<WorldInfos>({});
    // Players can be given a faction only once the factions exist in the match.
    ASSERT_TRUE(match.RunUntil([&] { return server.game.Is<Factions::FactionSpawned>(); }));
    WorldEntity &bob = server.world.CreateEntity(), &ada = server.world.CreateEntity();
    bob.Add<Users::UserRef>({"bob"});
    ada.Add<Users::UserRef>({"ada"});
    Api::User record;
    record.Id = "ada";
    record.DisplayName = "Ada";
    record.Faction = "fixers";
    DB::Upsert(server.dB, record);
    match.RunTicks(60);  // the record stays, because she is in the world
    // Bob goes first and gets five ticks, so the team already has a member from "occult" when Ada
    // arrives.
    for (WorldEntity* player : {&bob, &ada}) {
        player->Add<PlayerName>({"Adele"});
        player->Add<Factions::FactionNameRef>({"occult"});
        player->Add<TeamNameRef>({"Owls"});
        player->Set<Players::Player>(true);
        match.RunTicks(5);
    }
    const GameEntity* player = server.game.Find<Indices::PlayerByUser>("ada");
    ASSERT_TRUE(player);
    EXPECT_EQ(player->Get<Factions::FactionNameRef>().FactionName, "occult");
    EXPECT_EQ(player->Get<TeamNameRef>().TeamName, "Owls");
    EXPECT_EQ(player->Get<PlayerName>().Value, "Adele");
}

}
}
