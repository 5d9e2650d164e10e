/*
 * Runs longer stretches of the game with many systems at once: a real episode in the realm, a
 * client that tries to fire where it may not, and a minute of random inputs over a bad connection.
 * The first two move through the stages of an episode and wait on conditions, since the length of
 * a stage is not fixed. The last one drives both clients from one seeded generator, then calms the
 * match down and compares what the server and the clients hold.
 */
#include <random>
#include <set>

#include "core/views/DrovPhysics.h"
#include "data/body/Controls.h"
#include "data/body/Physics.h"
#include "data/cinematics/Cinematics.h"
#include "tests/gameplay/combat/Fights.h"

namespace Drovix::Combat {

// Looks for obstacles in the space above the place, not at the place itself. A station that is
// stuck in something is of no use to a player and is not counted.
static bool IsFree(Contexts& p_role, Vector3 p_place) {
    const LayerMask obstacles = p_role.config.Unique<Physics::LayersConfigComponent>().ObstacleLayers;
    return !DrovPhysics(p_role).OverlapsBox(p_place + UP * 1.3f, ONE, Quaternion::IDENTITY, {obstacles});
}

TEST(WholeFight, InTheRealmABaseArmsHealsAndOffersThreeWeapons) {
    TestEpisode episode({"occult", "fixers"});
    EXPECT_FALSE(episode.OnServer().Has<CurrentWeapon>()) << "in the hub";
    episode.Start();
    episode.AwaitAll("weapons", [](const GameEntity& p_player) { return p_player.Has<CurrentWeapon>(); });
    for (const int i : {0, 1}) {
        GameEntity& player = episode.OnServer(i);
        // A set, so two stations with the same weapon count once, while a missing or a fourth
        // weapon fails the comparison.
        std::set<Text> offered;
        for (const GameEntity& station : episode.Match.Client(i).game.GetGroup(AllOf<Input::WeaponSwapper>()))
            if (Distance(PlaceOf(station), PlaceOf(player)) < 25 && IsFree(episode.Server(), PlaceOf(station)))
                offered.insert(station.Get<Input::WeaponSwapper>().WeaponRef.Guid);
        EXPECT_EQ(offered, (std::set<Text>{"Rifle", "Slingshot", "Bat"}));
        // Nothing else is done to heal the player, so the base itself has to raise him from 50.
        player.Replace<CurrentHealth>({50});
        episode.Await("health", [&] { return player.Get<CurrentHealth>().Value > 99; });
    }

    // The ground is only a surface of triangles, and a fast body must not fall through it.
    GameEntity& thrower = episode.OnServer();
    CreateCommand<Input::WeaponSwap>(episode.Server(), {{"Grenade"}}, IdOf(thrower));
    // The swap takes some ticks and there may be no weapon in between, hence the null check.
    episode.Await("the grenade", [&] {
        const GameEntity* weapon = WeaponUtil::GetCurrentWeapon(episode.Server().game, thrower);
        return weapon && weapon->Has<WeaponPhysics>();
    });
    // Four throws: up and sideways, level, steeply down and almost flat. A body that fell through
    // the ground would leave the wait for its blast unfulfilled.
    for (const Vector3 way : {Vector3{1, 1, 0}, {-1, 0, 0}, {0, -1, 1}, {1, -0.2f, 1}}) {
        AimAt(episode.Server(), thrower, CombatUtility::GetEyesWorldPosition(episode.Server(), thrower) + way);
        CreateCommand<Input::Attack>(episode.Server(), {}, IdOf(thrower));
        episode.Await("a blast", [&] { return CleanFight::CountOf<Weapon::Explosion>(episode.Match.Client()) > 0; });
        // Lets the blast disappear, or the next wait would be met by the old one.
        episode.Match.RunTicks(45);
    }
    EXPECT_EQ(episode.Match.Errors(), "");
}

TEST(WholeFight, AChangedClientShootsNeitherInTheVillageNorDuringTheOpening) {
    TestEpisode episode({"occult", "fixers"}, 0, TestMatch::WithGuidance(TestMatch::ConfigsWithRealm()));
    Contexts &server = episode.Server(), &client = episode.Match.Client();
    const GameEntity& cheater = episode.OnServer();
    int shots = 0, ticksOfOpening = 0;
    // Used as a condition for RunUntil and Await, but it also acts: in each call the client grabs
    // a rifle and attacks, and shots are counted. It turns true once the player is in the realm.
    const auto tryToShoot = [&] {
        CreateInput<GrabHoldableTool>(client, {"Rifle"});
        CreateInput<Input::Attack>(client);
        const auto* opening = cheater.TryGet<Cinematics::CinematicRef>();
        // The counter grows only while an opening runs, and passes 30 once, so the request to stop
        // is sent a single time.
        if (opening && ++ticksOfOpening == 30)
            CreateInput<Cinematics::Inputs::CinematicStop>(client, {opening->Id, true});
        // Goes through all the tools that the player owns, so a shot from one he is not holding
        // counts too.
        for (const GameEntity& tool : server.game.Find<Indices::HoldableToolOwner>(IdOf(cheater)))
            shots += tool.Is<WeaponAttack>();
        return cheater.Is<Realms::InRealm>();
    };
    EXPECT_FALSE(episode.Match.RunUntil(tryToShoot, 30));
    episode.AwaitAll("teams", [](const GameEntity& p_player) { return p_player.Has<Teams::TeamRef>(); });
    // Puts the teams in the waiting line by hand. After one tick the line is flushed, so the match
    // starts without waiting for more players.
    for (GameEntity& team : server.game.GetGroup(AllOf<Teams::TeamPlayers>()))
        team.Replace<Episodes::InWaitingLine>({});
    episode.Match.RunTicks(1);
    CreateCommand<Episodes::Matchmaking::Inputs::FlushWaitingLine>(server);
    episode.Await("the match", tryToShoot);
    // Without this check the test would pass even if no opening had been shown, since there would
    // have been nothing to fire in.
    EXPECT_GE(ticksOfOpening, 30);
    EXPECT_EQ(shots, 0);
}

static void DoAnything(Contexts& p_client, std::mt19937& p_dice) {
    const auto oneOf = [&](std::initializer_list<const char*> p_keys) {
        return p_keys.begin()[p_dice() % p_keys.size()];
    };
    // Cases 0 to 11 are a quarter of the rolls. The other 36 of 48 attack one time in three, so
    // about a quarter of the calls attack and half do nothing.
    switch (p_dice() % 48) {
        case 0:
            return CreateInput<Input::WeaponSwap>(p_client, {{oneOf({"Rifle", "Slingshot", "Bat", "Grenade"})}});
        case 1:
            return CreateInput<GrabHoldableTool>(p_client, {oneOf({"InstantCamera", "HoldableMap", "Rifle", "Bat"})});
        case 2:
        case 3:
            return CreateInput<DropHoldable>(p_client);
        case 4:
        case 5:
            return CreateInput<ToggleHoldableFocus>(p_client);
        case 6:
            return CreateInput<Input::Reload>(p_client);
        case 7:
            return CreateInput<Input::Charging>(p_client);
        case 8:
            return CreateInput<Input::Blocking>(p_client, {p_dice() % 2 == 0});
        case 9:
            return CreateInput<Input::CancelWeaponRangeCharging>(p_client);
        case 10:
            return CreateInput<PolaroidReverse>(p_client);
        case 11:
            return CreateInput<Input::EquipWeapon>(p_client, {EWeaponType::Any});
        default:
            // Both branches must have the same type, so the idle one is an empty void expression.
            return p_dice() % 3 == 0 ? CreateInput<Input::Attack>(p_client) : void();
    }
}

TEST(WholeFight, AfterAMinuteOfAnythingOnBadWiresAllRolesAgree) {
    CleanFight fight({"occult", "fixers"}, 0.06);
    Contexts& server = fight.Match.Server();
    // Gives the swap inputs of DoAnything a station for each weapon they can name.
    for (const char* weapon : {"Rifle", "Slingshot", "Bat", "Grenade"})
        server.game.CreateEntity().Add<Input::WeaponSwapper>({{weapon}, {}});
    fight.Place(1, {0, 0, 2}, 180);
    fight.Match.Wires.Loss = fight.Match.Wires.Doubling = 0.15;
    fight.Match.Wires.Jitter = 0.05;
    // A fixed seed, and a generator whose sequence the standard lays down, give the same rolls for
    // the same course of the match.
    std::mt19937 dice(5);
    int knockOuts = 0;
    // 1800 ticks are 60 seconds. The tick runs after both players have acted, so neither is ahead.
    for (uint32_t tick = 0; tick < 1800; ++tick, fight.Match.RunTicks(1))
        for (const int i : {0, 1}) {
            DoAnything(fight.Match.Client(i), dice);
            AimAt(server, fight.OnServer(i), fight.ChestOf(1 - i));
            // A fallen player gets up with a chance of 1 in 8 per tick, after about 8 ticks on
            // average. The dice are rolled only for someone who is down, so the order of these two
            // conditions shapes the sequence.
            if (!fight.OnServer(i).Has<KnockedOut>() || dice() % 8 != 0) continue;
            fight.OnServer(i).Replace<CurrentHealth>({60});
            ++knockOuts;
        }
    // Makes sure that the minute really held fights and was not spent idle.
    EXPECT_GT(knockOuts, 3);

    // The last inputs must arrive, so nothing is lost any more. Doubling and jitter stay on.
    fight.Match.Wires.Loss = 0;
    fight.Settle();
    for (const int i : {0, 1}) {
        // From here nobody can fall again, and 60 health gets up whoever is down. The drop comes
        // after that, to end whatever the last random inputs had started.
        fight.OnServer(i).Replace<Immortal>({});
        fight.OnServer(i).Replace<CurrentHealth>({60});
        fight.Match.RunTicks(2);
        fight.Send<DropHoldable>(i);
    }
    // 11 seconds for projectiles, blasts and reloads to run out before the comparison.
    fight.Match.RunTicks(330);
    for (const int i : {0, 1})
        for (Contexts* client : {&fight.Match.Client(0), &fight.Match.Client(1)}) {
            ASSERT_TRUE(TestFight::HeldIn(*client, i));
            // The same id, not just the same kind of weapon: a client that kept a predicted copy
            // of its own would fail.
            EXPECT_EQ(IdOf(*TestFight::HeldIn(*client, i)), IdOf(fight.WeaponOf(i)));
            EXPECT_LE(fight.CountOf<BallisticProjectile>(*client) + fight.CountOf<PhysicsProjectile>(*client) +
                          fight.CountOf<Weapon::Explosion>(*client),
                      1u)
                << "no more than its own next stone";
        }
    // A bound for both players together, so that tools do not pile up with each swap and grab.
    EXPECT_LE(fight.CountOf<HoldableToolOwner>(server), 12u);
}

}
