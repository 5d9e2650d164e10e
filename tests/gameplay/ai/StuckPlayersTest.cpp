/*
 * Checks when the server takes a player out of a spot it can't walk out of, and when it leaves the
 * player alone. The fixture runs a server until the realm is ready for players; each test then
 * puts players on level ground, builds walls with AddBox and steers one player with Try. The
 * distance that Try returns shows whether the player came out, and the error log shows whether the
 * server found no way out.
 */
#include "core/assets/AssetLoad.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/NetworkComponents.h"
#include "data/body/Controls.h"
#include "gameplay/ai/pathfinding/PathfindingUtil.h"
#include "gameplay/realm/RealmUtil.h"
#include "tests/TestEpisode.h"

namespace Drovix::AI::Pathfinding {
namespace {

/// A server with the real valley, and players on a level place in it.
class StuckPlayersTest : public testing::Test {
protected:
    StuckPlayersTest() {
        if (!StepUntil([this] { return IsReady(); }, [this] { Run(1); }))
            throw std::runtime_error("The valley did not load\n" + m_match.Errors());
    }

    bool IsReady() {
        using namespace Realms;
        for (const GameEntity& tile : m_server.game.GetGroup(AllOf<Views::ShouldLoadView, Tile>()))
            if (!RealmUtil::IsTileLoaded(tile, m_server.game)) return false;
        return Networking::IsReadyForPlayers(m_server) && PathfindingUtil::ActiveMesh(m_server);
    }

    GameEntity& CreatePlayer(Vector3 p_place) {
        const auto& config = m_server.config.Unique<Players::PlayersConfigComponent>();
        GameEntity& player = AddEntityTemplateInstance(m_server.game.CreateEntity(), config.PlayerTemplate);
        player.Add<Transforms::Position>({GROUND + p_place});
        player.Add<Transforms::Rotation>({});
        player.Set<Players::Player>(true);
        player.Set<Networking::Snapshots::Authority>(true);
        Run(3);
        CreateCommand<Transforms::Teleport>(m_server, {GROUND + p_place}, IdOf(player));
        Run(10);
        EXPECT_LT(Distance(PlaceOf(player), GROUND + p_place), 0.5f);
        return player;
    }
    void AddBox(Vector3 p_center, Vector3 p_size) {
        Engine::Object& solid = Engine::Object::Create("Solid", Engine::Scene::Templates());
        solid.SetLayer(Engine::LayerNamed("Walkable"));
        solid.Add<Engine::MeshCollider>().Set({.Mesh = Engine::BoxOfTriangles(GROUND + p_center, p_size)});
        m_server.State<Views::ViewsManager>().Instantiate(solid, "Solid");
    }
    /// For ten seconds, the player tries that many directions. Returns how far it got at most.
    float Try(GameEntity& p_player, int p_directions) {
        const Vector3 start = PlaceOf(p_player);
        float farthest = 0;
        for (int tick = 0; tick < 300; ++tick) {
            // The stick turns by an eighth of a circle every 10 ticks: with 8 directions, ticks 10
            // to 19 push at 45 degrees and tick 80 begins again at 0. With 1 direction the angle
            // stays 0, straight along +Z.
            const float angle = 2 * PI * static_cast<float>(tick / 10 % p_directions) / 8;
            CreateCommand<Controls::JoystickPosition>(m_server, {{std::sin(angle), std::cos(angle)}}, IdOf(p_player));
            if (tick % 20 == 0) CreateCommand<Controls::Jump>(m_server, {}, IdOf(p_player));
            Run(1);
            // Height is left out, so that jumps don't count as getting away.
            const Vector3 way = PlaceOf(p_player) - start;
            farthest = std::max(farthest, Vector2{way.X, way.Z}.Length());
        }
        return farthest;
    }
    void Run(int p_ticks) {
        for (int i = 0; i < p_ticks; ++i) {
            m_match.RunTicks(1);
            Assets::FinishLoads();
        }
    }

    static constexpr Vector3 GROUND{268, 15.05f, 249};
    // Must stay above m_match: members are built in this order and destroyed in reverse, so the
    // options hold for the match's whole life.
    const Replaced m_options{CLIOptions::Current, LocalWorld()};
    TestMatch m_match{{ETarget::Server}, TestMatch::ConfigsWithRealm()};
    Contexts& m_server = m_match.Server();
};

TEST_F(StuckPlayersTest, NobodyStaysWhereNoWayLeadsOut) {
    GameEntity& player = CreatePlayer({});
    // The walls stand 0.5 m from the player and are 0.2 m thick, so their outer faces are at 0.6
    // m. Each is 1.2 m long, which closes the corners. A distance above 1 is therefore outside.
    for (const Vector3 side : {RIGHT, -RIGHT, FORWARD, -FORWARD})
        AddBox(side * 0.5f + UP, {side.X == 0 ? 1.2f : 0.2f, 4, side.Z == 0 ? 1.2f : 0.2f});
    EXPECT_GT(Try(player, 8), 1);
    EXPECT_NE(m_match.Errors().find("There is no way out of (268.0"), std::string::npos) << m_match.Errors();
}

TEST_F(StuckPlayersTest, NobodyLeavesATrapThroughAWallWhileAFreePlaceIsInSight) {
    GameEntity& player = CreatePlayer({});
    // Too high and too long to get round, so a player beyond this wall would have passed through
    // it.
    AddBox({0.5f, 1, 0}, {0.2f, 40, 100});
    AddBox({-0.5f, 1, 0}, {0.2f, 4, 1.2f});
    AddBox({0, 1, -0.5f}, {1.2f, 4, 0.2f});
    // One can look through this side, but not walk through it.
    for (const float side : {-0.4f, 0.4f}) AddBox({side, 1, 0.5f}, {0.4f, 4, 0.2f});
    // The two boxes leave a gap from X -0.2 to 0.2, and the single direction pushes straight at
    // it.
    EXPECT_GT(Try(player, 1), 1);
    EXPECT_LT(PlaceOf(player).X, GROUND.X + 0.5f);
    EXPECT_NE(m_match.Errors().find("There is no way out of (268.0"), std::string::npos) << m_match.Errors();
}

TEST_F(StuckPlayersTest, NobodyStaysBehindOthersInACorner) {
    AddBox({-0.5f, 1, 2}, {0.2f, 4, 5});
    AddBox({2, 1, -0.5f}, {5, 4, 0.2f});
    GameEntity& player = CreatePlayer({});
    // The walls are at -X and -Z; these three, who get no input, stand in the way on the open
    // sides.
    CreatePlayer({0.65f, 0, 0});
    CreatePlayer({0, 0, 0.65f});
    CreatePlayer({0.6f, 0, 0.6f});
    EXPECT_GT(Try(player, 8), 1);
    EXPECT_GT(PlaceOf(player).X, GROUND.X - 0.5f) << "on the same side of the walls";
    EXPECT_GT(PlaceOf(player).Z, GROUND.Z - 0.5f);
    EXPECT_EQ(m_match.Errors(), "");
}

TEST_F(StuckPlayersTest, NobodyIsTakenAwayWhoRunsAgainstAWall) {
    GameEntity& player = CreatePlayer({});
    AddBox({0, 1, 0.5f}, {5, 4, 0.2f});
    // The back and the sides are open, so this player isn't trapped. Staying within 0.5 m shows
    // that it wasn't moved elsewhere.
    EXPECT_LT(Try(player, 1), 0.5f);
    EXPECT_EQ(m_match.Errors(), "");
}

}
}
