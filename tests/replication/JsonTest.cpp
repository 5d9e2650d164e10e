/*
 * Tests the JSON forms of entities: the backup of a whole context, the indented dump, the shared
 * state of one entity and the snapshot log on disk. Contexts are compared by their text, so two of
 * them count as equal when they serialize to the same string. Reading is all or nothing: input
 * that cannot be read throws JsonError and leaves the entities as they were, while unknown names
 * are passed over.
 */
#include "core/types/Json.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "app/Program.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/device/DeviceFile.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/world/Factions.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "engine/Log.h"
#include "replication/SyncComponents.h"
#include "replication/json/BackupJson.h"
#include "replication/json/ContextUtils.h"
#include "replication/json/SharedStateJson.h"
#include "replication/snapshots/SnapshotLogReceiver.h"
#include "tests/core/types/Hex.h"
#include "tests/net/transport/TestPeer.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Serialization::Json {
namespace {

using namespace Combat::Damages;
using Players::PlayerName;
using Transforms::Position;
using Transforms::Rotation;

class EntityJson : public testing::Test {
protected:
    std::unique_ptr<Contexts> Role = PartsOfProgram().MakeContexts(ETarget::Server);
    std::unique_ptr<Contexts> Other = PartsOfProgram().MakeContexts(ETarget::Server);
    Engine::LogCapture Log;
};

TEST_F(EntityJson, TheBackupFormIsReadByBothReaders) {
    constexpr std::string_view TEXT =
        R"({"Entities":[{"Id":7},{"Id":12,"CurrentHealth":{"Value":80},"Health":{"Value":100},"Player":{},)"
        R"("EntityTemplateInstance":"Ranger","Position":{"x":1.5,"y":0,"z":-3},"Rotation":{"x":0,"y":0,"z":0}}]})";
    const SerializableContext read = SerializableContextFormatter::Deserialize(TEXT);
    // The text must come back to the letter, so the order of components and the lack of spaces
    // belong to the form.
    EXPECT_EQ(SerializableContextFormatter::Serialize(read), TEXT);
    ContextUtils::ApplySerializableContext(Role->game, read);
    ContextUtils::Deserialize(Other->game, TEXT);
    EXPECT_EQ(Other->game.Find<Indices::Id>(12)->Get<Position>().Value.Z, -3);
    EXPECT_EQ(GameContextFormatter::Serialize(Role->game), GameContextFormatter::Serialize(Other->game));
}

TEST_F(EntityJson, EveryComponentOfABackupComesBack) {
    const ContextTypes& types = AllTypes().Of("Game");
    // Each component is created with its default value and goes out of Role, into Other and out
    // again. Both contexts are emptied after each round, so the next text holds one component
    // alone. A name that the reader does not find leaves a line in the log, hence the check at the
    // end.
    for (const ComponentNumber number : types.BackupComps) {
        Role->game.CreateEntity().Put(number, types[number]->New());
        const std::string text = GameContextFormatter::Serialize(Role->game);
        ContextUtils::Deserialize(Other->game, text);
        EXPECT_EQ(GameContextFormatter::Serialize(Other->game), text);
        Role->game.Reset();
        Other->game.Reset();
    }
    EXPECT_TRUE(Log.Lines().empty());
}

TEST_F(EntityJson, ADumpIsIndentedAndRounded) {
    GameEntity& entity = Role->game.CreateEntity();
    entity.Add<Id>({12});
    entity.Add<PlayerName>({});
    entity.Add<Position>({{1.23456f, 2.5f, -0.0001f}});
    entity.Add<Templates::EntityTemplateInstance>({R"(a "{b}", c\)"});
    Role->game.CreateEntity();
    // Numbers are rounded to three decimals: 1.23456 gives 1.235, and -0.0001 gives 0 without a
    // sign. An empty name leaves {}, and the components do not follow the order in which they were
    // added. The second entity has nothing in it and is left out.
    EXPECT_EQ(ContextUtils::Serialize(Role->game, true), R"({
  "Entities": [
    {
      "Id": 12,
      "PlayerName": {},
      "EntityTemplateInstance": "a \"{b}\", c\\",
      "Position": {
        "x": 1.235,
        "y": 2.5,
        "z": 0
      }
    }
  ]
})");
    entity.Set<ExcludeFromBackup>(true);
    // An entity with nothing but an Id is left out as well, so the list ends up empty.
    Role->game.CreateEntity().Add<Id>({13});
    EXPECT_EQ(ContextUtils::Serialize(Role->game, false), "{\n  \"Entities\": []\n}");
}

TEST_F(EntityJson, TheLegacyReaderSkipsWhatItDoesNotKnowAndTakesBothFormsOfAColour) {
    ContextUtils::Deserialize(Role->game, R"({"Entities": [null,
        {"Id": 3, "Nothing": {}, "Health": 5, "SnapshotReceived": {}, "Rotation": {"y": 90},
         "Faction": {"Name": "a", "Gone": 1, "Color": {"r": 0.5, "a": 1}}},
        {"Id": 4, "Faction": {"Name": "b", "Color": {"x": 0.25, "w": 1}}}]})");
    const GameEntity& first = *Role->game.Find<Indices::Id>(3);
    EXPECT_EQ(first.ComponentCount(), 3u);
    EXPECT_NEAR(first.Get<Rotation>().Value.EulerAngles().Y, 90, 0.01);
    EXPECT_EQ(first.Get<Factions::Faction>().Color.R, 0.5f);
    EXPECT_EQ(Role->game.Find<Indices::Id>(4)->Get<Factions::Faction>().Color.R, 0.25f);
    EXPECT_TRUE(Log.Contains("SnapshotReceived not found in context info"));
    // Colours are read as r or as x, but written as r.
    EXPECT_NE(ContextUtils::Serialize(first, true).find(R"("r": 0.5)"), std::string::npos);
}

TEST_F(EntityJson, ATextThatCannotBeReadCreatesNothing) {
    // The first two texts begin with an entity that is complete, so the count of 0 shows that
    // nothing is created before the whole text has been read. The 100,000 open brackets must end
    // in a JsonError and not in an exhausted stack.
    for (const std::string& text :
         {std::string(R"({"Entities":[{"Id":1},{"Id":-1}]})"), std::string(R"({"Entities":[{"Id":1},)"),
          std::string(R"({"Entities":[{"Position":3}]})"), std::string("[]"), std::string(100'000, '[')})
        EXPECT_THROW(ContextUtils::Deserialize(Role->game, text), JsonError) << text.substr(0, 40);
    EXPECT_EQ(Role->game.Count(), 0u);
}

TEST_F(EntityJson, SharedStateReplacesWhatIsListedAndRemovesTheRest) {
    WorldEntity& entity = Role->world.CreateEntity();
    entity.Set<Players::Player>(true);
    entity.Add<PlayerName>({"Ada"});
    entity.Add<Users::UserRef>({"u1"});
    EXPECT_EQ(WorldEntityFormatter::Serialize(entity),
              R"({"Player":{},"PlayerName":{"Value":"Ada"},"UserRef":{"UserID":"u1"}})");

    // PlayerName comes before the UserRef that cannot be read, yet Ada stays: no component is
    // replaced until all of them have been read.
    EXPECT_THROW(WorldEntityFormatter::Deserialize(R"({"PlayerName":{"Value":"Bo"},"UserRef":3})", entity), JsonError);
    EXPECT_EQ(entity.Get<PlayerName>().Value, "Ada");
    // Player and UserRef are not listed, so they are removed. Odd is no known component and leaves
    // only a line in the log.
    WorldEntityFormatter::Deserialize(R"({"Odd":[1],"PlayerName":{"Value":"Bo"}})", entity);
    EXPECT_EQ(WorldEntityFormatter::Serialize(entity), R"({"PlayerName":{"Value":"Bo"}})");
    EXPECT_TRUE(Log.Contains("Unkown component with name: Odd"));
}

TEST_F(EntityJson, TheSnapshotLogHasOneFileATickAndNoneOfAnEarlierRun) {
    const TestFolder folder;
    const Replaced device(DeviceFolders::Current, DeviceFolders::Below(folder));
    // The order matters: the device folder is replaced first, so that files go to the test's
    // folder, and the old file has to be there before the receiver is made.
    WriteDeviceFile(folder / "SnapshotLogs/Tick[1].json", "{}");
    Networking::Snapshots::SnapshotLogReceiver log;
    Networking::Peer peer(std::make_shared<Networking::TestPeer>());
    log.MessageReceived(peer, Networking::MakePacket(Bytes("00 06 03 01 05 10 90 00")));
    EXPECT_EQ(ReadDeviceFile(folder / "SnapshotLogs/Tick[6].json"),
              R"({"NetworkTick":6,"SnapshotRefTick":3,"Data":{"Entities":[{"Id":5,"Player":{}}]}})");
    EXPECT_FALSE(ReadDeviceFile(folder / "SnapshotLogs/Tick[1].json"));
}

}
}
