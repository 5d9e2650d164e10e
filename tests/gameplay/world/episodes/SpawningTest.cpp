/*
 * Checks where players are placed on arrival, for a match, after a knockout and on the way back to
 * their base. Commands and inputs take effect in later ticks, so each step is followed by a number
 * of ticks or by a wait for a condition. Many tests write health, times or phases straight into
 * the server's entities, which brings about a situation without playing up to it. Where a wave or
 * a short delay could disturb a test, the configuration moves it far away first.
 */
#include <set>

#include "core/life/TimeHelpers.h"
#include "data/ai/Arena.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/meta/Leveling.h"
#include "data/world/EpisodesConfig.h"
#include "gameplay/realm/RealmUtil.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "tests/TestEpisode.h"

namespace Drovix::Episodes::Spawning {
namespace {

using namespace Combat::Damages;

// LANE is about 48 from BASE and thus well outside the radius of 12 that IsInBase accepts.
constexpr Vector3 BASE{254, 14, 254}, LANE{220, 17, 220}, ENEMY_BASE{63, 16, 63};

// Moves the player by a teleport and leaves it 60 ticks, two seconds, to take effect.
void Walk(TestEpisode& p_episode, Vector3 p_place) {
    CreateCommand<Transforms::Teleport>(p_episode.Server(), {p_place}, IdOf(p_episode.OnServer()));
    p_episode.Match.RunTicks(60);
}
bool IsInBase(TestEpisode& p_episode) { return Distance(PlaceOf(p_episode.OnServer()), BASE) < 12; }

TEST(Spawning, FriendsWhoArriveTogetherStandBesideEachOther) {
    const std::vector<std::string> players(8, "fixers");
    TestEpisode episode(players);
    for (size_t a = 0; a < players.size(); ++a)
        for (size_t b = 0; b < a; ++b)
            EXPECT_GT(Distance(PlaceOf(episode.OnServer(a)), PlaceOf(episode.OnServer(b))), 1) << a << " and " << b;
}

TEST(Spawning, NobodyArrivesInsideSomebodyElseInAFullVillage) {
    TestEpisode episode;
    std::vector<GameEntity*> players;
    // Bare entities on the server are enough for the placement and spare the test 200 clients.
    for (int i = 0; i < 200; ++i) {
        players.push_back(&episode.Server().game.CreateEntity());
        players.back()->Set<Players::Player>(true);
        players.back()->Add<Players::PlayerName>({"player" + std::to_string(i)});
    }
    episode.Await("the village", [&] {
        return std::ranges::all_of(players, [](const GameEntity* p_player) { return p_player->Is<InHQ>(); });
    });
    int inside = 0;
    // Comparing the addresses counts each pair once and leaves out the player itself, whose
    // distance of 0 would count as a collision.
    for (const GameEntity* one : players)
        for (const GameEntity* other : players) inside += one < other && Distance(PlaceOf(*one), PlaceOf(*other)) < 1;
    EXPECT_EQ(inside, 0);
}

TEST(Spawning, APlayerIsSentToTheBaseOnceAndToTheVillageOnce) {
    TestEpisode episode;
    // Adds up the teleport commands seen at each check until the condition has held for more than
    // 15 checks in a row. A single lapse starts the count again, so a player who is sent off twice
    // doesn't pass as arrived in between.
    const auto countUntil = [&](const char* p_what, const std::function<bool(const GameEntity&)>& p_isSo) {
        size_t sent = 0;
        int ticksThere = 0;  // another journey would begin right after the arrival
        episode.Await(p_what, [&] {
            sent += episode.Server().commands.GetGroup(AllOf<Transforms::Teleport>()).size();
            ticksThere = p_isSo(episode.OnServer()) ? ticksThere + 1 : 0;
            return ticksThere > 15;
        });
        return sent;
    };
    episode.AwaitAll("team", [](const GameEntity& p_player) { return p_player.Has<Teams::TeamRef>(); });
    // The line holds teams, so the component goes to the team and not to the player.
    Teams::TeamOf(episode.Server().game, episode.OnServer())->Replace<InWaitingLine>({});
    episode.Match.RunTicks(1);
    CreateCommand<Matchmaking::Inputs::FlushWaitingLine>(episode.Server());
    EXPECT_EQ(countUntil("the match", HasArrived), 1u);
    CreateCommand<Matchmaking::Inputs::LeaveSession>(episode.Server(), {TestPlayers::NameOf(0)});
    EXPECT_EQ(countUntil("the way back", [](const GameEntity& p_player) { return p_player.Is<InHQ>(); }), 1u);
}

TEST(Spawning, TeamsSpreadOverThePointsOfTheirFaction) {
    TestEpisode episode({"fixers", "fixers", "fixers"});
    episode.Start();
    // A set drops duplicates, so a size of three means that no two of the players' teams share a
    // point.
    std::set<uint32_t> points;
    for (const int player : {0, 1, 2})
        points.insert(Teams::TeamOf(episode.Server().game, episode.OnServer(player))->Get<SpawnPointRef>().Id);
    EXPECT_EQ(points.size(), 3u);
}

TEST(Spawning, AKnockedOutPlayerRespawnsInTheBaseOnceItsTimeHasCome) {
    TestEpisode episode;
    Contexts& server = episode.Server();
    Configure<EpisodesConfigComponent>(server, [](auto& p_config) {
        p_config.RespawnBaseDuration = {150};
        p_config.GameTimeRespawnDurationRatio = 0.5f;
        p_config.LevelRespawnDurationRatio = 2;
    });
    episode.Start();
    Walk(episode, LANE);
    GameEntity& player = episode.OnServer();
    // Keeps the waves away while the player stands in the lane and waits.
    Configure<Arena::ArenaConfigComponent>(server, [](auto& p_config) { p_config.FirstWaveDelay = {1'000'000}; });
    // 8100 ticks at 30 a second are 4.5 minutes, of which the 4 full ones count. At level 3 the
    // wait is 5 + 3 * 6 = 23 seconds or 690 ticks. With the half minute it would be 24.5 seconds.
    server.game.UniqueEntity<Episode>()->Replace<Times::Timer>({TimeHelpers::Now(server) - 8100, {27000}});
    player.Replace<Leveling::PlayerExperience>({3, 0, 450});
    player.Replace<CurrentHealth>({0});
    ASSERT_TRUE(episode.Match.RunUntil([&] { return player.Has<RespawnTime>(); }));
    ASSERT_EQ(player.Get<RespawnTime>().Tick - TimeHelpers::Now(server), 690u) << "5 + (4 * 0.5 + 1) * (2 * 3) seconds";

    // The same holds for a player who has been away from the phone since the match began.
    player.Replace<KnockedOut>({0, TimeHelpers::Now(server) - 45'000});
    player.Replace<RespawnTime>({TimeHelpers::Now(server) + 2});
    // The first request is handled one tick before the time has come and leaves the health at 0.
    // The second is handled in the tick that is due and restores it in full.
    for (const bool isDue : {false, true}) {
        CreateCommand<Inputs::Respawn>(server, {}, IdOf(player));
        episode.Match.RunTicks(1);
        EXPECT_EQ(player.Get<CurrentHealth>().Value, isDue ? player.Get<Health>().Value : 0);
    }
    // The client learns of the removed components by a snapshot, so it gets some ticks before it
    // is asked.
    episode.Match.RunTicks(10);
    EXPECT_TRUE(IsInBase(episode));
    EXPECT_FALSE(episode.OnClient().Has<KnockedOut>());
    EXPECT_FALSE(episode.OnClient().Has<RespawnTime>());
}

TEST(Spawning, TheWayToTheBaseNeedsNoLoadingScreen) {
    TestEpisode episode;
    Contexts &server = episode.Server(), &client = episode.Match.Client();
    Configure<Arena::ArenaConfigComponent>(server, [](auto& p_config) { p_config.FirstWaveDelay = {1'000'000}; });
    episode.Start();
    GameEntity& player = episode.OnServer();
    // Taken while the player stands in the base. After the first walk, the current tile would be
    // another one.
    const GameEntity& base = *client.game.UniqueEntity<Realms::CurrentTile>();
    const auto isBaseLoaded = [&] { return Realms::RealmUtil::IsTileLoaded(base, client.game); };
    // A snapshot comes every three ticks. The player comes once in each of the three, from each of the two ways.
    for (const bool isKnockedOut : {true, false}) {
        for (const int tick : {0, 1, 2}) {
            Walk(episode, ENEMY_BASE);
            episode.Await("an unloaded base", [&] { return !isBaseLoaded(); });
            // Both ways begin with a return that is announced but not yet due: a knockout, or a
            // teleport at the last possible tick. The base has to load during this time, while the
            // player is still far away.
            if (isKnockedOut)
                player.Replace<CurrentHealth>({0});
            else
                player.Replace<TeleportingToSpawn>({UINT32_MAX, true});
            episode.Await("the base", isBaseLoaded);
            if (isKnockedOut) player.Replace<RespawnTime>({0});
            // Runs to the next multiple of three and then tick further. From 100 with tick 1,
            // these are 3 - 1 + 1 = 3 ticks, and 103 leaves the remainder 1.
            episode.Match.RunTicks(3 - TimeHelpers::Now(server) % 3 + tick);
            if (isKnockedOut)
                CreateCommand<Inputs::Respawn>(server, {}, IdOf(player));
            else
                player.Replace<TeleportingToSpawn>({0, true});
            // Looks after every single tick, as a loading screen of one tick would be gone at the
            // end.
            for (int i = 0; i < 15; ++i) {
                episode.Match.RunTicks(1);
                EXPECT_TRUE(Realms::RealmUtil::IsCurrentTileLoaded(client.game)) << i << " ticks after tick " << tick;
            }
            EXPECT_TRUE(IsInBase(episode));
        }
    }
}

TEST(Spawning, AskingToBeCarriedBackTakesTimeAndCanBeInterrupted) {
    TestEpisode episode;
    Contexts &server = episode.Server(), &client = episode.Match.Client();
    // The way takes 40 ticks. Each case interferes after 10 and looks 45 later, when an
    // undisturbed player would have arrived.
    Configure<Arena::ArenaConfigComponent>(server, [](auto& p_config) { p_config.TeleportDuration = {40}; });
    episode.Start();
    Walk(episode, LANE);
    const uint32_t id = IdOf(episode.OnServer());
    const struct {
        const char* Name;
        std::function<void()> Meanwhile;
        bool Arrives = false;
    } cases[] = {
        {"a second press", [&] { CreateInput<Inputs::TeleportToSpawn>(client); }},
        {"a step",
         [&] {
             CreateInput<Controls::JoystickPosition>(client, {{0, 1}});
         }},
        {"a hit", [&] { CreateCommand<Damage>(server, {.TargetId = id, .Value = 1}); }},
        {"a jump of the clock",
         [&] {
             episode.OnServer().Replace<TeleportingToSpawn>({1, true});
         },
         true},
    };
    for (const auto& [name, meanwhile, arrives] : cases) {
        CreateInput<Inputs::TeleportToSpawn>(client);
        episode.Match.RunTicks(2);
        ASSERT_TRUE(episode.OnClient().Has<TeleportingToSpawn>()) << name << ": the button answers at once";
        episode.Match.RunTicks(8);
        meanwhile();
        episode.Match.RunTicks(45);
        EXPECT_EQ(IsInBase(episode), arrives) << name;
    }
}

TEST(Spawning, OnlyPlayersWhomTheMatchHasTakenToTheirBaseMayAskToBeCarriedBack) {
    TestEpisode episode;
    // Looks at the server's entity, since the server has to accept what the client asks for.
    const auto mayAsk = [&] {
        CreateInput<Inputs::TeleportToSpawn>(episode.Match.Client());
        episode.Match.RunTicks(15);
        return episode.OnServer().Has<TeleportingToSpawn>();
    };
    episode.AwaitAll("teams", [](const GameEntity& p_player) { return p_player.Has<Teams::TeamRef>(); });
    EXPECT_FALSE(mayAsk()) << "the match would leave the player in the village";
    episode.Start();
    episode.OnServer().Add<Players::InFTUe>({Players::EFTUeStep::AvatarCreation});
    EXPECT_FALSE(mayAsk()) << "nobody would see the new player";
    episode.OnServer().Remove<Players::InFTUe>();
    EXPECT_TRUE(mayAsk());
}

TEST(Spawning, TheEndOfTheMatchEndsTheWayBack) {
    TestEpisode episode;
    Contexts& server = episode.Server();
    // Far too long to end by itself, so if the component is gone below, the end of the match has
    // removed it.
    Configure<Arena::ArenaConfigComponent>(server, [](auto& p_config) { p_config.TeleportDuration = {100'000}; });
    episode.Start();
    CreateInput<Inputs::TeleportToSpawn>(episode.Match.Client());
    episode.Await("the way back", [&] { return episode.OnServer().Has<TeleportingToSpawn>(); });
    const auto cores = server.game.GetGroup(AllOf<Arena::Core, CurrentHealth>());
    episode.Await("the cores", [&] { return cores.size() == 2; });    // their template comes from another thread
    for (GameEntity& core : cores) core.Replace<CurrentHealth>({0});  // also when both fall in the same tick
    episode.Await("the end", [&] { return episode.OnServer().Has<EpisodeGameOver>(); });
    EXPECT_FALSE(episode.OnServer().Has<TeleportingToSpawn>());
}

}
}
