/*
 * Checks how a player gets a faction, changes it and keeps it. A change starts as a client's
 * input, becomes a request to the database side and comes back to the player through the user's
 * record. The online tests wait for this whole circle, while the local ones write the record
 * themselves or stop at the request. One test also starts a world repeatedly from the same backup
 * with changing content.
 */
#include "data/world/Factions.h"

#include "backend/users/UserDBUtil.h"
#include "core/components/Components.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/world/Worlds.h"
#include "net/inputs/InputService.h"
#include "tests/TestEpisode.h"
#include "tests/TestOnline.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Factions {
namespace {

TEST(Factions, APlayerChangesSidesThroughItsRecord) {
    TestOnline online;
    Contexts& ann = online.AddPlayer("Ann");
    const auto player = [&] { return LocalPlayerOf(ann.game); };
    for (const char* name : {"occult", "fixers"}) WAIT(online, ann.game.Find<Indices::Faction>(name));
    WAIT(online, player());
    WAIT(online, player()->Has<FactionRef>());
    // Whichever side Ann starts on, the second round is a real change, because the first has left
    // her with the occult.
    for (const char* name : {"occult", "fixers"}) {
        const uint32_t faction = ann.game.Find<Indices::Faction>(name)->Get<Id>().Value;
        online.RunTicks(20);  // longer than the pause
        CreateInput<Inputs::ChangeFaction>(ann, {faction});
        // The player may be without a faction for a moment, hence the default instead of a plain
        // Get.
        WAIT(online, player()->GetOrDefault<FactionRef>().FactionId == faction);
        EXPECT_FALSE(player()->Is<NoFaction>());
    }
}

TEST(Factions, OnlyTheStaffJoinsAHiddenOne) {
    TestPlayers players;
    Contexts& server = players.Match.Server();
    GameEntity& occult = *server.game.Find<Indices::Faction>("occult");
    occult.Change<Faction>([](Faction& p_faction) { p_faction.Hidden = true; });
    // The refused case comes first, as a request from the allowed one could still be there and be
    // counted.
    for (const auto& [perms, requests] : {std::pair("Mod", 0u), {"Privileged", 1u}}) {
        auto record = *DB::UserDBUtil::Find(server.dB, "user0");
        record.Perms = perms;
        DB::Upsert(server.dB, record);
        CreateInput<Inputs::ChangeFaction>(players.Match.Client(), {IdOf(occult)});
        players.Match.RunTicks(20);  // longer than the pause that the input's contract asks for
        EXPECT_EQ(server.dBIO.GetGroup(AllOf<DB::SetFactionRequest>()).size(), requests) << perms;
    }
}

TEST(Factions, NobodyChangesSidesInAMatch) {
    const Replaced options(CLIOptions::Current, LocalWorld());
    TestPlayers players;
    Contexts& server = players.Match.Server();
    // Puts the player on the other side first. Otherwise the missing request could simply mean
    // that nothing had to change.
    SetFaction(server, "user0", "fixers");
    StartEpisode(players.Match);
    CreateInput<Inputs::ChangeFaction>(players.Match.Client(), {IdOf(*server.game.Find<Indices::Faction>("occult"))});
    players.Match.RunTicks(10);
    EXPECT_TRUE(server.dBIO.GetGroup(AllOf<DB::SetFactionRequest>()).empty());
}

TEST(Factions, ARecordWithoutOneLeavesThePlayerWithoutOne) {
    TestPlayers players;
    SetFaction(players.Match.Server(), "user0", "");
    players.Match.RunTicks(10);
    EXPECT_TRUE(players.OnClient().Is<NoFaction>());
    EXPECT_FALSE(players.OnClient().Has<FactionRef>());
}

TEST(Factions, ARestoredWorldHasThoseOfTodaysContent) {
    const TestFolder folder;
    const Replaced options(CLIOptions::Current,
                           StartOptions{.BackupPath = (folder / "world.json").string(), .OnlineBackup = false});
    WriteDeviceFile(*CLIOptions::BackupPath(), "");
    uint32_t id = 0;
    // The second faction leaves the content and returns, while the backup passes from one match to
    // the next. The first one has to keep its id throughout, as other saved data may refer to it.
    for (const std::vector<AssetReference>& clubs : {std::vector<AssetReference>{{"FactionFixers"}, {"FactionOccult"}},
                                                     {{"FactionFixers"}},
                                                     {{"FactionFixers"}, {"FactionOccult"}}}) {
        TestMatch match({ETarget::Server}, TestOnline::ConfigsWith<FactionsConfigComponent>(
                                               [&](auto& p_config) { p_config.Clubs = clubs; }));
        GameContext& game = match.Server().game;
        match.Server().dB.ReplaceUnique<Worlds::WorldInfos>({});
        ASSERT_TRUE(match.RunUntil([&] { return game.Is<FactionSpawned>(); }));
        match.RunTicks(2);
        EXPECT_EQ(game.GetGroup(AllOf<Faction>()).size(), clubs.size());
        GameEntity& fixers = *game.Find<Indices::Faction>("fixers");
        // The first round has no earlier id to compare with.
        if (id != 0) {
            EXPECT_EQ(IdOf(fixers), id);
        }
        id = IdOf(fixers);
        // Each round ends by blanking the color, so from the second round on it can only come from
        // the content and not from the backup.
        EXPECT_NE(fixers.Get<Faction>().Color, Color());
        fixers.Change<Faction>([](Faction& p_faction) { p_faction.Color = {}; });  // as in an earlier version
    }
}

TEST(Factions, AnOlderReadOfTheRecordDoesNotUndoAChange) {
    TestOnline online;
    online.AddPlayer("Ann");
    Contexts& server = online.Server();
    const std::string ann = online.IdOf("Ann");
    const auto record = [&] { return server.dB.Find<Indices::DBId>(ann); };
    WAIT(online, record());
    // The avatar's id is the last thing a read brings, so no first read is still under way when
    // the next one is held.
    WAIT(online, record()->Has<DB::UserAvatarId>());
    const auto side = [&] { return DB::UserDBUtil::Find(server.dB, ann)->Faction; };
    const std::string other = side() == "occult" ? "fixers" : "occult";

    // The read stops here: it has the user already, and waits for the avatar's id.
    const std::string lastStep = "avatar.v1.Avatars/GetManyIDsForUsers";
    online.Services.Hold(lastStep);
    const int calls = online.Services.CallsTo(lastStep);
    DB::UserDBUtil::GetUser(server.dBIO, ann);
    // One more call shows that the read has reached its last step and carries the old faction.
    WAIT(online, online.Services.CallsTo(lastStep) > calls);
    server.dBIO.CreateEntity().Add<DB::SetFactionRequest>({ann, other});
    WAIT(online, side() == other);
    // Taken away so that its return marks the end of the held read. With the old id in place, the
    // wait below would pass at once and the check would come too early.
    record()->Remove<DB::UserAvatarId>();
    online.Services.Heal();
    WAIT(online, record()->Has<DB::UserAvatarId>());
    EXPECT_EQ(side(), other);
}

}
}
