/*
 * Checks damage at three levels: the arithmetic of one hit on a bare entity, the direction and
 * origin of a shot, and the health that the server leaves after whole hits. The last two run in a
 * CleanFight, so they also fail when anything was logged as an error.
 */
#include "data/avatars/Animation.h"
#include "data/body/Cameras.h"
#include "tests/gameplay/combat/Fights.h"

namespace Drovix::Combat {

using Avatars::Animation::AvatarPose;
using Avatars::Animation::EPose;

TEST(DamageRules, PartSideAndCriticalHitsMultiplyAndHalvesGoToEven) {
    const WeaponDamage usual{10, 1.5f, 1, 0.25f, 3, 1, 2, -1, false};
    WeaponDamage critical = usual, noHeadshots = usual;
    critical.CriticalRate = 1;
    noHeadshots.HeadshotDisabled = true;
    // Parts holds bits: 1, 2 and 4 for head, body and legs, 8 for a hit from behind, 16 for a
    // critical one, 32 for front or side. Legs give 10 * 0.25 = 2.5, rounded to 2; from behind,
    // 7.5 becomes 8. Without a pose, any height counts as body. Disabled headshots keep bit 1 but
    // lose the factor 1.5.
    const struct {
        std::optional<EPose> Pose;
        Vector3 Point;
        WeaponDamage Weapon;
        float Value;
        int Parts;
    } CASES[] = {
        {EPose::Stand, {0, 1.41f, 1}, usual, 15, 1 | 32},      {EPose::Stand, {0, 1.4f, 1}, usual, 10, 2 | 32},
        {EPose::Stand, {0, 1, 1}, usual, 2, 4 | 32},           {EPose::Stand, {0, 1, -1}, usual, 8, 4 | 8},
        {EPose::Stand, {1, 1.2f, 0}, usual, 10, 2 | 32},       {EPose::Crouch, {0, 0.95f, 1}, usual, 15, 1 | 32},
        {std::nullopt, {0, 5, -1}, usual, 30, 2 | 8},          {EPose::Stand, {0, 1.5f, 1}, critical, 30, 1 | 16 | 32},
        {EPose::Stand, {0, 1.5f, 1}, noHeadshots, 10, 1 | 32},
    };
    TestMatch match({ETarget::Server});
    for (const auto& [pose, point, weapon, value, parts] : CASES) {
        GameEntity& target = match.Server().game.CreateEntity();
        target.Add<Transforms::Position>({});
        target.Add<Transforms::Rotation>({});
        if (pose) target.Add<AvatarPose>({*pose});
        const auto hit = CombatUtility::CalculateDamage(weapon, target, point);
        EXPECT_EQ(hit.Value, value) << "at height " << point.Y;
        EXPECT_EQ(static_cast<int>(hit.HitParts), parts) << "at height " << point.Y;
    }
}

TEST(DamageRules, AShotGoesThroughTheSightsPlaceOnTheScreen) {
    CleanFight fight({"occult"});
    GameEntity& weapon = fight.WeaponOf(0);
    weapon.Replace<Cameras::CustomFoV>({90});
    const auto shot = CombatUtility::GetShootInfo(fight.Match.Server(), fight.OnServer(), weapon, {10, 2, 1});
    // Equally far up and forward is 45 degrees, half of the field of view of 90.
    EXPECT_NEAR(Angle(shot.Direction, {0, 1, 1}), 0, 0.1f);
    const Vector3 eyes = CombatUtility::GetEyesWorldPosition(fight.Match.Server(), fight.OnServer());
    EXPECT_NEAR(Distance(eyes, shot.Origin), 2, 0.001f);
}

TEST(DamageRules, TheServerAppliesWhatReductionsLeaveAndRefusesFriendsAndImmortals) {
    CleanFight fight({"occult", "fixers", "fixers"});
    const uint32_t enemy = IdOf(fight.OnServer(0));
    fight.Hurt(1, 10, IdOf(fight.OnServer(2)));
    EXPECT_EQ(fight.HealthOf(1), 100);

    // Lasts just long enough to refuse the next hit; it must be gone before the last one, which
    // has to count.
    fight.OnServer(1).Replace<Immortal>({fight.Match.Server().game.Unique<Times::Tick>().Current + 1});
    fight.Hurt(1, 10, enemy);
    EXPECT_EQ(fight.HealthOf(1), 100);
    EXPECT_FALSE(fight.OnServer(1).Has<Immortal>());

    // Both halves apply: 40 * 0.5 * 0.5 = 10 is lost.
    fight.OnServer(1).Replace<ReceivedDamageMultiplier>({0.5f, 7, 0.5f});
    fight.Hurt(1, 40, enemy);
    EXPECT_EQ(fight.HealthOf(1), 90);
    EXPECT_EQ(fight.OnServer(1).Get<DamageTaken>().InstigatorRef, enemy);
    // The component lives for one tick, so its instigator has to be read before these ticks run.
    EXPECT_EQ(fight.TicksWith<DamageTaken>(fight.Match.Server(), 1, 5), 1);
}

}
