/*
 * Places robots, minions and players in a server match and checks whom the AI turns against, by
 * hits or by sight. Fighter makes an entity with a place, health and a team, and Robot adds what
 * makes it a soldier with an AI state. Changes take effect only while the match ticks, so the
 * tests run a few ticks after each one before they read targets and states.
 */
#include "data/ai/Aggro.h"

#include <gmock/gmock.h>

#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/views/ViewsManager.h"
#include "data/ai/AIState.h"
#include "data/combat/Health.h"
#include "data/world/Teams.h"
#include "engine/Layers.h"
#include "engine/physics/Collider.h"
#include "gameplay/combat/CombatUtility.h"
#include "tests/TestMatch.h"
#include "tests/engine/physics/BoxOfTriangles.h"

namespace Drovix::AI::Aggro {
namespace {

using namespace Combat::Damages;
using testing::ElementsAre;
using Transforms::Position;
using enum EAIState;

class Aggro : public testing::Test {
protected:
    Aggro() { Match.RunTicks(3); }
    GameContext& Game() { return Match.Server().game; }
    static uint32_t IdOf(const GameEntity& p_entity) { return p_entity.Get<Id>().Value; }

    GameEntity& Fighter(const char* p_team, Vector3 p_place) {
        GameEntity& entity = Game().CreateEntity();
        entity.Add<Position>({p_place});
        entity.Add<Health>({1000});
        entity.Add<Teams::TeamNameRef>({p_team});
        return entity;
    }
    GameEntity& Robot(Vector3 p_place) {
        GameEntity& robot = Fighter("Robots", p_place);
        robot.Set<Soldier>(true);
        robot.Add<AIState>({});
        return robot;
    }
    void Hit(const GameEntity& p_attacker, const GameEntity& p_victim) {
        // One point of damage each time, so hits by different attackers weigh the same and only
        // their number counts.
        Combat::CombatUtility::ApplyDamage(Match.Server(), IdOf(p_attacker), IdOf(p_victim), {1}, {}, FORWARD);
        Match.RunTicks(3);
    }
    // An entity that has never had a target lacks the component, and the default then reads as 0,
    // which means nobody.
    static uint32_t TargetOf(const GameEntity& p_npc) { return p_npc.GetOrDefault<AITarget>().EntityRef; }
    static EAIState StateOf(const GameEntity* p_npc) { return p_npc->Get<AIState>().State; }

    TestMatch Match{{ETarget::Server}};
};

TEST_F(Aggro, AHitCallsThoseNearbyAndOnlyThreeAttack) {
    std::vector<GameEntity*> robots;
    for (const float x : {0, 1, 2, 15, 16}) robots.push_back(&Robot({x, 0, 0}));
    GameEntity& player = Fighter("Ann", {0, 0, 30});
    Match.RunTicks(3);
    const auto states = [&] {
        std::vector<EAIState> result;
        std::ranges::transform(robots, std::back_inserter(result), StateOf);
        return result;
    };

    Hit(player, *robots[0]);
    // The robot at 15 is still called and the one at 16 is not. Three may attack at once, so the
    // fourth one called only supports.
    EXPECT_THAT(states(), ElementsAre(ATTACK, ATTACK, ATTACK, SUPPORT, IDLE));

    robots[1]->Add<KnockOutDuration>({{300}});
    robots[1]->Replace<CurrentHealth>({0});
    Match.RunTicks(3);
    // The fallen one gives up its place among the three attackers, and the supporter moves up into
    // it.
    EXPECT_THAT(states(), ElementsAre(ATTACK, IDLE, ATTACK, ATTACK, IDLE));

    player.Set<Destroyed>(true);
    Match.RunTicks(3);
    EXPECT_THAT(states(), testing::Each(IDLE));
    // Once the target is gone, no aggro component may be left behind on any entity.
    EXPECT_TRUE(
        Game().GetGroup(AnyOf<AggroScore, AggroScoreAlteratorComponent, AlertNearby, AISwitchTarget>()).empty());
}

TEST_F(Aggro, ARobotThatHitsAMinionIsNotCalledAgainstItselfNorAreOthers) {
    GameEntity &robot = Robot({}), &other = Robot({1, 0, 0}), &minion = Fighter("Minions", {2, 0, 0});
    minion.Set<Soldier>(true);
    Match.RunTicks(3);
    Hit(robot, minion);
    EXPECT_EQ(TargetOf(minion), IdOf(robot));
    EXPECT_EQ(TargetOf(robot), 0u);
    EXPECT_EQ(TargetOf(other), 0u);
}

TEST_F(Aggro, KeepsItsTargetUntilAnotherHasEarnedMoreAndGivesUpAtItsLeash) {
    GameEntity &robot = Robot({1, 0, 0}), &ann = Fighter("Ann", {5, 0, 0}), &bo = Fighter("Bo", {6, 0, 0});
    robot.Add<SpawnPosition>({{1, 0, 0}});
    Match.RunTicks(3);
    Hit(ann, robot);
    Hit(bo, robot);
    // Both have hit once by now, but an equal score is not enough to take the robot away from its
    // current target. The second hit of the other one tips the balance.
    EXPECT_EQ(TargetOf(robot), IdOf(ann)) << "the switch to her counts too";
    Hit(bo, robot);
    EXPECT_EQ(TargetOf(robot), IdOf(bo));

    // This is 40 away from the spawn point at X = 1, while the first player is only 4 away from it
    // and becomes the target again.
    bo.Replace<Position>({{41, 0, 0}});
    Match.RunTicks(3);
    EXPECT_EQ(TargetOf(robot), IdOf(ann));
}

TEST_F(Aggro, SeesWhoStandsBeforeAWallButNobodyBehindIt) {
    Engine::Object& wall = Engine::Object::Create("Wall", Engine::Scene::Templates());
    wall.SetLayer(Engine::LayerNamed("Walkable"));
    // The wall stands around Z = 10, between the two distances below. Both lie within the sight
    // range of 20, so only the wall can make the difference.
    wall.Add<Engine::MeshCollider>().Set({.Mesh = Engine::BoxOfTriangles({0, 1, 10}, {8, 2, 0.5f})});
    Match.Server().State<Views::ViewsManager>().Instantiate(wall, "Wall");
    for (const auto& [distance, isSeen] : {std::pair(9.f, true), {11.f, false}}) {
        GameEntity &robot = Robot({}), &player = Fighter("Ann", {0, 0, distance});
        robot.Add<Vision>({20, 70, 4});
        robot.Add<BehaviourTree>({});
        Match.RunTicks(5);
        EXPECT_EQ(TargetOf(robot), isSeen ? IdOf(player) : 0) << distance;
        // The next round uses the same places, so the entities of this one have to be gone first,
        // which takes ticks as well.
        for (GameEntity* one : {&robot, &player}) one->Set<Destroyed>(true);
        Match.RunTicks(2);
    }
}

TEST_F(Aggro, SeesAheadAndAllAroundOnlyUpClose) {
    const std::pair<Vector3, bool> cases[] = {
        {{0, 0, 19}, true}, {{0, 0, 21}, false}, {{10, 0, 1}, false}, {{0, 0, -3}, true}, {{0, 0, -5}, false}};
    for (const auto& [place, isSeen] : cases) {
        // The friendly robot stands right in front. It must neither hide the player nor become a
        // target itself.
        GameEntity &robot = Robot({}), &friendly = Robot({0, 0, 2}), &player = Fighter("Ann", place);
        robot.Add<Vision>({20, 70, 4});
        robot.Add<BehaviourTree>({});
        Match.RunTicks(5);
        EXPECT_EQ(TargetOf(robot), isSeen ? IdOf(player) : 0) << place.X << " " << place.Z;
        for (GameEntity* one : {&robot, &friendly, &player}) one->Set<Destroyed>(true);
        Match.RunTicks(2);
    }
}

}
}
