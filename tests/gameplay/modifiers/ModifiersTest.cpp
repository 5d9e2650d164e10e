/*
 * Applies modifiers to an entity of a server-only match and checks the components they change. A
 * modifier is an entity of its own that names its origin, target and creator by value and carries
 * one effect. Begin creates it and runs the match so that the effect is in place, and End marks it
 * as destroyed and runs the match again so that the effect is undone. Between these two the tests
 * change the target, its base values or the entity itself.
 */
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "data/combat/ModifierBackups.h"
#include "data/meta/CardEffects.h"
#include "gameplay/modifiers/ModifierHelpers.h"
#include "gameplay/modifiers/Stats.h"
#include "tests/TestMatch.h"

namespace Drovix::Modifiers {
namespace {

using namespace Cards::Effects;
using namespace Combat::Damages;
using namespace Combat::Weapon;
using enum EModifierOperation;

class ModifiersTest : public testing::Test {
protected:
    template <class TEffect>
    ModifiersEntity& Begin(TEffect p_effect, const GameEntity* p_creator = nullptr) {
        // Without p_creator the target counts as its own creator. The match has already run when
        // the reference is returned, so a caller can check the effect at once.
        ModifiersEntity& modifier = Match.Server().modifiers.CreateEntity();
        modifier.Add<Modifier>(
            {EModifierOrigin::Cards, Target.Get<Id>().Value, (p_creator ? *p_creator : Target).Get<Id>().Value});
        modifier.Add<TEffect>(std::move(p_effect));
        Match.RunTicks();
        return modifier;
    }
    void End(ModifiersEntity& p_modifier) {
        // The flag leaves the entity in place for the systems to see during the run that follows,
        // and there they take the effect back.
        p_modifier.Set<Destroyed>(true);
        Match.RunTicks();
    }
    using Level = std::pair<float, float>;
    // Current health comes first and the maximum second; the target needs both components.
    Level HealthNow() const { return {Target.Get<CurrentHealth>().Value, Target.Get<Health>().Value}; }

    TestMatch Match{{ETarget::Server}, {}};
    GameEntity& Target = Match.Server().game.CreateEntity();
};

TEST_F(ModifiersTest, TheOthersRunAgainInTheirOrder) {
    Target.Add<Health>({100});
    GameEntity& creator = Match.Server().game.CreateEntity();
    auto& doubled = Begin(HealthModifier{Multiply, 2});
    auto& added = Begin(HealthModifier{Add, 10}, &creator);
    // The order of arrival counts: 100 * 2 + 10 = 210, while adding first would give 220.
    EXPECT_EQ(Target.Get<Health>().Value, 210);
    EXPECT_EQ(ModifierHelpers::GetUnmodified<Health>(Match.Server(), Target)->Value, 100);
    End(doubled);
    // The rest is computed again from the base, 100 + 10. Halving the 210 would leave 105.
    EXPECT_EQ(Target.Get<Health>().Value, 110);
    // The remaining modifier moves up from second place to order 0.
    EXPECT_EQ(added.Get<ModifierOrder>().Order, 0);

    // A modifier does not outlive its creator, so the added 10 goes as well.
    creator.Set<Destroyed>(true);
    Match.RunTicks(2);
    EXPECT_EQ(Target.Get<Health>().Value, 100);
    EXPECT_TRUE(Match.Server().modifiers.GetGroup(AllOf<Modifier>()).empty());
}

TEST_F(ModifiersTest, FullStaysFullAndWoundsStay) {
    Target.Add<Health>({100});
    Target.Add<CurrentHealth>({100});
    auto& first = Begin(HealthModifier{Add, 50});
    EXPECT_EQ(HealthNow(), Level(150, 150));
    // Now 100 of 150 is a wound, so the next 10 raise the maximum alone.
    Target.Replace<CurrentHealth>({100});
    auto& second = Begin(HealthModifier{Add, 10});
    EXPECT_EQ(HealthNow(), Level(100, 160));
    Target.Replace<CurrentHealth>({140});
    End(first);
    // The maximum falls from 160 to 110 and cuts the 140 down to it.
    EXPECT_EQ(HealthNow(), Level(110, 110));
    End(second);
    EXPECT_EQ(HealthNow(), Level(100, 100));
}

TEST_F(ModifiersTest, AMagazineFollowsItsCapacity) {
    Target.Add<WeaponMagazineCapacity>({200});
    Target.Add<WeaponMagazine>({200});
    auto& doubled = Begin(WeaponMagazineCapacityModifier{Multiply, 2});
    // Twice 200 is 400, but the magazine stops at 255, the most that eight bits hold; cutting off
    // the higher bits would give 144.
    EXPECT_EQ(Target.Get<WeaponMagazine>().Current, 255);
    End(doubled);
    EXPECT_EQ(Target.Get<WeaponMagazine>().Current, 200);
    // Dividing by zero yields a capacity of 0.
    Begin(WeaponMagazineCapacityModifier{Divide, 0});
    EXPECT_EQ(Target.Get<WeaponMagazineCapacity>().Value, 0);
}

TEST_F(ModifiersTest, ANewBaseOutlastsTheModifiers) {
    Target.Add<Controls::MovedByJoystick>({4, 4, 4, {}, {}});
    auto& slow = Begin(MoveSpeedModifier{Multiply, 0.5f, Controls::EMoveDirection::Sideways});
    // The base changes from 4 to 6 while the modifier runs. Sideways becomes 6 * 0.5 = 3, forward
    // stays 6, and the end of the modifier leads to the new 6, not to the old 4.
    ModifierHelpers::SetUnmodified(Match.Server(), Target, Controls::MovedByJoystick{6, 6, 6, {}, {}});
    EXPECT_EQ(Target.Get<Controls::MovedByJoystick>().ForwardSpeed, 6);
    EXPECT_EQ(Target.Get<Controls::MovedByJoystick>().SideSpeed, 3);
    End(slow);
    EXPECT_EQ(Target.Get<Controls::MovedByJoystick>().SideSpeed, 6);
}

TEST_F(ModifiersTest, OnlyTheSlotsThatAModifierStillHoldsGoBack) {
    using Weapons = std::map<EWeaponType, ObjectReference>;
    using enum EWeaponType;
    const auto take = [&](EWeaponType p_slot, const char* p_weapon) {
        Target.Change<WeaponInventory>([&](auto& p_inventory) { p_inventory.Weapons[p_slot] = {p_weapon}; });
    };
    Target.Add<WeaponInventory>({Weapons{{Melee, {"Bat"}}, {Range, {"Grenade"}}}});
    auto& hammer = Begin(WeaponInventoryModifier{Melee, {"Hammer"}});
    take(Range, "Rifle");
    End(hammer);
    // The bat returns to the slot of the hammer. Putting back the whole inventory would also bring
    // back the grenade in place of the rifle.
    EXPECT_EQ(Target.Get<WeaponInventory>().Weapons, (Weapons{{Melee, {"Bat"}}, {Range, {"Rifle"}}}));

    auto& axe = Begin(WeaponInventoryModifier{Melee, {"Axe"}});
    // The sword has pushed out the axe, so the modifier no longer holds this slot and its end must
    // leave the sword there.
    take(Melee, "Sword");
    End(axe);
    EXPECT_EQ(Target.Get<WeaponInventory>().Weapons.at(Melee), ObjectReference{"Sword"});
}

TEST_F(ModifiersTest, AHitPartFindsItsMultiplier) {
    Target.Add<WeaponDamage>({});
    Begin(WeaponDamagePartModifier{EHitPart::Critical, 50});
    Begin(WeaponDamagePartModifier{EHitPart::Front, 25});
    // A part given as a bare number must not spill over to the others: a second 25 on the front
    // would move it away from 1.25.
    Begin(WeaponDamagePartModifier{static_cast<EHitPart>(9), 25});
    EXPECT_FLOAT_EQ(Target.Get<WeaponDamage>().CriticalMultiplier, 2.5f);
    EXPECT_FLOAT_EQ(Target.Get<WeaponDamage>().FrontshotMultiplier, 1.25f);
}

TEST_F(ModifiersTest, AnEntityMadeAnewIsModifiedToo) {
    GameContext& game = Match.Server().game;
    const auto make = [&]() -> GameEntity& {
        GameEntity& player = game.CreateEntity();
        // Both entities get the same id, and the modifier knows its target by that id alone.
        player.Replace<Id>({5000});
        player.Add<HealthRegeneration>({10, {}});
        player.Set<Drovix::Templates::EntityTemplateInstanceSetup>(true);
        return player;
    };
    GameEntity& player = make();
    ModifiersEntity& modifier = Match.Server().modifiers.CreateEntity();
    modifier.Add<Modifier>({EModifierOrigin::Cards, 5000, Target.Get<Id>().Value});
    modifier.Add<HealthRegenerationSpeedModifier>({50});
    Match.RunTicks();
    EXPECT_EQ(player.Get<HealthRegeneration>().HealthPerSecond, 15);

    game.Destroy(player);
    GameEntity& anew = make();
    Match.RunTicks();
    // The modifier was never ended, so it finds the new entity under id 5000 and raises its fresh
    // 10 by 50 percent to 15.
    EXPECT_EQ(anew.Get<HealthRegeneration>().HealthPerSecond, 15);
    End(modifier);
    EXPECT_EQ(anew.Get<HealthRegeneration>().HealthPerSecond, 10);
}

TEST_F(ModifiersTest, EveryEffectHasOneStat) {
    // A multiset keeps duplicates: an effect listed by two stats counts 2 and fails below, just as
    // a forgotten one does with 0.
    std::multiset<ComponentNumber> known;
    for (const Stat& stat : AllStats()) known.insert(stat.Effects.begin(), stat.Effects.end());
    const auto& types = Match.Server().modifiers.Info().ComponentTypes;
    for (ComponentNumber number = 0; number < types.size(); ++number) {
        // Effects are recognised by their type name, so a new one in that namespace fails here
        // until a stat lists it.
        const bool isEffect = std::string_view(types[number]).find("Effects") != std::string_view::npos;
        EXPECT_EQ(known.count(number), isEffect) << types[number];
    }
}

}
}
