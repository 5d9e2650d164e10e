// A server that is restarted in the middle of a match goes on with it.
#include "app/Types.h"
#include "core/components/AssetComponents.h"
#include "core/device/DeviceFile.h"
#include "core/life/TimeHelpers.h"
#include "core/types/TypeTable.h"
#include "core/views/DrovPhysics.h"
#include "data/audio/Voice.h"
#include "data/backend/RecordCache.h"
#include "data/body/Physics.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Blocking.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/combat/Weapons.h"
#include "data/meta/CardEffects.h"
#include "data/meta/Cards.h"
#include "data/meta/Leveling.h"
#include "data/meta/RestoredModifier.h"
#include "data/world/Worlds.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/social/VoiceService.h"
#include "tests/gameplay/ai/TestArena.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Backup {
namespace {

using Episodes::EPhase;

/// All that a player would miss: the components with these names, by entity.
using World = std::map<std::string, std::string>;

// Each key is the entity's id and the component's name, such as "17 Health", and the value is the
// component as JSON. Because the id is part of the key, an entity that came back under another id
// would count as lost and as new.
World WorldOf(GameContext& p_game) {
    // A name that fits no registered type is skipped without a word, so a component that gets a
    // new name must get it here too, or it is no longer compared.
    static const std::set<std::string_view> NAMES = {"Episode",
                                                     "EpisodeUserList",
                                                     "EpisodeGameOver",
                                                     "EpisodeResults",
                                                     "MatchId",
                                                     "NextMinionWave",
                                                     "Core",
                                                     "Turret",
                                                     "Minion",
                                                     "PlayerBot",
                                                     "UserRef",
                                                     "FactionNameRef",
                                                     "TeamNameRef",
                                                     "TargetLane",
                                                     "SpawnPosition",
                                                     "CurrentHealth",
                                                     "Health",
                                                     "HealthRegeneration",
                                                     "ReceivedDamageMultiplier",
                                                     "MovedByJoystick",
                                                     "WeaponDamage",
                                                     "WeaponAttackFrequency",
                                                     "WeaponMagazineCapacity",
                                                     "KnockedOut",
                                                     "PlayerExperience",
                                                     "LevelUp",
                                                     "CardsEquipped",
                                                     "ExplorationCards",
                                                     "WeaponInventory",
                                                     "CurrentWeapon",
                                                     "WeaponMagazine",
                                                     "HoldableOwner",
                                                     "HoldableToolOwner",
                                                     "LootContainer",
                                                     "LootContainerRarity",
                                                     "DroppedLoot",
                                                     "Loot",
                                                     "PointOfInterest",
                                                     "Team",
                                                     "TeamPlayers",
                                                     "AimAssistEnabled"};
    // The numbers of an entity's components index this table. An empty place in it means a
    // component without a description, which cannot be written as JSON and is passed over.
    const ContextTypes& types = TypesOfProgram().Of("Game");
    World world;
    for (const Entity* any : p_game.Entities()) {
        const auto& entity = static_cast<const GameEntity&>(*any);
        for (const ComponentNumber number : entity.Numbers())
            if (types[number] && NAMES.contains(types[number]->Name))
                world[std::to_string(IdOf(entity)) + " " + std::string(types[number]->Name)] =
                    types[number]->ToJson(entity.Get(number));
    }
    return world;
}

// The first loop finds what has changed or is lost, the second one what has been added. Equal
// worlds give an empty text, so a test that compares with "" prints the differences when it fails,
// for example "17 Health: 100 became nothing".
std::string Differences(const World& p_before, const World& p_after) {
    std::string text;
    for (const auto& [name, value] : p_before)
        if (const auto found = p_after.find(name); found == p_after.end() || found->second != value)
            text += name + ": " + value + " became " + (found == p_after.end() ? "nothing" : found->second) + "\n";
    for (const auto& [name, value] : p_after)
        if (!p_before.contains(name)) text += name + ": " + value + " is new\n";
    return text;
}

// Gives each test a backup file in a folder of its own. A restart is then simply the end of one
// match and the start of another while the fixture lives, which is why the tests keep their
// servers in blocks.
class Restart : public testing::Test {
protected:
    // The members are ready before this body runs, so the path is already the one that Options has
    // set.
    Restart() { WriteDeviceFile(*CLIOptions::BackupPath(), ""); }

    /// Renames templates in the backup, as if an earlier version of the content had used these names.
    static void RenameTemplates(const std::map<std::string, std::string>& p_names) {
        // Works on the raw text and replaces a name only right after one of the two keys and
        // before a closing quote. With Rifle and Musket, "Range":"Rifle" becomes "Range":"Musket",
        // while a longer name that begins with Rifle stays. The search goes on from the place just
        // changed, so the former name must differ from the present one or the loop would not end.
        std::string text = *ReadDeviceFile(*CLIOptions::BackupPath());
        for (const std::string before : {R"("EntityTemplateInstance":")", R"("Range":")"})
            for (const auto& [name, former] : p_names)
                for (size_t at = 0; (at = text.find(before + name + '"', at)) != text.npos;)
                    text.replace(at + before.size(), name.size(), former);
        WriteDeviceFile(*CLIOptions::BackupPath(), text);
    }

    // Folder must stay declared before Options, which uses its path. Members are also destroyed in
    // reverse, so the folder outlasts the options that point into it.
    const TestFolder Folder;
    const Replaced Options{CLIOptions::Current,
                           {.BackupPath = (Folder / "world.json").string(), .OnlineBackup = false}};
};

// Runs the same test once for each phase in which the first server may have stopped.
class RestartTest : public Restart, public testing::WithParamInterface<EPhase> {};

// The first block brings a match to the wanted phase, makes it hold still and notes its world. A
// new server must then show the same world, and the match must go on through the remaining phases
// until the players are back in the hub without an error.
TEST_P(RestartTest, AMatchIsAsItWasAndGoesOnToItsEnd) {
    const EPhase phase = GetParam();
    World before;
    {
        TestArena arena(1, 7);
        GameContext& game = arena.Game();
        arena.Match.RunTicks(30 * 40);
        arena.OnServer().Replace<Cards::CardsEquipped>({{{"card1", "QuickHands"}}});
        // Nobody fights while the server is saved and restarted, so that nothing may change.
        game.Set<AI::GraphsUpdateDisabled>(true);
        // A core without health ends the Exploration phase. The two later phases can be reached
        // only this way, while the first one needs the core intact.
        if (phase != EPhase::Exploration) arena.CoreOf("occult")->Replace<Combat::Damages::CurrentHealth>({0});
        arena.Match.RunTicks(60);
        // Health that comes back, also that of weapons that have blocked, would go on to do so after the restart. The
        // health of a weapon that still blocks would go down.
        const auto isHealthSteady = [&] {
            using namespace Combat;
            for (const GameEntity& weapon : game.GetGroup(AllOf<Weapon::Blocking>()))
                if (weapon.Get<Weapon::Blocking>().IsBlocking) return false;
            return game
                .GetGroup(AnyOf<Damages::RegeneratingHealth, Weapon::BlockRegenerating, Weapon::BlockCoolingDown>())
                .empty();
        };
        arena.Await("steady health", isHealthSteady);
        // For the Ended phase the current phase is marked as completed at each check, which pushes
        // the match on through Result. For the others it is enough to wait.
        arena.Await("the phase", [&] {
            if (phase == EPhase::Ended) game.UniqueEntity<Episodes::Episode>()->Set<Episodes::PhaseCompleted>(true);
            return arena.Phase() == phase;
        });
        if (phase == EPhase::Result) {
            arena.Match.RunTicks(60);  // all put their weapons down, and those that have blocked recover
            arena.Await("steady health again", isHealthSteady);
            // The client asks for them after some seconds. Without a connection, as after a restart, they come at once.
            arena.Await("the results", [&] { return arena.OnServer().Has<Episodes::EpisodeResults>(); });
        }
        // However many ticks the restart takes, no wave may come meanwhile.
        game.ReplaceUnique<Arena::NextMinionWave>({TimeHelpers::Now(arena.Server()) + 1'000'000});
        // Taken as the last step of the block, after the time of the next wave is set, because
        // that time is among the compared components.
        before = WorldOf(game);
    }
    if (phase == EPhase::Ended) {
        // This phase is over after a tick, so the world is compared before. It is saved again, and must survive that,
        // too.
        const Replaced options(CLIOptions::Current, LocalWorld(7));
        TestMatch match({ETarget::Server}, TestMatch::ConfigsWithRealm());
        EXPECT_EQ(Differences(before, WorldOf(match.Server().game)), "");
    }
    TestEpisode after({"fixers"}, 7);
    GameContext& game = after.Server().game;
    if (phase != EPhase::Ended) {
        EXPECT_EQ(Differences(before, WorldOf(game)), "");
    }

    // The match was held still for the comparison. From here on it has to be played again.
    game.Set<AI::GraphsUpdateDisabled>(false);
    if (phase == EPhase::Exploration) {
        // The group follows the game, so its size is asked for anew below, while standing keeps
        // the number from before.
        const auto minions = game.GetGroup(AllOf<Arena::Minion>());
        const size_t standing = minions.size();
        after.Match.RunTicks(30);
        ASSERT_LE(minions.size(), standing) << "a wave came too early";
        // The wave had been put far off before the restart. Making it due now shows that the
        // restored match still sends waves.
        game.ReplaceUnique<Arena::NextMinionWave>({TimeHelpers::Now(after.Server())});
        after.Match.RunTicks(5);
        EXPECT_GT(minions.size(), standing);
        // The core is found by way of its faction, since the arena with its CoreOf is gone.
        game.Find<Indices::Core>(IdOf(*game.Find<Indices::Faction>("occult")))
            ->Replace<Combat::Damages::CurrentHealth>({0});
        after.Await("the result", [&] { return after.Phase() == EPhase::Result; });
    }
    after.Await("the end", [&] {
        // Each check completes the phase that is running, so the match moves on by itself through
        // however many phases are left. In the None phase there is nothing to complete.
        game.UniqueEntity<Episodes::Episode>()->Set<Episodes::PhaseCompleted>(after.Phase() != EPhase::None);
        return game.GetGroup(AnyOf<AI::PlayerBot, Arena::Minion, Arena::Turret, Arena::Core>()).empty();
    });
    after.AwaitAll("the hub", [](const GameEntity& p_player) { return p_player.Is<Episodes::InHQ>(); });
    EXPECT_EQ(after.Match.Errors(), "");
}

// The phase's name becomes the end of the test's name, in place of a bare index.
INSTANTIATE_TEST_SUITE_P(InPhase, RestartTest, testing::Values(EPhase::Exploration, EPhase::Result, EPhase::Ended),
                         [](const auto& p_info) { return std::string(NameOf(p_info.param)); });

TEST_F(Restart, APlayerWhoHeldAWeaponThatIsGoneFromTheContentGetsAnother) {
    using namespace Combat::Weapon;
    {
        TestArena arena(1, 1);
        arena.AwaitAll("weapons",
                       [](const GameEntity& p_player) { return p_player.Has<Combat::Weapon::CurrentWeapon>(); });
        // A melee weapon chosen by the test shows later that losing the weapon of one slot leaves
        // the other slot alone.
        arena.OnServer().Change<WeaponInventory>(
            [](WeaponInventory& p_inventory) { p_inventory.Weapons[EWeaponType::Melee] = {"MinionClub"}; });
    }
    // This must come after the block, when the first server is gone and its backup is there to be
    // changed. To the next server the Musket is then a weapon that its content does not have.
    RenameTemplates({{"Rifle", "Musket"}});

    TestEpisode after({"fixers"}, 1);
    after.AwaitAll("weapons", [](const GameEntity& p_player) { return p_player.Has<Combat::Weapon::CurrentWeapon>(); });
    const auto& weapons = after.OnServer().Get<WeaponInventory>().Weapons;
    EXPECT_EQ(weapons.at(EWeaponType::Range).RuntimeKey(), "Rifle");
    EXPECT_EQ(weapons.at(EWeaponType::Melee).RuntimeKey(), "MinionClub") << "only the other one is lost";
    int lines = 0;
    // Each line that mentions the Musket adds 1. The loss must be logged once, neither passed over
    // nor repeated each tick, and it must not count as an error.
    for (const Engine::LogLine& line : after.Match.Log.Lines()) lines += line.Text.find("Musket") != line.Text.npos;
    EXPECT_EQ(lines, 1);
    EXPECT_EQ(after.Match.Errors(), "");
}

/// Tells the server these cards, as the backend does.
void Know(Contexts& p_server, const std::vector<std::string>& p_cards) {
    // The whole list is replaced, not added to. An empty one is still an answer: it tells the
    // server that the cards no longer exist, which differs from not having heard of them yet.
    DB::Cards::CardTemplatesList list;
    for (const std::string& id : p_cards) list.CardTemplates[id] = {id, "Endurance", id, {}, 0};
    p_server.dB.ReplaceUnique(std::move(list));
}

// Maxima raised by cards must hold from the first moment after a restart, although the server does
// not know the cards yet. Restored modifiers stand in for them until the list arrives, and must
// then give way both when the cards are still there and when they are gone.
TEST_F(Restart, CardsRaiseTheSameMaximaAsBeforeOnceTheyAreBackAndNoneWhenTheyAreGone) {
    using namespace Combat;
    const auto weaponOf = [](TestEpisode& p_episode) {
        return WeaponUtil::GetCurrentWeapon(p_episode.Server().game, p_episode.OnServer());
    };
    const std::vector<std::string> cards = {"CardOakheart", "CardBandolier"};
    // These two outlive the block, so that the later servers can be measured against the first
    // one.
    float health = 0;
    uint8_t rounds = 0;
    {
        TestEpisode before;
        before.Start();
        Know(before.Server(), cards);
        // Health that came back by itself would hide whether the missing 5 points were kept.
        before.OnServer().Set<Damages::HealthRegenerationIsBlock>(true);
        before.OnServer().Replace<Leveling::PlayerExperience>({3, 0, 1000});
        before.OnServer().Replace<Cards::CardsEquipped>({{{"one", cards[0]}, {"two", cards[1]}}});
        // The two cards show in different ways: one in a maximum health above 100, the other in a
        // modifier for the magazine. Both must be there before the values are read.
        before.Await("both cards", [&] {
            const GameEntity* weapon = weaponOf(before);
            return weapon && weapon->Has<Weapon::WeaponMagazine>() &&
                   before.OnServer().Get<Damages::Health>().Value > 100 &&
                   !before.Server().modifiers.GetGroup(AllOf<Cards::Effects::WeaponMagazineCapacityModifier>()).empty();
        });
        before.Match.RunTicks(3);
        health = before.OnServer().Get<Damages::Health>().Value;
        rounds = weaponOf(before)->Get<Weapon::WeaponMagazineCapacity>().Value;
        // Health and rounds are set a little below their maxima. A restart that simply filled them
        // up would otherwise look right: with a maximum of 120, it is 115 that must come back.
        before.OnServer().Replace<Damages::CurrentHealth>({health - 5});
        weaponOf(before)->Replace<Weapon::WeaponMagazine>({static_cast<uint8_t>(rounds - 1)});
    }
    const auto expectAsBefore = [&](TestEpisode& p_after) {
        ASSERT_TRUE(weaponOf(p_after));
        EXPECT_EQ(p_after.OnServer().Get<Damages::Health>().Value, health);
        EXPECT_EQ(p_after.OnServer().Get<Damages::CurrentHealth>().Value, health - 5);
        EXPECT_EQ(weaponOf(p_after)->Get<Weapon::WeaponMagazineCapacity>().Value, rounds);
        EXPECT_EQ(weaponOf(p_after)->Get<Weapon::WeaponMagazine>().Current, rounds - 1);
    };
    // The order matters, because the second server continues from what the first one leaves. The
    // round with the cards changes nothing and can be followed by the other, but the round without
    // them lowers the maxima for good.
    for (const bool areGone : {false, true}) {
        TestEpisode after;
        const auto standIns = after.Server().modifiers.GetGroup(AllOf<Modifiers::RestoredModifier>());
        EXPECT_FALSE(standIns.empty());
        expectAsBefore(after);
        Know(after.Server(), areGone ? std::vector<std::string>() : cards);
        after.Await("the cards", [&] {
            if (!areGone) {
                EXPECT_EQ(after.OnServer().Get<Damages::Health>().Value, health) << "no card counts twice";
            }
            return standIns.empty();
        });
        after.Match.RunTicks(3);
        if (!areGone) {
            expectAsBefore(after);
            continue;
        }
        // Without the cards the maximum is back at 100. Current health and rounds may not stay
        // above their maxima, so both must come down with them.
        EXPECT_EQ(after.OnServer().Get<Damages::Health>().Value, 100);
        EXPECT_EQ(after.OnServer().Get<Damages::CurrentHealth>().Value, 100);
        const GameEntity& weapon = *weaponOf(after);
        EXPECT_LT(weapon.Get<Weapon::WeaponMagazineCapacity>().Value, rounds);
        EXPECT_EQ(weapon.Get<Weapon::WeaponMagazine>().Current, weapon.Get<Weapon::WeaponMagazineCapacity>().Value);
        EXPECT_EQ(after.Match.Errors(), "");
    }
}

TEST_F(Restart, ThePlayerStillHoldsTheWeaponOfACardAlsoBeforeTheCardsAreBack) {
    using namespace Combat::Weapon;
    // Joins the template's name and the entity's id, such as "Slingshot42". Equal texts therefore
    // mean the very same entity, while starts_with asks for the kind alone. Holding nothing gives
    // an empty text.
    const auto heldBy = [](TestEpisode& p_episode) {
        const GameEntity* held = Combat::WeaponUtil::GetCurrentWeapon(p_episode.Server().game, p_episode.OnServer());
        return held ? held->Get<Templates::EntityTemplateInstance>().Id.value_or("") + std::to_string(IdOf(*held)) : "";
    };
    std::string weapon;
    {
        TestEpisode before;
        before.Start();
        Know(before.Server(), {"CardOldFaithful"});
        before.OnServer().Replace<Leveling::PlayerExperience>({3, 0, 1000});
        before.OnServer().Replace<Cards::CardsEquipped>({{{"one", "CardOldFaithful"}}});
        before.Await("the card's weapon", [&] { return heldBy(before).starts_with("Slingshot"); });
        weapon = heldBy(before);
    }
    for (const bool isGone : {false, true}) {
        TestEpisode after;
        // Looks at each of 60 ticks and not just at the last one, so a weapon that is swapped away
        // and back for a moment is noticed too.
        const auto expectWeapon = [&] {
            for (int tick = 0; tick < 60; ++tick) {
                after.Match.RunTicks(1);
                ASSERT_EQ(heldBy(after), weapon);
            }
        };
        // The first look comes before the server knows any card, when the weapon can rest on
        // nothing but the backup.
        expectWeapon();
        Know(after.Server(), isGone ? std::vector<std::string>() : std::vector<std::string>{"CardOldFaithful"});
        // The group fills only when the card's effect is enabled. The second look then covers the
        // moment in which the card takes over from what was restored.
        const auto effects =
            after.Server().cards.GetGroup(AllOf<Cards::Effects::WeaponInventoryModifier, Cards::CardEffectEnabled>());
        if (isGone) {
            // When the card is gone its weapon must go as well, and the player falls back to the
            // Rifle.
            after.Await("the first weapon", [&] { return heldBy(after).starts_with("Rifle"); });
        } else {
            after.Await("the card", [&] { return !effects.empty(); });
            expectWeapon();
        }
        EXPECT_EQ(after.Match.Errors(), "");
    }
}

TEST_F(Restart, NobodyIsBuriedWhenAnUpdateHasRaisedTheGround) {
    float ground = 0;
    {
        TestEpisode before;
        before.Match.RunTicks(60);
        ground = PlaceOf(before.OnServer()).Y;
        // The ground stays as it is and the player is put 1.5 below it, which looks the same to
        // the next server as ground that has risen by 1.5.
        before.OnServer().Replace<Transforms::Position>({PlaceOf(before.OnServer()) - UP * 1.5f});
    }
    TestEpisode after;
    after.Match.RunTicks(150);
    // The saved place lies at ground - 1.5 and would fail this, so the player must have been
    // lifted.
    EXPECT_GT(PlaceOf(after.OnServer()).Y, ground - 1);
    EXPECT_TRUE(after.OnServer().Is<Controls::PlayerControllerGrounded>());
    EXPECT_EQ(after.Match.Errors(), "");
}

/// The ground under a house of the hub.
static Vector3 GroundUnderAHouse(Contexts& p_server, Vector3 p_near) {
    const Engine::QueryFilter solid{p_server.config.Unique<Physics::LayersConfigComponent>().ObstacleLayers};
    for (int i = 0; i < 60 * 60; ++i) {
        // Searches a grid of 60 by 60 points, 2 apart, from 100 above p_near. For i = 61 the
        // remainder is 1 and the whole quotient is 1, so the point lies at -58 along both X and Z.
        // The full range is -60 to 58.
        const Vector3 above = p_near + Vector3{i % 60 - 30.f, 50, i / 60 - 30.f} * 2;
        const auto roof = DrovPhysics(p_server).Raycast(above, -UP, 200, solid);
        // A hit less than 5 above p_near is taken for ground or something low, not for a roof.
        if (!roof || roof->Point.Y < p_near.Y + 5) continue;
        // The second ray starts 0.05 below the point that was hit, so as not to meet the same
        // surface again. What it finds counts only when it is within 0.1 of the height of p_near,
        // which leaves out upper floors.
        const auto ground = DrovPhysics(p_server).Raycast(roof->Point - UP * 0.05f, -UP, 20, solid);
        if (ground && std::abs(ground->Point.Y - p_near.Y) < 0.1f) return ground->Point;
    }
    // googletest reports the exception as a failure, so a hub without a fitting house does not
    // pass unnoticed.
    throw std::runtime_error("The hub has no house");
}

TEST_F(Restart, WhereAHouseStandsNowNobodyIsPutOnItsRoof) {
    Vector3 ground;
    {
        TestEpisode before;
        before.Match.RunTicks(60);
        ground = GroundUnderAHouse(before.Server(), PlaceOf(before.OnServer()));
        // Straight above this place is a roof. A search for the ground that came from high up
        // would end on it.
        before.OnServer().Replace<Transforms::Position>({ground - UP * 1.5f});
    }
    TestEpisode after;
    after.Match.RunTicks(150);
    // The height must be that of the ground under the house, not of the roof, which is at least 5
    // higher than the place the search began from. Sideways the player may be moved, by less than
    // 30.
    EXPECT_NEAR(PlaceOf(after.OnServer()).Y, ground.Y, 1);
    EXPECT_LT(Distance(PlaceOf(after.OnServer()), ground), 30);
    EXPECT_TRUE(after.OnServer().Is<Controls::PlayerControllerGrounded>());
    EXPECT_EQ(after.Match.Errors(), "");
}

TEST_F(Restart, AServerThatEndedEarlyMakesTheVoiceChannelsThatItStillLacks) {
    using Audio::Voice::VoiceChatChannelInfo;
    const Replaced voice(Audio::Voice::VoiceServiceOfProcess, {{"test:1", "a key"}});
    std::set<std::string> names;
    // Each round is a new server that continues from the backup of the one before and stops when
    // it has this many channels. The second 6 starts with all of them and must add none.
    for (const size_t count : {1, 4, 6, 6}) {
        TestMatch match({ETarget::Server});
        match.Server().dB.ReplaceUnique<Worlds::WorldInfos>({});
        // Counts the channels that have both their info and their faction. The check at the end
        // counts those with the info alone, so a channel left half made by an early stop would
        // make the two differ.
        const auto whole = match.Server().game.GetGroup(AllOf<VoiceChatChannelInfo, Factions::FactionRef>());
        EXPECT_TRUE(match.RunUntil([&] { return whole.size() >= count; })) << whole.size() << " of " << count;
        match.RunTicks(count == 6 ? 60 : 3);  // the next one is being made
        std::set<std::string> now;
        for (const GameEntity& channel : whole) now.insert(*channel.Get<VoiceChatChannelInfo>().ChannelName);
        // includes needs sorted ranges, which a std::set gives. In the first round names is empty,
        // so the check passes and only fills it for the next round.
        EXPECT_TRUE(std::ranges::includes(now, names)) << "the names of the backup stay";
        names = now;
        if (count == 6) {
            EXPECT_EQ(match.Server().game.GetGroup(AllOf<VoiceChatChannelInfo>()).size(), 6u);
        }
        EXPECT_EQ(match.Errors(), "");
    }
}

}
}
