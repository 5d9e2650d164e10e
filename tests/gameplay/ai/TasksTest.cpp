// Each case is a small tree that a bot runs in the realm: it acts, and then asks whether that has worked.
#include "core/base/Format.h"
#include "core/views/ObjectView.h"
#include "data/avatars/Animation.h"
#include "data/body/PlayerController.h"
#include "data/combat/Weapons.h"
#include "data/realm/PointOfInterest.h"
#include "gameplay/ai/trees/TreeContent.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/inputs/InputService.h"
#include "tests/gameplay/ai/TestArena.h"

namespace Drovix::AI {
namespace {

using Transforms::Position;
using Transforms::Rotation;

/// The bot stands on the middle road and looks along z. The player, its enemy, is 8.5 m further down that road.
class ATask : public testing::Test {
protected:
    // The two are about 8.49 m apart, the root of 72. Cases therefore ask for a range of 9 when
    // the foe should be within it, and 8 when it shouldn't.
    static constexpr Vector3 HERE{130, 14, 130}, THERE{136, 14, 136};

    ATask() {
        Arena.Await("the bot", [&] {
            Bot = Arena.Game().GetGroup(AllOf<PlayerBot, Players::Player>()).Single();
            return HasArrived(*Bot);
        });
        Arena.Await("its weapon", [&] { return Bot->Has<Combat::Weapon::CurrentWeapon>(); });
        // The bot's own tree is switched off and emptied, so that only the trees given to Run
        // command it.
        Arena.Game().Set<GraphsUpdateDisabled>(true);
        Bot->Replace<BehaviourTree>({});
        Arena.Match.RunTicks(3);  // so that the tree can do its last step
    }
    ~ATask() override { EXPECT_EQ(Arena.Match.Errors(), ""); }

    /// Runs these nodes. Returns the tree's $Place when all of them have succeeded.
    std::optional<Vector3> Run(const std::string& p_nodes) {
        // Each run starts from the same places, whatever the last one did. SpawnPosition must go
        // too: its presence is how Run learns that the nodes have succeeded.
        Bot->Replace<Position>({HERE});
        Bot->Replace<Rotation>({Quaternion::IDENTITY});
        Bot->TryRemove<SpawnPosition>();
        CreateCommand<Transforms::Teleport>(Arena.Server(), {THERE + UP}, IdOf(Arena.OnServer()));
        Arena.Match.RunTicks(20);
        // p_nodes is pasted in as text, so it must be nodes separated by commas, with no comma at
        // the end. A sequence stops at the first node that fails, so the node after them saves
        // SpawnPosition only if they all succeed. The variables start afresh in each run, as the
        // tree is read anew.
        const Engine::TreeDesign design = ReadTree(
            R"({"Variables": {"Foe": null, "Other": null, "Place": null, "Visited": null, "Metres": 5,
                              "Band": {"Min": 3, "Max": 5.5}},
                "Sequence": [{"Optional": [{"SearchClosestRealPlayer": {"Result": "$Foe"}}, )" +
            p_nodes + R"(, {"SaveSpawnPosition": {"SpawnPosition": "$Place"}}]}, {"Repeat": []}]})");
        Engine::TreeOwner tree(design, nullptr, *Bot->Get<Views::ViewPrefabInstance>().Instance);
        // Gives up after 300 ticks, which is ten seconds in steps of 1/30. A case that fails uses
        // up all of them.
        for (int tick = 0; tick < 300 && !Bot->Has<SpawnPosition>(); ++tick) {
            // The order matters to EachTick: the match tick that follows carries out what it does,
            // and the tree sees the outcome in its next step.
            tree.Step(1 / 30.f);
            if (EachTick) EachTick();
            Arena.Match.RunTicks(1);
        }
        tree.Stop();
        return Bot->Has<SpawnPosition>() ? std::optional(Bot->Get<SpawnPosition>().Value) : std::nullopt;
    }
    // Only success counts here, so the cases needn't set $Place. They share one match: what a case
    // does to weapons or containers is still there for the next.
    void ExpectAll(std::initializer_list<const char*> p_cases) {
        for (const char* nodes : p_cases) EXPECT_TRUE(Run(nodes)) << nodes;
    }

    // The odd seed puts the idle player among the fixers, and the only bot among the occult.
    TestArena Arena{1, 1};
    GameEntity* Bot = nullptr;
    std::function<void()> EachTick;
};

TEST_F(ATask, AsksAboutTheSurroundings) {
    // The player closest to the bot is the bot itself, hence the range of 0. With a range of 8,
    // GetTargetInCombatRange still succeeds but leaves no living target in $Other. The last
    // Selector fails only if each of its nodes fails, so one Not covers them all.
    ExpectAll({
        R"({"InRange": {"Target": "$Foe", "Range": 9}}, {"Not": {"InRange": {"Target": "$Foe", "Range": 8}}})",
        R"({"GetWorldPosition": {"TargetEntity": "$Foe", "Result": "$Place"}},
           {"InRange": {"TargetPosition": "$Place", "Range": 9}},
           {"Not": {"InRange": {"TargetPosition": "$Place", "Range": 8}}})",
        R"({"IsTargetVisible": {"Target": "$Foe"}}, {"Not": {"IsTargetVisible": {"Target": "$Other"}}})",
        R"({"TargetIsInWeaponRange": {"Target": "$Foe"}},
           {"Not": {"TargetIsInWeaponRange": {"Target": "$Foe", "RangeRatio": 0.1}}})",
        R"({"SearchClosestPlayer": {"Result": "$Other"}}, {"InRange": {"Target": "$Other", "Range": 0}})",
        R"({"SearchClosestRobot": {"Result": "$Other"}}, {"IsOfKind": {"Target": "$Other", "Kind": "Robots"}})",
        R"({"GetTargetInCombatRange": {"Range": 9, "Result": "$Other"}}, {"EntityIsAlive": {"Target": "$Other"}},
           {"GetTargetInCombatRange": {"Range": 8, "Result": "$Other"}}, {"Not": {"EntityIsAlive": {"Target": "$Other"}}})",
        R"({"Not": {"Selector": ["ReceiveDamage", "IsBeingRevived", "IsRegenerating", "TargetAlive", "SeePlayer",
                                 "SaveCurrentDamageDirection", "GetTargetAndSaveIt", "OpenLootContainer"]}})",
    });
}

TEST_F(ATask, FindsPlacesAndGoesThere) {
    // The road is diagonal, so 2.83 m from the foe is 2 m on each axis, hence 134. After a turn by
    // 90 degrees forward is +X, so 3 m the other way gives 127; the 7 in the vector sets no
    // distance. The Parallel ends with the walk although its other branch never ends. The last
    // place is about 4.5 m from the foe, within $Band.
    const std::pair<const char*, Vector3> cases[] = {
        {R"({"GetWorldPosition": {"TargetEntity": "$Foe", "Result": "$Place"}})", THERE},
        {R"({"GetDestinationToTarget": {"Target": "$Foe", "Distance": 2.83, "Result": "$Place"}})", {134, 14, 134}},
        {R"({"Rotate": {"Rotation": [0, 90, 0]}}, {"Wait": {"Seconds": 0.1}},
            {"GetDestinationInDirectionAndDistance": {"Direction": [0, 0, 7], "LocalDirection": true,
                                                      "InvertDirection": true, "Distance": 3, "Result": "$Place"}})",
         {127, 14, 130}},
        {R"({"LookAtDirection": {"Direction": [1, 0, 0]}}, {"Translate": {"Translation": [0, 0, 2], "Space": "Self"}},
            {"Wait": {"Seconds": 0.1}}, {"GetWorldPosition": {"Result": "$Place"}})",
         {132, 14, 130}},
        {R"({"SetDestination": {"Destination": "$Foe"}}, "HasDestination", {"Wait": {"Seconds": 0.1}},
            {"Not": "IsDestinationReached"}, {"Wait": {"Seconds": 4}}, "IsDestinationReached", "StopMovement",
            {"Not": "HasDestination"}, {"SaveEntityPosition": {"EntityPosition": "$Place"}})",
         THERE},
        {R"({"SearchClosestPlayer": {"Result": "$Other"}},
            {"SetDestination": {"Destination": "$Other"}}, {"Wait": {"Seconds": 0.2}}, "IsDestinationReached",
            "StopMovement", {"Wait": {"Seconds": 0.2}},
            {"SetDestination": {"Destination": "$Other"}}, {"Wait": {"Seconds": 0.2}}, "IsDestinationReached",
            {"GetWorldPosition": {"Result": "$Place"}})",
         HERE},
        {R"({"Parallel": [{"GotoDestination": {"Destination": "$Foe"}},
                          {"Sequence": [{"Wait": {"Seconds": 0.2}},
                                        {"Not": {"SearchTargetInCombatRange": {"Range": 1, "Result": "$Foe"}}},
                                        {"Repeat": []}]}]},
            {"GetWorldPosition": {"Result": "$Place"}})",
         THERE},
        {R"({"SearchPositionWhereEntityVisible": {"Target": "$Foe", "DistanceRange": "$Band", "Result": "$Place"}})",
         {132.8f, 14, 132.8f}}};
    // A failed run counts as the origin, which is far from all these places, so it fails here and
    // names its nodes.
    for (const auto& [nodes, place] : cases) EXPECT_LT(Distance(Run(nodes).value_or(Vector3()), place), 1.2f) << nodes;

    for (int i = 0; i < 8; ++i) {
        const Vector3 place = Run(R"({"GetDestinationAroundTarget":
            {"Target": "$Foe", "Distance": 5, "MustBeInProgressionZone": true, "Result": "$Place"}})")
                                  .value();
        EXPECT_LT(Distance(place, THERE), 5.5f);
        // X + Z grows along the road, from 260 at the bot to 272 at the foe. More than that would
        // be behind the foe.
        EXPECT_LT(place.X + place.Z, THERE.X + THERE.Z + 0.1f) << "on the bot's side";
    }
}

TEST_F(ATask, WalksAsFarWhenTicksShareAFrame) {
    Bot->Replace<Position>({HERE});
    Bot->Replace<Pathfinding::AgentDestination>({THERE});
    Arena.Match.RunTicks(10);
    const Vector3 from = Bot->Get<Position>().Value;
    // The clock jumps 18 ticks and the match then runs 2, so 20 ticks pass in two updates. The bot
    // must cover what it walks in 20/30 s; a fixed step per update would leave it far short.
    Arena.Game().ReplaceUnique<Times::Tick>({Arena.Game().Unique<Times::Tick>().Current + 18});
    Arena.Match.RunTicks(2);
    const float speed = Bot->Get<Pathfinding::AgentSpeed>().CurMoveSpeed;
    EXPECT_NEAR(Distance(from, Bot->Get<Position>().Value), speed * 20 / 30, 0.3f);
}

// This happens after a respawn: the bot's home is still the place where it had stopped before.
TEST_F(ATask, WalksBackToWhereItStoodBeforeItWasTakenElsewhere) {
    using Pathfinding::AgentDestination;
    Bot->Replace<AgentDestination>({HERE});
    Arena.Match.RunTicks(10);
    Bot->Remove<AgentDestination>();
    Arena.Match.RunTicks(3);
    const Vector3 home = Bot->Get<Position>().Value;
    // The bot is moved while it has no destination, and then gets the very place where it last
    // stopped. It must set out again rather than take itself to have arrived.
    Bot->Replace<Position>({THERE});
    Bot->Replace<AgentDestination>({home});
    Arena.Match.RunTicks(30);
    EXPECT_GT(Distance(Bot->Get<Position>().Value, THERE), 1);
}

TEST_F(ATask, HandlesWeapons) {
    // A weapon range of 5 m falls short of the foe at 8.49 m; the ratio of 2 then makes $Metres
    // 10, which includes it. The last two cases end with EquipWeapon because what the bot holds
    // carries over.
    ExpectAll({
        R"({"SetAiming": {"Aim": true}}, "ToggleAiming", {"Wait": {"Seconds": 0.2}}, {"SetAiming": {"Aim": true}},
           {"SetAiming": {"Aim": false}})",
        R"({"Not": "IsInAttackCooldown"}, "Attack", "IsInAttackCooldown", "Reload", {"Not": "IsInAttackCooldown"})",
        R"({"SetWeaponRange": {"ShootingRange": "$Metres"}}, {"Not": {"TargetIsInWeaponRange": {"Target": "$Foe"}}},
           {"SaveWeaponRange": {"Ratio": 2, "WeaponRange": "$Metres"}}, {"InRange": {"Target": "$Foe", "Range": "$Metres"}})",
        R"("LookAtMap", {"Wait": {"Seconds": 1}}, {"Not": "HasCurrentWeapon"}, {"Not": {"SetAiming": {"Aim": true}}},
           "DropHoldable", "EquipWeapon")",
        R"("UnequipWeapon", {"Wait": {"Seconds": 0.01}}, {"Not": "ToggleAiming"}, "EquipWeapon")",
    });
    CreateCommand<Combat::Weapon::Input::WeaponSwap>(Arena.Server(), {{"Bat"}}, IdOf(*Bot));
    Arena.Await("the bat", [&] {
        const GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(Arena.Game(), *Bot);
        return weapon && weapon->Has<Combat::Weapon::WeaponMelee>();
    });
    // With the bat, the foe at 8.49 m is too far away to attack. Blocking must also be over once
    // the Parallel around Block has ended.
    ExpectAll({
        R"({"HasCurrentWeapon": {"weaponType": "Melee"}}, {"Not": {"CanAttack": {"Target": "$Foe"}}})",
        R"("SetBlock", {"Wait": {"Seconds": 0.1}}, "IsBlocking", {"SetBlock": {"Blocking": false}},
           {"Wait": {"Seconds": 0.1}}, {"Not": "IsBlocking"})",
        R"({"Parallel": [{"Block": {"Time": 9}}, {"Sequence": [{"Wait": {"Seconds": 0.1}}, "IsBlocking"]}]},
           {"Wait": {"Seconds": 0.1}}, {"Not": "IsBlocking"})",
        R"({"Not": "IsCharging"}, "Charge", {"Wait": {"Seconds": 0.1}}, "IsCharging")",
    });
}

// The server tests a player's shot against the places where that player's client saw the others. A bot has no client:
// if its shots were tested the same way, they would never hit a target that runs.
TEST_F(ATask, HitsWhoRunsAcross) {
    // PLENTY keeps the player alive through the run. Five hits are reckoned at 7 damage each.
    constexpr float PLENTY = 1000, FIVE_HITS = 35;
    Arena.OnServer().Replace<Combat::Damages::Health>({PLENTY});
    Arena.OnServer().Replace<Combat::Damages::CurrentHealth>({PLENTY});
    int tick = 0;
    EachTick = [&] {
        // The player runs about 40 ticks one way and 40 back, so it stays near THERE but keeps
        // moving. The input goes through the client, unlike the bot's.
        CreateInput(Arena.Match.Client(), Controls::JoystickPosition{{++tick % 80 < 40 ? 1.f : -1.f, 0}});
    };
    Run(R"({"Parallel": [{"Repeat": [{"LookAt": {"TargetEntity": "$Foe"}}, "Attack", {"Wait": {"Seconds": 0.3}}]},
                         {"Wait": {"Seconds": 3}}]})");
    EXPECT_LT(Arena.OnServer().Get<Combat::Damages::CurrentHealth>().Value, PLENTY - FIVE_HITS);
}

TEST_F(ATask, KnowsWhoHasHitAndFromWhere) {
    // One hit before the tree starts gives the bot a target to remember; without any, TargetAlive
    // fails, as AsksAboutTheSurroundings shows.
    Combat::CombatUtility::ApplyDamage(Arena.Server(), IdOf(Arena.OnServer()), IdOf(*Bot), {5}, HERE, RIGHT);
    ExpectAll(
        {R"("TargetAlive", {"GetTargetAndSaveIt": {"Target": "$Other"}}, {"InRange": {"Target": "$Other", "Range": 9}},
                  "EnterFear", {"Wait": {"Seconds": 0.1}}, {"CheckAIState": {"State": "DEFENSE"}}, "ExitFear",
                  {"Wait": {"Seconds": 0.1}}, {"CheckAIState": {"State": "ATTACK"}})"});
    // ReceiveDamage asks about damage at that moment, so the hits must go on while the tree runs.
    EachTick = [&] {
        Combat::CombatUtility::ApplyDamage(Arena.Server(), IdOf(Arena.OnServer()), IdOf(*Bot), {1}, HERE, RIGHT);
    };
    // The hit goes along RIGHT, and the saved direction points back to where it came from. $Place
    // holds a direction here.
    EXPECT_EQ(
        Run(R"({"Wait": {"Seconds": 0.1}}, "ReceiveDamage", {"SaveCurrentDamageInstigator": {"Instigator": "$Other"}},
                     {"SaveCurrentDamageDirection": {"DamageDirection": "$Place"}})"),
        -RIGHT);
}

// The bot is one of the occult.
TEST_F(ATask, KnowsWhenItsSideAttacks) {
    GameEntity& episode = *Arena.Game().UniqueEntity<Episodes::Episode>();
    episode.Set<Arena::FixersAttackFirst>(false);
    // Times are relative to now: a p_first of -90 means that the first turn began 90 s ago. Some
    // time passes before the node is asked, so the cases keep at least 30 s away from the start
    // and end of a turn.
    const auto isTurn = [&](float p_first, float p_length, float p_growth, float p_longest = 1000) {
        const float now = EpisodeUtil::TryGetTimeInExploration(Arena.Server())->Seconds();
        return Run(Format(R"({"IsTurnToAttack": {"FirstTurn": %g, "Length": %g, "Growth": %g, "Longest": %g}})",
                          now + p_first, p_length, p_growth, p_longest))
            .has_value();
    };
    EXPECT_FALSE(isTurn(100, 60, 0));  // before the first turn
    EXPECT_TRUE(isTurn(-30, 60, 0));   // in the first one
    EXPECT_FALSE(isTurn(-90, 60, 0));  // the turn of the other side
    EXPECT_TRUE(isTurn(-150, 60, 0));
    EXPECT_FALSE(isTurn(-210, 60, 0));
    // The turns last 60, 90 and 120 s, so the third runs from 150 to 270 and 210 lies in it.
    // Capped at 60 they are equal again, and 210 falls into the fourth, the other side's.
    EXPECT_TRUE(isTurn(-210, 60, 30));       // the third one lasts until 270
    EXPECT_FALSE(isTurn(-210, 60, 30, 60));  // unless no turn may be that long
    episode.Set<Arena::FixersAttackFirst>(true);
    EXPECT_FALSE(isTurn(-30, 60, 0));
    EXPECT_TRUE(isTurn(-90, 60, 0));
}

TEST_F(ATask, FindsTheTurretThatHasSufferedMostAndThenTheCore) {
    using namespace Combat::Damages;
    constexpr const char* FIND = R"({"SearchWeakestBuilding": {"Result": "$Other"}},
                                    {"GetWorldPosition": {"TargetEntity": "$Other", "Result": "$Place"}})";
    const uint32_t enemy = Arena.FactionId("fixers");
    // Enemy turrets get 10, 20 or 30 health by lane and the bot's own get 1, so a search that
    // ignored the sides would pick one of its own.
    for (GameEntity& turret : Arena.Game().GetGroup(AllOf<Arena::Turret, CurrentHealth>()))
        if (turret.Get<Factions::FactionRef>().FactionId == enemy)
            turret.Replace<CurrentHealth>({10.f * (1 + turret.Get<Arena::Turret>().LaneIndex)});
        else
            turret.Replace<CurrentHealth>({1});
    for (const uint8_t lane : {0, 1, 2}) {
        const auto found = Run(FIND);
        for (GameEntity& turret : Arena.Game().GetGroup(AllOf<Arena::Turret, CurrentHealth>()))
            if (turret.Get<Factions::FactionRef>().FactionId == enemy &&
                turret.Get<Arena::Turret>().LaneIndex == lane) {
                EXPECT_EQ(found, turret.Get<Position>().Value) << +lane;
                // Its health stays as it was, so the next search must pass it over for being
                // destroyed and go on to the next lane.
                turret.Set<Destroyed>(true);
            }
    }
    EXPECT_EQ(Run(FIND), Arena.CoreOf("fixers")->Get<Position>().Value);
}

TEST_F(ATask, FindsTheSameFirstTurretForBothSidesOfTheRealm) {
    const auto first = [&] {
        return *Run(R"({"SearchWeakestBuilding": {"Result": "$Other"}},
                       {"GetWorldPosition": {"TargetEntity": "$Other", "Result": "$Place"}})");
    };
    const Vector3 ofFixers = first();
    SetFaction(Arena.Server(), *Bot->Get<Users::UserRef>().UserID, "fixers");
    Arena.Match.RunTicks(3);
    const Vector3 turned = first();
    // As a fixer, the bot looks for a turret of the occult. The sides mirror each other through
    // the point 160, 160: a turret at X 100 has its counterpart at 320 - 100 = 220.
    EXPECT_NEAR(turned.X, 320 - ofFixers.X, 0.1f);
    EXPECT_NEAR(turned.Z, 320 - ofFixers.Z, 0.1f);
}

TEST_F(ATask, GoesToNoLandmarkOutOfReach) {
    constexpr Vector3 SUMMIT{208, 27.5f, 25};
    std::vector<GameEntity*> landmarks;
    Arena.Game().GetGroup(AllOf<PointOfInterest::PoI>()).CopyTo(landmarks);
    // With the spots of all landmarks on the summit, none is left that the bot could walk to, and
    // GetRandomPoI must fail rather than return one.
    for (const GameEntity* landmark : landmarks)
        for (GameEntity& spot : Arena.Game().Find<Indices::PoIRef>(IdOf(*landmark))) spot.Replace<Position>({SUMMIT});
    ExpectAll({R"({"Not": {"GetRandomPoI": {"Result": "$Place"}}})"});
}

TEST_F(ATask, ExploresAndShowsCharacter) {
    // $Visited is null again at the start of each case, so containers excluded in one can be found
    // in the next. Opening a container leaves loot that CheckNearLoots finds by default but not
    // within 1 m; Loot then takes it, so that none is found.
    ExpectAll({
        R"({"GetRandomPoI": {"Result": "$Place"}}, {"GetNearbyPoI": {"SearchRange": 500, "PoIPosition": "$Place"}},
           {"Not": {"GetNearbyPoI": {"SearchRange": 1}}})",
        R"({"GetNearLootContainer": {"VisitedLootContainers": "$Visited"}},
           {"ExcludeNearLootContainers": {"VisitedLootContainers": "$Visited", "MaxDistance": 1}},
           {"Not": {"GetNearLootContainer": {"VisitedLootContainers": "$Visited"}}})",
        R"({"GetDestinationInDirectionAndDistance": {"Direction": [0, 0, 1], "Distance": 9999, "Result": "$Place"}},
           {"ExcludeNearLootContainers": {"VisitedLootContainers": "$Visited", "TargetPosition": "$Place"}},
           {"Not": {"GetNearLootContainer": {"VisitedLootContainers": "$Visited"}}})",
        R"({"Not": "CheckNearLoots"}, {"GetNearLootContainer": {"LootContainer": "$Other"}},
           {"OpenLootContainer": {"TargetLootContainerEntity": "$Other"}}, {"Wait": {"Seconds": 1}}, "CheckNearLoots",
           {"Not": {"CheckNearLoots": {"Range": 1}}}, {"Loot": {"LootRange": 500, "DelayBetweenLoot": 0.1}},
           {"Not": "CheckNearLoots"})",
        R"({"ChangeAvatarPose": {"Pose": "Crouch"}}, {"IsAvatarPose": {"Pose": "Crouch"}},
           {"Not": {"IsAvatarPose": {"Pose": "Stand"}}})",
    });
    bool hasWaved = false;
    // Noted on every tick, since the emote is gone by the time Run returns.
    EachTick = [&] { hasWaved |= Bot->Has<Avatars::Animation::Emote>(); };
    ExpectAll({R"({"Parallel": [{"PlayEmote": {"EmoteName": "Emote0"}}, {"Wait": {"Seconds": 0.5}}]})"});
    EXPECT_TRUE(hasWaved);
    EXPECT_FALSE(Bot->Has<Avatars::Animation::Emote>());
}

}
}
