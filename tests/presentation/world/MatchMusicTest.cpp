/*
 * Follows the music of one match on a client, from silence before the start through calm pieces,
 * danger and finale to the result. The test changes the game state, lets ticks pass and asks by
 * sound name what is playing, so each step starts from the music that the step before left behind.
 * The zone and the cores are made in the client's own context, while the episode's timer and phase
 * are changed on the server and have to reach the client.
 */
#include "core/assets/AssetsExtensions.h"
#include "core/life/TimeHelpers.h"
#include "data/ai/Arena.h"
#include "data/audio/Sounds.h"
#include "data/combat/Health.h"
#include "data/realm/Zones.h"
#include "engine/Scene.h"
#include "engine/sound/AudioSource.h"
#include "tests/TestEpisode.h"

namespace Drovix::Episodes {
namespace {

// The first scene with an object of that name decides. A sound whose object is gone counts as not
// playing, so the waits for an end hold in either case.
bool Plays(const std::string& p_sound) {
    for (const auto& scene : Engine::Scene::All())
        if (const Engine::Object* object = scene->FindObject("EngineSound - " + p_sound))
            return object->Find<Engine::AudioSource>()->IsPlaying();
    return false;
}

TEST(MatchMusic, BelongsToWhatHappensInTheMatch) {
    constexpr int SECOND = 30;
    TestPlayers players;
    TestMatch& match = players.Match;
    GameContext& game = match.Client().game;
    GameEntity& zone = AddEntityTemplateInstance(game.CreateEntity(), AssetReference{"MatchMusicZone"});
    zone.Add<Zones::Zone>({{{-50, -50}, {50, -50}, {50, 50}, {-50, 50}}, {}, {2}, {0, 0}, 70});
    zone.Set<Audio::AudioZone>(true);
    match.RunTicks(SECOND);
    EXPECT_FALSE(Plays("MatchMusic")) << "the match hasn't begun";
    StartEpisode(match);
    EXPECT_TRUE(match.RunUntil([] { return Plays("MatchMusic"); }, SECOND));
    EXPECT_TRUE(match.RunUntil([] { return !Plays("MatchMusic"); }, 30 * SECOND));
    // With the wait for the next piece below, the pause may last from 25 to 65 seconds.
    match.RunTicks(25 * SECOND);
    for (const char* piece : {"MatchMusic", "MatchWalk1"})
        EXPECT_FALSE(Plays(piece)) << piece << ": there is silence between two pieces";
    EXPECT_TRUE(match.RunUntil([] { return Plays("MatchWalk1"); }, 40 * SECOND));

    GameEntity& core = game.CreateEntity();
    core.Set<Arena::Core>(true);
    core.Add<Arena::BuildingInDanger>({1u << 30});
    EXPECT_TRUE(match.RunUntil([] { return Plays("MatchDanger"); }, 3 * SECOND));
    EXPECT_TRUE(match.RunUntil([] { return !Plays("MatchWalk1"); }, 3 * SECOND));
    core.Set<Destroyed>(true);
    match.RunTicks(10 * SECOND);
    EXPECT_TRUE(Plays("MatchDanger")) << "it must not come and go with each shot";

    // A core at 40 of 100 health brings on the finale, though no BuildingInDanger is added to it.
    GameEntity& nearlyDown = game.CreateEntity();
    nearlyDown.Set<Arena::Core>(true);
    nearlyDown.Add<Combat::Damages::Health>({100});
    nearlyDown.Add<Combat::Damages::CurrentHealth>({40});
    EXPECT_TRUE(match.RunUntil([] { return Plays("MatchFinale"); }, 10 * SECOND));
    EXPECT_TRUE(match.RunUntil([] { return !Plays("MatchDanger"); }, 10 * SECOND));
    nearlyDown.Set<Destroyed>(true);
    EXPECT_TRUE(match.RunUntil([] { return !Plays("MatchFinale"); }, 4 * SECOND));

    GameEntity& episode = *match.Server().game.UniqueEntity<Episode>();
    // Both cores made here are destroyed by now, so it is the new timer that has to bring the
    // finale back.
    TimeHelpers::ReplaceTimer(episode, match.Server(), 60);
    EXPECT_TRUE(match.RunUntil([] { return Plays("MatchFinale"); }, 10 * SECOND));
    EXPECT_TRUE(match.RunUntil([] { return !Plays("MatchDanger"); }, 10 * SECOND));
    episode.Replace<Episode>({EPhase::Result});
    EXPECT_TRUE(match.RunUntil([] { return !Plays("MatchFinale"); }, 4 * SECOND));
    EXPECT_EQ(match.Errors(), "");
}

}
}
