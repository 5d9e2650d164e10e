// Tests what robots of each level can do.
#include "core/assets/AssetsExtensions.h"
#include "data/ai/AIState.h"
#include "data/ai/Aggro.h"
#include "data/body/TransformCommands.h"
#include "data/combat/Attacks.h"
#include "data/realm/Realms.h"
#include "data/world/Teams.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/realm/RealmUtil.h"
#include "tests/gameplay/ai/TestArena.h"

namespace Drovix::AI {
namespace {

using namespace Combat::Damages;
using Transforms::Position;

/// The player stands on the open middle road, and the robot 10 m ahead.
class ARobot : public testing::Test {
protected:
    // Both lie on the diagonal, 7 m apart along each axis, which makes 9.9 m.
    static constexpr Vector3 HERE{130, 14, 130}, THERE{137, 14, 137};

    // Stops further minions from coming and removes those already there, so that nobody but the
    // fighters a test adds gets in its way.
    ARobot() {
        using namespace Drovix::Arena;
        Configure<ArenaConfigComponent>(Arena.Server(), [](auto& p_config) {
            p_config.NbRangeMinionsPerWave = p_config.NbMeleeMinionsPerWave = 0;
        });
        for (GameEntity& minion : Arena.Game().GetGroup(AllOf<Minion>())) minion.Set<Destroyed>(true);
    }
    // Runs after each test, while the arena still exists, so errors of the match fail a test whose
    // own checks have passed.
    ~ARobot() override { EXPECT_EQ(Arena.Match.Errors(), ""); }

    GameEntity& Player() { return Arena.OnServer(); }
    // The teleport is a command, so two ticks pass for it to be carried out before the test goes
    // on.
    void PutPlayer(Vector3 p_place) {
        CreateCommand<Transforms::Teleport>(Arena.Server(), {p_place + UP}, IdOf(Player()));
        Arena.Match.RunTicks(2);
    }
    // Robot points to the latest one only. Those added before stay in the match until a test
    // destroys them, so a test that needs several has to keep their pointers itself.
    void Add(const char* p_kind) {
        Robot = &AddEntityTemplateInstance(Arena.Game().CreateEntity(), AssetReference{p_kind});
        Robot->Add<Position>({THERE});
        // Looks from THERE back along both axes, straight at HERE.
        Robot->Add<Transforms::Rotation>({Quaternion::FromEuler({0, -135, 0})});
    }
    const GameEntity* Weapon() const { return Combat::WeaponUtil::GetCurrentWeapon(Arena.Game(), *Robot); }
    // Deals the damage directly, without a weapon or aim, from wherever the player stands. The
    // last argument points from the player to the robot.
    void Shoot(float p_damage) {
        Combat::CombatUtility::ApplyDamage(Arena.Server(), IdOf(Player()), IdOf(*Robot), {p_damage}, {},
                                           PlaceOf(*Robot) - PlaceOf(Player()));
    }

    // Mutable so that Weapon(), which is const, can call Arena.Game().
    mutable TestArena Arena{1, 0};
    GameEntity* Robot = nullptr;
};

// Two rounds with the same charge: whoever stands still is struck, whoever steps aside isn't. In
// both the robot has to end up near HERE, which shows that it keeps to its course instead of
// following the player.
TEST_F(ARobot, OfTheSecondLevelRunsPastWhoStepsAside) {
    const auto isCharging = [&] { return Weapon() && Weapon()->Has<Combat::Weapon::WeaponCharging>(); };
    for (const bool isStill : {true, false}) {
        PutPlayer(HERE);
        const float health = Player().Get<CurrentHealth>().Value;
        Add("MeleeRobot2");
        // Waits for the run as well as the charge, so that the player doesn't step aside before
        // the robot has set off.
        Arena.Await("the charge", [&] { return isCharging() && Robot->Is<Pathfinding::AgentRunning>(); });
        // At right angles to the robot's course, 5.7 m off it.
        if (!isStill) PutPlayer(HERE + Vector3{4, 0, -4});
        Arena.Await("the strike", [&] { return !isCharging(); });
        Arena.Match.RunTicks(20);
        const float damage = health - Player().Get<CurrentHealth>().Value;
        EXPECT_TRUE(isStill ? damage > 20 : damage == 0) << damage;
        EXPECT_LT(Distance(PlaceOf(*Robot), HERE), 4);
        Robot->Set<Destroyed>(true);
    }
}

TEST_F(ARobot, OfTheThirdLevelHidesBehindItsShieldUntilSomebodyGetsRoundIt) {
    const auto isBlocking = [&] { return Combat::WeaponUtil::IsBlocking(Weapon()); };
    PutPlayer(HERE);
    Add("MeleeRobot3");
    Arena.Await("the shield", isBlocking);
    const float health = Robot->Get<CurrentHealth>().Value;
    Shoot(20);
    Arena.Match.RunTicks(2);
    EXPECT_EQ(Robot->Get<CurrentHealth>().Value, health);

    // Six metres behind the robot as it was placed, on the line on which the player faced it.
    PutPlayer(THERE + (THERE - HERE).Normalized() * 6);
    Arena.Await("the shield to come down", [&] { return !isBlocking(); });
    Shoot(20);
    Arena.Match.RunTicks(2);
    // Compared with the health from before the first shot, so the shield must have taken all of
    // that one, and the second must count in full.
    EXPECT_EQ(Robot->Get<CurrentHealth>().Value, health - 20);
}

TEST_F(ARobot, AttacksAPlayerWhoHasAlsoHitThreeMinionsOrBots) {
    // Both kinds start from the same template; just the added component makes one a minion and the
    // other a bot.
    const std::function<void()> kinds[] = {[&] { Robot->Add<Drovix::Arena::Minion>({}); },
                                           [&] { Robot->Set<PlayerBot>(true); }};
    for (const auto& makeOne : kinds) {
        for (int n = 0; n < 3; ++n) {
            Add("MeleeMinion");
            // About 64 m from HERE, well away from the robot that is tested afterwards.
            Robot->Replace<Position>({{175, 14, 175}});
            Robot->Add<Teams::TeamNameRef>({"Minions"});
            makeOne();
            Arena.Match.RunTicks(20);
            Shoot(1);
        }
        PutPlayer(HERE);
        Add("MeleeRobot1");
        Arena.Match.RunTicks(60);
        EXPECT_EQ(Robot->GetOrDefault<AIState>().State, EAIState::ATTACK);
        Robot->Set<Destroyed>(true);
    }
}

TEST_F(ARobot, DoesNothingMoreOnceItsBodyHasGone) {
    PutPlayer(HERE);
    Player().Replace<Immortal>({0});
    Add("RangeRobot1");
    Arena.Await("the attack", [&] { return Robot->GetOrDefault<AIState>().State == EAIState::ATTACK; });
    Shoot(1000);
    // Waits until the knockout is over too. The entity itself remains, so the test can still ask
    // it for a target and a weapon.
    Arena.Await("its end", [&] { return !Robot->Is<Alive>() && !Robot->Has<KnockedOut>(); });
    Arena.Match.RunTicks(90);
    EXPECT_FALSE(Robot->Has<Aggro::AITarget>());
    EXPECT_EQ(Weapon(), nullptr);
}

TEST_F(ARobot, StrikesThePlayerAndNotTheRobotBesideIt) {
    PutPlayer(HERE);
    Player().Replace<Immortal>({0});
    std::vector<const GameEntity*> robots;
    // Puts them side by side across the way to the player, about 2.1 m from one to the next, so
    // that they close in on the same spot.
    for (const float aside : {0.f, 1.5f, 3.f}) {
        Add("MeleeRobot1");
        Robot->Replace<Position>({THERE + Vector3{aside, 0, -aside}});
        robots.push_back(Robot);
    }
    Arena.Match.RunTicks(300);
    for (const GameEntity* robot : robots) EXPECT_FALSE(robot->Has<LastDamageReceived>());
}

TEST_F(ARobot, OrAMinionOrATurretLooksAwayFromWhoHasLeft) {
    for (const char* kind : {"MeleeRobot1", "MeleeMinion", "RangeMinion", "Turret"}) {
        SCOPED_TRACE(kind);
        PutPlayer(HERE);
        Player().Replace<Immortal>({0});
        Add(kind);
        Arena.Await("a look", [&] { return Robot->Has<AIFacingTarget>(); });
        // About 51 m from HERE and 41 m from THERE; the robot then has 150 ticks, five seconds, to
        // look away.
        PutPlayer({166, 14, 166});
        Arena.Match.RunTicks(150);
        EXPECT_FALSE(Robot->Has<AIFacingTarget>());
        Robot->Set<Destroyed>(true);
    }
}

TEST_F(ARobot, IsAwakeWhileSomebodyStandsAcrossTheCornerOfItsTile) {
    // A multiple of the tile size, so the player and the robot, 2 m to either side of it on both
    // axes, stand in tiles that touch only at this corner, though they are just 5.7 m apart.
    const auto corner = static_cast<float>(2 * Realms::RealmUtil::Current(Arena.Game())->TileSize);
    PutPlayer({corner + 2, 14, corner + 2});
    Add("RangeRobot1");
    Robot->Replace<Position>({{corner - 2, 14, corner - 2}});
    Arena.Match.RunTicks(10);
    EXPECT_FALSE(Robot->Is<Inactive>());
}

TEST_F(ARobot, WithAGunRunsAwayFromSomebodyWhoIsTooCloseAlsoAfterARestart) {
    PutPlayer(HERE);
    Player().Replace<Immortal>({0});
    Add("RangeRobot3");
    // It may not hold its gun from the start, and stepping close to it earlier would test
    // something else.
    Arena.Await("the gun", [&] { return Weapon() && Weapon()->Get<Combat::Weapon::WeaponRange>().Range > 20; });
    // Measured from where the robot is by now, as it may have moved while the test waited. From 3
    // m it has to get more than 6 m away.
    PutPlayer(PlaceOf(*Robot) + (HERE - THERE).Normalized() * 3);
    // Drops the running state of the tree while the player is already too close, so the robot has
    // to decide to flee from a fresh start.
    Robot->Change<BehaviourTree>([](BehaviourTree& p_tree) { p_tree.Update.reset(); });
    Arena.Match.RunTicks(90);
    EXPECT_GT(Distance(PlaceOf(*Robot), PlaceOf(Player())), 6);
}

TEST_F(ARobot, IsDazedByAHitFromBehindAndThenFightsBack) {
    PutPlayer(HERE);
    Add("RangeRobot1");
    // The robot faces the player from the start, so it needs this empty view to be taken by
    // surprise.
    Robot->Add<Aggro::Vision>({});  // it hasn't seen anybody
    Arena.Match.RunTicks(20);
    const auto isIn = [&](EAIState p_state) { return Robot->Get<AIState>().State == p_state; };
    EXPECT_TRUE(isIn(EAIState::IDLE));
    Shoot(5);
    Arena.Match.RunTicks(10);
    EXPECT_TRUE(isIn(EAIState::DEFENSE));
    // Comes in the middle of the daze: the robot must still find its way from DEFENSE to ATTACK
    // when its tree starts anew.
    Robot->Change<BehaviourTree>([](BehaviourTree& p_tree) { p_tree.Update.reset(); });  // as after a restart
    Arena.Await("the fight", [&] { return isIn(EAIState::ATTACK); });
    // Nothing has hurt the player before in this test, so any damage shows that the robot does
    // fight back.
    Arena.Await("a shot", [&] { return Player().Has<LastDamageReceived>(); });
}

}
}
