/*
 * Puts logged-in players through falls, bans, cinematics and lost connections, and checks what the
 * server does with them and what the clients get to see. The fixture builds on TestPlayers, whose
 * constructor logs in user0 and user1 and lets them settle at x = 0 and x = 10, so a test begins
 * with both on the ground. A test then changes the server's state or sends input, runs ticks so
 * that the change can take effect, and reads the player again from the server or a client.
 * RestoredPlayers uses a TestOnline instead, because it has to hold back a backend service.
 */
#include "core/components/TimeComponents.h"
#include "data/backend/Whitelist.h"
#include "data/cinematics/Cinematics.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "data/world/Factions.h"
#include "data/world/Moderation.h"
#include "data/world/Spawning.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "net/inputs/NetworkPeerResolver.h"
#include "tests/TestOnline.h"
#include "tests/gameplay/body/TestPlayers.h"
#include "tests/net/TestInputs.h"

namespace Drovix::Players {
namespace {

using Networking::Snapshots::Authority;

class PlayersTest : public testing::Test, public TestPlayers {
protected:
    PlayersTest() : TestPlayers(2) {}
    // Cuts off the first client and returns once its player has a despawn timer. The client's id
    // is read first, because the player loses its NetworkClientRef on the way. A failed ASSERT in
    // here leaves just this helper, not the test that called it.
    void Drop() {
        const uint16_t client = OnServer().Get<Networking::NetworkClientRef>().Id;
        Match.Disconnect();
        ASSERT_TRUE(Match.RunUntil(
            [&] { return !Match.Server().State<Networking::NetworkPeerResolver>().TryResolveClient(client); }));
        EXPECT_FALSE(OnServer().Has<Networking::NetworkClientRef>()) << "nobody may speak to it in that tick";
        ASSERT_TRUE(Match.RunUntil([&] { return OnServer().Has<PlayerDespawnTimer>(); }));
    }
};

TEST_F(PlayersTest, EachClientSimulatesItsOwnPlayerAndSeesTheOther) {
    EXPECT_TRUE(OnClient(1).Is<LocalPlayer>());
    EXPECT_TRUE(OnClient(1).Is<Authority>());
    const GameEntity& other = *Find(Match.Client(1), 0);
    EXPECT_FALSE(other.Is<LocalPlayer>());
    EXPECT_FALSE(other.Is<Authority>());
    EXPECT_EQ(other.Get<PlayerName>().Value, "user0");
    const GameEntity* faction = Match.Client(1).game.Find<Indices::Id>(other.Get<Factions::FactionRef>().FactionId);
    EXPECT_EQ(faction->Get<Factions::Faction>().Name, "fixers");
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(PlayersTest, APlayerWhoFallsThroughTheGroundIsBackWhereItStood) {
    // Thirty ticks of full stick bring the player to z = 5, and the 15 ticks after them let it
    // come to rest before its place is taken as the footing.
    Steer({0, 1}, 30);
    Match.RunTicks(15);
    const Vector3 footing = PlaceOf(OnServer());
    for (int i = 0; i < 3; ++i) {
        // In the first round there is nothing below the ground. Later the top of the box lies at y
        // = -3, so a player set to y = -2 could land there, and must still come back up.
        OnServer().Replace<Transforms::Position>({footing - UP * 2});
        Match.RunTicks(60);
        EXPECT_LT(Distance(PlaceOf(OnServer()), footing), 0.01f);
        EXPECT_LT(Distance(PlaceOf(OnClient()), footing), 0.01f);
        // From now on, there is something below the ground on which one can stand.
        if (i == 0) AddBox({0, -4, 0}, {20, 2, 20});
    }
    const std::string errors = Match.Errors();
    // Three falls leave a single line in the log.
    EXPECT_EQ(std::ranges::count(errors, '\n'), 1) << errors;
    EXPECT_NE(errors.find("0.00, 5.00): a player fell"), std::string::npos) << errors;
}

TEST_F(PlayersTest, APlayerWhoFallsOffTheEdgeOfTheWorldIsBackOnFirmGround) {
    constexpr float EDGE = 1000;
    // The ground has 50 squares of 20 on either side of the origin, so it ends at x = 1000. The
    // ledge lies 0.2 beyond that, and the last place is beyond it and already below the surface.
    const Vector3 footing{EDGE - 1, 0, 0}, ledge{EDGE + 0.2f, 0.1f, 0}, beside{EDGE + 1, -1, 0};
    for (const Vector3 place : {footing, ledge, beside}) {
        CreateCommand<Transforms::Teleport>(Match.Server(), {place}, IdOf(OnServer()));
        Match.RunTicks(30);
        EXPECT_TRUE(OnServer().Is<Controls::PlayerControllerGrounded>());
    }
    // The player returns to x = 999 and not to 1000.2: a place past the edge must not be
    // remembered as footing, even though the player counted as grounded after that teleport.
    EXPECT_LT(Distance(PlaceOf(OnServer()), footing), 0.01f);
    EXPECT_NE(Match.Errors().find("a player fell"), std::string::npos);
}

TEST_F(PlayersTest, APlayerWhoFallsRightAfterATeleportIsBackAtItsGoal) {
    CreateCommand<Transforms::Teleport>(Match.Server(), {{100, 1, 0}}, IdOf(OnServer()));
    // Three ticks are enough to arrive but not to land from a height of 1. So the player has not
    // yet stood at the new place when it is pushed below the ground, and must not be sent back to
    // x = 0.
    Match.RunTicks(3);
    ASSERT_NEAR(PlaceOf(OnServer()).X, 100, 0.01f);
    ASSERT_FALSE(OnServer().Is<Controls::PlayerControllerGrounded>());
    OnServer().Replace<Transforms::Position>({{100, -2, 0}});
    Match.RunTicks(60);
    EXPECT_LT(Distance(PlaceOf(OnServer()), {100, 0, 0}), 0.01f);
}

TEST_F(PlayersTest, TheStageOfACinematicIsNoFooting) {
    // Player 1 is used because it stands at x = 10. A cinematic takes its player to the origin,
    // where player 0 stands anyway, so with that one the two places could not be told apart.
    GameEntity& player = OnServer(1);
    const Vector3 footing = PlaceOf(player);
    GameEntity& cinematic = Match.Server().game.CreateEntity();
    cinematic.Add<Cinematics::Cinematic>({});
    player.Add<Cinematics::CinematicRef>({IdOf(cinematic)});
    Match.RunTicks(30);
    ASSERT_LT(PlaceOf(player).Length(), 0.01f);
    player.Remove<Cinematics::CinematicRef>();
    player.Replace<Transforms::Position>({footing - UP * 2});
    Match.RunTicks(60);
    EXPECT_LT(Distance(PlaceOf(player), footing), 0.01f);
}

TEST_F(PlayersTest, APardonedPlayerIsNotPutBackToThePlaceOfTheBan) {
    DBContext& cache = Match.Server().dB;
    cache.ReplaceUnique<Moderation::BannedUsers>({{{OnServer().Get<Users::UserRef>().UserID}}});
    Match.RunTicks(30);
    ASSERT_TRUE(OnServer().Is<Moderation::Banned>());
    ASSERT_LT(PlaceOf(OnServer()).Length(), 0.01f);
    cache.ReplaceUnique<Moderation::BannedUsers>({});
    // Most worlds have no floor there.
    OnServer().Replace<Transforms::Position>({-UP * 2});
    Match.RunTicks(30);
    // It goes on falling from -2: neither the place of the ban nor the footing from before it is
    // used to bring the player back.
    EXPECT_LT(PlaceOf(OnServer()).Y, -2);
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(PlayersTest, ATapOnADeadLineCountsOnceThePlayerIsBack) {
    using Episodes::Spawning::Inputs::ToggleWantToPlay;
    // Listens from before the tap, so that a tap heard early would be counted as well as one heard
    // after the return.
    const Networking::Heard<ToggleWantToPlay> taps(Match.Server());
    Match.Wires.Farther[Match.Client().network.Unique<Networking::NetworkPeer>().Peer->Id()] = 1e6;
    Match.RunTicks(30);
    CreateInput<ToggleWantToPlay>(Match.Client());
    Match.RunTicks(30);
    Drop();
    ASSERT_TRUE(Match.RunUntil([&] { return Match.Connection(); }));
    LogIn(0);
    Match.RunTicks(30);
    EXPECT_EQ(taps.Lines.size(), 1u);
}

TEST_F(PlayersTest, APlayerWhoComesBackInTimeFindsItsPlayer) {
    const uint32_t id = IdOf(OnServer());
    Steer({0, 1}, 30);
    Match.RunTicks(15);
    Drop();
    // The timer's id has to be read now, as the player should no longer be waiting for despawn
    // once it is back.
    const uint32_t timer = OnServer().Get<PlayerDespawnTimer>().TimerId;
    ASSERT_TRUE(Match.RunUntil([&] { return Match.Connection(); }));
    LogIn(0);
    Match.RunTicks(30);
    EXPECT_EQ(IdOf(OnClient()), id);
    EXPECT_FALSE(OnServer().Has<PlayerDisconnected>());
    EXPECT_FALSE(Match.Server().game.Find<Indices::Id>(timer));
    Steer({0, 1}, 30);
    Match.RunTicks(15);
    // Five units from before the drop and five from after it: the player has kept its place and
    // obeys its client again.
    EXPECT_NEAR(PlaceOf(OnServer()).Z, 10, 0.01f);
}

TEST_F(PlayersTest, APlayerWhoStaysAwayIsDespawnedAfterTheSameTimeWhateverTheClockOfTheLastServer) {
    Match.RunTicks(60);
    const uint32_t id = IdOf(OnServer());
    OnServer().Add<InFTUe>({});
    // The match has run more than 90 ticks by now, so a countdown that started at 1 would be over
    // long before the 299 ticks below. The player has to last about 300 ticks from here.
    OnServer().Add<PlayerDisconnected>({1});
    Match.Connection()->Remove<Users::UniqueUserRef>();
    Match.RunTicks(299);
    EXPECT_TRUE(Find(Match.Server(), 0));
    Match.RunTicks(2);
    EXPECT_FALSE(Find(Match.Server(), 0));
    EXPECT_FALSE(Match.Server().game.Find<Indices::PlayerHead>(id));
}

TEST(RestoredPlayers, AreNotJudgedBeforeTheWhitelistHasCome) {
    TestOnline online;
    // The hold must be in place before the server is added, or the whitelist could arrive before
    // the restored player is there.
    online.Services.Hold("world.v1.Whitelists/Watch");
    Contexts& server = online.AddServer("second");
    GameEntity& player = server.game.CreateEntity();
    player.Add<Users::UserRef>({"ann"});
    player.Set<Player>(true);
    online.RunTicks(30);
    ASSERT_TRUE(server.game.Find<Indices::PlayerByUser>("ann"));
    online.Services.Heal();
    WAIT(online, !server.game.Find<Indices::PlayerByUser>("ann"));
}

TEST_F(PlayersTest, InItsOwnCinematicOthersDontSeeIt) {
    GameEntity& cinematic = Match.Server().game.CreateEntity();
    cinematic.Add<Cinematics::Cinematic>({});
    OnServer().Add<Cinematics::CinematicRef>({IdOf(cinematic)});
    Match.RunTicks(10);
    EXPECT_TRUE(Find(Match.Client(0), 0));
    EXPECT_FALSE(Find(Match.Client(1), 0));
    OnServer().Remove<Cinematics::CinematicRef>();
    Match.RunTicks(10);
    EXPECT_TRUE(Find(Match.Client(1), 0));
}

TEST_F(PlayersTest, PlayersOfOtherServersAreListed) {
    // An entity in the server's world context stands in for a player whom another server has
    // published; it has no counterpart in this server's game.
    WorldEntity& far = Match.Server().world.CreateEntity();
    far.Set<Player>(true);
    far.Add<Users::UserRef>({"far"});
    far.Add<PlayerName>({"Far"});
    far.Add<Factions::FactionNameRef>({"occult"});
    far.Add<Teams::TeamNameRef>({"Owls"});
    // Looks the entry up anew at each call, since it does not exist at first and is gone again at
    // the end.
    const auto info = [&] { return Match.Client().game.Find<Indices::PlayerInfoUserId>("far"); };
    Match.RunTicks(10);
    ASSERT_TRUE(info());
    EXPECT_FALSE(info()->Get<PlayerInfo>().IsOnSamePlayground);
    far.Replace<Teams::TeamNameRef>({"Foxes"});
    Match.RunTicks(10);
    EXPECT_EQ(info()->Get<PlayerInfo>().TeamName, "Foxes");
    Match.Server().world.Destroy(far);
    Match.RunTicks(10);
    EXPECT_FALSE(info());
}

TEST_F(PlayersTest, TheListTellsWhoHasLeftOrIsMuted) {
    WorldEntity& shared = *Match.Server().world.Find<Indices::WorldPlayerByUser>("user1");
    // Runs ten ticks before it reads, so that a change made just before the call has reached the
    // client. It returns a copy, which later ticks cannot alter.
    const auto info = [&] {
        Match.RunTicks(10);
        return Match.Client().game.Find<Indices::PlayerInfoUserId>("user1")->Get<PlayerInfo>();
    };
    EXPECT_TRUE(info().IsOnSamePlayground);
    shared.Add<PlayerDisconnected>({});
    EXPECT_FALSE(info().IsOnSamePlayground);
    shared.Remove<PlayerDisconnected>();
    EXPECT_TRUE(info().IsOnSamePlayground);
    shared.Set<Moderation::ForceMuted>(true);
    EXPECT_TRUE(info().IsForceMuted);
    const DB::WhitelistUsers allowed = Match.Server().dB.Unique<DB::WhitelistUsers>();
    // UserIds is reached through a pointer, so the set can be changed although the copy is const.
    // ReplaceUnique then puts the component in place again, so that the change is noticed.
    allowed.UserIds->erase("user1");
    Match.Server().dB.ReplaceUnique(allowed);
    EXPECT_FALSE(info().IsOnSamePlayground);
}

}
}
