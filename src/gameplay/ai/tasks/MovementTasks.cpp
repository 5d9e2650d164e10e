// Tasks for walking and turning.
#include "data/ai/AIState.h"
#include "data/ai/Arena.h"
#include "data/body/TransformCommands.h"
#include "data/world/Factions.h"
#include "gameplay/ai/arena/ArenaUtil.h"
#include "gameplay/ai/pathfinding/PathfindingUtil.h"
#include "gameplay/ai/tasks/TaskBases.h"
#include "gameplay/combat/CombatUtility.h"

namespace Drovix::AI::Tasks {
namespace {

using namespace Pathfinding;
using WorldTransformComputer::GetWorldRotation;

// Walks and turns an agent, and finds places for it to go to. Walking tasks don't change the
// position themselves: they write AgentDestination and the gait flags, compare later updates with
// that component, and remove it to halt. Position tasks only fill a parameter, which a walking
// task can then use, while turning tasks send rotation commands or set the rotation. Because the
// destination is shared state on the entity, a task that sets it replaces the goal of the one
// before. The tolerance below decides both whether a destination is unchanged and whether the
// agent has stood still.
constexpr float SAME_PLACE = 1e-5f;  // metres

class AWalk : public ActionTaskEntity {
protected:
    // False when there is no destination at all, which makes callers set one on their first
    // update.
    bool IsHeadingFor(Vector3 p_place, float p_tolerance) {
        const auto* destination = Entity().TryGet<AgentDestination>();
        return destination && Distance(destination->Position, p_place) <= p_tolerance;
    }
    // Keeps running and walking opposite, so exactly one of the two flags is true after the call.
    void SetGait(bool p_isRunning, bool p_looksForward) {
        Entity().Set<AgentRunning>(p_isRunning);
        Entity().Set<AgentWalking>(!p_isRunning);
        Entity().Set<AgentCanRotate>(p_looksForward);
    }
    void Halt() { Entity().TryRemove<AgentDestination>(); }
};

// Does its work in OnExecute and ends there, without needing an update.
struct StopMovement : AWalk {
    void OnExecute() override {
        Halt();
        EndAction();
    }
};
FIELDS(StopMovement)

/// Fails when the agent has stood still for a second. When the variable becomes empty, the agent still walks to the
/// last place.
struct GotoDestination : AWalk {
    EntityParameter Destination;
    Parameter<Vector3> DestinationPosition;
    Parameter<float> EndReachDistance = 0.5f;
    Parameter<bool> Running;
    bool LookForward = true;

    void OnExecute() override {
        m_destination = *DestinationPosition;
        m_stuckTime = 0;
        // Only a bound but empty variable fails here. An unbound one means that
        // DestinationPosition is the goal.
        if (Destination.IsBound() && !*Destination) EndAction(false);
    }

    void OnUpdate() override {
        constexpr float NAVMESH_PATIENCE = 20;
        // An empty handle keeps the last known place, but a handle whose entity is gone or has no
        // position fails the task.
        if (*Destination != EntityHandle<GameEntity>()) {
            const GameEntity* followed = Destination->Get();
            if (!followed || !followed->Has<Position>()) return EndAction(false);
            m_destination = followed->Get<Position>().Value;
        }
        // Comes before the stuck test, so that waiting for the navmesh isn't taken for standing
        // still.
        if (!Game().Is<NavmeshLoaded>()) {
            if (ElapsedTime() > NAVMESH_PATIENCE) EndAction(false);
            return;
        }
        const Vector3 place = Entity().Get<Position>().Value;
        if (IsStuckAt(place)) return EndAction(false);
        // Follows a moving goal by writing the destination again once it differs. The gait is set
        // only together with a new destination, and the arrival test is left to an update in which
        // the destination already fits.
        if (!IsHeadingFor(m_destination, SAME_PLACE)) {
            Entity().Replace<AgentDestination>({m_destination});
            return SetGait(*Running, LookForward);
        }
        // Must come after IsStuckAt, which needs the position of an earlier update; stored before
        // it, the distance would be zero each time.
        m_lastPosition = place;
        if (Distance(place, m_destination) < *EndReachDistance) EndAction();
    }

    void OnStop() override {
        Halt();
        // Undoes the rotation lock that SetGait applies when LookForward is false.
        Entity().Set<AgentCanRotate>(true);
    }

private:
    // Notes the time when the agent first stood still, with 0 meaning that it moves. If it stops
    // at 4.0 seconds, the test is still false at 5.0 and true at 5.1, unless it has moved in
    // between.
    bool IsStuckAt(Vector3 p_place) {
        if (Distance(p_place, m_lastPosition) >= SAME_PLACE)
            m_stuckTime = 0;
        else if (m_stuckTime == 0)
            m_stuckTime = ElapsedTime();
        return m_stuckTime > 0 && m_stuckTime < ElapsedTime() - 1;
    }

    Vector3 m_destination, m_lastPosition;
    float m_stuckTime = 0;
};
FIELDS(GotoDestination, Destination, DestinationPosition, EndReachDistance, Running, LookForward)

struct SetDestination : InstantTask {
    // Read once: the agent walks to where the entity was at that moment and doesn't follow it. The
    // task succeeds without waiting for arrival, and the destination stays set until something
    // replaces or removes it.
    EntityParameter Destination;
    bool Act() override {
        const GameEntity* goal = Destination->Get();
        if (!Game().Is<NavmeshLoaded>() || !goal || !goal->Has<Position>()) return false;
        Entity().Replace<AgentDestination>({goal->Get<Position>().Value});
        return true;
    }
};
FIELDS(SetDestination, Destination)

/// Fails when the chosen place can't be reached.
struct AGetValidPosition : InstantTask {
    Parameter<Vector3> Destination;
    // Called once per Act, after the check for a position, so an override may read the agent's
    // Position without testing it.
    virtual Vector3 GetPositionOption() = 0;

    bool Act() final {
        if (!Entity().Has<Position>()) return false;
        const auto path = PathfindingUtil::FindPath(Role(), Entity().Get<Position>().Value, GetPositionOption());
        // A path that leads only part of the way counts as failure, and Destination then keeps its
        // old value. There is no second draw; a retry means running the task again.
        if (path.State != Engine::NavPath::EState::Complete) return false;
        *Destination = path.Corners.back();  // on the ground; the chosen option may be above it
        return true;
    }
};

struct GetNextPatrolPosition : AGetValidPosition {
    Parameter<float> PatrolMinRange = 1, PatrolMaxRange = 10;
    Parameter<Vector3> StartPosition;
    Vector3 GetPositionOption() override {
        // Measured from StartPosition and not from the agent, so repeated patrols stay around the
        // same centre.
        return *StartPosition + RandomOffset(Random::Float(*PatrolMinRange, *PatrolMaxRange));
    }
};
FIELDS(GetNextPatrolPosition, Destination, PatrolMinRange, PatrolMaxRange, StartPosition)

struct GetSidePosition : AGetValidPosition {
    Parameter<float> MinDistance = 1, MaxDistance = 10;
    Vector3 GetPositionOption() override {
        const Vector3 side = GetWorldRotation(&Entity()) * RIGHT * Random::Float(*MinDistance, *MaxDistance);
        // The draw gives 0 or 1, an even choice between left and right. With a drawn distance of
        // 4, the option lies 4 to one side of the agent as it is turned now.
        return Entity().Get<Position>().Value + (Random::Integer(0, 2) == 1 ? side : -side);
    }
};
FIELDS(GetSidePosition, Destination, MinDistance, MaxDistance)

/// Succeeds after its time-out, so that the tree can check for other things on the way.
struct AFollowWaypoints : AWalk {
    float WaypointRandomDistance = 0;
    float TimeoutSeconds = 0;

protected:
    /// True when the agent needed a new destination.
    bool HeadFor(Vector3 p_waypoint) {
        // The tolerance equals the largest random offset, so a scattered destination still counts
        // as this waypoint. With a distance of 2, a destination 1.5 away is kept; a smaller
        // tolerance would draw a new one on later updates.
        if (!IsHeadingFor(p_waypoint, WaypointRandomDistance)) {
            Entity().Replace<AgentDestination>({p_waypoint + RandomOffset(Random::Float(0, WaypointRandomDistance))});
            return true;
        }
        // Checked only while the destination fits, so an update that sets a new one never ends the
        // task.
        if (ElapsedTime() > TimeoutSeconds) {
            Halt();
            EndAction();
        }
        return false;
    }
};

struct MoveArenaPlayerBot : AFollowWaypoints {
    Parameter<int32_t> TargetLaneIndex;
    Parameter<std::vector<Vector3>> Waypoints;
    // The lane's beginning is the first waypoint in the agent's own walking order, after Learn has
    // turned the list.
    bool KeepsLane = false;  ///< changes its lane only where lanes begin, and not whenever a player crosses them

    void OnUpdate() override {
        if (!Entity().Has<Arena::TargetLane>()) return EndAction(false);
        const uint8_t lane = Entity().Get<Arena::TargetLane>().LaneIndex;
        // With an empty list Nearest gives the end, which equals the beginning, so nothing is
        // dereferenced before Learn fills the list.
        const bool mayChange = !KeepsLane || Nearest() == Waypoints->begin();
        if (Waypoints->empty() || (*TargetLaneIndex != lane && mayChange)) Learn(lane);
        if (Waypoints->empty()) return EndAction(false);
        const auto nearest = Nearest();
        // Aims one waypoint past the nearest, so the agent doesn't turn back to one it has just
        // passed. The minimum stops at the last: of five waypoints, nearest index 1 gives 2, and
        // index 4 stays 4. The list must not be empty here, which the check above ensures.
        if (HeadFor(*std::min(nearest + 1, Waypoints->end() - 1))) SetGait(true, true);
    }
    void OnStop() override { Halt(); }

private:
    std::vector<Vector3>::iterator Nearest() {
        const Vector3 place = Entity().Get<Position>().Value;
        // Squared distances give the same order as real ones, without the square root. On a tie
        // the earlier waypoint wins.
        return std::ranges::min_element(*Waypoints, {}, [&](Vector3 p_one) { return SqrDistance(place, p_one); });
    }

    // Copies the lane's waypoints into the parameter, so turning them round leaves the lane itself
    // as it was. An unknown lane gives an empty list, on which OnUpdate fails.
    void Learn(uint8_t p_lane) {
        const GameEntity* lane = Game().Find<Indices::Lane>(p_lane);
        *TargetLaneIndex = p_lane;
        *Waypoints = lane ? lane->Get<Arena::Lane>().Waypoints : std::vector<Vector3>();
        const auto* faction = Entity().TryGet<Factions::FactionNameRef>();
        // The stored order is the walking order of FACTION_A; other agents, including those
        // without a faction, walk it backwards.
        if (!faction || View(faction->FactionName) != Arena::FACTION_A) std::ranges::reverse(*Waypoints);
    }
};
FIELDS(MoveArenaPlayerBot, TargetLaneIndex, Waypoints, KeepsLane, WaypointRandomDistance, TimeoutSeconds)

struct MoveMinion : AFollowWaypoints {
    float WaypointValidatedDistance = 0;

    void OnUpdate() override {
        const auto* minion = Entity().TryGet<Arena::Minion>();
        if (!minion) return;
        // Also catches a minion with an empty list, whose index 0 is already past the end.
        if (minion->CurrentIndex >= minion->Waypoints.size()) return EndAction(false);
        const Vector3 waypoint = minion->Waypoints[minion->CurrentIndex];
        // Advances only while a next waypoint exists. With three waypoints, index 1 becomes 2, but
        // at 2 the minion keeps heading for the last one until the time-out. The index is stored
        // on the entity, so the next run continues from there.
        if (Distance(Entity().Get<Position>().Value, waypoint) < WaypointValidatedDistance &&
            minion->CurrentIndex + 1u < minion->Waypoints.size())
            Entity().Change<Arena::Minion>([](auto& p_minion) { ++p_minion.CurrentIndex; });
        else
            HeadFor(waypoint);
    }
};
FIELDS(MoveMinion, WaypointValidatedDistance, WaypointRandomDistance, TimeoutSeconds)

struct LookAt : InstantTask {
    EntityParameter TargetEntity;
    Parameter<Vector3> Target;
    Parameter<float> MaxRandomOffset;
    bool IsADirection = false, Invert = false;

    bool Act() override {
        const GameEntity* target =
            *TargetEntity && TargetEntity->Get()->Has<Position>() ? TargetEntity->Get() : nullptr;
        // Runs before the check below, so a target that can't be used also clears the facing
        // target left by an earlier task.
        Face(target);
        if (TargetEntity.IsBound() && !target) return false;
        const auto [eyes, gaze] = Combat::CombatUtility::GetEyesWorldTransform(Role(), Entity());
        // A usable target entity wins over Target, and IsADirection matters only without one.
        const Vector3 way = target ? WayTo(*target, eyes) : IsADirection ? *Target : *Target - eyes;
        // A zero vector has no direction to turn to, so the agent keeps its rotation and the task
        // still succeeds.
        if (way.Normalized() == Vector3()) return true;
        Send<Transforms::Rotate>({Turn(gaze, Invert ? -way : way)});
        return true;
    }

private:
    void Face(const GameEntity* p_target) {
        if (p_target)
            Entity().ReplaceIfDifferent<AIFacingTarget>({p_target->Get<Id>().Value});
        else
            Entity().TryRemove<AIFacingTarget>();
    }

    Vector3 WayTo(const GameEntity& p_target, Vector3 p_eyes) {
        const Vector3 way = Combat::CombatUtility::GetBodyWorldPosition(Role(), p_target) - p_eyes;
        if (!MaxRandomOffset.IsBound() || std::abs(*MaxRandomOffset) < 0.001f) return way;
        // Shifts the aim sideways by a length and not by an angle, so the same offset matters less
        // at a distance: 1 to the side turns the gaze by about 5.7 degrees at 10 away, and by
        // about half of that at 20.
        return way + Quaternion::LookRotation(way) * RIGHT * Random::Float(-*MaxRandomOffset, *MaxRandomOffset);
    }

    /// Turns yaw and pitch separately: the shortest turn would tilt an agent that looks up or down, and a head must
    /// keep its pitch while the body turns.
    Quaternion Turn(Quaternion p_gaze, Vector3 p_way) {
        // The head's rotation is taken relative to the body. Applied to the body from the left,
        // the result gives a body of look * inverse head; multiplied by the unchanged head, this
        // is exactly the wanted look. The order of the factors therefore matters.
        const Quaternion body = GetWorldRotation(&Entity()).Normalized();
        const Quaternion head = body.Inverse() * p_gaze.Normalized();
        return Quaternion::LookRotation(p_way) * head.Inverse() * body.Inverse();
    }
};
FIELDS(LookAt, TargetEntity, Target, MaxRandomOffset, IsADirection, Invert)

struct LookAtDirection : InstantTask {
    Parameter<Vector3> Direction;
    bool Act() override {
        // Sets the rotation outright instead of sending a turn. The current up axis serves as the
        // hint, so a tilted agent isn't forced upright.
        Entity().Replace<Transforms::Rotation>(
            {Quaternion::LookRotation(*Direction, GetWorldRotation(&Entity()) * UP)});
        return true;
    }
};
FIELDS(LookAtDirection, Direction)

struct SaveEntityPosition : InstantTask {
    Parameter<Vector3> EntityPosition;
    bool Act() override {
        // Without a position the parameter keeps its old value and the task fails.
        if (Entity().Has<Position>()) *EntityPosition = Place();
        return Entity().Has<Position>();
    }
};
FIELDS(SaveEntityPosition, EntityPosition)

struct Rotate : InstantTask {
    Parameter<Vector3> Rotation;
    ESpace Space = ESpace::World;
    bool Act() override {
        Send<Transforms::Rotate>({Quaternion::FromEuler(*Rotation), Space});
        return true;
    }
};
FIELDS(Rotate, Rotation, Space)

struct Translate : InstantTask {
    Parameter<Vector3> Translation;
    ESpace Space = ESpace::World;
    bool Act() override {
        // Shifts the agent by a command and not through AgentDestination, so this task looks for
        // no path and doesn't test whether the new place can be reached.
        Send<Transforms::Translate>({*Translation, Space});
        return true;
    }
};
FIELDS(Translate, Translation, Space)

struct RandomRotate : InstantTask {
    Parameter<float> MinAngle, MaxAngle;
    bool Act() override {
        // Sends nothing when both limits are practically zero, yet still succeeds. One limit is
        // enough for a turn: 0 and 5 pass the test.
        if (std::abs(*MinAngle) >= 0.001f || std::abs(*MaxAngle) >= 0.001f)
            Send<Transforms::Rotate>({RandomScatter(*MinAngle, *MaxAngle)});
        return true;
    }
};
FIELDS(RandomRotate, MinAngle, MaxAngle)

}

// Only tasks that can run on their own are listed; the shared bases AWalk, AGetValidPosition and
// AFollowWaypoints are left out.
void AddMovementTasks(TaskTable& p_table) {
    p_table.Add<GetNextPatrolPosition, GetSidePosition, GotoDestination, LookAt, LookAtDirection, MoveArenaPlayerBot,
                MoveMinion, RandomRotate, Rotate, SaveEntityPosition, SetDestination, StopMovement, Translate>();
}

}
