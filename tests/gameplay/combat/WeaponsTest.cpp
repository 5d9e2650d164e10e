/*
 * Checks when weapons fire, reload, slow their owner, aim by themselves and block. The tests write
 * weapon settings on the server entity and then drive the weapon by commands on the server or by
 * inputs from a client, which also pass through the client's own automatic firing. Results are
 * read from magazines, health, speed and angles after a set number of ticks. Time is counted at 30
 * ticks a second, so settings in seconds are written as ticks divided by 30.
 */
#include "data/body/Controls.h"
#include "tests/TestHands.h"
#include "tests/gameplay/combat/Fights.h"

namespace Drovix::Combat {

/// Asks the weapon to attack in every tick. Returns a text with an "x" for each tick in which it does.
static std::string Attacks(CleanFight& p_fight, int p_ticks) {
    std::string attacks;
    for (int tick = 0; tick < p_ticks; ++tick) {
        // Asked twice in one tick, the weapon must still fire once. A double shot would empty the
        // magazine of 2 in the first test too early.
        p_fight.Command<Input::Attack>(0);
        p_fight.Command<Input::Attack>(0);
        p_fight.Match.RunTicks(1);
        // Must be read right after the tick, since the flag tells about that tick alone.
        attacks += p_fight.WeaponOf(0).Is<WeaponAttack>() ? 'x' : '.';
    }
    return attacks;
}

TEST(AttackGate, CooldownMagazineAndReloadSetThePace) {
    CleanFight fight({"occult"});
    GameEntity& rifle = fight.WeaponOf(0);
    // With these settings the client would reload by itself.
    TestFight::HeldIn(fight.Match.Client(), 0)->Remove<AutoAttack::AutoAttackSettings>();
    // The value is a period in seconds, not a rate: 7 / 30 s is 7 ticks. Two rounds go at ticks 0
    // and 7, and at tick 14 the magazine is empty.
    rifle.Replace<WeaponAttackFrequency>({7 / 30.f});
    rifle.Replace<WeaponMagazine>({2});
    rifle.Replace<WeaponMagazineCapacity>({3});
    rifle.Replace<WeaponReloadDuration>({{4}});
    rifle.Replace<WeaponMaxAmmoStorage>({2});
    EXPECT_EQ(Attacks(fight, 16), "x......x........");

    // Shorter than a tick of about 0.033 s, so from here the weapon can fire in every tick and
    // just the reload and the magazine hold it back.
    rifle.Replace<WeaponAttackFrequency>({0.02f});
    fight.Command<Input::Reload>(0);
    // Five ticks pass with the reload of 4, then the full capacity of 3 goes in three ticks.
    EXPECT_EQ(Attacks(fight, 10), ".....xxx..");
    fight.Command<Input::Reload>(0);
    EXPECT_EQ(Attacks(fight, 8), "........") << "no spare magazine is left";

    fight.Command<Input::RefillAmmos>(0);
    fight.Match.RunTicks(1);
    EXPECT_EQ(rifle.Get<WeaponAmmoStorage>().Current, 2);
}

TEST(AttackGate, KeepsAPaceBetweenTwoTicks) {
    CleanFight fight({"occult"});
    GameEntity& rifle = fight.WeaponOf(0);
    TestFight::HeldIn(fight.Match.Client(), 0)->Remove<AutoAttack::AutoAttackSettings>();
    // Periods in ticks, three of them not whole. Rounding 3.33 up to 4 would give 45 shots in 180
    // ticks instead of 54, so the remainder has to be carried over.
    for (const float period : {4.f, 4 / 1.2f, 4 / 1.32f, 4.5f}) {
        rifle.Replace<WeaponAttackFrequency>({period / 30});
        // Filled again for each period, and large enough for the 60 shots that the shortest one
        // can need.
        rifle.Replace<WeaponMagazine>({100});
        EXPECT_NEAR(std::ranges::count(Attacks(fight, 180), 'x'), 180 / period, 1) << period;
    }
}

TEST(ShootModes, AHeldRifleEmptiesItsMagazineReloadsAndKeepsItsAim) {
    CleanFight fight({"occult"}, 0.05);
    const auto magazine = [&] { return fight.WeaponOf(0).Get<WeaponMagazine>().Current; };
    // Measures the whole angle between the view and FORWARD, so a turn to the side would count
    // too.
    const auto pitch = [&] {
        return Angle(CombatUtility::GetEyesWorldRotation(fight.Match.Server(), fight.OnServer()) * FORWARD, FORWARD);
    };
    // Holding the focus makes the rifle fire without any attack input. The second toggle below
    // lets go.
    fight.Send<ToggleHoldableFocus>(0);
    ASSERT_TRUE(fight.Match.RunUntil([&] { return pitch() > 0.4f; }, 30)) << "it kicks";
    // Room for 20 rounds at 5 ticks each.
    ASSERT_TRUE(fight.Match.RunUntil([&] { return magazine() == 0; }, 20 * 5));
    ASSERT_TRUE(fight.Match.RunUntil([&] { return fight.WeaponOf(0).Has<WeaponReloading>(); }, 3));
    fight.Send<ToggleHoldableFocus>(0);
    // Time for the reload to end and for the kick, over 0.4 before, to settle under 0.1.
    fight.Match.RunTicks(60);
    EXPECT_EQ(magazine(), 20);
    EXPECT_LT(pitch(), 0.1f);
}

TEST(ShootModes, ARifleSlowsItsOwnerAlsoWhenAChangedClientFiresWithoutAiming) {
    CleanFight fight({"occult"});
    const auto speed = [&] { return fight.OnServer().Get<Controls::MovedByJoystick>().ForwardSpeed; };
    const float fastest = speed();
    float sum = 0;
    // The speed is sampled after each input, giving 30 values. Their mean is used because the
    // slowdown may come and go between shots.
    for (int tick = 0; tick < 30; ++tick, sum += speed()) fight.Send<Input::Attack>(0);
    EXPECT_LT(fight.WeaponOf(0).Get<WeaponMagazine>().Current, 18);
    EXPECT_LT(sum / 30, fastest * 0.85f);
    fight.Match.RunTicks(10);
    EXPECT_EQ(speed(), fastest);
}

TEST(ShootModes, ASlingshotFiresOnReleaseUnlessCancelledOrPutAway) {
    CleanFight fight({"occult"});
    fight.Arm(0, "Slingshot");
    const GameEntity& slingshot = fight.WeaponOf(0);
    // Leaves the slingshot drawn and waiting, with the focus still on. What the caller does next
    // decides whether it fires.
    const auto draw = [&] {
        fight.Send<ToggleHoldableFocus>(0);
        fight.Match.RunTicks(30);
        EXPECT_TRUE(slingshot.Is<WeaponRangeWaitingRelease>());
    };
    draw();
    // The second toggle is the release, the one shot of this test. Cancelling and changing the
    // weapon must both leave the count at 5.
    fight.Send<ToggleHoldableFocus>(0);
    fight.Settle();
    EXPECT_EQ(slingshot.Get<WeaponMagazine>().Current, 5);
    draw();
    fight.Send<Input::CancelWeaponRangeCharging>(0);
    fight.Settle();
    // This toggle has to switch the focus on, so it also shows that the cancel had ended it.
    draw();
    fight.Arm(0, "Rifle");
    EXPECT_EQ(slingshot.Get<WeaponMagazine>().Current, 5);
    // The new rifle is still full: the focus held for the slingshot does not carry over into
    // shots.
    EXPECT_EQ(fight.WeaponOf(0).Get<WeaponMagazine>().Current, 20);
}

TEST(AutoAttack, FiresAtAnEnemyInTheCentreAndAtNobodyElse) {
    CleanFight fight({"occult", "fixers", "occult"});
    fight.Place(2, {10, 0, 0});
    // Player 2 is on the shooter's own side. A full magazine after 30 ticks shows that the rifle
    // held its fire.
    fight.AimAt(0, fight.ChestOf(2));
    fight.Send<Input::SwitchShootMode>(0, {ERangeWeaponShootMode::Auto});
    fight.Send<ToggleHoldableFocus>(0);
    fight.Match.RunTicks(30);
    EXPECT_EQ(fight.WeaponOf(0).Get<WeaponMagazine>().Current, 20);
    // The focus is still held, so turning to the enemy is all it takes to start firing.
    fight.AimAt(0, fight.ChestOf(1));
    fight.Match.RunTicks(15);
    EXPECT_LT(fight.HealthOf(1), 100);
}

TEST(AutoAttack, AimAssistTurnsTowardsATargetNearTheCentreWhileItIsOn) {
    for (const char* weapon : {"Slingshot", "Rifle"}) {
        SCOPED_TRACE(weapon);
        CleanFight fight;
        // The rifle fires while it is drawn, and a target that fell would end the assistance.
        fight.OnServer(1).Replace<Immortal>({});
        fight.Arm(0, weapon);
        // Aims beside the chest, draws, and returns the angle left to the target, which stands
        // straight along FORWARD. Cancelling ends the draw without a release.
        const auto missAfterDrawing = [&](float p_aside) {
            fight.AimAt(0, fight.ChestOf(1) + RIGHT * p_aside);
            fight.Send<ToggleHoldableFocus>(0);
            fight.Match.RunTicks(30);
            fight.Send<Input::CancelWeaponRangeCharging>(0);
            fight.Settle();
            return Angle(fight.OnServer().Get<Transforms::Rotation>().Value * FORWARD, FORWARD);
        };
        // Weapons may start with the assistance on or off, and the input only flips it, so the
        // state is checked first.
        if (!fight.WeaponOf(0).Is<AimAssistEnabled>()) fight.Send<Input::ToggleAimAssist>(0);
        EXPECT_LT(missAfterDrawing(0.5f), 0.5f);
        EXPECT_LT(missAfterDrawing(-0.5f), 0.5f);
        fight.Send<Input::ToggleAimAssist>(0);
        EXPECT_GT(missAfterDrawing(0.5f), 2.5f);
    }
}

TEST(Blocking, TheBatTakesHitsUntilItIsUsedUpAndRecoversAfterARest) {
    CleanFight fight;
    fight.Arm(1, "Bat");
    GameEntity& bat = fight.WeaponOf(1);
    const auto batHealth = [&] { return bat.Get<CurrentHealth>().Value; };
    TestHands::PutAway(fight.Match.Client(1));  // its button is not held, and would end the block
    fight.Send<Input::Blocking>(1, {true});
    fight.Settle();
    // Holding the block alone already costs the bat health, before anything has hit it.
    EXPECT_LT(batHealth(), 100);

    fight.Send<Input::Attack>(0);
    const GameEntity& seen = *TestFight::Find(fight.Match.Client(0), 1);
    // The component is there for a short time only, so it is caught as soon as client 0 sees it.
    ASSERT_TRUE(fight.Match.RunUntil([&] { return seen.Has<DamageTaken>(); }, 3));
    EXPECT_EQ(seen.Get<DamageTaken>().DamageBlocked, 1);
    fight.Settle();
    fight.Hurt(1, 5);
    EXPECT_EQ(fight.HealthOf(1), 95) << "only what has no attacker gets through";

    // Stops the wear from holding, so that the hit alone changes the bat's 20 health.
    bat.Replace<BlockConsumption>({0});
    bat.Replace<CurrentHealth>({20});
    // The bat takes 20 of the 30 and the other 10 reach the player: 95 - 10 = 85.
    fight.Hurt(1, 30, IdOf(fight.OnServer(0)));
    EXPECT_EQ(fight.HealthOf(1), 85);
    // After 40 ticks the used-up bat has not begun to recover. Another 160 bring it back to 100
    // and make it usable again.
    fight.Match.RunTicks(40);
    EXPECT_FALSE(WeaponUtil::IsBlocking(&bat));
    EXPECT_FALSE(bat.Is<BlockUsable>());
    EXPECT_EQ(batHealth(), 0);
    fight.Match.RunTicks(160);
    EXPECT_EQ(batHealth(), 100);
    EXPECT_TRUE(bat.Is<BlockUsable>());
    EXPECT_EQ(fight.CountOf<BlockRegenerationTimer>(fight.Match.Server()), 0u);
}

}
