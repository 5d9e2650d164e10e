#include "gameplay/world/WorldBackup.h"

#include <unistd.h>

#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/ViewComponents.h"
#include "core/device/DeviceFile.h"
#include "core/views/ObjectView.h"
#include "core/views/ViewsManager.h"
#include "data/backend/Channels.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/meta/CardEffects.h"
#include "data/meta/Modifiers.h"
#include "data/realm/Realms.h"
#include "data/world/Factions.h"
#include "data/world/Worlds.h"
#include "tests/TestMatch.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Backup {
namespace {

using Combat::Damages::Health;
namespace fs = std::filesystem;

class WorldBackupTest : public testing::Test {
protected:
    WorldBackupTest() {
        WriteDeviceFile(File, "");
        Match.Server().dB.ReplaceUnique<Worlds::WorldInfos>({});
    }

    GameEntity& Create(float p_health) {
        GameEntity& entity = Match.Server().game.CreateEntity();
        entity.Add<Health>({p_health});
        return entity;
    }
    static uint32_t IdOf(const GameEntity& p_entity) { return p_entity.Get<Id>().Value; }

    void SaveNow() {
        Match.Server().dB.ReplaceUnique<LastBackup>({-1e6f});
        Match.RunTicks(2);
    }
    /// The state with which a server would start if this one were killed now.
    GameContext& Restart() {
        Next = PartsOfProgram().MakeContexts(ETarget::Server);
        LoadBackup(*Next);
        return Next->game;
    }

    const TestFolder Folder;  // outlives the server, which saves its world once more when it ends
    const fs::path File = Folder / "world.json";
    const Replaced Options{CLIOptions::Current, {.BackupPath = File.string(), .OnlineBackup = false}};
    TestMatch Match{{ETarget::Server}};
    std::unique_ptr<Contexts> Next;
};

TEST_F(WorldBackupTest, AServerComesBackWithTheWorldOfItsLastBackup) {
    GameEntity &changed = Create(1), &mortal = Create(2), &excluded = Create(3);
    const uint32_t mortalId = IdOf(mortal);
    SaveNow();
    EXPECT_TRUE(Restart().Find<Indices::Id>(mortalId));

    changed.Remove<Health>();
    changed.Add<Factions::Faction>({});
    changed.Change<Factions::Faction>([](auto& p_faction) {
        p_faction.Name = "third";
        p_faction.Color = {0.5f, 0.25f, 1, 1};
    });
    mortal.Set<Destroyed>(true);
    excluded.Set<ExcludeFromBackup>(true);
    const uint32_t lateId = IdOf(Create(4));
    Match.RunTicks(5);
    EXPECT_FALSE(Restart().Find<Indices::Id>(lateId)) << "the delay has not passed";
    SaveNow();

    GameContext& game = Restart();
    EXPECT_FALSE(game.Find<Indices::Id>(IdOf(changed))->Has<Health>());
    EXPECT_EQ(game.Find<Indices::Faction>("third")->Get<Factions::Faction>().Color.G, 0.25f);
    EXPECT_FALSE(game.Find<Indices::Id>(mortalId));
    EXPECT_FALSE(game.Find<Indices::Id>(IdOf(excluded)));
    EXPECT_TRUE(game.Find<Indices::Id>(lateId)->Is<Networking::Snapshots::Authority>());
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(WorldBackupTest, AServerThatEndsSavesWhatHappenedSinceItsLastBackup) {
    uint32_t id = 0;
    {
        TestMatch ending({ETarget::Server});
        ending.Server().dB.ReplaceUnique<Worlds::WorldInfos>({});
        ending.RunTicks();
        id = IdOf(ending.Server().game.CreateEntity());
    }
    EXPECT_TRUE(Restart().Find<Indices::Id>(id));
}

TEST_F(WorldBackupTest, AValueIsSavedWithoutItsModifiers) {
    using namespace Modifiers;
    GameEntity& entity = Create(100);
    ModifiersEntity& modifier = Match.Server().modifiers.CreateEntity();
    modifier.Add<Modifier>({EModifierOrigin::Cards, IdOf(entity), IdOf(entity)});
    modifier.Add<Cards::Effects::HealthModifier>({EModifierOperation::Multiply, 2});
    Match.RunTicks();
    SaveNow();
    EXPECT_EQ(entity.Get<Health>().Value, 200);
    EXPECT_EQ(Restart().Find<Indices::Id>(IdOf(entity))->Get<Health>().Value, 100);
}

TEST_F(WorldBackupTest, NeitherABadNumberNorABadTextCostsTheWorld) {
    GameEntity& entity = Create(std::numeric_limits<float>::quiet_NaN());
    entity.Add<Players::PlayerName>({"Zoë\xff\xc3"});
    SaveNow();
    EXPECT_TRUE(Match.Log.Contains("Health of entity " + std::to_string(IdOf(entity))));
    const GameEntity* restored = Restart().Find<Indices::Id>(IdOf(entity));
    ASSERT_TRUE(restored);
    EXPECT_EQ(restored->Get<Health>().Value, 0);
    EXPECT_EQ(restored->Get<Players::PlayerName>().Value, "Zoë\uFFFD\uFFFD");
}

TEST_F(WorldBackupTest, RestoredPlayersAreNotMovedBeforeTheirGroundIsLoaded) {
    struct Mover : Views::IPostPhysicsListener {
        void PostPhysicsUpdate() override { ++Moves; }
        int Moves = 0;
    } mover;
    Match.Server().State<Views::ViewsManager>().PostPhysicsListeners.Add(mover);
    GameEntity& hub = Match.Server().game.CreateEntity();
    hub.Set<Realms::HQTile>(true);
    hub.Set<Views::ShouldLoadView>(true);
    Match.RunTicks(3);
    EXPECT_EQ(mover.Moves, 0);
    Match.Server().game.Destroy(hub);
    Match.RunTicks();
    EXPECT_EQ(mover.Moves, 1);
    Match.Server().State<Views::ViewsManager>().PostPhysicsListeners.Remove(mover);
}

TEST_F(WorldBackupTest, AFileThatCannotBeReadIsSetAside) {
    constexpr std::string_view HALF = R"({"Entities":[{"Id":1},{"Id")";
    WriteDeviceFile(File, HALF);
    EXPECT_EQ(Restart().Count(), 0u);
    EXPECT_NE(Match.Errors().find("can't be restored"), std::string::npos);
    std::map<std::string, std::string> files;
    for (const auto& file : fs::directory_iterator(Folder)) files[file.path().stem().string()] = *ReadDeviceFile(file);
    EXPECT_EQ(files, (decltype(files){{"world", ""}, {"world.json.bad", std::string(HALF)}}));
}

TEST_F(WorldBackupTest, AWriteThatFailsIsReportedAndTheNextIsTried) {
    fs::remove(File);
    fs::create_directory(File);
    SaveNow();
    EXPECT_NE(Match.Errors().find("Backup failed: "), std::string::npos);
    fs::remove(File);
    SaveNow();
    EXPECT_GT(Restart().Count(), 0u);
}

}
}
