// Tasks for loot and interesting places, and some that only show character.
#include "data/avatars/Animation.h"
#include "data/combat/Holdables.h"
#include "data/meta/Loots.h"
#include "data/realm/PointOfInterest.h"
#include "data/realm/Tracking.h"
#include "data/ui/Communication.h"
#include "gameplay/ai/pathfinding/PathfindingUtil.h"
#include "gameplay/ai/tasks/TaskBases.h"

namespace Drovix::AI::Tasks {
namespace {

using namespace Pathfinding::PathfindingUtil;
using Avatars::Animation::AvatarPose;
using Avatars::Animation::Emote;
using PointOfInterest::PoI;
using EntityList = Parameter<std::vector<EntityHandle<GameEntity>>>;

// Gives an agent small steps for finding and opening loot containers, picking up items, choosing
// points of interest and showing emotes, poses or a map. Instant tasks answer with true or false
// from one Act call, while action tasks run over several updates until EndAction. Results travel
// through parameters: the container search writes its choice, opening empties that parameter
// again, and the list of visited containers keeps later searches from choosing the same one. Both
// container searches use this filter, so a container that has DroppedLoot is neither chosen nor
// marked.
constexpr auto CLOSED_CONTAINERS =
    AllOf<Loots::LootContainerRarity, Loots::LootContainer, Position>().NoneOf<Loots::DroppedLoot>();
// For PlayEmote this is also the duration stored in the emote; for PlayCommunemote it only sets
// how long the task stays busy.
constexpr float EXPRESSION_SECONDS = 3;

// Keeps the list free of duplicates by comparing handles, so tasks may mark the same container
// again on every run.
void AddOnce(EntityList& p_list, GameEntity& p_entity) {
    if (!std::ranges::count(*p_list, EntityHandle(p_entity))) p_list->push_back(p_entity);
}

struct GetNearLootContainer : InstantTask {
    Parameter<Vector3> LootContainerPosition;
    EntityParameter LootContainer;
    EntityList VisitedLootContainers;
    EntityParameter TargetEntity;
    Parameter<Vector3> TargetPosition;
    int32_t AmountToRand = 1;
    Parameter<float> MaxDistance = 2000;

    bool Act() override {
        // A bound entity wins over a bound position, and the agent's own place is used only when
        // neither is bound.
        const Vector3 centre = TargetEntity.IsBound()     ? PlaceOf(TargetEntity->Get())
                               : TargetPosition.IsBound() ? *TargetPosition
                                                          : Place();
        const auto distanceOf = [&](const GameEntity* p_one) { return Distance(centre, p_one->Get<Position>().Value); };
        Engine::PooledVector<GameEntity*> near;
        for (GameEntity& one : Game().GetGroup(CLOSED_CONTAINERS))
            if (distanceOf(&one) < *MaxDistance && !std::ranges::count(*VisitedLootContainers, EntityHandle(one)))
                near.push_back(&one);
        // Leaves both result parameters untouched on failure. An AmountToRand below 1 must stop
        // here, since it would leave no index to draw.
        if (near.empty() || AmountToRand < 1) return false;
        std::ranges::stable_sort(near, {}, distanceOf);
        // Draws among the AmountToRand nearest, which is why the list is sorted first. The upper
        // bound must be exclusive: with AmountToRand 3 and two containers in range it is 2, so the
        // index is 0 or 1. The default of 1 gives the nearest container.
        GameEntity& chosen = *near[Random::Integer(0, std::min<int64_t>(AmountToRand, near.size()))];
        *LootContainer = chosen;
        *LootContainerPosition = chosen.Get<Position>().Value;
        return true;
    }
};
FIELDS(GetNearLootContainer, LootContainerPosition, LootContainer, VisitedLootContainers, TargetEntity, TargetPosition,
       AmountToRand, MaxDistance)

/// Marks containers that are farther away from the agent, or from the given position, as visited.
struct ExcludeNearLootContainers : InstantTask {
    // Has to be bound to the same variable as the list in GetNearLootContainer to narrow that
    // search. With the defaults, a container 700 away is marked here and then skipped there,
    // although it lies within 2000.
    EntityList VisitedLootContainers;
    Parameter<Vector3> TargetPosition;
    Parameter<float> MaxDistance = 500;
    bool Act() override {
        const Vector3 centre = TargetPosition.IsBound() ? *TargetPosition : Place();
        for (GameEntity& one : Game().GetGroup(CLOSED_CONTAINERS))
            if (Distance(centre, PlaceOf(&one)) > *MaxDistance) AddOnce(VisitedLootContainers, one);
        // Succeeds even when nothing was marked.
        return true;
    }
};
FIELDS(ExcludeNearLootContainers, VisitedLootContainers, TargetPosition, MaxDistance)

struct OpenLootContainer : InstantTask {
    EntityParameter TargetLootContainerEntity;
    EntityList VisitedLootContainers;
    bool Act() override {
        // Empties the parameter before the check, so the choice is used up on failure too and a
        // later run needs a new search.
        GameEntity* container = std::exchange(*TargetLootContainerEntity, {}).Get();
        if (!container) return false;
        // The visit counts from the moment the command is sent; the task doesn't wait for the
        // container to open.
        AddOnce(VisitedLootContainers, *container);
        Send<Loots::Inputs::OpenLootContainer>({container->Get<Id>().Value});
        return true;
    }
};
FIELDS(OpenLootContainer, TargetLootContainerEntity, VisitedLootContainers)

/// Takes one item after the other, until none is in reach.
struct Loot : ActionTaskEntity {
    Parameter<float> LootRange, DelayBetweenLoot;

    void OnExecute() override { m_timeBeforeNextLoot = 0; }
    void OnUpdate() override {
        if (ElapsedTime() < m_timeBeforeNextLoot) return;
        // Moves the threshold by a fixed step instead of counting from now. With a delay of 0.5
        // the picks are due at 0, 0.5 and 1 second, and after a long update the overdue ones
        // follow on the next updates without a pause.
        m_timeBeforeNextLoot += *DelayBetweenLoot;
        for (const GameEntity& item : Game().GetGroup(AllOf<Loots::Loot, Position>()))
            if (Distance(Place(), item.Get<Position>().Value) < *LootRange)
                return Send<Loots::Inputs::PickLoot>({item.Get<Id>().Value});
        // Reached only when a pick is due and no item is in range, so the task ends one delay
        // after its last pick at the earliest.
        EndAction();
    }

private:
    float m_timeBeforeNextLoot = 0;
};
FIELDS(Loot, LootRange, DelayBetweenLoot)

struct GetNearbyPoI : InstantTask {
    Parameter<float> SearchRange;
    Parameter<Vector3> PoIPosition;
    bool Act() override {
        Engine::PooledVector<Vector3> places;
        for (const GameEntity& one : Game().GetGroup(AllOf<PoI, PointOfInterest::PoIQuality>()))
            if (Distance(Place(), PlaceOf(&one)) < *SearchRange) places.push_back(PlaceOf(&one));
        // The range was tested against the point of interest itself, so the walkable place found
        // for it may lie slightly outside. Without a match PoIPosition keeps its old value.
        if (!places.empty()) *PoIPosition = NearestWalkable(Role(), ListExtension::Random(places));
        return !places.empty();
    }
};
FIELDS(GetNearbyPoI, SearchRange, PoIPosition)

/// Gives a random spot of a point of interest.
struct GetRandomPoI : InstantTask {
    Parameter<Vector3> Result;
    bool Act() override {
        constexpr int ATTEMPTS = 50;
        *Result = {};
        std::vector<GameEntity*> all;
        Game().GetGroup(AllOf<PoI>()).CopyTo(all);
        if (all.empty()) return false;
        std::vector<Vector3> spots;
        // Spots are separate entities that refer to the chosen point of interest by its id. If it
        // has none, the task fails without trying another point.
        for (const GameEntity& spot : Game().Find<Indices::PoIRef>(ListExtension::Random(all)->Get<Id>().Value))
            spots.push_back(PlaceOf(&spot));
        for (int attempt = 0; attempt < ATTEMPTS && !spots.empty(); ++attempt) {
            // Draws with repetition, so one spot can be tried several times within the 50
            // attempts. False means that no drawn spot was reachable, and Result then stays at the
            // cleared value.
            const Vector3 spot = ListExtension::Random(spots);
            if (!IsPositionReachable(Role(), Place(), spot)) continue;
            *Result = spot;
            return true;
        }
        return false;
    }
};
FIELDS(GetRandomPoI, Result)

struct LookAtMap : InstantTask {
    bool Act() override {
        using Tracking::TrackingConfigComponent;
        const auto* config = Role().config.TryUnique<TrackingConfigComponent>();
        if (!config) return false;
        // Finishes as soon as the command is sent and doesn't put the map away again; DropHoldable
        // is the task for that.
        Send<Holdables::Inputs::GrabHoldableTool>({config->HoldableMapTemplate.RuntimeKey()});
        return true;
    }
};
FIELDS(LookAtMap)

struct DropHoldable : CommandTask<Holdables::Inputs::DropHoldable> {};
FIELDS(DropHoldable)

struct PlayEmote : ActionTaskEntity {
    Parameter<std::string> EmoteName;
    void OnExecute() override {
        Entity().Replace<Emote>(
            {*EmoteName, TimeHelpers::Now(Role()), Times::Duration::FromSeconds(EXPRESSION_SECONDS)});
    }
    void OnUpdate() override {
        if (ElapsedTime() > EXPRESSION_SECONDS) EndAction();
    }
    void OnStop() override {
        // Removes the emote only if it still has this task's name, so that another emote started
        // in the meantime isn't cut short.
        if (Entity().Has<Emote>() && Entity().Get<Emote>().EmoteName == *EmoteName) Entity().Remove<Emote>();
    }
};
FIELDS(PlayEmote, EmoteName)

struct PlayCommunemote : ActionTaskEntity {
    Communication::Communemote Communemote;
    void OnExecute() override { Send<Communication::Inputs::UseCommunemote>({Communemote}); }
    void OnUpdate() override {
        if (ElapsedTime() > EXPRESSION_SECONDS) EndAction();
    }
};
FIELDS(PlayCommunemote, Communemote)

struct ChangeAvatarPose : InstantTask {
    Parameter<Avatars::Animation::EPose> Pose;
    bool Act() override {
        Entity().ReplaceIfDifferent<AvatarPose>({*Pose});
        return true;
    }
};
FIELDS(ChangeAvatarPose, Pose)

}

// The tasks above have internal linkage, so this function is their only way out: a new task must
// be added to this list as well.
void AddExplorationTasks(TaskTable& p_table) {
    p_table.Add<ChangeAvatarPose, DropHoldable, ExcludeNearLootContainers, GetNearLootContainer, GetNearbyPoI,
                GetRandomPoI, LookAtMap, Loot, OpenLootContainer, PlayCommunemote, PlayEmote>();
}

}
