/*
 * Checks how abilities are activated, cancelled, used up and cleared away, mostly through inputs
 * sent by a client and read back on the server. An activation changes what the player holds or how
 * hard he hits, the use starts a cooldown, and a cancel before the use costs nothing. Several
 * tests put two inputs close together, since the order in which they reach the server decides
 * whether the cooldown can be dodged. The grenade and the supershoot stand for the two kinds: one
 * replaces the weapon, the other strengthens it.
 */
#include "data/meta/Abilities.h"
#include "tests/TestFight.h"

namespace Drovix::Abilities {
namespace {

using namespace Combat::Weapon;

struct UsingAbilities : testing::Test, TestFight {
    // Searches the player's abilities on the server and never returns null: if none fits it
    // throws, with the errors of the match in the text.
    template <class TKind>
    GameEntity& AbilityOf(int p_player) {
        for (GameEntity& ability : Match.Server().game.Find<Indices::PlayerAbility>(IdOf(OnServer(p_player))))
            if (ability.Has<TKind>()) return ability;
        throw std::runtime_error("No such ability\n" + Match.Errors());
    }
    // The player who presses need not own the ability, which lets a test press somebody else's.
    template <class TInput>
    void Press(const GameEntity& p_ability, int p_player = 0) {
        Send<TInput>(p_player, {IdOf(p_ability)});
        Settle();
    }
    // Measures what player 1 loses to one shot. His health is not restored, so it must last for
    // all the shots of a test.
    float DamageOfAShot() {
        const float before = HealthOf(1);
        Send<Input::Attack>(0);
        Settle();
        return before - HealthOf(1);
    }
};

TEST_F(UsingAbilities, AGrenadeTakesTheWeaponsPlaceForOneThrow) {
    GameEntity& grenade = AbilityOf<Grenade>(0);
    Press<ActivateAbility>(grenade, 1);
    EXPECT_FALSE(grenade.Is<AbilityActivated>()) << "it is not his";
    // The other client does not even receive the entity, so its press relies on an id taken from
    // the server.
    EXPECT_FALSE(Match.Client(1).game.Find<Indices::Id>(IdOf(grenade)));

    Press<ActivateAbility>(grenade);
    AwaitHeld(0, "Grenade");
    // Cancelled before a throw, so the rifle returns and no cooldown begins.
    Press<CancelAbility>(grenade);
    AwaitHeld(0, "Rifle");
    EXPECT_FALSE(grenade.Has<AbilityInCooldown>());

    Press<ActivateAbility>(grenade);
    AwaitHeld(0, "Grenade");
    Send<Input::Attack>(0);
    Settle();
    EXPECT_FALSE(grenade.Has<AbilityInCooldown>()) << "the rifle's trigger came late, and nobody has aimed";
    LetFly(Match.Client());
    AwaitHeld(0, "Rifle");
    EXPECT_TRUE(grenade.Has<AbilityInCooldown>());
    // The cooldown is running, so this press is ignored.
    Press<ActivateAbility>(grenade);
    EXPECT_FALSE(grenade.Is<AbilityActivated>());

    // Being knocked out ends the cooldown early.
    Hurt(0, 1000);
    Settle();
    EXPECT_FALSE(grenade.Has<AbilityInCooldown>());
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(UsingAbilities, NoInputRightAfterTheUseAvoidsTheCooldown) {
    GameEntity &grenade = AbilityOf<Grenade>(0), &supershoot = AbilityOf<Supershoot>(0);
    const auto cancel = [&] { CreateInput<CancelAbility>(Match.Client(), {IdOf(grenade)}); };
    const auto takeMap = [&] { CreateInput<Holdables::Inputs::GrabHoldableTool>(Match.Client(), {"HoldableMap"}); };
    // Name, ability, trick, and the ticks between the use and the trick. 0 puts both in the same
    // tick.
    const std::tuple<const char*, GameEntity*, std::function<void()>, int> cases[] = {
        {"cancel with the throw", &grenade, cancel, 0},
        {"cancel after the throw", &grenade, cancel, 1},
        {"map after the throw", &grenade, takeMap, 1},
        {"map after the shot", &supershoot, takeMap, 1}};
    // A knock-out would clear the cooldown and spoil the result, so the throws go up and towards
    // negative z.
    AimAt(0, {0, 10, -20});
    for (const auto& [name, ability, trick, ticksLater] : cases) {
        Press<ActivateAbility>(*ability);
        Match.RunTicks(50);
        LetFly(Match.Client());
        Match.RunTicks(ticksLater);
        trick();
        Settle();
        EXPECT_TRUE(ability->Has<AbilityInCooldown>()) << name;
        // Clears the way for the next case, also when the check above has failed and there is
        // nothing to remove.
        ability->TryRemove<AbilityInCooldown>();
        Send<Holdables::Inputs::DropHoldable>(0);
        Settle();
    }
}

TEST_F(UsingAbilities, AGrenadeThatWasPutAwayCannotBeTakenByItsId) {
    Press<ActivateAbility>(AbilityOf<Grenade>(0));
    AwaitHeld(0, "Grenade");
    // The entity outlives the cancel, so its id still exists and can be asked for in the loop
    // below.
    const GameEntity& weapon = WeaponOf(0);
    Press<CancelAbility>(AbilityOf<Grenade>(0));
    for (int tick = 0; tick < 20; ++tick) {
        CreateInput<Holdables::Inputs::GrabHoldable>(Match.Client(), {IdOf(weapon)});
        Send<Input::Attack>(0);
    }
    Settle();
    // This component would be there after any shot, so its absence covers all 20 attempts.
    EXPECT_FALSE(weapon.Has<WeaponLastShoot>());
}

TEST_F(UsingAbilities, AShotInTheTickOfThePressUsesUpNothing) {
    for (GameEntity* ability : {&AbilityOf<Supershoot>(0), &AbilityOf<Grenade>(0)}) {
        // The attack is queued before the press and arrives in the same tick. It belongs to the
        // old weapon and must not use up the ability.
        CreateInput<Input::Attack>(Match.Client());
        Press<ActivateAbility>(*ability);
        EXPECT_TRUE(ability->Is<AbilityActivated>());
        ability->Set<AbilityCanceled>(true);
        Settle();
    }
}

TEST_F(UsingAbilities, ASupershootStrengthensOneShotOfWhateverIsHeld) {
    GameEntity& supershoot = AbilityOf<Supershoot>(0);
    // Shortened to 60 ticks so that the wait further down stays brief.
    supershoot.Change<Ability>([](Ability& p_ability) { p_ability.Cooldown = {60}; });
    const float plain = DamageOfAShot(), more = supershoot.Get<Supershoot>().DamageModifierValue;
    ASSERT_GT(plain, 0);
    Press<ActivateAbility>(supershoot);
    // A supershoot cannot be taken back by a cancel: the next shot still does the extra damage,
    // and the one after it is plain again.
    Press<CancelAbility>(supershoot);
    EXPECT_NEAR(DamageOfAShot(), plain + more, 1);
    EXPECT_EQ(DamageOfAShot(), plain);

    Await("the cooldown", [&] { return !supershoot.Has<AbilityInCooldown>(); });
    const GameEntity& rifle = WeaponOf(0);
    const float base = rifle.Get<WeaponDamage>().BaseDamage;
    Press<ActivateAbility>(supershoot);
    // Changing the weapon moves the bonus along. The rifle is back at its base damage, and exactly
    // one modifier exists, not one for each weapon.
    Arm(0, "Slingshot");
    EXPECT_EQ(rifle.Get<WeaponDamage>().BaseDamage, base);
    EXPECT_EQ(Match.Server().modifiers.Find<Indices::ModifierCreatorId>(IdOf(supershoot)).size(), 1u);
}

TEST_F(UsingAbilities, WhatRunsAtTheEndOfAMatchIsTakenBack) {
    // Kept as a number, because the ability itself is destroyed before the last check needs its
    // id.
    const uint32_t supershoot = IdOf(AbilityOf<Supershoot>(0));
    Press<ActivateAbility>(AbilityOf<Grenade>(0));
    Press<ActivateAbility>(AbilityOf<Supershoot>(0));
    GameContext& game = Match.Server().game;
    game.DestroyUnique<Episodes::EpisodeUserList>();
    Await("the end", [&] { return game.GetGroup(AllOf<PlayerAbility>()).empty(); });
    Settle();
    // The grenade had taken this place in the inventory, so the rifle must have been put back when
    // the abilities went.
    EXPECT_EQ(OnServer().Get<WeaponInventory>().Weapons.at(EWeaponType::Range).RuntimeKey(), "Rifle");
    EXPECT_TRUE(Match.Server().modifiers.Find<Indices::ModifierCreatorId>(supershoot).empty());
}

}
}
