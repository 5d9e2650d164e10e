/*
 * Loads the realm's content into matches and checks that it can be played: closed ground and
 * walls, ways between the places, and spots that can be reached. Other tests restart a match from
 * its backup, follow a player from the hub into the valley, let an admin teleport, and measure
 * progress in zones. Scenes and the navigation mesh arrive only after some time, so the realm
 * tests wait for them before they look up a place or cast a ray.
 */
#include <gtest/gtest.h>

#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/device/DeviceFile.h"
#include "core/views/DrovPhysics.h"
#include "data/ai/Arena.h"
#include "data/ai/Pathfinding.h"
#include "data/cinematics/Graphics.h"
#include "data/combat/Health.h"
#include "data/net/Connections.h"
#include "data/realm/GameDesign.h"
#include "data/realm/PointOfInterest.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Spawning.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"
#include "engine/navigation/NavMesh.h"
#include "gameplay/realm/RealmUtil.h"
#include "gameplay/realm/Zones.h"
#include "tests/backend/TestUser.h"
#include "tests/gameplay/body/TestPlayers.h"
#include "tests/support/Patience.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Realms {
namespace {

constexpr float LEVEL = 14;  // of the valley

bool IsLoaded(Contexts& p_server) {
    // The 17 scenes are the sixteen tiles of the valley and the hub. Content with another number
    // of tiles needs another number here, or the waiting never succeeds.
    return p_server.game.HasUnique<AI::Pathfinding::NavmeshLoaded>() &&
           p_server.game.GetGroup(AllOf<Views::Scenes::ViewSceneInstance>()).size() == 17;
}

/// A thread reads the navigation mesh, so this waits in real time.
bool LoadRealm(TestMatch& p_match) {
    // Scenes need ticks and the mesh needs time, so a tick is run between the checks. The result
    // is false when patience runs out, and callers must assert it before they use the mesh.
    return StepUntil([&] { return IsLoaded(p_match.Server()); }, [&] { p_match.RunTicks(1); });
}

TEST(Realm, HasGroundEverywhereWithinItsWallAndWaysBetweenItsBases) {
    TestMatch match({ETarget::Server}, TestMatch::ConfigsWithRealm());
    Contexts& server = match.Server();
    ASSERT_TRUE(LoadRealm(match));
    const Vector3 middle{160, LEVEL, 160};
    // This makes 92 by 92 rays, each from 60 above the valley's level to 10 below it. The
    // assertion stops at the first hole instead of reporting thousands.
    for (float x = 55; x < 266; x += 2.3f)
        for (float z = 55; z < 266; z += 2.3f)
            ASSERT_TRUE(DrovPhysics(server).Raycast({x, LEVEL + 60, z}, -UP, 70)) << "a hole at " << x << ", " << z;
    // From 45 above each centre, 720 level rays must hit something within 175. At that distance
    // neighbouring rays are about 1.5 apart.
    for (const Vector3 centre : {middle, Vector3{-600, 0, -600}})
        for (float angle = 0; angle < 360; angle += 0.5f)
            ASSERT_TRUE(
                DrovPhysics(server).Raycast(centre + UP * 45, Quaternion::FromEuler({0, angle, 0}) * FORWARD, 175))
                << "a gap in the wall at " << angle << " degrees";

    const auto& host = server.game.UniqueEntity<AI::Pathfinding::Pathfinder>()->Get<Views::ViewPrefabInstance>();
    const Engine::NavMesh& mesh = *host.Instance->Find<Engine::PathfinderHost>()->Graph;
    const auto spawnPoints = server.game.GetGroup(AllOf<Episodes::Spawning::SpawnPoint>());
    EXPECT_EQ(spawnPoints.size(), 6u);
    for (const GameEntity& spawnPoint : spawnPoints) {
        // When the mesh has no point nearby, value() throws, which fails the test as well.
        EXPECT_LT(Distance(mesh.Nearest(PlaceOf(spawnPoint)).value(), PlaceOf(spawnPoint)), 0.5f);
        // The second and third bridge lie opposite each other through the middle. Complete is
        // required because a path that ends short of its goal is no way across.
        for (const Vector3 bridge : {middle, Vector3{240, LEVEL, 80}, Vector3{80, LEVEL, 240}})
            EXPECT_EQ(mesh.FindPath(PlaceOf(spawnPoint), bridge + UP).State, Engine::NavPath::EState::Complete);
    }
    // The text is long enough not to be turned down for its length, so its content must be what is
    // refused.
    EXPECT_THROW(Engine::NavMesh("no mesh, though long enough"), std::runtime_error);
    EXPECT_EQ(match.Errors(), "");
}

TEST(Realm, PlacesWhatAMatchNeedsWhereItCanBeWalkedTo) {
    using namespace PointOfInterest;
    TestMatch match({ETarget::Server}, TestMatch::ConfigsWithRealm());
    GameContext& game = match.Server().game;
    ASSERT_TRUE(LoadRealm(match));
    const auto& host = game.UniqueEntity<AI::Pathfinding::Pathfinder>()->Get<Views::ViewPrefabInstance>();
    const Engine::NavMesh& mesh = *host.Instance->Find<Engine::PathfinderHost>()->Graph;
    const auto check = [&](const GameEntity& p_entity, Vector3 p_place) {
        const std::string& id = *p_entity.Get<Drovix::GD::GdId>().Value;
        // Without a point nearby the origin is taken instead. A spot at x and z of 100 then
        // appears 141 off and fails the first limit.
        const Vector3 off = mesh.Nearest(p_place).value_or(Vector3{}) - p_place;
        // One walks around chests, cores and turrets.
        const bool isChest = p_entity.Has<PoILootContainerSpawner>();
        const bool isBuilding = p_entity.Has<Arena::CoreSpawner>() || p_entity.Has<Arena::TurretSpawner>();
        // Height is left out. A spot on open ground may be 0.5 from the mesh, while chests and
        // buildings leave a hole in it, so the nearest point lies at their edge.
        EXPECT_LT(Vector2(off.X, off.Z).Length(), isBuilding ? 3
                                                  : isChest  ? 1.5f
                                                             : 0.5f)
            << id << " stands in something";
        if (isChest || isBuilding) {
            // The lower limit shows that the hole exists: a chest has to be between 0.7 and 1.5
            // from the mesh, a building between 2 and 3.
            EXPECT_GT(Vector2(off.X, off.Z).Length(), isChest ? 0.7f : 2) << id << " would be walked through";
        }
        EXPECT_EQ(mesh.FindPath({160, LEVEL + 1, 160}, p_place).State, Engine::NavPath::EState::Complete) << id;
    };
    // The loop below checks just the spots it finds, so a spot missing from the content shows up
    // only in these counts. They have to change together with the content.
    const std::pair<MatcherOf<In::Game>, size_t> kinds[] = {{AllOf<Arena::CoreSpawner>(), 2},
                                                            {AllOf<Arena::TurretSpawner>(), 6},
                                                            {AllOf<Arena::MinionSpawner>(), 6},
                                                            {AllOf<PoILootContainerSpawner>(), 40},
                                                            {AllOf<PoIRobotSpawner>(), 40}};
    for (const auto& [kind, count] : kinds) {
        EXPECT_EQ(game.GetGroup(kind).size(), count);
        for (const GameEntity& spot : game.GetGroup(kind)) check(spot, PlaceOf(spot));
    }
    EXPECT_EQ(game.GetGroup(AllOf<Arena::Lane>()).size(), 3u);
    // A lane is a chain of points, so its waypoints are checked one by one under the lane's id.
    for (const GameEntity& lane : game.GetGroup(AllOf<Arena::Lane>()))
        for (const Vector3 waypoint : lane.Get<Arena::Lane>().Waypoints) check(lane, waypoint);
    EXPECT_GT(game.UniqueEntity<CurrentRealm>()->Get<Realm>().YRange.Min, 2)
        << "a player on the terrace is sent into a match only when he is not in the realm yet";
}

TEST(Realm, OfABackupGetsThePlacesOfTheNewContentAndItsMatchGoesOn) {
    using namespace PointOfInterest;
    const TestFolder folder;
    const std::filesystem::path file = folder / "world.json";
    // The first start finds an empty backup and takes its places from the content.
    WriteDeviceFile(file, "");
    const Replaced options{CLIOptions::Current, {.BackupPath = file.string(), .OnlineBackup = false}};
    const auto start = [] {
        auto match = std::make_unique<TestMatch>(std::vector{ETarget::Server}, TestMatch::ConfigsWithRealm());
        match->Server().dB.ReplaceUnique<Worlds::WorldInfos>({});
        // Mesh and scenes are not enough here: the test looks up places by their content ids right
        // after the start and dereferences them. The realm entity may still be missing during the
        // first ticks, hence the null check.
        const auto isThere = [&] {
            const GameEntity* realm = match->Server().game.UniqueEntity<CurrentRealm>();
            return IsLoaded(match->Server()) && realm && realm->Is<Realms::GD::GameDesignDataLoaded>();
        };
        EXPECT_TRUE(StepUntil(isThere, [&] { match->RunTicks(1); }));
        return match;
    };
    const auto find = [](TestMatch& p_match, const char* p_id) {
        return p_match.Server().game.Find<Indices::GdId>(p_id);
    };
    auto match = start();
    GameContext& old = match->Server().game;
    // An earlier version had these places elsewhere, or under another name.
    const Vector3 place = PlaceOf(*find(*match, "OccultSpawn1"));
    const uint32_t moved = IdOf(*find(*match, "OccultSpawn1"));
    find(*match, "OccultSpawn1")->Replace<Transforms::Position>({place + UP});
    find(*match, "OccultSpawn2")->Replace<Drovix::GD::GdId>({"OccultCamp"});
    find(*match, "Villager1")->Replace<Networking::NetworkAreaOfInterest>({1, true});
    // A start waits for all 17 scenes, so the next one succeeds only if it makes the missing hub
    // tile anew.
    old.Destroy(*old.GetGroup(AllOf<HQTile>()).Single());
    // The running match knows its places by their ids.
    GameEntity &camp = *find(*match, "Quarry"), &robot = old.CreateEntity();
    camp.Add<Combat::Damages::Health>({7});  // no place has it from the content
    // The robot is tied to the camp by id and is destroyed with it. If the restart replaced the
    // camp instead of keeping it, the robot would be gone too.
    robot.Add<CascadeDestroyed>({IdOf(camp)});
    robot.Add<PoIRef>({IdOf(camp)});
    // Plain numbers are kept because the entities themselves end with the match.
    const uint32_t campId = IdOf(camp), robotId = IdOf(robot), things = old.GetGroup(AllOf<Drovix::GD::GdId>()).size();
    match->RunTicks(1);
    // Assigning start() directly would build the second match while the first still lives. Ending
    // the first one before that leaves the backup file as the link between them.
    match.reset();

    match = start();
    GameContext& game = match->Server().game;
    // The place is back where the content has it, but under its old id, so whatever refers to it
    // still finds it.
    EXPECT_EQ(IdOf(*find(*match, "OccultSpawn1")), moved);
    EXPECT_EQ(PlaceOf(*find(*match, "OccultSpawn1")), place);
    EXPECT_TRUE(find(*match, "OccultSpawn2")->Is<Episodes::Spawning::SpawnPoint>());
    const GameEntity& villager = *find(*match, "Villager1");
    EXPECT_TRUE(match->RunUntil([&] { return villager.Has<Networking::NetworkAreaOfInterest>(); }));
    EXPECT_GT(villager.Get<Networking::NetworkAreaOfInterest>().Value, 1) << "its template knows better";
    EXPECT_FALSE(find(*match, "OccultCamp"));
    EXPECT_EQ(game.GetGroup(AllOf<Drovix::GD::GdId>()).size(), things);
    // OccultSpawn2 is new, OccultSpawn1 has changed and OccultCamp is gone. One came and one went,
    // which is why the number of places above stays the same.
    EXPECT_TRUE(match->Log.Contains("1 new, 1 changed, 1 gone"));
    EXPECT_EQ(game.Find<Indices::Id>(campId)->Get<Combat::Damages::Health>().Value, 7);
    EXPECT_TRUE(game.Find<Indices::Id>(robotId));
    EXPECT_EQ(match->Errors(), "");
    match.reset();
    match = start();
    // The last backup already holds the new content, so a further start has nothing to report.
    EXPECT_FALSE(match->Log.Contains("The content has changed"));
}

TEST(Realm, TakesAPlayerIntoItsHubAndIsStreamedAroundHimInTheValley) {
    TestMatch match({ETarget::Server, ETarget::Client}, TestMatch::ConfigsWithRealm());
    GameContext &server = match.Server().game, &client = match.Client().game;
    ASSERT_TRUE(LoadRealm(match));
    match.LogIn(0, "ann");
    // The hub has HQTile and not Tile, so this stays 0 while the player is there.
    const auto shownTiles = [&] { return client.GetGroup(AllOf<Tile, Views::Scenes::ViewSceneInstance>()).size(); };
    const auto isHubShown = [&] { return !client.GetGroup(AllOf<HQTile, Views::Scenes::ViewSceneInstance>()).empty(); };
    ASSERT_TRUE(match.RunUntil(isHubShown)) << match.Errors();
    GameEntity& player = *server.GetGroup(AllOf<Players::Player>()).Single();
    EXPECT_TRUE(player.Is<Episodes::InHQ>());
    EXPECT_EQ(shownTiles(), 0u);

    // The player has to be on the list of the episode before he is moved; with that he leaves the
    // hub for the realm.
    server.ReplaceUnique<Episodes::EpisodeUserList>({{player.Get<Users::UserRef>().UserID}, {}});
    CreateCommand<Transforms::Teleport>(match.Server(), {{68, LEVEL + 1.2f, 68}}, IdOf(player));
    ASSERT_TRUE(match.RunUntil([&] { return shownTiles() == 4; }));
    ASSERT_TRUE(match.RunUntil([&] { return !isHubShown(); }));
    match.RunTicks(5);
    EXPECT_FALSE(player.Is<Episodes::InHQ>());
    EXPECT_TRUE(player.Is<InRealm>());
    EXPECT_TRUE(RealmUtil::IsCurrentTileLoaded(client));
    // Tile (0, 0) is a corner with three neighbours, which makes the four tiles shown; the other
    // twelve of sixteen appear as proxies.
    EXPECT_EQ(client.UniqueEntity<CurrentTile>()->Get<Tile>().GridIndex, (Vector2Int{0, 0}));
    EXPECT_EQ(client.GetGroup(AllOf<Rendering::Visible>()).size(), 12u) << "proxies stand in for the others";
    EXPECT_NEAR(PlaceOf(player).Y, LEVEL + 1, 0.3f);
    EXPECT_EQ(match.Errors(), "");
}

TEST(Realm, LetsOnlyAnAdminJumpToTheGroundOfAnyPlace) {
    TestMatch match({ETarget::Server, ETarget::Client}, TestMatch::ConfigsWithRealm());
    ASSERT_TRUE(LoadRealm(match));
    match.LogIn(0, "ann");
    ASSERT_TRUE(match.RunUntil([&] { return match.Client().game.Is<Players::LocalPlayer>(); }));
    const GameEntity& player = *match.Server().game.Find<Indices::PlayerByUser>("ann");
    const auto reaches = [&](Vector3 p_place) {
        // The input carries X and Z but no height. The distance is taken in all three dimensions,
        // so the server must also have found the ground.
        CreateInput<Transforms::CheatTeleport>(match.Client(), {{p_place.X, p_place.Z}});
        return match.RunUntil([&] { return Distance(PlaceOf(player), p_place) < 2; }, 20);
    };
    EXPECT_FALSE(reaches({104, LEVEL, 104}));
    auto admin = TestUser("ann");
    admin.Perms = "Admin";
    // The record of the user who is already logged in is overwritten, and the new right has to
    // work without another login.
    DB::Upsert(match.Server().dB, admin);
    EXPECT_TRUE(reaches({104, LEVEL, 104}));
    EXPECT_EQ(match.Errors(), "");
}

TEST(Zones, MeasureHowDeepOrHowLongSomebodyIsInside) {
    using namespace Zones;
    TestMatch match({ETarget::Server});
    GameContext& game = match.Server().game;
    const auto square = [](float p_half) {
        return std::vector<Vector2>{{-p_half, -p_half}, {p_half, -p_half}, {p_half, p_half}, {-p_half, p_half}};
    };
    GameEntity &deep = game.CreateEntity(), &slow = game.CreateEntity(), &walker = game.CreateEntity();
    // In this zone progress is depth: it grows from the outer square of half width 20 to the inner
    // one of 10.
    deep.Add<Zone>({square(10), square(20), {}, {}, 30});
    slow.Add<Zone>({square(10), {}, {4}, {}, 30});
    // The matcher chooses whom the zone looks at. Inactive serves as a mere mark here, which the
    // walker gets below.
    for (GameEntity* zone : {&deep, &slow}) zone->Add<ShouldComputeEntityInZone>({AllOf<Inactive>()});
    walker.Set<Inactive>(true);
    const auto progression = [&](const GameEntity& p_zone) {
        const GameEntity* relation = game.Find<Indices::EntityInZone>({IdOf(p_zone), IdOf(walker)});
        // The -1 stands for having no relation to the zone, and one that is about to be destroyed
        // counts as none.
        return relation && !relation->Is<Destroyed>() ? relation->Get<EntityProgressionInZone>().InZone : -1;
    };
    // Depth at x = 15 is (20 - 15) / 10 = 0.5, and at 12 it is 0.8. The slow zone gains a quarter
    // per tick inside and loses one per tick outside: 0.25, 0.5, back to 0.25 at x = 12, then
    // nothing left, so the relation ends and the last entry starts again at 0.25.
    const struct {
        float X, Deep, Slow;
    } ticks[] = {{25, -1, -1},      {15, 0.5f, -1}, {5, 1, 0.25f}, {0, 1, 0.5f},
                 {12, 0.8f, 0.25f}, {25, -1, -1},   {0, 1, 0.25f}};
    for (const auto& [x, inDeep, inSlow] : ticks) {
        walker.Replace<Transforms::Position>({{x, 7, 0}});
        match.RunTicks(1);
        EXPECT_NEAR(progression(deep), inDeep, 1e-3f) << x;
        EXPECT_NEAR(progression(slow), inSlow, 1e-3f) << x;
    }
    // The walker is destroyed while inside both zones, and its relations must not stay behind.
    game.Destroy(walker);
    match.RunTicks(2);
    EXPECT_TRUE(game.GetGroup(AllOf<EntityInZone>()).empty());
}

}
}
