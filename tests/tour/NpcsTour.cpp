/*
 * Visits the villagers in the hub and then the middle lane of a match, where it meets four kinds
 * of robots one after another. Watch places the player and waits for the surroundings, and the
 * lambda meet puts a robot before her and waits until it does what it is known for. The places in
 * the lane are derived from the entities of the player's own faction.
 */
#include "core/assets/AssetsExtensions.h"
#include "data/ai/Arena.h"
#include "data/avatars/Animation.h"
#include "data/combat/Health.h"
#include "gameplay/combat/CombatUtility.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using Transforms::Position;

class NpcsTour : public Tour {
protected:
    GameContext& Game() { return Online.Server().game; }
    void Watch(Vector3 p_from, Vector3 p_at) {
        // The height is left out, so the player looks straight ahead even when the target lies
        // higher or lower.
        const Quaternion turn = Quaternion::LookRotation({p_at.X - p_from.X, 0, p_at.Z - p_from.Z});
        CreateCommand<Transforms::Teleport>(Online.Server(), {p_from + UP, turn}, IdOf(Player()));
        RunTicks(20);
        AwaitSurroundings();
    }
};

TEST_F(NpcsTour, FromTheVillagersToARobotAndHomeAgain) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Watch({-603.5f, 0, -603}, {-607, 0, -598.5f});
    RunTicks(30);
    Stop("npc-villagers");

    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    // She has to outlast all the robots below, and the bots are switched off so that they do not
    // interfere.
    Player().Replace<Combat::Damages::Immortal>({});
    for (GameEntity& bot : Game().GetGroup(AllOf<AI::PlayerBot, Players::Player>())) bot.Set<Inactive>(true);
    const auto ours = [&](auto p_kind, auto p_isInTheMiddle) {
        for (GameEntity& one : Game().GetGroup(p_kind))
            if (p_isInTheMiddle(one) && Combat::CombatUtility::AreOfOneFaction(one, Player())) return PlaceOf(one);
        throw std::runtime_error("The middle lane lacks something");
    };
    const Vector3 guide =
        ours(AllOf<Arena::LaneGuide>(), [](GameEntity& p_one) { return p_one.Get<Arena::LaneGuide>().Index == 1; });
    const Vector3 turret =
        ours(AllOf<Arena::Turret>(), [](GameEntity& p_one) { return p_one.Get<Arena::Turret>().LaneIndex == 1; });
    // The direction points from the own side to the enemy's, so minus leads home. The lane is
    // taken as mirrored at the middle: an own turret at X 100 puts the enemy's at 160 * 2 - 100 =
    // 220.
    const Vector3 middle{160, 14, 160}, ahead = (middle - guide).Normalized();
    Watch(guide - ahead * 6, middle);
    Stop("npc-lane-guide");
    // This is the same place, but before the enemy's turret.
    Watch(middle + ahead * (Distance(middle, turret) - 23), middle * 2 - turret);
    Stop("npc-danger-zone");

    const auto meet = [&](const char* p_kind, float p_metres, auto p_doesItsThing) {
        Watch(middle - ahead * p_metres, middle);
        GameEntity& robot = AddEntityTemplateInstance(Game().CreateEntity(), AssetReference{p_kind});
        robot.Add<Position>({middle});
        robot.Add<Transforms::Rotation>({Quaternion::LookRotation(-ahead)});
        WAIT(Online, p_doesItsThing(robot));
        RunTicks(12);
        Stop(std::string("npc-") + p_kind);
        // Removed so that the next robot stands alone at the same spot.
        robot.Set<Destroyed>(true);
    };
    const auto attackState = [](const GameEntity& p_robot) {
        return p_robot.GetOrDefault<Animations::CharacterAttackState>().Current;
    };
    meet("RangeRobot2", 7, [](const GameEntity& p_robot) {
        const auto* state = p_robot.TryGet<AI::AIState>();
        return state && state->State == AI::EAIState::ATTACK;
    });
    meet("MeleeRobot2", 7,
         [&](const GameEntity& p_robot) { return attackState(p_robot) == Animations::EAttackState::Charging; });
    meet("MeleeRobot3", 11, [&](const GameEntity& p_robot) {
        // The condition presses the button itself, in each round that finds the robot defending,
        // until the blocked hit is heard. The button stays down until the release below.
        if (attackState(p_robot) == Animations::EAttackState::Defending) Engine::Feed::Press(Engine::EKey::MouseLeft);
        return HasHeard("HitBlocked");
    });
    Engine::Feed::Release(Engine::EKey::MouseLeft);
    meet("RangeRobot3", 8,
         [&](const GameEntity& p_robot) { return attackState(p_robot) == Animations::EAttackState::Aiming; });
    ExpectHeard({"RobotWindUp", "RobotAim"});

    RunTicks(15);
    Hold({Engine::EKey::B});
    WAIT(Online, Shows("Back to base: stand still"));
    RunTicks(70);
    Stop("match-teleport");
}

}
