// Tasks that find a place or an entity. A later task can then go there.
#include "core/math/Ranges.h"
#include "core/views/DrovPhysics.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/world/Factions.h"
#include "data/world/Spawning.h"
#include "engine/navigation/Cover.h"
#include "gameplay/ai/bots/PlayerBotUtility.h"
#include "gameplay/ai/pathfinding/PathfindingUtil.h"
#include "gameplay/ai/tasks/TaskBases.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/world/teams/TeamsUtil.h"

namespace Drovix::AI::Tasks {
namespace {

using namespace Combat::CombatUtility;
using namespace Pathfinding::PathfindingUtil;
using namespace PlayerBotUtility;

/// The agent itself counts too.
template <auto WHOM>
struct SearchClosestEntity : InstantTask {
    EntityParameter Result;
    bool Act() final {
        // Starting at infinity lets the first measured entity win, and on equal distances the
        // earlier one stays: 9, 4, 4, 7 gives the second. With an empty group least stays
        // infinite, so the task fails and Result keeps its old value.
        float least = INFINITY;
        for (GameEntity& one : Game().GetGroup(WHOM.template AllOf<Position>())) {
            const float distance = Distance(Place(), PlaceOf(&one));
            if (distance >= least) continue;
            least = distance;
            *Result = one;
        }
        return std::isfinite(least);
    }
};

// A struct of its own and not an alias, because TaskTable takes the name of a task from its type.
// Bots count as players here.
struct SearchClosestPlayer : SearchClosestEntity<AllOf<Players::Player>()> {};
FIELDS(SearchClosestPlayer, Result)
struct SearchClosestRealPlayer : SearchClosestEntity<AllOf<Players::Player>().NoneOf<PlayerBot>()> {};
FIELDS(SearchClosestRealPlayer, Result)
struct SearchClosestRobot : SearchClosestEntity<AllOf<Soldier>()> {};
FIELDS(SearchClosestRobot, Result)

/// Finds a place that is hidden from the target, or from all enemies that see the agent. Gives the origin when there is
/// no cover.
struct GetHiddenPosition : InstantTask {
    Parameter<float> Range;
    EntityParameter Target;
    Parameter<Vector3> HiddenPosition;

    bool Act() override {
        // HideFromThreats reads the faction without a check, so an agent that has none must stop
        // here. A bound target that is gone also fails the task, instead of falling back to the
        // threats.
        if (!Entity().Has<Factions::FactionRef>() || (Target.IsBound() && !*Target)) return false;
        *HiddenPosition = Target.IsBound() ? HideFrom(*Target->Get()) : HideFromThreats();
        return true;
    }

private:
    /// Obstacles that can hide the agent, the nearest first. Their centres are moved to the agent's height.
    std::vector<Bounds> FindCover() {
        const Vector3 place = Place();
        auto covers =
            ObstaclesIn(DrovPhysics(Role()), {place, {*Range / 2, 0.75f, *Range / 2}}, Layers().ObstacleLayers);
        std::erase_if(covers, [](const Bounds& p_one) { return p_one.Extents.Y <= 0.7f || p_one.Extents.X <= 0.5f; });
        // Levelling comes before the sort, so that the order depends on the flat distance alone
        // and a tall obstacle doesn't count as farther away.
        for (Bounds& cover : covers) cover.Center.Y = place.Y;
        std::ranges::stable_sort(covers, {}, [&](const Bounds& p_one) { return SqrDistance(place, p_one.Center); });
        return covers;
    }

    bool IsSeenAt(Vector3 p_feet, Vector3 p_from) {
        return IsClear(Role(), p_feet + GetEyesOffset(Role(), Entity()), p_from, Layers().ObstacleLayers);
    }

    // Tries the far side of each obstacle, as the target sees it. With eyes at (0, 2, 0), a centre
    // at (6, 0, 8) and extents of (1, 1, 2), behind is (0.6, 0, 0.8) and the step is 2 + 1 = 3,
    // which gives (7.8, 0, 10.4) before the move to walkable ground.
    Vector3 HideFrom(const GameEntity& p_target) {
        const Vector3 eyes = GetEyesWorldPosition(Role(), p_target);
        for (const auto& [center, extents] : FindCover()) {
            const Vector3 behind = VectorExtension::SetY(center - eyes, 0).Normalized();
            const Vector3 place = NearestWalkable(Role(), center + behind * (std::max(extents.X, extents.Z) + 1));
            // That move can bring the place back into view, so the line is tested for the final
            // place and not for the raw point.
            if (!IsSeenAt(place, eyes)) return place;
        }
        return {};
    }

    // Gathers the eyes of the threats that see the agent now, then counts for four sides of each
    // obstacle how many of them would have a clear line. The first side with a count of 0 ends the
    // search, which is the very first one when nobody sees the agent.
    Vector3 HideFromThreats() {
        std::vector<Vector3> eyes;
        for (const uint32_t id :
             GetThreatsInRange(Role(), Place(), Entity().Get<Factions::FactionRef>().FactionId, *Range))
            if (const GameEntity* threat = Game().Find<Indices::Id>(id);
                threat && PlayerBotUtility::IsTargetVisible(Role(), *threat, Entity(), Layers().ObstacleLayers))
                eyes.push_back(GetEyesWorldPosition(Role(), *threat));
        Vector3 best;
        int64_t fewest = INT64_MAX;
        for (const auto& [center, extents] : FindCover())
            for (const Vector3 side : {-RIGHT, FORWARD, RIGHT, -FORWARD}) {
                const Vector3 candidate = center + Scale(side, extents), place = NearestWalkable(Role(), candidate);
                const int64_t watchers =
                    std::ranges::count_if(eyes, [&](Vector3 p_eyes) { return IsSeenAt(place, p_eyes); });
                if (watchers == 0) return candidate;
                // Only a strictly lower count replaces best, so a tie keeps the nearer obstacle:
                // 3, 1, 1 gives the second side. This must run before fewest is lowered, or the
                // comparison could never hold.
                if (watchers < fewest) best = candidate;
                fewest = std::min(fewest, watchers);
            }
        return best;
    }
};
FIELDS(GetHiddenPosition, Range, Target, HiddenPosition)

/// A tree asks this after a search for cover, because the search also succeeds when it has found none.
struct IsAPlace : ConditionTaskEntity {
    Parameter<Vector3> Place;
    bool OnCheck() override { return *Place != Vector3(); }
};
FIELDS(IsAPlace, Place)

/// Finds the first place on the way there from which the agent can see the target.
struct SearchPositionWhereEntityVisible : InstantTask {
    EntityParameter Target;
    Parameter<Vector3> Position, Result;
    Parameter<FloatRange> DistanceRange;

    bool Act() override {
        constexpr float STRIDE = 2;
        const Vector3 goal = Target.IsBound() ? PlaceOf(Target->Get()) : *Position;
        const auto corners = FindPath(Role(), Place(), goal).Corners;
        for (size_t i = 1; i < corners.size(); ++i) {
            // A stretch is sampled every 2 metres from its start: 5 metres give the fractions 0,
            // 0.4 and 0.8. One shorter than STRIDE counts as 2 metres, so it is still sampled
            // once, at its first corner.
            const float length = std::max(Distance(corners[i - 1], corners[i]), STRIDE);
            for (float metres = 0; metres < length; metres += STRIDE) {
                const Vector3 place = NearestWalkable(Role(), Lerp(corners[i - 1], corners[i], metres / length));
                // The range is measured in a straight line to the goal, not along the path.
                if (DistanceRange.IsBound() && !DistanceRange->IsInRange(Distance(place, goal))) continue;
                // The line is a metre above the feet, because otherwise every bump of the ground would be in the way.
                if (!IsClear(Role(), place + UP, goal + UP, Layers().ObstacleLayers)) continue;
                *Result = place;
                return true;
            }
        }
        return false;
    }
};
FIELDS(SearchPositionWhereEntityVisible, Target, Position, Result, DistanceRange)

struct GetDestinationAroundTarget : InstantTask {
    EntityParameter Target;
    Parameter<float> Distance;
    bool MustBeInProgressionZone = false;  ///< true: the place is on the agent's side of the target
    Parameter<Vector3> Result;
    bool Act() override {
        if (!*Target) return false;
        // Turning the offset round keeps its length. With the target at (0, 0, 0), the agent at
        // (0, 0, 10) and an offset of (1, 0, -3), the dot product is -30, so the zone flag makes
        // the place (-1, 0, 3).
        const Vector3 target = PlaceOf(Target->Get()), offset = RandomOffset(*Distance);
        *Result = target + (MustBeInProgressionZone && Dot(offset, Place() - target) < 0 ? -offset : offset);
        return true;
    }
};
FIELDS(GetDestinationAroundTarget, Target, Distance, MustBeInProgressionZone, Result)

struct GetDestinationInDirectionAndDistance : InstantTask {
    Parameter<Vector3> Direction;
    bool InvertDirection = false, LocalDirection = false;
    Parameter<float> Distance;
    Parameter<Vector3> Result;
    bool Act() override {
        Vector3 way = Direction->Normalized() * (InvertDirection ? -*Distance : *Distance);
        if (LocalDirection) way = WorldTransformComputer::GetWorldRotation(&Entity()) * way;
        *Result = Place() + way;
        return true;
    }
};
FIELDS(GetDestinationInDirectionAndDistance, Direction, InvertDirection, LocalDirection, Distance, Result)

struct GetDestinationToTarget : InstantTask {
    EntityParameter Target;
    Parameter<float> Distance, RandomAngle;
    Parameter<Vector3> Result;
    bool Act() override {
        if (!*Target) return false;
        const Vector3 target = PlaceOf(Target->Get());
        // The turn starts from the agent's side of the target. With an angle of 0, the agent 10
        // metres away and a Distance of 2, the place is 2 metres from the target on the line
        // between them.
        const Quaternion turn = Quaternion::FromAxisAngle(UP, Random::Float(-*RandomAngle, *RandomAngle));
        *Result = target + (turn * (Place() - target)).Normalized() * *Distance;
        return true;
    }
};
FIELDS(GetDestinationToTarget, Target, Distance, RandomAngle, Result)

/// Gives the place where the agent came into the match. A tree begins again when its server has restarted, and then the
/// agent may stand anywhere.
struct GetHome : InstantTask {
    Parameter<Vector3> Home;
    bool Act() override {
        constexpr float AROUND_THE_POINT = 12;
        const GameEntity* team = Teams::TeamOf(Game(), Entity());
        // Without a team or a spawn point the present place is home. An agent 5 metres from its
        // point also keeps its own place, while one 40 metres away gets the point.
        const GameEntity* point =
            team ? Game().Find<Indices::Id>(team->GetOrDefault<Episodes::Spawning::SpawnPointRef>().Id) : nullptr;
        *Home = !point || Distance(Place(), PlaceOf(point)) < AROUND_THE_POINT ? Place() : PlaceOf(point);
        return true;
    }
};
FIELDS(GetHome, Home)

struct GetWorldPosition : InstantTask {
    EntityParameter TargetEntity;
    Parameter<Vector3> Result;
    bool Act() override {
        *Result = *TargetEntity ? PlaceOf(TargetEntity->Get()) : Place();
        return true;
    }
};
FIELDS(GetWorldPosition, TargetEntity, Result)

}

// Trees can't name a task that is missing from this list. IsAPlace is the one condition here, so
// it alone may stand in If and While.
void AddPositionTasks(TaskTable& p_table) {
    p_table.Add<GetDestinationAroundTarget, GetDestinationInDirectionAndDistance, GetDestinationToTarget,
                GetHiddenPosition, GetHome, GetWorldPosition, IsAPlace, SearchClosestPlayer, SearchClosestRealPlayer,
                SearchClosestRobot, SearchPositionWhereEntityVisible>();
}

}
