/*
 * Plays out shots, blows, stones, blasts and grenades between a few players, and checks the damage
 * on the server as well as what each side is shown. A CleanFight takes the players' factions and,
 * where given, the delay of the wires. Tests place and arm the players, then attack by a client's
 * input, which the client may predict, or by a command or a direct call on the server, which it
 * cannot foresee. After enough ticks they compare health, the short-lived DamageTaken and
 * DamageRegistered, and the number of projectiles or explosions left.
 */
#include <set>

#include "core/assets/AssetsExtensions.h"
#include "core/components/ViewComponents.h"
#include "data/ai/AIState.h"
#include "data/ai/Arena.h"
#include "data/body/Controls.h"
#include "tests/gameplay/combat/Fights.h"

namespace Drovix::Combat {

TEST(Hitscan, PassesFriendsAndWhoIsDownAndStopsAtWalls) {
    // Players 0 and 2 are friends. The friend at z = 3 and the enemy at z = 6, who is down, both
    // stand in the line of fire; the shot has to pass them and take 11 from player 1.
    CleanFight fight({"occult", "fixers", "occult", "fixers"});
    fight.Place(2, {0, 0, 3});
    fight.Place(3, {0, 0, 6});
    fight.Hurt(3, 100);
    const auto shoot = [&] {
        fight.Send<Input::Attack>(0);
        fight.Settle();
    };
    fight.Settle();
    shoot();
    EXPECT_EQ(fight.HealthOf(1), 89);
    EXPECT_EQ(fight.HealthOf(2), 100);
    const auto shotFromWithin = [&](int p_player) {
        // The ray begins inside the body it is tested against. An enemy must be found even so,
        // while a friend is still passed over.
        const CombatUtility::ShootInfo ray{fight.ChestOf(p_player), -RIGHT};
        return CombatUtility::CheckCollision(fight.Match.Server(), fight.OnServer(0), ray, 10).Target;
    };
    EXPECT_EQ(shotFromWithin(1), &fight.OnServer(1));  // a bot has run into the shooter
    EXPECT_EQ(shotFromWithin(2), nullptr);

    fight.AddBox({0, 1, 8.5f}, {4, 4, 1});
    shoot();
    EXPECT_EQ(fight.HealthOf(1), 89);
    // The box is 1 deep around z = 8.5, so the trail has to end at its front, z = 8.
    EXPECT_NEAR(fight.WeaponOf(0).Get<HitscanShootTrail>().EndPosition.Z, 8, 0.01f);
    fight.Settle();
    EXPECT_FALSE(fight.WeaponOf(0).Has<HitscanShootTrail>());
}

TEST(Hitscan, ALootChestIsCoverForWhoeverCrouchesBehindIt) {
    CleanFight fight;
    GameEntity& chest =
        AddEntityTemplateInstance(fight.Match.Server().game.CreateEntity(), AssetReference{"LootContainerCommon"});
    chest.Add<Transforms::Position>({{0, 0, 8}});
    GameContext& seen = fight.Match.Client(0).game;
    // The chest needs its object on the server and on the shooter's client before the shot.
    // Otherwise the client could show a hit that the server does not grant, or the other way
    // round.
    fight.Await("the chest", [&] { return chest.Has<Views::ViewPrefabInstance>(); });
    fight.Await("the chest on the client", [&] {
        const GameEntity* copy = seen.Find<Indices::Id>(IdOf(chest));
        return copy && copy->Has<Views::ViewPrefabInstance>();
    });
    // Aims low, at the feet of player 1 behind the chest.
    fight.AimAt(0, {0, 0.3f, 10});
    fight.Send<Input::Attack>(0);
    EXPECT_EQ(fight.TicksWith<DamageTaken>(fight.Match.Client(0), 1, 20), 0);
    EXPECT_EQ(fight.HealthOf(1), 100);
}

/// The parameter is the delay in seconds, each way.
class OnWiresOf : public testing::TestWithParam<double> {};
INSTANTIATE_TEST_SUITE_P(Attacks, OnWiresOf, testing::Values(0.1, 0.25, 0.45));

TEST_P(OnWiresOf, EverybodySeesAHitOnceAndTheShooterAtOnce) {
    CleanFight fight({"occult", "fixers"}, GetParam());
    fight.Send<Input::Attack>(0);
    std::vector<int> taken[2], registered[2];
    // Notes the ticks in which each client has the signs of a hit on player 1. Eighty ticks leave
    // room for the longest delay, and also for a second sign that a late report might cause.
    for (int tick = 0; tick < 80; ++tick, fight.Match.RunTicks(1))
        for (const int client : {0, 1}) {
            const GameEntity& target = *TestFight::Find(fight.Match.Client(client), 1);
            if (target.Has<DamageTaken>()) taken[client].push_back(tick);
            if (target.Has<DamageRegistered>()) registered[client].push_back(tick);
        }
    for (const int client : {0, 1}) {
        // An ASSERT, because the first element is read below.
        ASSERT_EQ(taken[client].size(), 1u);
        EXPECT_EQ(registered[client].size(), 1u);
    }
    // The shooter has to see the hit in the first two ticks, before an answer from the server
    // could arrive, so it must be predicted.
    EXPECT_LE(taken[0][0], 1);
    EXPECT_EQ(fight.OnClient(1).Get<CurrentHealth>().Value, 89);
}

TEST(Hitscan, APlayerSeesTheOwnHitAlsoWhenAFriendHitsTheSameEnemyInThatTick) {
    CleanFight fight({"occult", "fixers", "occult"});
    Contexts& client = fight.Match.Client(0);
    const uint32_t own = IdOf(fight.OnServer(0)), mate = IdOf(fight.OnServer(2)), target = IdOf(fight.OnServer(1));
    uint32_t shot = 0;
    // Both orders are tried, since the enemy holds one DamageTaken and one DamageRegistered at a
    // time. Whichever command comes last, they must name the client's own player.
    for (const auto& order : {std::array{own, mate}, {mate, own}}) {
        for (const uint32_t attacker : order) {
            CreateCommand<Damage>(client, {.AttackerId = attacker, .TargetId = target, .Tick = ++shot, .Value = 5});
            CreateCommand<DamageValidated>(client, {.AttackerId = attacker, .TargetId = target, .Value = 5});
        }
        fight.Match.RunTicks(1);
        const GameEntity& enemy = *TestFight::Find(client, 1);
        ASSERT_TRUE(enemy.Has<DamageRegistered>() && enemy.Has<DamageTaken>());
        EXPECT_EQ(enemy.Get<DamageRegistered>().AttackerId, own);
        EXPECT_EQ(enemy.Get<DamageTaken>().InstigatorRef, own);
    }
}

/// Player 1 runs across the line of fire. Player 0 turns, by inputs, to where its screen shows it, and shoots.
static int HitsOnARunner(CleanFight& p_fight, int p_shots, int p_ticksBetween) {
    Contexts& shooter = p_fight.Match.Client(0);
    p_fight.Place(1, {-6, 0, 12}, 90);
    // Enough health that no shot can end the run.
    p_fight.OnServer(1).Replace<CurrentHealth>({1000});
    int hits = 0;
    // The first 20 ticks get the runner going and the aim onto it; the last 20 let late hits
    // arrive.
    for (int tick = -20; tick < p_shots * p_ticksBetween + 20; ++tick) {
        CreateInput<Controls::JoystickPosition>(p_fight.Match.Client(1), {{0, 1}});
        const Vector3 way = PlaceOf(*TestFight::Find(shooter, 1)) - PlaceOf(p_fight.OnClient(0));
        // The remainder brings the turn to between -180 and 180 degrees, so the shooter turns the
        // short way: 350 becomes -10.
        const float turn =
            std::remainder(std::atan2(way.X, way.Z) * RADIANS_TO_DEGREES - AnglesOf(p_fight.OnClient(0)).Y, 360.f);
        // Swipes and shots are sent on even ticks only. A shot that falls on an odd tick is
        // dropped, so p_ticksBetween has to be even; with 6 the shots go out at 0, 6, 12 and so
        // on.
        if (tick % 2 == 0) {
            const float speed = p_fight.OnClient(0).Get<Controls::MovedBySwipe>().RotationSpeeds.X;
            // Divided by the rotation speed, the swipe turns the player by just the missing angle.
            CreateInput<Controls::Swipe>(shooter, {{turn / speed, 0}, true});
            if (tick >= 0 && tick < p_shots * p_ticksBetween && tick % p_ticksBetween == 0)
                CreateInput<Input::Attack>(shooter);
        }
        p_fight.Match.RunTicks(1);
        // Counts ticks with damage, so two hits in the same tick would count once.
        hits += p_fight.OnServer(1).Has<DamageTaken>();
    }
    return hits;
}

TEST(Hitscan, HitsARunnerWhereTheShooterSawIt) {
    for (const double delay : {0.0, 0.05, 0.1}) {
        CleanFight fight({"occult", "fixers"}, delay);
        // With a delay the runner is already further on at the server than on the shooter's
        // screen. All nine shots hit only if the server judges them by what the shooter saw.
        EXPECT_EQ(HitsOnARunner(fight, 9, 6), 9) << delay << " s each way";
    }
}

TEST(Melee, ChargeDoublesAStrikeAndReachIsShort) {
    CleanFight fight;
    fight.Arm(0, "Bat");
    // Returns the health lost to one strike. Health is refilled first, so that the strikes don't
    // add up.
    const auto strike = [&](int p_ticksOfCharge) {
        fight.OnServer(1).Replace<CurrentHealth>({100});
        fight.Send<Input::Charging>(0);
        fight.Match.RunTicks(p_ticksOfCharge - 1);
        fight.Send<Input::Attack>(0);
        fight.Match.RunTicks(20);
        return 100 - fight.HealthOf(1);
    };
    // Player 1 is still at its first place, out of reach.
    EXPECT_EQ(strike(2), 0);
    fight.Place(1, {0, 0, 2}, 180);
    EXPECT_EQ(strike(8), 30);
    // The charge grows with time: 8 ticks add nothing to the 30 yet, 21 give half as much again,
    // and 50 give double.
    EXPECT_EQ(strike(21), 45);
    EXPECT_EQ(strike(50), 60);

    // Forty ticks of charge are built up, then the bat is put away and taken again. If they still
    // counted, the strike below would take more than 30.
    fight.Send<Input::Charging>(0);
    fight.Match.RunTicks(40);
    fight.Take(0, "WalkieTalkie");
    fight.Send<Holdables::Inputs::DropHoldable>(0);
    fight.AwaitHeld(0, "Bat");
    fight.Settle();
    EXPECT_EQ(strike(2), 30) << "putting it away ends a charge";
}

TEST(Melee, ARunnerStrikesFromWhereItIsAndWithoutAFactionNotItself) {
    CleanFight fight({"occult", "fixers"}, 0.1);
    fight.Arm(0, "Bat");
    GameEntity& attacker = fight.OnServer(0);
    // Runs until the server has the attacker at z = 7.8, within reach of player 1. Struck from its
    // starting place, the blow would miss. The limit of 300 ticks keeps a failure from hanging the
    // test.
    for (int tick = 0; tick < 300 && PlaceOf(attacker).Z < 7.8f; ++tick) fight.Steer({0, 1}, 1);
    attacker.Remove<Factions::FactionRef>();
    fight.Command<Input::Attack>(0);
    fight.Steer({0, 1}, 1);
    EXPECT_EQ(fight.HealthOf(1), 70);
    // Without a faction the attacker is no longer spared as one of its own side, so it has to be
    // left out as the attacker.
    EXPECT_EQ(fight.HealthOf(0), 100);
}

// A strike of an NPC is announced, so that players can step back.
TEST(Melee, AnNpcMissesWhoHasSteppedBack) {
    CleanFight fight({"occult", "fixers"}, 0.1);
    fight.Arm(0, "Bat");
    // The behaviour tree makes player 0 count as an NPC, whose blow must not land on a place that
    // the target has already left.
    fight.OnServer(0).Add<AI::BehaviourTree>({});
    fight.Place(1, {0, 0, 1.5f});
    fight.Command<Input::Attack>(0);
    fight.Settle();
    EXPECT_LT(fight.HealthOf(1), 100);
    fight.OnServer(1).Replace<CurrentHealth>({100});
    for (int tick = 0; tick < 300 && PlaceOf(fight.OnServer(1)).Z < 3; ++tick)
        fight.Send<Controls::JoystickPosition>(1, {{0, 1}});
    fight.Command<Input::Attack>(0);
    fight.Settle();
    EXPECT_EQ(fight.HealthOf(1), 100);
}

TEST(Ballistic, AStoneTakesItsTimeIsPredictedAndLeavesNothingBehind) {
    CleanFight fight({"occult", "fixers"}, 0.1);
    fight.Place(1, {0, 0, 40}, 180);
    fight.Arm(0, "Slingshot");
    fight.AimAt(0, fight.ChestOf(1));
    Contexts &server = fight.Match.Server(), &shooter = fight.Match.Client(0), &victim = fight.Match.Client(1);
    EXPECT_EQ(fight.CountOf<BallisticProjectile>(victim), 0u);

    LetFly(fight.Match.Client());
    fight.Match.RunTicks(2);
    EXPECT_EQ(fight.CountOf<BallisticProjectileTrajectory>(shooter), 1u);
    // Nothing is hit during the first 16 ticks, as the stone is still on its way over 40 units. By
    // then the victim's client must show its flight too.
    EXPECT_EQ(fight.TicksWith<DamageTaken>(shooter, 1, 16), 0);
    EXPECT_EQ(fight.CountOf<BallisticProjectileTrajectory>(victim), 1u);
    EXPECT_EQ(fight.TicksWith<DamageTaken>(shooter, 1, 40), 1);
    EXPECT_EQ(fight.HealthOf(1), 62);
    EXPECT_EQ(fight.CountOf<BallisticProjectile>(shooter), 1u) << "the next one";

    fight.Hurt(0, 100);
    fight.Settle();
    EXPECT_EQ(fight.CountOf<BallisticProjectile>(server), 0u);
}

TEST(Ballistic, AClientThatMissedALaunchStillFindsTheNextStone) {
    CleanFight fight({"occult"});
    fight.Arm(0, "Slingshot");
    // This attack starts on the server, so the client has not launched a stone of its own for it.
    // The next launch must still find one to send off.
    fight.Command<Input::Attack>(0);
    fight.Match.RunTicks(60);
    LetFly(fight.Match.Client());
    fight.Match.RunTicks(2);
    EXPECT_EQ(fight.CountOf<BallisticProjectileTrajectory>(fight.Match.Client()), 1u);
}

TEST(Explosions, FallOffWithDistanceAndSpareTheOwnSide) {
    CleanFight fight({"occult", "fixers", "fixers", "fixers", "occult"});
    const Vector3 center = PlaceOf(fight.OnServer(0));
    fight.Place(1, {2, 0, 0});
    fight.Place(2, {0, 0, 3.9f});
    fight.Place(3, {-4.2f, 0, 0});
    fight.Place(4, {0, 0, -1});
    // The curve falls in a straight line from 1 at the center to 0 at the radius of 4. At distance
    // 2, half of 51 is left and 25 is taken; at 3.9 it is 51 * 0.025, which takes 1; 4.2 is out of
    // range.
    const WeaponAoe area{4, {5}, Curve{{{0, 1, -1, -1}, {1, 0, -1, -1}}}};
    EXPECT_TRUE(CombatUtility::AoeExplosion(fight.Match.Server(), IdOf(fight.OnServer(0)), 51, area, center));
    // The same blast by the same attacker in the same tick is refused, so player 1 does not lose
    // the 25 twice.
    EXPECT_FALSE(CombatUtility::AoeExplosion(fight.Match.Server(), IdOf(fight.OnServer(0)), 51, area, center));
    fight.Match.RunTicks(4);
    // The damage does not come at once: after four ticks nobody has lost any health.
    EXPECT_EQ(fight.HealthOf(1), 100);
    fight.Settle();
    const float EXPECTED[] = {100, 75, 99, 100, 100};
    for (int player = 0; player < 5; ++player) EXPECT_EQ(fight.HealthOf(player), EXPECTED[player]) << player;
    EXPECT_EQ(fight.CountOf<Weapon::Explosion>(fight.Match.Client(1)), 1u);
    fight.Match.RunTicks(40);
    EXPECT_EQ(fight.CountOf<Weapon::Explosion>(fight.Match.Client(1)), 0u);
}

struct Cover {
    const char* Name;
    Vector3 Center, Size;
    bool Protects;
};

TEST(Attacks, WallsStopBlowsAndBlastsAndPebblesDoNot) {
    // A flat curve, so that cover alone decides whether the blast hurts.
    const WeaponAoe area{6, {}, Curve{{{0, 1}, {1, 1}}}};
    for (const Cover& cover : {Cover{"wall", {0, 2, 0.9f}, {8, 4, 0.2f}, true},
                               {"pebble", {0, 0.2f, 0.9f}, {0.4f, 0.4f, 0.2f}, false},
                               {"post", {0, 2, 0.9f}, {0.2f, 4, 0.2f}, false}}) {
        CleanFight fight;
        fight.Arm(0, "Bat");
        fight.Place(1, {0, 0, 1.8f}, 180);
        fight.AddBox(cover.Center, cover.Size);
        for (int tick = 0; tick < 10; ++tick) fight.Send<Input::Charging>(0);
        fight.Send<Input::Attack>(0);
        fight.Settle();
        // Compares two truths: player 1 is unhurt exactly when the cover is one that protects.
        EXPECT_EQ(fight.HealthOf(1) == 100, cover.Protects) << "a blow past a " << cover.Name;
        // The blow may have taken health already, so the blast is measured against what is left.
        const float before = fight.HealthOf(1);
        // It begins on the wall, as when a shot hits that.
        CombatUtility::AoeExplosion(fight.Match.Server(), IdOf(fight.OnServer(0)), 20, area, {0.5f, 0.5f, 0.8f});
        fight.Settle();
        EXPECT_EQ(fight.HealthOf(1) == before, cover.Protects) << "a blast past a " << cover.Name;
    }
}

TEST(Explosions, HurtATurretAlsoAtItsTop) {
    CleanFight fight;
    GameEntity& turret = AddEntityTemplateInstance(fight.Match.Server().game.CreateEntity(), AssetReference{"Turret"});
    turret.Add<Transforms::Position>({{0, 0, 30}});
    turret.Add<Arena::Turret>({});
    fight.Await("the turret's life", [&] { return turret.Is<Alive>(); });
    fight.Await("the turret's object", [&] { return turret.Has<Views::ViewPrefabInstance>(); });
    const float before = turret.Get<CurrentHealth>().Value;
    const WeaponAoe area{5, {}, Curve{{{0, 1}, {1, 1}}}};
    // The blast is 7 up and 1.5 in front, more than 7 away from the turret's position at its foot.
    // With a radius of 5 it can only reach the turret if the distance to its body counts.
    CombatUtility::AoeExplosion(fight.Match.Server(), IdOf(fight.OnServer(0)), 50, area, {0, 7, 28.5f});
    fight.Settle();
    EXPECT_LT(turret.Get<CurrentHealth>().Value, before);
}

TEST(Explosions, HurtAnEnemyWhomTheThrowerShootsInTheSameTick) {
    CleanFight fight;
    const WeaponAoe area{5, {}, Curve{{{0, 1}, {1, 1}}}};
    const Vector3 center = PlaceOf(fight.OnServer(1)) + Vector3{1, 0.5f, 0};
    CombatUtility::AoeExplosion(fight.Match.Server(), IdOf(fight.OnServer(0)), 50, area, center);
    fight.Command<Input::Attack>(0);
    fight.Settle();
    // The blast's 50 must arrive in full, and the 11 of the shot do not come on top.
    EXPECT_EQ(fight.HealthOf(1), 50);
}

TEST_P(OnWiresOf, APredictedExplosionIsNotMadeAgainByTheServersReport) {
    CleanFight fight({"occult", "fixers"}, GetParam());
    fight.WeaponOf(0).Add<WeaponAoe>({3, {1}, Curve{{{0, 2}, {1, 2}}}, true});
    fight.Settle();
    fight.Send<Input::Attack>(0);
    std::set<uint32_t> seen;
    for (int tick = 0; tick < 80; ++tick, fight.Match.RunTicks(1))
        for (const GameEntity& blast : fight.Match.Client(0).game.GetGroup(AllOf<Weapon::Explosion>()))
            seen.insert(IdOf(blast));
    EXPECT_EQ(seen.size(), 1u);
    // The shot takes 11, and the curve's factor of 2 makes the blast take 22.
    EXPECT_EQ(fight.HealthOf(1), 100 - 11 - 22);
}

/// The signs of a hit must agree with its number, and with what it did.
TEST(Hits, AreCriticalWhenTheServerSaysSoAndAShieldedEnemyFeelsNone) {
    CleanFight fight({"occult", "fixers"}, 0.1);
    // With a rate of 1 the server makes every hit critical, so the result does not depend on
    // chance.
    fight.WeaponOf(0).Change<WeaponDamage>([](WeaponDamage& p_damage) { p_damage.CriticalRate = 1; });
    fight.Settle();
    const auto isCritical = [](EHitPartMask p_parts) { return CombatUtility::Contains(p_parts, EHitPart::Critical); };
    for (const bool isShielded : {false, true}) {
        if (isShielded) fight.OnServer(1).Replace<Immortal>({0});
        fight.Settle();
        int hits = 0, confirmed = 0;
        fight.Send<Input::Attack>(0);
        for (int tick = 0; tick < 40; ++tick, fight.Match.RunTicks(1)) {
            const GameEntity& enemy = *TestFight::Find(fight.Match.Client(0), 1);
            const auto* shown = enemy.TryGet<DamageTaken>();
            hits += shown != nullptr;
            // DamageTaken is the client's prediction here and must not claim a critical hit; that
            // comes with DamageRegistered from the server.
            EXPECT_FALSE(shown && isCritical(shown->HitParts)) << "the client has thrown dice";
            if (const auto* hit = enemy.TryGet<DamageRegistered>()) confirmed += isCritical(hit->HitParts);
        }
        // One sign without the shield and none with it.
        EXPECT_EQ(hits, !isShielded);
        EXPECT_EQ(confirmed, !isShielded);
    }
}

TEST(Grenade, ThrownOnTheRunItFliesOffAndExplodesWhereItLands) {
    CleanFight fight;
    fight.Place(1, {0, 0, 20}, 180);
    fight.Arm(0, "Grenade");
    fight.AimAt(0, {0, 1.7f, 100});
    fight.Steer({0, 1}, 5);
    LetFly(fight.Match.Client());
    fight.Steer({0, 1}, 20);
    EXPECT_EQ(fight.CountOf<PhysicsProjectile>(fight.Match.Client(1)), 1u);
    fight.Await("the blast", [&] { return fight.CountOf<Weapon::Explosion>(fight.Match.Client(1)) == 1; });
    // The enemy stands at z = 20, and the blast has to be within 2 units of a point just short of
    // it.
    for (const GameEntity& blast : fight.Match.Client(1).game.GetGroup(AllOf<Weapon::Explosion>()))
        EXPECT_LT(Distance(PlaceOf(blast), {0, 0, 18.5f}), 2) << PlaceOf(blast).Z;
    fight.Settle();
    EXPECT_LT(fight.HealthOf(1), 60);
    EXPECT_EQ(fight.CountOf<PhysicsProjectile>(fight.Match.Server()), 0u);
}

struct Barrier {
    const char* Name;
    Vector3 Center, Size;
    Vector3 Aim, Enemy;
    // The z up to which the thrower runs before it throws; at 0 it stands still.
    float RunTo = 0;
};

TEST(Grenade, GoesThroughNoRoofAndNoWall) {
    // The roof lies right above the thrower, with the enemy standing on top of it. The walls begin
    // at z = 0.45, close enough that a grenade set down in front of the thrower could start out
    // behind them.
    for (const Barrier& barrier : {Barrier{"roof", {0, 2.1f, 0}, {8, 0.2f, 8}, {0, 9, 0.1f}, {0, 2.2f, 1.5f}},
                                   {"wall", {0, 2, 0.55f}, {8, 4, 0.2f}, {0, 1.7f, 9}, {0, 0, 1.5f}},
                                   {"wall, aslant", {0, 2, 0.55f}, {30, 4, 0.2f}, {9, 1.7f, 9}, {1, 0, 1.5f}},
                                   {"house", {0, 2, 1.45f}, {8, 4, 2}, {0, 1.7f, 9}, {0, 0, 3}},
                                   {"wall before a runner", {0, 2, 2}, {8, 4, 0.2f}, {0, 1.7f, 9}, {0, 0, 3}, 0.9f}}) {
        CleanFight fight;
        fight.Arm(0, "Grenade");
        fight.AddBox(barrier.Center, barrier.Size);
        fight.Place(1, barrier.Enemy, 180);
        fight.AimAt(0, barrier.Aim);
        for (int tick = 0; tick < 60 && PlaceOf(fight.OnServer(0)).Z < barrier.RunTo; ++tick) fight.Steer({0, 1}, 1);
        LetFly(fight.Match.Client());
        // The runner keeps running into the wall while it throws, which brings the hand even
        // closer to it.
        fight.Steer({0, barrier.RunTo > 0 ? 1.f : 0.f}, 10);
        fight.Await("the blast", [&] { return fight.CountOf<Weapon::Explosion>(fight.Match.Client(1)) == 1; });
        const Vector3 eyes = CombatUtility::GetEyesWorldPosition(fight.Match.Server(), fight.OnServer(0));
        for (const GameEntity& blast : fight.Match.Client(1).game.GetGroup(AllOf<Weapon::Explosion>()))
            EXPECT_LT(Distance(PlaceOf(blast), eyes), 0.8f) << barrier.Name;
        fight.Settle();
        EXPECT_EQ(fight.HealthOf(1), 100) << barrier.Name;
    }
}

}
