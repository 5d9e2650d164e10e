/*
 * Exercises what a player's hand may hold: the weapon, tools that take its place for a while, and
 * a ball that can be carried and thrown. Most tests send a player's inputs, let the fight settle,
 * and then compare the server's entities, sometimes also the clients' copies of them. Refusals are
 * tested as much as successes, so many checks demand that nothing has changed. Tests that use
 * TestFight instead of CleanFight do not require an empty error log at their end.
 */
#include "core/assets/AssetsExtensions.h"
#include "data/body/Controls.h"
#include "tests/gameplay/combat/Fights.h"

namespace Drovix::Combat {

static GameEntity& AddBall(TestFight& p_fight) {
    GameEntity& ball = AddEntityTemplateInstance(p_fight.Match.Server().game.CreateEntity(), AssetReference{"Ball"});
    // The components of the template need not be there at once, so wait for Holdable before
    // anybody tries to grab the ball.
    p_fight.Await("the ball", [&] { return ball.Has<Holdable>(); });
    p_fight.Settle();
    return ball;
}

TEST(Holdables, AToolReplacesTheWeaponWhichComesBackAsItWas) {
    CleanFight fight({"occult", "fixers"}, 0.05);
    const uint32_t rifle = IdOf(fight.WeaponOf(0));
    fight.Send<Input::Attack>(0);
    // The player takes tools back and forth, so that on a client the hand gets both a newer entity and an older one.
    for (const char* tool : {"HoldableMap", "WalkieTalkie", "HoldableMap"}) {
        fight.Take(0, tool);
        fight.Settle();
        EXPECT_FALSE(fight.OnClient(0).Has<CurrentWeapon>());
        EXPECT_EQ(IdOf(*TestFight::HeldIn(fight.Match.Client(1), 0)), IdOf(*fight.HeldBy(0)));
    }
    EXPECT_TRUE(fight.HeldBy(0)->Is<HoldableInFocus>());
    fight.Send<DropHoldable>(0);
    fight.Settle();
    for (Contexts* role : {&fight.Match.Server(), &fight.Match.Client(0), &fight.Match.Client(1)}) {
        ASSERT_TRUE(TestFight::HeldIn(*role, 0));
        EXPECT_EQ(IdOf(*TestFight::HeldIn(*role, 0)), rifle);
    }
    // One shot from a full magazine of 20 leaves 19, so the same weapon came back with its state,
    // not a fresh one.
    EXPECT_EQ(fight.WeaponOf(0).Get<WeaponMagazine>().Current, 19);
    // Dropping a tool only empties the hand: the index still finds the tools under their owner.
    EXPECT_EQ(fight.Match.Server().game.Find<Indices::HoldableToolOwner>(IdOf(fight.OnServer(0))).size(), 3u);
}

// The leap of 1000 ticks passes the end of the reload without the clock ever showing that tick. A
// check for equality with the end would leave the magazine at 1 for good.
TEST(Holdables, AReloadEndsAlsoWhenTheClockLeapsOverItsEnd) {
    CleanFight fight({"occult"});
    fight.WeaponOf(0).Replace<WeaponMagazine>({1});
    fight.Command<Input::Reload>(0);
    fight.Match.RunTicks(2);
    ASSERT_TRUE(fight.WeaponOf(0).Has<WeaponReloading>());
    GameContext& game = fight.Match.Server().game;
    game.ReplaceUnique<Times::Tick>({game.Unique<Times::Tick>().Current + 1000});
    fight.Match.RunTicks(2);
    EXPECT_EQ(fight.WeaponOf(0).Get<WeaponMagazine>().Current, 20);
}

TEST(Holdables, ABallIsCarriedThrownAheadAndLeftByWhoGoes) {
    CleanFight fight;
    GameEntity& ball = AddBall(fight);
    ball.Replace<Transforms::Position>({{0, 0, 5}});
    fight.Send<GrabHoldable>(1, {IdOf(ball)});
    fight.Settle();
    // The ball is already in the hand of player 1. Neither another player's grab nor a tool for
    // the same hand may take it away.
    fight.Send<GrabHoldable>(0, {IdOf(ball)});
    fight.Send<GrabHoldableTool>(1, {"HoldableMap"});
    fight.Settle();
    EXPECT_EQ(fight.HeldBy(1), &ball);

    fight.Send<ToggleHoldableFocus>(1);
    fight.Settle();
    EXPECT_LT(Distance(PlaceOf(ball), {0, 0, 7}), 0.05f);
    EXPECT_FALSE(ball.Has<HoldableOwner>());
    EXPECT_FALSE(ball.Is<HoldableInFocus>());
    EXPECT_TRUE(fight.OnServer(1).Has<CurrentWeapon>());

    // The throw goes towards smaller z and lands at 7 when nothing is in its way. Both boxes stand
    // at z = 8, across its path: the ball passes over the one that is 0.8 high, but behind the one
    // that is 2 high it ends at 10, on the thrower's side.
    for (const auto& [height, lands] : {std::pair(0.8f, 7.f), {2.f, 10.f}}) {
        fight.AddBox({0, height / 2, 8}, {4, height, 0.5f});
        fight.Send<GrabHoldable>(1, {IdOf(ball)});
        fight.Settle();
        fight.Send<ToggleHoldableFocus>(1);
        fight.Settle();
        EXPECT_LT(Distance(PlaceOf(ball), {0, 0, lands}), 0.05f) << "over a bench, but not into a house";
    }

    // No player has this id, so it stands for an owner who has left. The ball must become free by
    // itself.
    ball.Add<HoldableOwner>({123456});
    fight.Match.RunTicks(2);
    EXPECT_FALSE(ball.Has<HoldableOwner>());
}

TEST(Holdables, OnlyWhoIsNearAndStandsUsesAThing) {
    CleanFight fight({"occult"}, 0.05);
    GameEntity& ball = AddBall(fight);
    fight.Match.Server().game.CreateEntity().Add<Input::WeaponSwapper>({{"Bat"}, {}});
    // The refused cases have to come before the allowed one: once a swap succeeds, the Bat stays
    // in the inventory, and a later check for a refusal would fail.
    const auto tryAll = [&](bool p_canUse, const char* p_who) {
        fight.Send<Input::WeaponSwap>(0, {{"Bat"}});
        fight.Settle();
        EXPECT_EQ(fight.OnServer().Get<WeaponInventory>().Weapons.at(EWeaponType::Range).RuntimeKey() == "Bat",
                  p_canUse)
            << p_who;
        fight.Send<GrabHoldable>(0, {IdOf(ball)});
        // A player who is down would drop it at once.
        int ticksHeld = 0;
        for (int tick = 0; tick < 20; ++tick, fight.Match.RunTicks(1)) ticksHeld += ball.Has<HoldableOwner>();
        EXPECT_EQ(ticksHeld > 0, p_canUse) << p_who;
    };
    fight.Place(0, {20, 0, 0});
    tryAll(false, "too far");
    // Near enough now, so that only being knocked out can be the reason for the refusal.
    fight.Place(0, {4, 0, 0});
    fight.Hurt(0, 1000);
    fight.Settle();
    tryAll(false, "knocked out");
    fight.OnServer().Replace<CurrentHealth>({100});
    fight.Settle();
    tryAll(true, "near");
}

TEST(Holdables, NobodyHoldsAnythingOnceHisMatchIsOver) {
    CleanFight fight({"occult"}, 0.05);
    fight.Take(0, "HoldableMap");
    fight.OnServer().Add<Episodes::EpisodeGameOver>({true});
    fight.Settle();
    EXPECT_FALSE(fight.HeldBy(0));
    // Opening the results is one more step after the end of the match, and the hand must stay
    // closed to tools after it, too.
    fight.Send<Episodes::Inputs::OpenEpisodeResults>(0);
    fight.Settle();
    fight.Send<GrabHoldableTool>(0, {"HoldableMap"});
    fight.Settle();
    EXPECT_FALSE(fight.HeldBy(0));
    EXPECT_FALSE(TestFight::HeldIn(fight.Match.Client(0), 0));
}

TEST(Holdables, AToolWhoseTemplateFailsFreesTheHand) {
    // Not a CleanFight, because the failing template must leave its name in the error log.
    TestFight fight({"occult"});
    CreateCommand<GrabHoldableTool>(fight.Match.Server(), {"NoSuchTool"}, IdOf(fight.OnServer()));
    fight.Match.RunTicks(1);
    // The weapon has already made way for the tool when the template fails. Without this check,
    // the test would also pass if the hand had never been taken.
    ASSERT_FALSE(fight.OnServer().Has<CurrentWeapon>());
    fight.AwaitHeld(0, "Rifle");
    EXPECT_NE(fight.Match.Errors().find("NoSuchTool"), std::string::npos);
}

TEST(Holdables, TheReversedCameraTurnsItsHolderOnceAndBack) {
    CleanFight fight({"occult"}, 0.05);
    fight.Take(0, "InstantCamera");
    const auto expect = [&](bool p_isReversed) {
        fight.Settle();
        // The server and the client's prediction both turn the player by 180 degrees. If either
        // applied the input twice, the two half turns would cancel out and Z would be 1 again.
        for (const GameEntity* player : {&fight.OnServer(), &fight.OnClient()}) {
            EXPECT_NEAR((player->Get<Transforms::Rotation>().Value * FORWARD).Z, p_isReversed ? -1 : 1, 0.001f);
            EXPECT_EQ(player->Get<Controls::MovedByJoystick>().InvertSide, p_isReversed);
            EXPECT_EQ(player->Has<Controls::BlockSwipeRotate>(), p_isReversed);
        }
    };
    fight.Send<PolaroidReverse>(0);
    expect(true);
    fight.Send<DropHoldable>(0);
    expect(false);
    // No second PolaroidReverse is sent: the camera itself remembers that it is reversed, and
    // turns its holder again when taken.
    fight.Take(0, "InstantCamera");
    expect(true);
}

TEST(Inventory, AStationSwapsTheWeaponAlsoForTheNextMatch) {
    CleanFight fight({"occult"});
    GameContext& game = fight.Match.Server().game;
    fight.AwaitHeld(0, "Rifle");
    game.CreateEntity().Add<Input::WeaponSwapper>({{"Bat"}, {}});
    fight.Send<Input::WeaponSwap>(0, {{"Bat"}});
    fight.AwaitHeld(0, "Bat");
    fight.Settle();
    EXPECT_EQ(fight.OnClient().Get<CurrentWeapon>().Pose, Animations::EWeaponPose::Blunt);

    // An empty list of users ends the match. The hand is then empty, so the Bat in the next match
    // can only come from the choice that was kept.
    game.ReplaceUnique<Episodes::EpisodeUserList>({});
    fight.Await("the end", [&] { return EpisodeUtil::PhaseOf(game) == Episodes::EPhase::None; });
    EXPECT_FALSE(fight.HeldBy(0));
    StartEpisode(fight.Match);
    fight.AwaitHeld(0, "Bat");
}

TEST(Inventory, AClientThatAsksForItsWeaponInEachTickDoesNotShootOutsideOfAMatch) {
    CleanFight fight;
    // Taken while the match still runs, since afterwards no hand holds the rifle.
    const GameEntity& rifle = fight.WeaponOf(0);
    fight.Match.Server().game.ReplaceUnique<Episodes::EpisodeUserList>({});
    fight.Settle();
    for (int tick = 0; tick < 20; ++tick) {
        // The request comes before the attack in each round, so that even a weapon which returned
        // to the hand for a moment would fire and leave WeaponLastShoot behind.
        CreateInput<Input::EquipWeapon>(fight.Match.Client(), {EWeaponType::Range});
        fight.Send<Input::Attack>(0);
    }
    EXPECT_FALSE(rifle.Has<WeaponLastShoot>());
}

TEST(Inventory, ForgedInputsChangeNothing) {
    TestFight fight({"occult", "fixers"}, 0.1);
    Contexts& server = fight.Match.Server();
    // The weapon's id must be read before player 1 takes the map, which puts that weapon away.
    const uint32_t stored = IdOf(fight.WeaponOf(1)), own = IdOf(fight.OnServer(0)), other = IdOf(fight.OnServer(1));
    fight.Take(1, "HoldableMap");
    GameEntity& rifle = fight.WeaponOf(0);
    // Leaves room for one more than the 2 in store. Otherwise a refill that was wrongly accepted
    // would not show.
    rifle.Replace<WeaponMaxAmmoStorage>({3});
    fight.Send<ToggleHoldableFocus>(1);
    fight.Settle();
    // Counted after the map has arrived, so that any further instance must come from the forged
    // inputs.
    const size_t instances = CleanFight::CountOf<Templates::EntityTemplateInstance>(server);

    fight.Send<Input::WeaponSwap>(0, {{"Grenade"}});
    for (const char* key : {"Grenade", "Turret", "nonsense", ""}) fight.Send<GrabHoldableTool>(0, {key});
    for (const uint32_t id : {stored, other, own, 0u}) fight.Send<GrabHoldable>(0, {id});
    fight.Send<Input::EquipWeapon>(0, {static_cast<EWeaponType>(7)});
    fight.Send<Input::RefillAmmos>(0);
    // Damage and explosions are for the server to decide. Either of these, if accepted, would take
    // health from player 1.
    fight.Send<Damage>(0, {own, other, 1, 50});
    fight.Send<Explosion::SpawnExplosion>(0, {own, fight.ChestOf(1), 0, 10, 50, {}});
    // Looks at the hand before each tick, because a thing held only briefly would be gone by the
    // end.
    for (int tick = 0; tick < 30; ++tick, fight.Match.RunTicks(1)) ASSERT_EQ(fight.HeldBy(0), &rifle);

    EXPECT_EQ(fight.HealthOf(1), 100);
    EXPECT_EQ(rifle.Get<WeaponAmmoStorage>().Current, 2);
    EXPECT_EQ(CleanFight::CountOf<Templates::EntityTemplateInstance>(server), instances);
    EXPECT_EQ(fight.OnServer(0).Get<WeaponInventory>().Weapons.at(EWeaponType::Range).Guid, "Rifle");
}

}
