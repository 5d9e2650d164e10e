/*
 * Tests places of interest and landmarks: how places draw a quality, what spawns in them, who
 * counts as being near, and what a team keeps of a landmark it has visited. The Places fixture
 * builds its scenes by hand, setting up the configuration before the places that draw from it, and
 * then lets the match settle or moves a player. The last test instead starts an episode and
 * compares its places and landmarks across the middle of the map.
 */
#include "core/assets/AssetsExtensions.h"
#include "data/realm/GameDesign.h"
#include "data/realm/PointOfInterest.h"
#include "data/realm/Tracking.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "tests/TestFight.h"

namespace Drovix {
namespace {

using namespace PointOfInterest;
using namespace Tracking;

struct Places : testing::Test, TestFight {
    GameContext& Game() { return Match.Server().game; }

    /// Adds a place with three spots of each kind.
    GameEntity& AddPlace(int32_t p_qualities, Vector3 p_place = {200, 0, 0}) {
        GameEntity& place = Game().CreateEntity();
        // The entity's id, written as text, also serves as its content id. The spawners below name
        // it, and this ties the spots to their place.
        const std::string id = std::to_string(IdOf(place));
        place.Add<GD::GdId>({id});
        place.Add<Transforms::Position>({p_place});
        place.Add<PoI>({{}, 10, static_cast<EPoIQualityMask>(p_qualities)});
        for (int i = 0; i < 3; ++i) {
            GameEntity& spot = Game().CreateEntity();
            spot.Add<Transforms::Position>({p_place + RIGHT * i});
            spot.Add<Transforms::Rotation>({Quaternion::IDENTITY});
            spot.Add<PoILootContainerSpawner>({id});
            spot.Add<PoIRobotSpawner>({id});
        }
        return place;
    }
    void UseQualities(std::vector<PoIQualitySettings> p_qualities) {
        Configure<PoIConfigComponent>(Match.Server(), [&](auto& p_config) { p_config.QualitySettings = p_qualities; });
    }
    size_t ErrorsWith(std::string_view p_text) {
        const std::string errors = Match.Errors();
        size_t count = 0;
        // Callers compare the count with 1 to show that an error is logged once and not again on
        // each tick.
        for (size_t at = 0; (at = errors.find(p_text, at)) != std::string::npos; ++at) ++count;
        return count;
    }
};

TEST_F(Places, QualitiesGoByTheirSharesAmongThoseThatHaveAChoice) {
    using enum EPoIQuality;
    UseQualities({{High, 25}, {Exceptionnal, 50}, {Average, 0}});
    // Four places have a choice: 25 percent of them is one High, 50 percent two Exceptionnal, and
    // the one left over becomes Average despite its share of 0. Mask 2 allows just High, which
    // makes the second one. Mask 8 is Micro, which has no settings, so that place draws nothing.
    for (const int32_t qualities : {7, 7, 7, 7, 2, 8}) AddPlace(qualities);
    Match.RunTicks(5);
    std::map<EPoIQuality, int> drawn;
    for (const GameEntity& place : Game().GetGroup(AllOf<PoIQuality>())) ++drawn[place.Get<PoIQuality>().Value];
    EXPECT_EQ(drawn, (std::map<EPoIQuality, int>{{Average, 1}, {High, 2}, {Exceptionnal, 2}}));
    EXPECT_EQ(ErrorsWith("Missing PoI config for quality Micro"), 1u);
}

TEST_F(Places, AreFilledForOneMatchAndKnowWhoIsInThem) {
    // Equal bounds and chances of 0 or 100 take the luck out of it: two epic containers, and three
    // melee robots of the second level, whose template is "Bat".
    UseQualities({{.LootContainersAmount = {2, 2},
                   .LootContainerSpawnChances = {{{Loots::ELootContainerRarity::Epic, 1}}},
                   .RobotAmount = {3, 3},
                   .MeleeRobotSpawnChance = 100,
                   .RobotLevelSpawnChance = {0, 100}}});
    Configure<PoIConfigComponent>(Match.Server(), [](auto& p_config) {
        p_config.MeleeRobotTemplatePerLevel = {{"Ball"}, {"Bat"}};
    });
    GameEntity& place = AddPlace(1, {-9.9f, 30, 0});
    Settle();
    std::map<std::string, int> spawned;
    for (const GameEntity& one : Game().Find<Indices::PoIRef>(IdOf(place)))
        ++spawned[*one.Get<Templates::EntityTemplateInstance>().Id];
    EXPECT_EQ(spawned, (std::map<std::string, int>{{"Bat", 3}, {"LootContainerEpic", 2}}));
    EXPECT_EQ(OnClient().Get<InPoIRange>().PoIId, IdOf(place));
    // The range of 10 is measured on the ground, since the place counted although it lies 30
    // higher. From x = 0.2 it is 10.1 away and no longer counts.
    Place(0, {0.2f, 0, 0});
    EXPECT_FALSE(OnClient().Has<InPoIRange>());

    // Without its user list the match ends, and the place must lose both its quality and what was
    // spawned for it.
    Game().DestroyUnique<Episodes::EpisodeUserList>();
    Await("the end", [&] { return !place.Has<PoIQuality>(); });
    EXPECT_TRUE(Game().Find<Indices::PoIRef>(IdOf(place)).empty());
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(Places, TooFewSpotsStayEmpty) {
    // Four robots are wanted and there are three spots: none is spawned, rather than three.
    UseQualities({{.RobotAmount = {4, 4}, .RobotLevelSpawnChance = {100}}});
    const GameEntity& place = AddPlace(1);
    Settle();
    EXPECT_TRUE(Game().Find<Indices::PoIRef>(IdOf(place)).empty());
    EXPECT_EQ(ErrorsWith("There is not enough Robot Spawners on PoI with GD id"), 1u);
}

TEST_F(Places, ALandmarkIsKnownToTheTeamThatCameNearUntilItLeaves) {
    GameEntity& landmark = Game().CreateEntity();
    landmark.Add<Transforms::Position>({{-30, 0, 0}});
    landmark.Add<WorldPoint>({.PinVisibilityDistances = {0, 40}});
    landmark.Add<IdentificationPoint>({.IdentificationDistance = 10, .UnidentificationDistance = 20});
    const auto seenBy = [&](int p_client) -> GameEntity& {
        return *Match.Client(p_client).game.Find<Indices::Id>(IdOf(landmark));
    };
    // Knowledge begins within 10 and ends beyond 20. The landmark at -30 is 11 away at first, then
    // 9, then 19, where it stays known, and at last 21.
    for (const auto& [x, isKnown] : {std::pair(-19.f, false), {-21, true}, {-11, true}, {-9, false}}) {
        Place(0, {x, 0, 0}, 270);
        EXPECT_EQ(seenBy(0).Is<IdentifiedByLocalTeam>(), isKnown) << x;
        EXPECT_FALSE(seenBy(1).Is<IdentifiedByLocalTeam>());
    }

    // Yaw 270 looks straight at the landmark. Turned 20 degrees off it is still in front but not
    // aimed at, while 5 degrees are close enough. From x = 11 it is 41 away, beyond the visibility
    // distance of 40.
    for (const auto& [x, yaw, isInFront, isAimedAt] : {std::tuple(0.f, 270.f, true, true),
                                                       {0, 250, true, false},
                                                       {0, 275, true, true},
                                                       {0, 90, false, false},
                                                       {11, 270, false, false}}) {
        Place(0, {x, 0, 0}, yaw);
        EXPECT_EQ(seenBy(0).Has<InFront>(), isInFront) << yaw;
        EXPECT_EQ(seenBy(0).Is<AimedAt>(), isAimedAt) << yaw;
    }

    // After coming within 9 the player stands 19 away, where a team that had not been nearer would
    // know nothing. So what vanishes below is the team's memory.
    for (const float x : {-21, -11}) Place(0, {x, 0, 0});
    EXPECT_TRUE(seenBy(0).Is<IdentifiedByLocalTeam>());
    Teams::TeamOf(Game(), OnServer(0))->Set<Destroyed>(true);
    Await("the end of the team", [&] { return !seenBy(0).Is<IdentifiedByLocalTeam>(); });
    landmark.Set<Destroyed>(true);
    Settle();
    EXPECT_EQ(Match.Errors(), "");
}

TEST(Valley, OffersBothFactionsTheSame) {
    TestEpisode episode;
    episode.Start();
    GameContext& game = episode.Server().game;
    const auto areMirrored = [](const GameEntity& p_one, const GameEntity& p_other) {
        // Twins lie opposite each other through the centre, such as (100, 120) and (220, 200);
        // height is ignored.
        const Vector3 middle = (PlaceOf(p_one) + PlaceOf(p_other)) / 2;
        return Distance(Vector2{middle.X, middle.Z}, {160, 160}) < 0.5f;
    };
    const auto places = game.GetGroup(AllOf<PoI>()), landmarks = game.GetGroup(AllOf<IdentificationPoint>());
    EXPECT_GE(places.size(), 6u);
    EXPECT_GE(landmarks.size(), 6u);
    for (const GameEntity& place : places) {
        int twins = 0;
        for (const GameEntity& other : places)
            twins += areMirrored(place, other) && place.Get<PoI>().Qualities == other.Get<PoI>().Qualities;
        for (const GameEntity& other : landmarks) twins += areMirrored(place, other);
        const bool isSmall = place.Get<PoI>().Qualities == EPoIQualityMask::Micro;  // no landmark, and one chest
        // A larger place needs a twin of the same quality and a landmark opposite.
        EXPECT_EQ(twins, isSmall ? 1 : 2) << *place.Get<GD::GdId>().Value;
        EXPECT_GE(game.Find<Indices::PoIRef>(IdOf(place)).size(), isSmall ? 1u : 3u);
    }
    EXPECT_EQ(episode.Match.Errors(), "");
}

}
}
