/*
 * Plays matches with a server and its clients in one process and checks how they begin, who wins,
 * what is paid and how the players get back to the hub. TestEpisode is given a faction for each
 * player, and a player's index means the same one on the server and on the clients. Tests force an
 * outcome on the server, by a core's health or the match timer, and then wait for the components
 * that tell of it. The waiting is needed because the server reacts over several ticks and the
 * clients learn of it later.
 */
#include <set>

#include "data/ai/Arena.h"
#include "data/backend/Requests.h"
#include "data/backend/Rewards.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/combat/Revive.h"
#include "data/combat/Weapons.h"
#include "data/meta/Leveling.h"
#include "data/realm/Zones.h"
#include "data/telemetry/Reports.h"
#include "data/world/EpisodesConfig.h"
#include "gameplay/combat/CombatUtility.h"
#include "tests/TestEpisode.h"

namespace Drovix::Episodes {
namespace {

using namespace Combat::Damages;

// The index of cores is keyed by the id of the faction's entity, so the name is resolved first.
// The faction must exist, as its entity is dereferenced; a core that isn't there gives null.
GameEntity* CoreOf(GameContext& p_game, const char* p_faction) {
    return p_game.Find<Indices::Core>(IdOf(*p_game.Find<Indices::Faction>(p_faction)));
}

// The core may appear only some time after the start, so it is looked up anew at each use and must
// be alive before its health is taken. On return, the players have their verdict.
void DestroyCore(TestEpisode& p_episode, const char* p_faction) {
    const auto core = [&] { return CoreOf(p_episode.Server().game, p_faction); };
    p_episode.Await("the core", [&] { return core() && core()->Is<Alive>(); });
    core()->Replace<CurrentHealth>({0});
    p_episode.AwaitAll("the verdict", [](const GameEntity& p_player) { return p_player.Has<EpisodeGameOver>(); });
}

// All four marks are checked because a player could already be in the hub and still carry the
// results or the verdict of the match.
bool IsBackInHub(const GameEntity& p_player) {
    return p_player.Is<InHQ>() && !p_player.Is<InExploration>() && !p_player.Has<EpisodeResults>() &&
           !p_player.Has<EpisodeGameOver>();
}

TEST(Episode, EachFactionArrivesOnceInItsBaseAndStandsThere) {
    TestEpisode episode({"occult", "fixers"});
    episode.Start();
    EXPECT_EQ(episode.Phase(), EPhase::Exploration);
    // The place is taken on the server right after the start and compared with the client's after
    // 60 ticks. A second arrival or a fall through the ground would show as a distance.
    const Vector3 arrival = PlaceOf(episode.OnServer(0));
    episode.Match.RunTicks(60);
    EXPECT_LT(Distance(PlaceOf(episode.OnClient(0)), arrival), 0.3f);
    // The two bases are 188 apart on each of two axes, so a radius of 12 can't mistake one for the
    // other.
    EXPECT_LT(Distance(PlaceOf(episode.OnClient(0)), {66, 14, 66}), 12);
    EXPECT_LT(Distance(PlaceOf(episode.OnClient(1)), {254, 14, 254}), 12);
    EXPECT_EQ(episode.Match.Errors(), "");
}

TEST(Episode, WhatHandsHeldInTheHubStaysBehind) {
    using namespace Holdables;
    TestEpisode episode({"fixers", "fixers"});
    GameContext& game = episode.Server().game;
    const auto held = [&](int p_player) { return HoldableUtil::GetHeldItem(game, episode.OnServer(p_player)); };
    GameEntity& ball = *game.GetGroup(AllOf<Pickables::Pickable, Holdable>()).Single();
    // The ball is put right above the second player, so that it is within reach when the client
    // asks to grab it.
    ball.Replace<Transforms::Position>({PlaceOf(episode.OnServer(1)) + UP});
    CreateInput<Holdables::Inputs::GrabHoldableTool>(episode.Match.Client(0), {"HoldableMap"});
    CreateInput<Holdables::Inputs::GrabHoldable>(episode.Match.Client(1), {IdOf(ball)});
    episode.Await("the map", [&] { return held(0); });
    episode.Await("the ball", [&] { return held(1) == &ball; });
    // Taken while the ball is still in the hand. If it went along to the base, it would end up far
    // from here; 15 leaves room for it to drop and roll.
    const Vector3 place = PlaceOf(ball);
    episode.Start();
    episode.AwaitAll("weapons",
                     [](const GameEntity& p_player) { return p_player.Has<Combat::Weapon::CurrentWeapon>(); });
    EXPECT_LT(Distance(PlaceOf(ball), place), 15);
}

TEST(Episode, TheFactionWhoseCoreStandsAloneWinsAndIsPaidOnce) {
    TestEpisode episode({"occult", "fixers"});
    Contexts& server = episode.Server();
    // These numbers decide the points below. The loser gets 4 * 10 + 2 * 5 + 1 * 3 = 53, and the
    // winner (53 + 50) * 1.5 = 154.5, cut to 154.
    Configure<EpisodesConfigComponent>(server, [](auto& p_config) { p_config.Results = {10, 5, 3, 50, 1.5f}; });
    episode.Start();
    for (const int player : {0, 1}) {
        episode.OnServer(player).Replace<Leveling::PlayerExperience>({4, 0, 550});
        episode.OnServer(player).Replace<Victims>({2});
        episode.OnServer(player).Replace<Combat::Revive::RevivedCount>({1});
    }
    DestroyCore(episode, "fixers");
    EXPECT_EQ(episode.Phase(), EPhase::Result);
    // The group follows the requests that exist, so the same variable can show later that opening
    // the results has added none.
    const auto payments = server.dBIO.GetGroup(AllOf<DB::Bank::WalletOperationRequest>());
    EXPECT_EQ(payments.size(), 2u) << "the host may end the server before anybody opens the results";

    for (const int player : {0, 1}) {
        // The score was settled with the verdict. If this third victim counted, the loser would
        // have 58 points and the winner 162.
        episode.OnServer(player).Replace<Victims>({3});  // by a shot that was still in the air
        // Quitting before the results have been opened must not keep the players from opening them
        // afterwards.
        CreateCommand<Inputs::QuitEpisodeResults>(server, {}, IdOf(episode.OnServer(player)));
    }
    episode.Match.RunTicks(1);
    // The first player asks twice, which must not pay twice.
    for (const int player : {0, 0, 1}) CreateInput<Inputs::OpenEpisodeResults>(episode.Match.Client(player));
    episode.AwaitAll("results", [](const GameEntity& p_player) { return p_player.Has<EpisodeResults>(); });
    EXPECT_EQ(episode.OnClient(0).Get<EpisodeResults>().TotalPoints, 154);
    EXPECT_EQ(episode.OnClient(1).Get<EpisodeResults>().TotalPoints, 53);
    EXPECT_EQ(payments.size(), 2u);

    CreateInput<Inputs::QuitEpisodeResults>(episode.Match.Client(0));
    episode.Await("the first to be back", [&] { return IsBackInHub(episode.OnClient(0)); });
    // The result phase lasts until the last player has left, so the first to go must not end it
    // for the other.
    EXPECT_EQ(episode.Phase(), EPhase::Result);
    CreateInput<Inputs::QuitEpisodeResults>(episode.Match.Client(1));
    episode.AwaitAll("the hub", IsBackInHub);
    EXPECT_EQ(episode.Phase(), EPhase::None);
    EXPECT_EQ(episode.Match.Errors(), "");
}

TEST(Episode, WhenTimeRunsOutNobodyWinsAndNoNewMatchStartsByItself) {
    TestEpisode episode({"occult", "fixers"});
    Configure<EpisodesConfigComponent>(episode.Server(), [](auto& p_config) {
        // The last entry would run for 9000, far longer than this test waits. The session must
        // therefore stop when it reaches that entry, not when the entry's time is over.
        p_config.PhaseConfigs = {{EPhase::Exploration, {90}}, {EPhase::Result, {30}}, {EPhase::Result, {9000}}};
    });
    episode.Start();
    episode.AwaitAll("defeat", [](const GameEntity& p_player) {
        return p_player.Has<EpisodeGameOver>() && !p_player.Get<EpisodeGameOver>().Victory;
    });
    // Enough for the result phase of 30 to pass without anyone quitting, after which the players
    // must have been sent home.
    episode.Match.RunTicks(60);
    EXPECT_TRUE(episode.Match.Log.Contains("Stop game session (Reason: Last phase reached)"));
    EXPECT_EQ(episode.Phase(), EPhase::None);
    EXPECT_TRUE(IsBackInHub(episode.OnClient(0)));
    EXPECT_TRUE(IsBackInHub(episode.OnClient(1)));
}

TEST(Episode, ACoreThatFallsJustBeforeTheTimeRunsOutDecidesTheMatch) {
    TestEpisode episode({"occult", "fixers"});
    episode.Start();
    const auto core = [&] { return CoreOf(episode.Server().game, "fixers"); };
    episode.Await("the core", [&] { return core() && core()->Is<Alive>(); });
    core()->Replace<CurrentHealth>({0});
    // The server gets a few ticks to notice the fall, but not enough to be done with the core.
    episode.Match.RunTicks(5);
    GameEntity& match = *episode.Server().game.UniqueEntity<Episode>();
    // The start stays and the length becomes 1, so the time of the match has already run out.
    match.Replace<Times::Timer>({match.Get<Times::Timer>().StartTick, {1}});
    episode.AwaitAll("the verdict", [](const GameEntity& p_player) { return p_player.Has<EpisodeGameOver>(); });
    // The fallen core is still there at the verdict, so time has ended the match before the core
    // was gone. The verdict must count it as fallen all the same.
    EXPECT_TRUE(core());
    EXPECT_TRUE(episode.OnServer(0).Get<EpisodeGameOver>().Victory);
    EXPECT_FALSE(episode.OnServer(1).Get<EpisodeGameOver>().Victory);
}

TEST(Episode, AMatchAlsoEndsWhenBothCoresFallAtOnce) {
    TestEpisode episode({"occult", "fixers"});
    episode.Start();
    GameContext& game = episode.Server().game;
    // Both cores must be alive before either is touched. They then lose their health without a
    // tick in between, so neither falls first.
    for (const char* faction : {"occult", "fixers"})
        episode.Await("the core", [&] { return CoreOf(game, faction) && CoreOf(game, faction)->Is<Alive>(); });
    for (const char* faction : {"occult", "fixers"}) CoreOf(game, faction)->Replace<CurrentHealth>({0});
    episode.AwaitAll("the verdict", [](const GameEntity& p_player) { return p_player.Has<EpisodeGameOver>(); });
    // Exactly one side must win. Which one is left open, but a draw or a match without an end is
    // not allowed.
    EXPECT_NE(episode.OnServer(0).Get<EpisodeGameOver>().Victory, episode.OnServer(1).Get<EpisodeGameOver>().Victory);
}

TEST(Episode, APlayerWhoDiesHasLostWhileTheMatchGoesOn) {
    TestPlayers players(2);
    StartEpisode(players.Match);
    // A knocked out player can still be revived for this time. After 20 of the 30 ticks there must
    // be no verdict yet; it comes only when the time is over.
    players.OnServer(0).Replace<KnockOutDuration>({{30}});
    players.OnServer(0).Replace<CurrentHealth>({0});
    players.Match.RunTicks(20);
    EXPECT_FALSE(players.OnClient(0).Has<EpisodeGameOver>());
    ASSERT_TRUE(players.Match.RunUntil([&] { return players.OnClient(0).Has<EpisodeGameOver>(); }));
    EXPECT_FALSE(players.OnClient(0).Get<EpisodeGameOver>().Victory);
    EXPECT_FALSE(players.OnServer(1).Has<EpisodeGameOver>());
}

TEST(Episode, ItsOpeningIsNotForWhoComesBackAfterItsEnd) {
    TestPlayers players;
    StartEpisode(players.Match);
    // Without its list of users the match is over. The flag set below is then a leftover, which
    // the server has to clear within a tick and without playing the opening.
    players.Match.Server().game.DestroyUnique<EpisodeUserList>();
    players.Match.RunTicks(5);
    players.OnServer().Set<InExploration>(true);  // as in the backup of a world whose servers have ended
    players.Match.RunTicks(1);
    EXPECT_FALSE(players.OnServer().Is<InExploration>());
    EXPECT_FALSE(players.OnServer().Is<Cinematics::StartSessionCinematicPlayed>());
}

TEST(Episode, TwoMatchesInARowLeaveNoEntityOfTheFirst) {
    TestEpisode episode({"occult", "fixers"}, 4);
    GameContext& server = episode.Server().game;
    // The exceptions may be new after a match: players keep their weapons, and enter the zone of the hub again. Nobody
    // pays the rewards here.
    constexpr auto TRANSIENT = AllOf<Id>()
                                   .NoneOf<Reporting::MemoryInfo, Holdables::HoldableToolOwner, Zones::EntityInZone,
                                           WaitingLine, DB::UnpaidReward>();
    // The hub gets time to settle, so that its own entities are all in the list of those that may
    // remain.
    episode.Match.RunTicks(60);
    std::set<uint32_t> lasting;
    for (Contexts* role : {&episode.Server(), &episode.Match.Client()})
        for (const GameEntity& entity : role->game.GetGroup(TRANSIENT)) lasting.insert(IdOf(entity));

    // Each faction loses once, and the second round is held against the same list, so leftovers of
    // either match are found.
    for (const char* loser : {"occult", "fixers"}) {
        episode.Start();
        // Minions and some time to act make sure that the match has created entities which it must
        // clean up.
        episode.Await("a wave", [&] { return !server.GetGroup(AllOf<Arena::Minion>()).empty(); });
        episode.Match.RunTicks(60);
        DestroyCore(episode, loser);
        // Stops the session from the server, so that nobody has to open and quit the results.
        CreateCommand<Inputs::StopGameSession>(episode.Server());
        episode.AwaitAll("the hub", IsBackInHub);
        episode.Match.RunTicks(150);
        // Both the server and a client are checked, since an entity could be gone on one side and
        // remain on the other. A new entity has an id that isn't in the list, and the message
        // shows what it is.
        for (Contexts* role : {&episode.Server(), &episode.Match.Client()})
            for (const GameEntity& entity : role->game.GetGroup(TRANSIENT))
                EXPECT_TRUE(lasting.contains(IdOf(entity))) << entity.ToText();
    }
    EXPECT_EQ(episode.Match.Errors(), "");
}

}
}
