/*
 * Checks that a server's world survives a restart by way of its backup file. The fixture runs a
 * server whose options name a file in a temporary folder: a test changes entities, SaveNow makes
 * the running server write them, and Restart loads the file into a second set of contexts beside
 * the first. The two worlds share nothing but that file, so entities are matched between them by
 * id. Tests about the end of a server, its ids or its clock build further TestMatch servers on the
 * same path. The last tests turn to the file itself: its copies, links, mounts and failed writes.
 */
#include "gameplay/world/WorldBackup.h"

#include <fcntl.h>
#include <sched.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <nlohmann/json.hpp>

#include "backend/calls/Endpoints.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/ViewComponents.h"
#include "core/device/DeviceFile.h"
#include "core/life/IdGenerator.h"
#include "core/types/Json.h"
#include "core/types/TypeTable.h"
#include "core/views/ObjectView.h"
#include "core/views/ViewsManager.h"
#include "data/backend/Channels.h"
#include "data/backend/Whitelist.h"
#include "data/body/Players.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/meta/CardEffects.h"
#include "data/meta/Leveling.h"
#include "data/meta/Modifiers.h"
#include "data/realm/Realms.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Worlds.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "gameplay/world/BackupFile.h"
#include "tests/gameplay/body/TestPlayers.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Backup {
namespace {

using Combat::Damages::Health;
namespace fs = std::filesystem;

// Members are built in the order of their declaration and destroyed in reverse. Options must
// therefore stand between File, which it names, and Match, whose server starts with it.
class WorldBackupTest : public testing::Test {
protected:
    // This body runs when Match already exists, so the fixture's server has started before the
    // file is written here.
    WorldBackupTest() {
        WriteDeviceFile(File, "");
        // Tests that let a server of their own end with something to save repeat this step for it.
        Match.Server().dB.ReplaceUnique<Worlds::WorldInfos>({});
    }

    // The reference belongs to the running server. To look at the same entity after Restart, take
    // its id and search the returned context.
    GameEntity& Create(float p_health) {
        GameEntity& entity = Match.Server().game.CreateEntity();
        entity.Add<Health>({p_health});
        return entity;
    }

    // A last backup far in the past makes the next one due at once, and the ticks give the server
    // the chance to write it. Ticks alone would write nothing until the usual delay has passed.
    void SaveNow() {
        Match.Server().dB.ReplaceUnique<LastBackup>({-1e6f});
        Match.RunTicks(2);
    }
    /// The state with which a server would start if this one were killed now.
    GameContext& Restart() {
        // Assigning Next destroys the world of the previous Restart, so pointers into that one end
        // here. No tick runs in the new contexts: tests see just what loading has made, before any
        // system reacts to it.
        Next = PartsOfProgram().MakeContexts(ETarget::Server);
        LoadBackup(*Next);
        return Next->game;
    }

    const TestFolder Folder;  // outlives the server, which saves its world once more when it ends
    const fs::path File = Folder / "world.json";
    // The options are shared by the whole process, so each server that a test builds while the
    // fixture lives uses this file too. Tests with an ending and a next server depend on that.
    const Replaced Options{CLIOptions::Current, {.BackupPath = File.string(), .OnlineBackup = false}};
    TestMatch Match{{ETarget::Server}};
    std::unique_ptr<Contexts> Next;
};

TEST_F(WorldBackupTest, AServerComesBackWithTheWorldOfItsLastBackup) {
    GameEntity &changed = Create(1), &mortal = Create(2), &excluded = Create(3);
    const uint32_t mortalId = IdOf(mortal);
    SaveNow();
    EXPECT_TRUE(Restart().Find<Indices::Id>(mortalId));

    // The first backup holds this entity with Health and without a faction. The second must
    // replace all of it, or the lost component would come back.
    changed.Remove<Health>();
    changed.Add<Factions::Faction>({});
    changed.Change<Factions::Faction>([](auto& p_faction) {
        p_faction.Name = "third";
        p_faction.Color = {0.5f, 0.25f, 1, 1};
    });
    // Both entities were in the first backup, so the second has to drop them from the file, not
    // merely avoid adding them.
    mortal.Set<Destroyed>(true);
    excluded.Set<ExcludeFromBackup>(true);
    const uint32_t lateId = IdOf(Create(4));
    // LastBackup is left alone here, so these ticks must not write, and the file still holds the
    // first backup without the late entity.
    Match.RunTicks(5);
    EXPECT_FALSE(Restart().Find<Indices::Id>(lateId)) << "the delay has not passed";
    SaveNow();

    GameContext& game = Restart();
    EXPECT_FALSE(game.Find<Indices::Id>(IdOf(changed))->Has<Health>());
    // Finding the faction by its name shows that the indices work in the restored world as well.
    // The value 0.25 has an exact binary form, so it can be compared without a tolerance after its
    // way through text.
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
        // The entity is created after the last tick, so only the save at the end of the block can
        // contain it. The fixture's own server runs no tick in this test and can't overwrite the
        // file before Restart reads it.
        GameEntity& entity = ending.Server().game.CreateEntity();
        entity.Add<Health>({1});
        id = IdOf(entity);
    }
    EXPECT_TRUE(Restart().Find<Indices::Id>(id));
}

TEST_F(WorldBackupTest, NobodyGetsTheIdOfAnEntityThatDiedShortlyBeforeTheRestart) {
    uint32_t dead = 0;
    {
        TestMatch ending({ETarget::Server});
        ending.Server().dB.ReplaceUnique<Worlds::WorldInfos>({});
        ending.RunTicks();
        GameEntity& mortal = ending.Server().game.CreateEntity();
        dead = IdOf(mortal);
        // The dead entity isn't in the file, so the highest id among the saved entities is no
        // guide. The restarted server has to know how far the ids had been given out, or clients
        // could take a new entity for the dead one.
        ending.Server().game.Destroy(mortal);
        ending.RunTicks();
    }
    TestMatch next({ETarget::Server});
    EXPECT_GT(IdOf(next.Server().game.CreateEntity()), dead);
}

TEST_F(WorldBackupTest, NobodyGetsIdZeroWhenTheIdsOfAnOldWorldBeginAgain) {
    {
        TestMatch ending({ETarget::Server});
        ending.Server().dB.ReplaceUnique<Worlds::WorldInfos>({});
        ending.RunTicks();
        // One below the highest id, the supply runs out just after the restart and has to begin
        // again from the bottom. The test asks for a small id, not for a certain one, and then
        // makes sure that the restart of the count has skipped 0.
        ending.Server().game.ReplaceUnique<LastId>({IdGenerator<In::Game, 0>::MAX - 1});
    }
    TestMatch next({ETarget::Server});
    GameContext& game = next.Server().game;
    EXPECT_LT(IdOf(game.CreateEntity()), 100u);
    EXPECT_FALSE(game.Find<Indices::Id>(0)) << "0 means that there is no entity";
}

TEST_F(WorldBackupTest, AServerWaitsForTheLastBackupOfAnotherAndThenRefusesItsFile) {
    // Tells whether the claim has ended within the given seconds, not whether it got the lock:
    // giving up counts as well. Each call starts a new claim with its own waiting time, and that
    // claim is destroyed on return.
    const auto isClaimed = [&](int p_seconds, const std::function<void()>& p_meanwhile) {
        const Engine::RunningRoutine claim(ClaimBackup(File));
        // The claim meets the taken lock first, and only then does p_meanwhile run, so that a
        // release happens in the middle of the wait.
        Engine::RunFrame(0.1);
        p_meanwhile();
        for (int second = 0; second < p_seconds && claim.IsRunning(); ++second) Engine::RunFrame(1);
        return !claim.IsRunning();
    };
    // A flock belongs to the opened file, not to the process. A second open in the same process
    // therefore conflicts with it just as another server would.
    const int other = open((File.string() + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    ASSERT_EQ(flock(other, LOCK_EX), 0);
    // Together the next two calls bound the patience of a claim: after 50 seconds it still waits,
    // and by 70 it has given up and said so in the log.
    EXPECT_FALSE(isClaimed(50, [] {}));
    EXPECT_TRUE(isClaimed(70, [] {}));
    EXPECT_TRUE(Match.Log.Contains("give this one a file of its own"));
    // Closing the only descriptor releases the lock, and the waiting claim has to notice that
    // within two seconds.
    EXPECT_TRUE(isClaimed(2, [&] { close(other); }));
    const int third = open((File.string() + ".lock").c_str(), O_RDWR | O_CLOEXEC);
    // The routine has been destroyed by now, yet the lock must still be held, since it has to last
    // as long as the server. LOCK_NB makes the attempt fail at once where the test would otherwise
    // hang.
    EXPECT_NE(flock(third, LOCK_EX | LOCK_NB), 0);
    close(third);
}

TEST_F(WorldBackupTest, AServerThatCannotLockItsFileSaysSoAndStarts) {
    // A directory in the place of the lock file can't be opened for writing, which fails for any
    // user, even one whom file permissions don't stop.
    std::filesystem::create_directory(File.string() + ".lock");
    const Engine::RunningRoutine claim(ClaimBackup(File));
    // No frame has run since the claim was made, so it must have ended at its first step, without
    // holding up the start.
    EXPECT_FALSE(claim.IsRunning());
    EXPECT_TRUE(Match.Log.Contains(".lock can't be locked: Is a directory"));
}

TEST_F(WorldBackupTest, NothingInAMatchCanBeHurtAfterARestartUntilTheClientsAreBack) {
    using Combat::Damages::Immortal;
    GameEntity &fighter = Create(100), &respawned = Create(100), &tester = Create(100), &turret = Create(100);
    for (GameEntity* player : {&fighter, &respawned, &tester}) {
        player->Set<Players::Player>(true);
        player->Set<Episodes::InExploration>(true);
    }
    SaveNow();
    EXPECT_FALSE(fighter.Has<Immortal>()) << "this world is new";
    // One fighter has a protection that is still running and another has one with the end 0, which
    // stands for no end. The restart must lengthen the first and leave the second as it is.
    const uint32_t soon = Match.Server().game.Unique<Times::Tick>().Current + 30;
    respawned.Replace<Immortal>({soon});
    tester.Replace<Immortal>({0});
    SaveNow();

    // Nobody is expected to answer at this address, so the next server has a backend by its
    // settings but can't reach it.
    const Replaced backend(DB::BackendOfProcess, DB::BackendAddress::Of("127.0.0.1:1"));
    TestMatch next({ETarget::Server});
    GameContext& game = next.Server().game;
    const auto endFor = [&](const GameEntity& p_fighter) {
        return game.Find<Indices::Id>(IdOf(p_fighter))->GetOrDefault<Immortal>().EndTick;
    };
    const uint32_t first = endFor(fighter);
    EXPECT_GT(first, soon);
    EXPECT_EQ(endFor(respawned), first);
    EXPECT_EQ(endFor(turret), first) << "bots would destroy it";
    EXPECT_EQ(endFor(tester), 0u) << "for good";
    // The end has to keep moving while the backend is silent: a fixed one would run out before any
    // client could return.
    next.RunTicks(60);
    EXPECT_GT(endFor(fighter), first) << "nobody can come back without the backend";

    // An entity born after the restart wasn't in the backup. It must be protected as long as the
    // restored ones, or one side could be hurt while the other can't.
    const auto endForNewMinion = [&] {
        GameEntity& minion = game.CreateEntity();
        minion.Add<Health>({100});
        next.RunTicks(2);
        return minion.GetOrDefault<Immortal>().EndTick;
    };
    // This stands for the first answer of the backend, after which clients can come back.
    next.Server().dB.SetUnique<DB::WhitelistUsers>({});
    EXPECT_EQ(endForNewMinion(), endFor(fighter)) << "it fights the others";
    // The clock jumps 9000 ticks ahead, beyond the end that was set before. The protection has to
    // be measured anew from the new time, or it would be over at once.
    const uint32_t worlds = game.Unique<Times::Tick>().Current + 9000;
    game.ReplaceUnique<Times::Tick>({worlds});
    EXPECT_GT(endForNewMinion(), worlds) << "the server has joined the world's clock";
}

TEST_F(WorldBackupTest, AValueIsSavedWithoutItsModifiers) {
    using namespace Modifiers;
    GameEntity& entity = Create(100);
    ModifiersEntity& modifier = Match.Server().modifiers.CreateEntity();
    modifier.Add<Modifier>({EModifierOrigin::Cards, IdOf(entity), IdOf(entity)});
    modifier.Add<Cards::Effects::HealthModifier>({EModifierOperation::Multiply, 2});
    Match.RunTicks();
    SaveNow();
    // The running server shows 100 doubled. If that 200 were saved as the plain value, the
    // modifier would double it again after the restart, and once more after each further one.
    EXPECT_EQ(entity.Get<Health>().Value, 200);
    const GameEntity& restored = *Restart().Find<Indices::Id>(IdOf(entity));
    EXPECT_EQ(ModifierHelpers::GetUnmodified<Health>(*Next, restored)->Value, 100);
}

TEST_F(WorldBackupTest, ARestartNeitherHealsNorHurtsWhoHasAHigherMaximum) {
    using namespace Modifiers;
    using namespace Combat::Weapon;
    using Cards::Effects::HealthModifier;
    using Cards::Effects::WeaponMagazineCapacityModifier;
    const auto modify = [](Contexts& p_role, const GameEntity& p_target, auto p_effect) {
        ModifiersEntity& modifier = p_role.modifiers.CreateEntity();
        modifier.Add<Modifier>({EModifierOrigin::Cards, IdOf(p_target), IdOf(p_target)});
        modifier.Add(p_effect);
    };
    // The base is 100 and the cards raise it to 150. The levels lie below the base, at it, between
    // base and maximum, and at the maximum, so both healing and cutting would show.
    constexpr float LEVELS[] = {90, 100, 140, 150};
    std::vector<uint32_t> ids;
    for (const float level : LEVELS) {
        GameEntity& hurt = Create(100);
        hurt.Add<WeaponMagazineCapacity>({100});
        modify(Match.Server(), hurt, HealthModifier{EModifierOperation::Add, 25});
        modify(Match.Server(), hurt, HealthModifier{EModifierOperation::Add, 25});
        modify(Match.Server(), hurt, WeaponMagazineCapacityModifier{EModifierOperation::Add, 50});
        // The cards must have taken effect before the levels are set, since 140 and 150 are above
        // the unmodified maximum of 100.
        Match.RunTicks();
        hurt.Replace<Combat::Damages::CurrentHealth>({level});
        hurt.Replace<WeaponMagazine>({static_cast<uint8_t>(level)});
        ids.push_back(IdOf(hurt));
    }
    SaveNow();

    GameContext& game = Restart();
    for (size_t i = 0; i < ids.size(); ++i) {
        GameEntity& restored = *game.Find<Indices::Id>(ids[i]);
        // Health and magazine reach the same numbers by different ways, 100 + 25 + 25 and 100 +
        // 50, so one pair of values serves for both.
        const auto expect = [&](float p_maximum, float p_level) {
            EXPECT_EQ(restored.Get<Health>().Value, p_maximum);
            EXPECT_EQ(restored.Get<Combat::Damages::CurrentHealth>().Value, p_level);
            EXPECT_EQ(restored.Get<WeaponMagazineCapacity>().Value, p_maximum);
            EXPECT_EQ(restored.Get<WeaponMagazine>().Current, p_level);
        };
        // The level must come back unchanged: 90 isn't filled up to 150, and 140 isn't cut to the
        // base of 100 before the cards count again.
        expect(150, LEVELS[i]);

        // One of the two cards doesn't come back, and the other gives less today.
        for (ModifiersEntity& standIn : Next->modifiers.Find<Indices::ModifierTargetId>(ids[i]))
            standIn.Set<Destroyed>(true);
        modify(*Next, restored, HealthModifier{EModifierOperation::Add, 20});
        modify(*Next, restored, WeaponMagazineCapacityModifier{EModifierOperation::Add, 20});
        // No tick runs in these contexts, so the new maximum has to be worked out by hand. It is
        // 100 + 20 = 120: levels of 90 and 100 stay, while 140 and 150 are cut to 120.
        ModifierHelpers::Reapply<Health>(*Next, restored);
        ModifierHelpers::Reapply<WeaponMagazineCapacity>(*Next, restored);
        expect(120, std::min(LEVELS[i], 120.f));
    }
}

TEST_F(WorldBackupTest, NeitherABadNumberNorABadTextCostsTheWorld) {
    // JSON has no way to write NaN. The server must name the component and the entity when it
    // saves, and the value comes back as 0.
    GameEntity& entity = Create(std::numeric_limits<float>::quiet_NaN());
    // The byte ff occurs nowhere in UTF-8, and c3 begins a character of two bytes that ends here
    // too early. Each of them becomes one replacement character, and the readable part of the name
    // stays.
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
    // The mark says that the view of the hub is still to be loaded. While such a hub exists, the
    // listeners must not be called; once it is gone, the next tick calls them.
    hub.Set<Views::ShouldLoadView>(true);
    Match.RunTicks(3);
    EXPECT_EQ(mover.Moves, 0);
    Match.Server().game.Destroy(hub);
    Match.RunTicks();
    EXPECT_EQ(mover.Moves, 1);
    // The listener is a local variable and the server outlives it, so it has to leave the list
    // before the test returns.
    Match.Server().State<Views::ViewsManager>().PostPhysicsListeners.Remove(mover);
}

TEST_F(WorldBackupTest, WhatDoesNotFitThisVersionIsLeftOutAndNamedOnce) {
    // Each entity has another kind of misfit: an unknown field, an unknown component, an unknown
    // enum value, a value of the wrong form, and a former name. Each may cost only itself, so the
    // Health beside it must still arrive.
    WriteDeviceFile(File, R"({"Entities":[
        {"Id":1,"Health":{"Value":7,"Colour":3},"Weather":{"Rain":true},"EntitiesCreated":true},
        {"Id":2,"Episode":{"CurrentPhase":"Overtime"},"Weather":{}},
        {"Id":3,"Position":"here","Hitpoints":{"Value":8}},
        {"Id":4,"Core":{},"Health":{"Value":9},"ReceivedDamageMultiplier":{"BaseDamageReduction":0.05}}],
        "Templates":{"Core":{"Health":{"Value":9}}}})");
    // Loading looks up the names, so the former one must be known before Restart.
    AllTypes().AddFormerName<Health>("Hitpoints");
    GameContext& game = Restart();
    EXPECT_EQ(game.Find<Indices::Id>(1)->Get<Health>().Value, 7);
    EXPECT_EQ(game.Find<Indices::Id>(2)->Get<Episodes::Episode>().CurrentPhase, Episodes::EPhase::None);
    EXPECT_EQ(game.Find<Indices::Id>(3)->Get<Health>().Value, 8);
    EXPECT_EQ(game.Find<Indices::Id>(4)->Get<Health>().Value, 9);
    EXPECT_FALSE(game.Find<Indices::Id>(4)->Has<Combat::Damages::ReceivedDamageMultiplier>()) << "it was weaker then";
    // Weather occurs in entities 1 and 2 but gets a single line, which names the first and counts
    // the rest. These are notes in the log, not errors, as the final check shows.
    for (const char* line : {"Weather: is no component any more (entity 1 and 1 others)",
                             "\"Overtime\" is no value of EPhase (entity 2)", "EntitiesCreated: ", "Position: "})
        EXPECT_TRUE(Match.Log.Contains(line)) << line;
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(WorldBackupTest, AMatchGoesOnWithoutTheCardsThatTheContentHasLost) {
    using namespace Cards;
    const CardInstance kept{"a", "CardClover"}, lost{"b", "Sundial"};
    GameEntity &player = Create(1), &other = Create(1);
    // The lost card is in each list of this player. Piles and equipment only lose that card, even
    // if nothing remains, but an offer to level up is dropped as a whole. The other player's offer
    // has only a known card and stays.
    player.Add<ExplorationCards>({{kept, lost}, {lost}});
    player.Add<CardsEquipped>({{{"c", "Sundial"}, {"d", "CardClover"}}});
    player.Add<Leveling::LevelUp>({{kept, lost}});
    other.Add<Leveling::LevelUp>({{kept}});
    SaveNow();
    GameContext& game = Restart();
    const GameEntity& restored = *game.Find<Indices::Id>(IdOf(player));
    EXPECT_EQ(restored.Get<ExplorationCards>().DrawPile, std::vector{kept});
    EXPECT_TRUE(restored.Get<ExplorationCards>().DiscardPile.empty());
    EXPECT_EQ(restored.Get<CardsEquipped>().Cards, (std::vector<EquippedCard>{{"d", "CardClover"}}));
    EXPECT_FALSE(restored.Has<Leveling::LevelUp>());
    EXPECT_TRUE(game.Find<Indices::Id>(IdOf(other))->Has<Leveling::LevelUp>());
}

TEST_F(WorldBackupTest, AThingGetsAnotherBodyWhenTheContentHasLostItsOwn) {
    GameEntity& robot = AddEntityTemplateInstance(Match.Server().game.CreateEntity(), AssetReference{"RangeRobot1"});
    // This prefab is unknown to the content, unlike the template. Loading has to drop it, since a
    // saved value would otherwise take precedence over that of the template.
    robot.Add<Views::ServerViewPrefab>({ObjectReference{"OldRobot"}});
    SaveNow();
    const GameEntity* restored = Restart().Find<Indices::Id>(IdOf(robot));
    ASSERT_TRUE(restored);
    EXPECT_FALSE(restored->Has<Views::ServerViewPrefab>()) << "the template brings the one of today";
}

TEST_F(WorldBackupTest, LoadersEndWithTheirServerAndWhatWaitsForThemStays) {
    GameEntity& waiting = Create(1);
    waiting.Add<Views::ServerViewPrefab>({ObjectReference{"Turret"}});
    waiting.Set<Views::ShouldLoadView>(true);
    // One tick lets the server begin to load, so that the backup is made in the middle of it.
    Match.RunTicks(1);
    ASSERT_TRUE(waiting.Has<Views::ViewPrefabLoading>());
    SaveNow();
    GameContext& game = Restart();
    // The request must survive so that the new server loads the view itself. The marks of a load
    // in progress must not, because nothing in the new server would ever finish that load.
    EXPECT_TRUE(game.Find<Indices::Id>(IdOf(waiting))->Is<Views::ShouldLoadView>());
    EXPECT_TRUE(game.GetGroup(AnyOf<Views::ViewPrefabLoading, Assets::PrefabAssetId>()).empty());
}

TEST_F(WorldBackupTest, WhatAnEntityHasLostOfItsTemplateStaysLostForRestartsAndNewcomers) {
    using Combat::Weapon::AimAssistEnabled;
    GameEntity& weapon = AddEntityTemplateInstance(Match.Server().game.CreateEntity(), AssetReference{"Slingshot"});
    // The template has to be applied first; only then is taking the component away a loss that
    // must be remembered.
    ASSERT_TRUE(Match.RunUntil([&] { return weapon.Is<AimAssistEnabled>(); }));
    weapon.Set<AimAssistEnabled>(false);
    // A client's clock jumps to that of a server which is more than 5 ticks older. It makes up for less by its pace,
    // which it can't change in a process that also has the server.
    Match.RunTicks(30);
    SaveNow();
    // An earlier version has called the component by another name.
    AllTypes().AddFormerName<AimAssistEnabled>("AimHelp");
    std::string text = *ReadDeviceFile(File);
    // The name has 16 letters and two quotes, which makes the 18 characters replaced below. The
    // check comes first because replacing at npos would throw.
    const size_t name = text.find(R"("AimAssistEnabled")");
    ASSERT_NE(name, text.npos);
    WriteDeviceFile(File, text.replace(name, 18, R"("AimHelp")"));

    TestPlayers newcomer;
    TestMatch& next = newcomer.Match;
    // Waits until the template has been applied on that side. Without this, the component could be
    // missing just because nothing of the template has arrived yet.
    const auto isThere = [&](Contexts& p_role) {
        const GameEntity* own = p_role.game.Find<Indices::Id>(IdOf(weapon));
        return own && own->Is<Templates::EntityTemplateInstanceSetup>() && own->Has<Holdables::Holdable>();
    };
    for (Contexts* role : {&next.Server(), &next.Client()})
        ASSERT_TRUE(next.RunUntil([&] { return isThere(*role); })) << NameOf(role->Role());
    // The extra ticks give a late step of the setup time to bring the component back by mistake.
    next.RunTicks(10);
    for (Contexts* role : {&next.Server(), &next.Client()})
        EXPECT_FALSE(role->game.Find<Indices::Id>(IdOf(weapon))->Is<AimAssistEnabled>()) << NameOf(role->Role());
}

TEST_F(WorldBackupTest, AFileThatCannotBeReadIsSetAsideAndItsNewestCopyRestored) {
    const uint32_t id = IdOf(Create(1));
    SaveNow();
    // The text breaks off within the second entity, as after a write that was cut short. The first
    // entity looks complete, but nothing of such a file may be used.
    constexpr std::string_view HALF = R"({"Entities":[{"Id":1},{"Id")";
    WriteDeviceFile(File, HALF);
    EXPECT_TRUE(Restart().Find<Indices::Id>(id));
    EXPECT_NE(Match.Errors().find("can't be restored"), std::string::npos);
    EXPECT_EQ(ReadDeviceFile(File.string() + ".bad"), HALF);

    // Now the copies are spoilt as well. With nothing left to restore, the server has to start
    // with an empty world instead of failing.
    for (const auto& file : fs::directory_iterator(Folder)) WriteDeviceFile(file, HALF);
    EXPECT_EQ(Restart().Count(), 0u);
}

TEST_F(WorldBackupTest, OneCopyIsReplacedEachHourOneEachDayAndOneEachWeek) {
    const TestFolder folder;
    const fs::path file = folder / "world.json";
    // Lets time pass by making the copies older, then writes and returns the texts of the file,
    // the hourly, the daily and the weekly copy, in this order.
    const auto textsAfter = [&](std::chrono::minutes p_pause, const char* p_text) {
        std::string texts;
        for (const char* copy : {".hour", ".day", ".week"})
            if (const fs::path path = file.string() + copy; fs::exists(path))
                fs::last_write_time(path, fs::last_write_time(path) - p_pause);
        WriteBackup(file, p_text);
        for (const char* copy : {"", ".hour", ".day", ".week"}) texts += *ReadDeviceFile(file.string() + copy);
        return texts;
    };
    using std::chrono::hours, std::chrono::minutes;
    EXPECT_EQ(textsAfter({}, "a"), "aaaa");
    // After 59 minutes no copy is due, and one minute later the hourly one is. With 23 hours more
    // the daily copy is 24 hours old, and with another 6 days the weekly one is 7 days old. A copy
    // that is due takes the new text.
    EXPECT_EQ(textsAfter(minutes(59), "b"), "baaa");
    EXPECT_EQ(textsAfter(minutes(1), "c"), "ccaa");
    EXPECT_EQ(textsAfter(hours(23), "d"), "ddda");
    EXPECT_EQ(textsAfter(hours(6 * 24), "e"), "eeee");
    // A negative pause puts the copies 8 days into the future. If only their age counted, none
    // would be replaced until the clock had caught up with them.
    EXPECT_EQ(textsAfter(-hours(8 * 24), "f"), "ffff") << "somebody has set the clock back";
}

TEST_F(WorldBackupTest, ASymbolicLinkStaysAndTheFileBehindItIsWritten) {
    fs::create_directory(Folder / "volume");
    fs::rename(File, Folder / "volume/world.json");
    // The target is relative, so it is resolved from the folder of the link.
    fs::create_symlink("volume/world.json", File);
    const uint32_t id = IdOf(Create(1));
    SaveNow();
    // Renaming a finished file over the path would replace the link by a plain file. Moving the
    // file behind it back into place then proves that the world was written there.
    EXPECT_TRUE(fs::is_symlink(File));
    fs::remove(File);
    fs::rename(Folder / "volume/world.json", File);
    EXPECT_TRUE(Restart().Find<Indices::Id>(id));
}

/// A container may get the world as a single mounted file. The test mounts one in a process of its own, if the machine
/// allows that.
TEST_F(WorldBackupTest, AFileThatIsMountedByItselfIsWrittenInPlace) {
    const fs::path source = Folder / "volume.json";
    // Runs one write in a child process and returns its exit code: 0 if it was written, 1 if the
    // write threw, 2 if the machine allows no mount. p_room limits the size of a file in bytes and
    // so plays a full disk.
    const auto inContainer = [&](const std::string& p_old, const std::string& p_new, rlim_t p_room = RLIM_INFINITY) {
        WriteDeviceFile(source, p_old);
        const pid_t child = fork();
        if (child != 0) {
            int status = 0;
            waitpid(child, &status, 0);
            return WEXITSTATUS(status);
        }
        // A user namespace of its own gives the child the right to mount, and the mount namespace
        // keeps that mount from the parent, so it ends with the child. A rename onto a mounted
        // file fails, which forces the write in place.
        if (unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0 || mount(source.c_str(), File.c_str(), nullptr, MS_BIND, nullptr))
            _exit(2);
        // Without this, the signal for exceeding the limit would kill the child; ignored, it
        // leaves a write that fails with an error.
        signal(SIGXFSZ, SIG_IGN);
        const rlimit room{p_room, p_room};
        setrlimit(RLIMIT_FSIZE, &room);
        try {
            WriteDeviceFile(File, p_new);
        } catch (const std::exception&) {
            _exit(1);
        }
        // _exit skips destructors and exit handlers. The child has a copy of the whole fixture,
        // and ending it normally would delete the parent's folder.
        _exit(0);
    };
    // The old text is empty, shorter or longer than the 13 bytes of the new one. After the
    // longest, a tail of it would remain if the file weren't cut.
    for (const char* old : {"", "short", "a text that is longer than the new one"}) {
        const int result = inContainer(old, "the new world");
        if (result == 2) GTEST_SKIP() << "this machine lets no test mount a file";
        EXPECT_EQ(result, 0);
        EXPECT_EQ(ReadDeviceFile(source), "the new world");
        EXPECT_FALSE(fs::exists(PartOf(File)));
    }
    // The new text has 29 bytes and the limit is 20, so it can't fit. The failure must be noticed
    // before the old text is touched.
    EXPECT_EQ(inContainer("the old world", "a new world that is too large", 20), 1);
    EXPECT_EQ(ReadDeviceFile(source), "the old world") << "a full disk must cost nothing";
}

TEST_F(WorldBackupTest, AWriteThatFailsIsReportedAndTheNextIsTried) {
    fs::remove(File);
    // A directory at the path makes the write fail. The server has to report that and go on, so
    // that the next backup succeeds once the path is free.
    fs::create_directory(File);
    SaveNow();
    EXPECT_NE(Match.Errors().find("Backup failed: "), std::string::npos);
    fs::remove(File);
    SaveNow();
    EXPECT_GT(Restart().Count(), 0u);
}

}
}
