// Tests what a bot does besides fighting, with the game's own behaviour tree.
#include "core/assets/AssetsExtensions.h"
#include "data/avatars/Animation.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Revive.h"
#include "data/combat/Weapons.h"
#include "data/meta/Loots.h"
#include "data/realm/PointOfInterest.h"
#include "data/world/Matchmaking.h"
#include "gameplay/ai/pathfinding/PathfindingUtil.h"
#include "gameplay/combat/CombatUtility.h"
#include "tests/gameplay/ai/Duel.h"

namespace Drovix::AI {
namespace {

using namespace Avatars::Animation;
using namespace Combat::Damages;
using Transforms::Position;

/// The player and one bot of its side stand on the middle road. No enemy is left, no robot and no turret, and no
/// minion comes.
class ABot : public testing::Test {
protected:
    // The 60 ticks let the two bots join, one on each side. The one on the player's side is kept,
    // and everything that could start a fight is destroyed, so a test has to bring in its own
    // danger. The delay of the first wave is longer than any of the tests run.
    ABot() {
        Arena.Match.RunTicks(60);
        for (GameEntity& bot : Arena.Game().GetGroup(AllOf<PlayerBot, Players::Player>()))
            if (Combat::CombatUtility::AreOfOneFaction(bot, Player))
                Bot = &bot;
            else
                bot.Set<Destroyed>(true);
        using PointOfInterest::PoIRobotSpawner, PointOfInterest::PoIRobot;
        for (GameEntity& danger : Arena.Game().GetGroup(AnyOf<PoIRobotSpawner, PoIRobot, Arena::Turret>()))
            danger.Set<Destroyed>(true);
        Configure<Arena::ArenaConfigComponent>(Arena.Server(),
                                               [](auto& p_config) { p_config.FirstWaveDelay = {1'000'000}; });
        // Has to be read before the next line moves the bot away. Tests compare places with it to
        // tell a respawn or a walk home from staying on the road.
        Home = PlaceOf(*Bot);
        Bot->Replace<Position>({{195, 14, 195}});
        CreateCommand<Transforms::Teleport>(Arena.Server(), {{190, 15, 190}}, IdOf(Player));
    }
    // The check stands here so that it covers each test of this fixture, also one that an ASSERT
    // has ended early.
    ~ABot() override { EXPECT_EQ(Arena.Match.Errors(), ""); }
    bool Within(int p_seconds, const std::function<bool()>& p_isSo) {
        return Arena.Match.RunUntil(p_isSo, 30 * p_seconds);
    }

    // The player below is a reference that comes out of the arena, so the arena must be declared
    // first.
    TestArena Arena{1, 2};
    GameEntity& Player = Arena.OnServer();
    GameEntity* Bot = nullptr;
    Vector3 Home;
};

TEST_F(ABot, RevivesAFriend) {
    Player.Replace<CurrentHealth>({0});
    // Health of 0 becomes a knockout only when the match ticks. Without this wait, the next check
    // would hold at once, before the player has fallen.
    ASSERT_TRUE(Within(1, [&] { return Player.Has<KnockedOut>(); }));
    EXPECT_TRUE(Within(15, [&] { return !Player.Has<KnockedOut>(); }));
}

TEST_F(ABot, GoesHomeToHealAndRespawnsThere) {
    // After a restart of the server, trees begin anew wherever their bots stand.
    Bot->Change<BehaviourTree>([](BehaviourTree& p_tree) { p_tree.Update.reset(); });
    Arena.Match.RunTicks(5);
    Bot->Replace<CurrentHealth>({15});
    // The bot starts far from home with 15 points. Reaching more than 90 and standing within 20 of
    // home together show that it walked back to heal.
    EXPECT_TRUE(Within(40, [&] { return Bot->Get<CurrentHealth>().Value > 90; }));
    EXPECT_LT(Distance(PlaceOf(*Bot), Home), 20);

    Bot->Replace<Position>({{195, 14, 195}});
    Bot->Replace<CurrentHealth>({0});
    ASSERT_TRUE(Within(1, [&] { return Bot->Has<KnockedOut>(); }));
    ASSERT_TRUE(Within(30, [&] { return !Bot->Has<KnockedOut>(); }));
    // The place and the pose get a second of their own, as they need not change in the same tick
    // in which the knockout ends.
    EXPECT_TRUE(Within(1, [&] { return Distance(PlaceOf(*Bot), Home) < 20; }));
    EXPECT_TRUE(Within(1, [&] { return Bot->Get<AvatarPose>().Current == EPose::Stand; }));
}

TEST_F(ABot, WaitsForItsFriendInsteadOfRespawning) {
    Bot->Replace<CurrentHealth>({0});
    ASSERT_TRUE(Within(1, [&] { return Bot->Has<Episodes::Spawning::RespawnTime>(); }));
    // Both an action and a condition: each check sends the command once more, as a player does who
    // keeps on reviving, and then tells whether the bot is up.
    const auto revive = [&] {
        CreateCommand<Combat::Revive::Inputs::Revive>(Arena.Server(), {IdOf(*Bot)}, IdOf(Player));
        return !Bot->Has<KnockedOut>();
    };
    CreateCommand<Transforms::Teleport>(Arena.Server(), {PlaceOf(*Bot) + RIGHT}, IdOf(Player));
    ASSERT_TRUE(Within(1, [&] { return revive() || Bot->Has<Combat::Revive::BeingRevived>(); }));
    // Makes the respawn due while the revival is already under way. The bot has to wait for its
    // friend nevertheless, and the distance from home below proves that it got up on the spot
    // instead of respawning.
    Bot->Replace<Episodes::Spawning::RespawnTime>({0});
    ASSERT_TRUE(Within(5, revive));
    EXPECT_GT(Distance(PlaceOf(*Bot), Home), 50);
}

TEST_F(ABot, LooksAtItsMapWhereNobodyIsAboutAndTakesItsRifleAgain) {
    // The bot has no current weapon while it holds its map, so losing the weapon and getting it
    // back mark the beginning and the end of a look.
    const auto hasRifle = [&] { return Bot->Has<Combat::Weapon::CurrentWeapon>(); };
    ASSERT_TRUE(Within(1, hasRifle));
    ASSERT_TRUE(Within(120, [&] {
        if (Distance(PlaceOf(*Bot), Home) > 130) Bot->Replace<Position>({{195, 14, 195}});  // before it takes the core
        return !hasRifle();
    }));
    EXPECT_TRUE(Within(5, hasRifle));
}

TEST_F(ABot, FiresBackAtWhoShootsFromBehindAndAfar) {
    // Puts the player on the other side, so the friend from the setup becomes an enemy of the bot.
    SetFaction(Arena.Server(), TestPlayers::NameOf(0), "occult");
    Bot->Replace<Position>({{150, 14, 150}});  // it walks away from there
    CreateCommand<Transforms::Teleport>(Arena.Server(), {{171, 15, 171}}, IdOf(Player));
    Arena.Match.RunTicks(30);
    // One hit from about 30 away (21 along both X and Z) is all the bot learns. It passes only if
    // the player's last damage comes from this bot, so it has to turn, aim and hit.
    Combat::CombatUtility::ApplyDamage(Arena.Server(), IdOf(Player), IdOf(*Bot), {9}, {}, {});
    EXPECT_TRUE(Within(15, [&] {
        const auto* last = Player.TryGet<LastDamageReceived>();
        return last && last->AttackerId == IdOf(*Bot);
    }));
}

TEST_F(ABot, TurnsBackToWhoAttacksItsCore) {
    SetFaction(Arena.Server(), TestPlayers::NameOf(0), "occult");
    Bot->Replace<Position>({{222, 14, 222}});
    CreateCommand<Transforms::Teleport>(Arena.Server(), {{243, 15, 243}}, IdOf(Player));
    Player.Replace<Immortal>({});
    EXPECT_TRUE(Within(20, [&] {
        // Repeats a tiny hit at each check, so the attack on the core goes on until the bot
        // reacts, at little cost to the core.
        Combat::CombatUtility::ApplyDamage(Arena.Server(), IdOf(Player), IdOf(*Arena.CoreOf("fixers")), {0.1f}, {}, {});
        const auto* aim = Bot->TryGet<AIFacingTarget>();
        return aim && aim->EntityRef == IdOf(Player);
    }));
}

TEST_F(ABot, OpensAContainerAndTakesWhatFallsOutUnlessAPersonStandsThere) {
    GameEntity& chest = *Arena.Game().GetGroup(AllOf<Loots::LootContainerRarity, Loots::LootContainer>()).begin();
    chest.Replace<Position>({{192, 14, 192}});
    const auto loot = Arena.Game().GetGroup(AllOf<Loots::Loot>());
    // Puts the person and the bot back to their starting places and gives the bot 8 s to open the
    // chest, which is about 8.5 away from it.
    const auto isOpenedBeside = [&](Vector3 p_person) {
        CreateCommand<Transforms::Teleport>(Arena.Server(), {p_person}, IdOf(Player));
        Bot->Replace<Position>({{186, 14, 186}});
        return Within(8, [&] { return chest.Has<Loots::DroppedLoot>(); });
    };
    // The case where the chest must stay closed comes first, because dropped loot would make the
    // second one pass at once. Here the person stands 3 from the chest, and in the next call far
    // off.
    EXPECT_FALSE(isOpenedBeside({192, 15, 195}));
    ASSERT_TRUE(isOpenedBeside({243, 15, 243}));
    // The group is live: it fills when the chest drops its loot and is empty again when the bot
    // has picked up everything.
    ASSERT_TRUE(Within(1, [&] { return !loot.empty(); }));
    EXPECT_TRUE(Within(6, [&] { return loot.empty(); }));
}

TEST_F(ABot, ReloadsBehindCoverAndStaysWhereThereIsNone) {
    using namespace Combat::Weapon;
    SetFaction(Arena.Server(), TestPlayers::NameOf(0), "occult");
    // Neither of the two may fall, as the loop needs both at each of its 20 places, from 120 to
    // 196 in steps of 4.
    Player.Replace<Immortal>({});
    Bot->Replace<Immortal>({});
    int hidden = 0, stayed = 0;
    for (float along = 120; along < 200; along += 4) {
        const Vector3 place = Pathfinding::PathfindingUtil::NearestWalkable(Arena.Server(), {along, 14, along + 8});
        Bot->Replace<Position>({place});
        CreateCommand<Transforms::Teleport>(Arena.Server(), {{along + 4, 15, along}}, IdOf(Player));
        Arena.Match.RunTicks(5);
        GameEntity& rifle = *Combat::WeaponUtil::GetCurrentWeapon(Arena.Game(), *Bot);
        rifle.Change<WeaponMagazine>([](WeaponMagazine& p_magazine) { p_magazine.Current = 0; });
        ASSERT_TRUE(Within(1, [&] { return rifle.Has<WeaponReloading>(); })) << along;
        // While it reloads, the bot either has a destination, which is its cover, or none, and
        // then it stays. The pointer is used only before the next ticks, which may remove the
        // component.
        const auto* goal = Bot->TryGet<Pathfinding::AgentDestination>();
        ++(goal ? hidden : stayed);
        EXPECT_LT(goal ? Distance(goal->Position, PlaceOf(*Bot)) : 0, 25);
        // The reload has to end before the next place, so that each round begins with one that is
        // new.
        ASSERT_TRUE(Within(5, [&] { return !rifle.Has<WeaponReloading>(); }));
    }
    // Both outcomes must turn up along the road. If only one did, the test would say nothing about
    // the other choice.
    EXPECT_GT(hidden, 0);
    EXPECT_GT(stayed, 0);
}

TEST_F(ABot, FillsItsMagazineBetweenFights) {
    using namespace Combat::Weapon;
    const auto rifle = [&] { return Combat::WeaponUtil::GetCurrentWeapon(Arena.Game(), *Bot); };
    ASSERT_TRUE(Within(2, rifle));
    rifle()->Replace<WeaponMagazine>({3});
    // The weapon can be away for a while, for example during a look at the map, so the pointer is
    // tested before each use.
    EXPECT_TRUE(Within(8, [&] { return rifle() && rifle()->Get<WeaponMagazine>().Current == 20; }));
}

TEST_F(ABot, RevivesNobodyBeforeAnEnemyInSightHasFallen) {
    GameEntity& robot = AddEntityTemplateInstance(Arena.Game().CreateEntity(), AssetReference{"MeleeRobot1"});
    robot.Add<Position>({{186, 14, 186}});
    robot.Add<Transforms::Rotation>({Quaternion::IDENTITY});
    Bot->Replace<Immortal>({});
    Arena.Match.RunTicks(20);
    Player.Replace<CurrentHealth>({0});
    ASSERT_TRUE(Within(1, [&] { return Player.Has<KnockedOut>(); }));
    // Ends with whichever comes first, the fall of the robot or the revival. If the player is
    // still down after it, the robot fell first, which is the order wanted here.
    ASSERT_TRUE(Within(30, [&] { return robot.Has<KnockedOut>() || !Player.Has<KnockedOut>(); }));
    EXPECT_TRUE(Player.Has<KnockedOut>());
    EXPECT_TRUE(Within(15, [&] { return !Player.Has<KnockedOut>(); }));
}

TEST_F(ABot, StaysInAFightThatItWins) {
    SetFaction(Arena.Server(), TestPlayers::NameOf(0), "occult");
    // With both immortal, the fight cannot end within the 4 s that the test watches.
    for (GameEntity* fighter : {&Player, Bot}) fighter->Replace<Immortal>({});
    CreateCommand<Transforms::Teleport>(Arena.Server(), {{185, 15, 185}}, IdOf(Player));
    Arena.Match.RunTicks(10);
    Player.Replace<CurrentHealth>({20});
    // The bot is hurt, but its enemy has even less left with 20 points. The bot may lose at most 5
    // of its distance from home, so a retreat would show.
    Bot->Replace<CurrentHealth>({35});
    const float distance = Distance(PlaceOf(*Bot), Home);
    Arena.Match.RunTicks(120);
    EXPECT_GT(Distance(PlaceOf(*Bot), Home), distance - 5);
    const auto* aim = Bot->TryGet<AIFacingTarget>();
    ASSERT_TRUE(aim);
    EXPECT_EQ(aim->EntityRef, IdOf(Player));
}

TEST_F(ABot, GetsAheadWhileAFriendCrossesTheLanes) {
    // A chest near the road would draw the bot away from its lane and spoil the distance measured
    // below.
    for (GameEntity& chest : Arena.Game().GetGroup(AllOf<Loots::LootContainer>())) chest.Set<Destroyed>(true);
    const Vector3 start = PlaceOf(*Bot);
    std::set<int> lanes;
    for (int second = 0; second < 12; ++second) {
        // Gives lane 0 for two seconds, then lane 1 for two, and so on. The friend thus jumps
        // between the middles of two lanes, and the bot must change its own lane at times but
        // still get more than 40 ahead in 12 s.
        const auto& road = Arena.Game().Find<Indices::Lane>(second / 2 % 2)->Get<Arena::Lane>().Waypoints;
        CreateCommand<Transforms::Teleport>(Arena.Server(), {road[road.size() / 2] + UP}, IdOf(Player));
        Arena.Match.RunTicks(30);
        lanes.insert(Bot->Get<Arena::TargetLane>().LaneIndex);
    }
    EXPECT_GT(lanes.size(), 1u);
    EXPECT_GT(Distance(PlaceOf(*Bot), start), 40);
}

TEST_F(ABot, FallsBackWhenItRunsInsideTheBodyOfAFriend) {
    // Without its tree, the bot makes no decisions of its own and just runs to the destination set
    // here.
    Bot->Remove<BehaviourTree>();
    Bot->Set<Pathfinding::AgentWalking>(false);
    Bot->Set<Pathfinding::AgentRunning>(true);
    const Vector3 goal{150, 14, 150};
    Bot->Replace<Pathfinding::AgentDestination>({goal});
    // The goal is about 64 away at the start, so the bot has run some 9 by then and the
    // measurement does not include its start.
    ASSERT_TRUE(Within(20, [&] { return Distance(PlaceOf(*Bot), goal) < 55; }));
    const auto metresInHalfASecond = [&](Vector3 p_toFriend) {
        const Vector3 start = PlaceOf(*Bot);
        for (int tick = 0; tick < 15; ++tick) {
            // The friend is set anew on each tick, because the bot runs on and would leave a body
            // that stands still.
            Player.Replace<Position>({PlaceOf(*Bot) + p_toFriend});
            Arena.Match.RunTicks(1);
        }
        return Distance(PlaceOf(*Bot), start);
    };
    // Three above its head the friend is out of the way, and 2.5 in 15 ticks is the full 5 a
    // second. Half a unit above, the bodies overlap and the bot falls to half that speed.
    EXPECT_NEAR(metresInHalfASecond(3 * UP), 2.5f, 0.1f);
    EXPECT_NEAR(metresInHalfASecond(0.5f * UP), 1.25f, 0.1f);
}

TEST_F(ABot, RunsFromAGuardedCoreToATurretWithoutTurningBack) {
    // The setup has destroyed all turrets, so the test brings one of its own to the middle lane
    // and gives it to the enemy.
    GameEntity& turret = AddEntityTemplateInstance(Arena.Game().CreateEntity(), AssetReference{"Turret"});
    turret.Add<Position>({{140, 14, 140}});
    turret.Add<Factions::FactionRef>({Arena.FactionId("occult")});
    turret.Add<Arena::Turret>({1});
    Bot->Replace<Immortal>({});
    const Vector3 core = PlaceOf(*Arena.CoreOf("occult")), ahead = (PlaceOf(turret) - core).Normalized();
    // Starts 12 from the enemy core on the line to the turret, moved to the nearest place where
    // one can walk. Turning back to the core again and again would use up the 25 s.
    Bot->Replace<Position>({Pathfinding::PathfindingUtil::NearestWalkable(Arena.Server(), core + 12 * ahead)});
    EXPECT_TRUE(Within(25, [&] { return Distance(PlaceOf(*Bot), PlaceOf(turret)) < 22; }));
}

TEST(PlayerBots, LeaveASideWithTooManyPlayersAlsoWhenTheOtherSideHasRoom) {
    TestArena arena(1, 2);
    arena.Match.RunTicks(60);
    const auto& own = arena.OnServer().Get<Factions::FactionNameRef>();
    const auto countOfSide = [&] {
        int count = 0;
        for (const GameEntity& player : arena.Game().GetGroup(AllOf<Players::Player, Factions::FactionNameRef>()))
            count += player.Get<Factions::FactionNameRef>().FactionName == own.FactionName;
        return count;
    };
    // Taken as the limit, the present number makes the side exactly full. The bot that changes
    // sides below is then one too many and leaves a free place behind, yet the side must shrink to
    // the limit again.
    const int places = countOfSide();
    Configure<Episodes::Matchmaking::MatchmakingConfigComponent>(
        arena.Server(), [places](auto& p_config) { p_config.MaxPlayersPerFaction = places; });
    for (GameEntity& bot : arena.Game().GetGroup(AllOf<PlayerBot, Players::Player>()))
        if (!Combat::CombatUtility::AreOfOneFaction(bot, arena.OnServer())) {
            bot.Replace<Factions::FactionNameRef>(own);
            break;
        }
    EXPECT_EQ(countOfSide(), places + 1);
    arena.Match.RunTicks(3);
    EXPECT_EQ(countOfSide(), places);
}

TEST(PlayerBots, TakeThePlacesThatPlayersLeaveDuringAMatch) {
    TestEpisode episode({"fixers", "occult", "occult"}, 19);
    episode.Start();
    using InMatch = std::map<std::string, int>;
    const auto await = [&](const InMatch& p_sides) {
        episode.Await("full sides", [&] {
            SendRecordsOfBots(episode.Server());
            InMatch sides;
            for (const GameEntity& player : episode.Server().game.GetGroup(
                     AllOf<Players::Player, Factions::FactionNameRef, Episodes::InExploration>()))
                ++sides[std::string(View(player.Get<Factions::FactionNameRef>().FactionName))];
            // The whole map has to match, so a side with one player too many fails just like one
            // with too few. Only players who are already in exploration count.
            return sides == p_sides;
        });
    };
    await({{"fixers", 10}, {"occult", 10}});
    for (const int leaver : {1, 2}) {
        CreateCommand<Episodes::Matchmaking::Inputs::LeaveSession>(episode.Server(), {TestPlayers::NameOf(leaver)});
        // Waiting for 9 first makes sure that the place has really become free. Otherwise, the
        // wait for 10 could end with the old state, before anyone has left.
        await({{"fixers", 10}, {"occult", 9}});
        await({{"fixers", 10}, {"occult", 10}});
    }
    EXPECT_EQ(episode.Match.Errors(), "");
}

TEST(ANewcomer, IsShotAtByTwoBotsAtOnce) {
    for (const uint64_t seed : {1, 2, 3, 4}) {
        Duel duel(seed, 3, Duel::MEADOW);
        // The result does not matter here. The duel has to be played so that MostAttackers holds
        // the highest number at once.
        duel.Wins();
        EXPECT_LE(duel.MostAttackers, 2u) << seed;
    }
}

// A single duel can end either way, so there are several. DuelBench.cpp measures how often the newcomer wins.
TEST(ANewcomer, CanBeatOneBotAndLoseToThree) {
    // Makes a predicate for a number of bots, which plays one duel for each seed it is given.
    const auto wins = [](int p_bots) {
        return [p_bots](uint64_t p_seed) { return Duel(p_seed, p_bots, Duel::ROAD).Wins(); };
    };
    constexpr uint64_t SEEDS[] = {1, 2, 3, 4, 5};
    // One win in five is enough here, and one loss in five is enough against three bots.
    EXPECT_TRUE(std::ranges::any_of(SEEDS, wins(1)));
    EXPECT_FALSE(std::ranges::all_of(SEEDS, wins(3)));
}

}
}
