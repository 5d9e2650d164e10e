/*
 * Plays whole arena matches on a server with a client and checks their course: how bots spread and
 * fight, how a core falls, how waves and turrets work and how strong the enemies are. The tests
 * set up a situation by replacing components or sending commands, then let the match tick until a
 * condition holds. At 30 ticks a second, numbers of ticks stand for game time. Most of them
 * finally require that the match has logged no errors.
 */
#include <gmock/gmock.h>

#include "core/assets/AssetsExtensions.h"
#include "data/body/PlayerController.h"
#include "data/body/TransformCommands.h"
#include "data/combat/Damage.h"
#include "data/combat/Revive.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/inputs/InputService.h"
#include "tests/gameplay/ai/TestArena.h"

namespace Drovix::Arena {
namespace {

using namespace Combat::Damages;
using AI::PlayerBot;
using Players::Player;
using Transforms::Position;

TEST(Arena, BotsFillBothSidesSpreadOverTheLanesFightAndLeaveWithTheMatch) {
    TestArena arena(1);
    GameContext& game = arena.Game();
    int32_t stuck = 0;
    std::set<uint32_t> fallen;
    for (int second = 0; second < 80; ++second) {
        arena.Match.RunTicks(30);
        stuck = arena.WatchForStuck();
        // The state is sampled once a second, and a bot can lie on the ground for several samples.
        // A set of ids counts it once.
        for (const GameEntity& bot : game.GetGroup(AllOf<PlayerBot, KnockedOut>())) fallen.insert(bot.Get<Id>().Value);
    }
    for (const char* faction : {"occult", "fixers"}) {
        std::array<int, 3> lanes{};
        const auto players = game.Find<Indices::PlayersByFaction>(arena.FactionId(faction));
        for (const GameEntity& player : players)
            if (player.Has<TargetLane>()) ++lanes[player.Get<TargetLane>().LaneIndex];
        EXPECT_EQ(players.size(), 10u);
        // Three in each of the three lanes take nine of the ten players, so one may be elsewhere
        // or have no lane at all.
        EXPECT_THAT(lanes, testing::Each(testing::Ge(3)));
    }
    EXPECT_GE(fallen.size(), 2u);
    EXPECT_LT(stuck, 10);

    GameEntity& core = *arena.CoreOf("occult");
    core.Replace<CurrentHealth>({1});
    arena.Await("the last scratch", [&] {
        // Await checks its condition again and again, so this hit is repeated. A single one takes
        // only 0.3 of the 1 point of health that is left, unless something else changes the
        // damage.
        Combat::CombatUtility::ApplyDamage(arena.Server(), IdOf(arena.OnServer()), IdOf(core), {0.3f}, {}, {});
        return core.Has<KnockedOut>();
    });
    arena.Await("the result", [&] { return arena.Phase() == Episodes::EPhase::Result; });
    arena.Await("the end", [&] {
        // Completes each phase as soon as it is reached, until there is none left. The group below
        // is then empty only if the end of the match has cleaned up bots, minions and buildings.
        game.UniqueEntity<Episodes::Episode>()->Set<Episodes::PhaseCompleted>(arena.Phase() != Episodes::EPhase::None);
        return game.GetGroup(AnyOf<PlayerBot, Minion, Turret, Core>()).empty();
    });
    EXPECT_EQ(arena.Match.Errors(), "");
}

TEST(Arena, AFallenCoreCannotBeRevived) {
    TestArena arena(1, 0);
    const uint32_t core = IdOf(*arena.CoreOf("fixers"));
    arena.CoreOf("fixers")->Replace<CurrentHealth>({0});
    arena.Await("the result", [&] {
        // The command is sent anew at each check, so it covers the whole time between the fall and
        // the result. A revival would keep the match from reaching that result.
        CreateCommand<Combat::Revive::Inputs::Revive>(arena.Server(), {core}, IdOf(arena.OnServer()));
        return arena.Phase() == Episodes::EPhase::Result;
    });
}

TEST(Arena, NobodyStepsOrShootsThroughTheStoneOfATurret) {
    TestArena arena(1, 0);
    GameEntity& player = arena.OnServer();
    // The enemy turrets shoot at the player during the walk, and a death would break it off.
    player.Replace<Immortal>({});
    for (const GameEntity& turret : arena.Game().GetGroup(AllOf<Turret>())) {
        if (turret.Get<Turret>().LaneIndex != 1) continue;
        const Vector3 place = PlaceOf(turret), before = place + Vector3{0, 0.3f, -6};
        CreateCommand<Transforms::Teleport>(arena.Server(), {before, Quaternion::IDENTITY}, IdOf(player));
        arena.Await("the way", [&] { return Distance(PlaceOf(player), before) < 1; });
        if (!Combat::CombatUtility::AreOfOneFaction(player, turret)) {
            const auto [eyes, gaze] = Combat::CombatUtility::GetEyesWorldTransform(arena.Server(), player);
            // Aims at the middle of the body and 2.2 to the side of it, so the shape that stops
            // shots must be about as wide as the stone.
            for (const float side : {0.f, 2.2f}) {
                const Vector3 body = Combat::CombatUtility::GetBodyWorldPosition(arena.Server(), turret) + RIGHT * side;
                const Combat::CombatUtility::ShootInfo aim{eyes, (body - eyes).Normalized()};
                EXPECT_EQ(Combat::CombatUtility::CheckCollision(arena.Server(), player, aim, 10).Target, &turret)
                    << side;
            }
        }
        float nearest = INFINITY;
        for (int tick = 0; tick < 90; ++tick) {
            // Walks straight ahead for 3 s, starting 6 in front of the turret. The height is left
            // out of the distance.
            CreateInput<Controls::JoystickPosition>(arena.Match.Client(), {{0, 1}});
            arena.Match.RunTicks();
            const Vector3 way = place - PlaceOf(player);
            nearest = std::min(nearest, std::hypot(way.X, way.Z));
        }
        EXPECT_GT(nearest, 2.7f);
        // This bound shows that the player really came up to the stone. The other one alone would
        // also hold for someone who never moved.
        EXPECT_LT(nearest, 3);
    }
    EXPECT_EQ(arena.Match.Errors(), "");
}

TEST(Arena, AWaveThatMeetsNobodyBringsDownTurretAndCore) {
    TestArena arena(1, 0);
    GameContext& game = arena.Game();
    arena.Match.RunTicks(30);
    // Little health keeps the test short, as the wave then needs few hits for each building.
    for (GameEntity& building : game.GetGroup(AnyOf<Turret, Core>())) building.Replace<CurrentHealth>({60});
    const auto minions = game.GetGroup(AllOf<Minion, Factions::FactionRef>());
    bool hasTurretFired = false;
    // Each check also removes the minions of the defending side, so the wave of the other side
    // meets nobody. The group is live and includes minions that spawn later. A turret counts as
    // having fired once any minion names it as its last attacker, and that stays true afterwards.
    const auto hasCoreFallen = [&] {
        for (GameEntity& minion : minions) {
            if (minion.Get<Factions::FactionRef>().FactionId == arena.FactionId("occult")) minion.Set<Destroyed>(true);
            const auto* last = minion.TryGet<LastDamageReceived>();
            const GameEntity* attacker = last ? game.Find<Indices::Id>(last->AttackerId) : nullptr;
            hasTurretFired |= attacker && attacker->Has<Turret>();
        }
        return !arena.CoreOf("occult");
    };
    EXPECT_TRUE(arena.Match.RunUntil(hasCoreFallen, 180 * 30));
    EXPECT_TRUE(hasTurretFired);
    EXPECT_EQ(arena.Match.Errors(), "");
}

/// A newcomer stands in the open, needs a second to react, and lands every second shot of the rifle.
bool DoesANewcomerBeat(int32_t p_enemies) {
    // The number of bots that makes both sides equal: three enemies need 2 * 3 - 1 = 5 bots, two
    // of which join the player's side.
    TestArena arena(1, 2 * p_enemies - 1);
    arena.Match.RunTicks(60);
    GameEntity& player = arena.OnServer();
    player.Replace<Position>({{140, 15, 140}});
    std::vector<GameEntity*> enemies;
    for (GameEntity& bot : arena.Game().GetGroup(AllOf<Player, PlayerBot>())) {
        if (Combat::CombatUtility::AreOfOneFaction(bot, player)) continue;
        // The size grows with each enemy found, so they line up next to each other at Z = 129, 130
        // and 131.
        bot.Replace<Position>({{130, 14, 129.f + enemies.size()}});
        enemies.push_back(&bot);
    }
    arena.Match.RunTicks(30);
    while (!enemies.empty() && !player.Has<KnockedOut>()) {
        // Fires at the first enemy that is still standing, 11 points every 10 ticks or 33 a
        // second. The next one has its turn when this one has fallen and is erased below.
        Combat::CombatUtility::ApplyDamage(arena.Server(), player.Get<Id>().Value, enemies[0]->Get<Id>().Value, {11},
                                           {}, {});
        arena.Match.RunTicks(10);
        std::erase_if(enemies, [](const GameEntity* p_bot) { return p_bot->Has<KnockedOut>(); });
    }
    // It counts as a win when no enemy is left, even if the player fell within the same ten ticks.
    return enemies.empty();
}

TEST(Arena, ANewcomerBeatsOneBotAndLosesToThree) {
    EXPECT_TRUE(DoesANewcomerBeat(1));
    EXPECT_FALSE(DoesANewcomerBeat(3));
}

TEST(Arena, RobotsOfBothKindsHurtWhoComesNearAndStandStillWhileTreesArePaused) {
    TestArena arena(1, 0);
    GameEntity& player = arena.OnServer();
    player.Replace<Position>({{135, 15, 135}});  // on the open road
    const Vector3 place{130, 14, 130};
    for (const char* kind : {"MeleeRobot1", "RangeRobot2"}) {
        GameEntity& robot = AddEntityTemplateInstance(arena.Game().CreateEntity(), AssetReference{kind});
        robot.Add<Position>({place});
        // A turn of 45 degrees faces the player, who is 5 away along both X and Z.
        robot.Add<Transforms::Rotation>({Quaternion::FromEuler({0, 45, 0})});
        const auto isHit = [&] {
            return player.Has<LastDamageReceived>() &&
                   player.Get<LastDamageReceived>().AttackerId == robot.Get<Id>().Value;
        };
        arena.Game().Set<AI::GraphsUpdateDisabled>(true);
        // The pause comes first: after 3 s without a hit, the same robot in the same place must
        // strike once its tree runs again, so nothing but the pause can have held it back.
        EXPECT_FALSE(arena.Match.RunUntil(isHit, 90)) << kind;
        arena.Game().Set<AI::GraphsUpdateDisabled>(false);
        EXPECT_TRUE(arena.Match.RunUntil(isHit)) << kind;
        // Another tree in the middle of a run, and then the end.
        robot.Replace<AI::BehaviourTree>({{"VillagerTree"}});
        arena.Match.RunTicks(5);
        robot.Set<Destroyed>(true);
    }
    EXPECT_EQ(arena.Match.Errors(), "");
}

}
}
