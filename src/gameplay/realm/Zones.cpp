/*
 * Relates entities to polygons on the ground, and gives each relation a progress from 0 to 1. A
 * relation is an entity of its own that holds the ids of both sides. It is made when a tracked
 * entity stands inside, its progress is computed anew on each update, and it is destroyed once the
 * progress is back near 0 or one of the two ids finds nothing. Since leaving does not end a
 * relation at once, a zone can fade out as well as in.
 */
#include "gameplay/realm/Zones.h"

#include "core/math/Geometry.h"
#include "core/math/Polygons.h"
#include "core/systems/Scheduled.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"

namespace Drovix::Zones {

using Networking::Networked;
using Networking::Snapshots::Authority;

// The circle around the centroid is a cheap first test, so MaxDistance must reach the farthest
// corner of the outer polygon, or that corner is cut off. With MaxDistance 10, an offset of (8, 7)
// gives 64 + 49 = 113 > 100 and is refused without a polygon test.
bool ZonesUtil::IsInZone(const Zone& p_zone, Vector2 p_point) {
    if ((p_point - p_zone.Centroid).SqrLength() > p_zone.MaxDistance * p_zone.MaxDistance) return false;
    return PolygonUtility::PointInPolygon(p_zone.Borders.empty() ? p_zone.Points : p_zone.Borders, p_point);
}

// Height is dropped, so an entity far above or below a polygon still counts as in it.
static Vector2 PlaceOf(const GameEntity& p_entity) {
    return Vector2Util::ToVector2XZ(WorldTransformComputer::GetWorldPosition(&p_entity));
}

struct EntityInZoneCreator : DrovSystem {
    static constexpr auto Whom = AllOf<Zone, ShouldComputeEntityInZone>();
    void UpdateAll(GameEntities p_zones) {
        // Compared with the previous zone only: kinds A, A, B, A gather three times. Another order
        // costs time but does not change the result.
        const Matcher* gathered = nullptr;
        for (const GameEntity* zone : p_zones) {
            const auto& matcher = zone->Get<ShouldComputeEntityInZone>().EntityMatcher;
            // Zones of the same kind follow each other, so they can share the list of places.
            if (!gathered || *gathered != matcher) Gather(matcher);
            gathered = &matcher;
            const uint32_t zoneId = zone->Get<Id>().Value;
            for (const auto& [id, place] : m_tracked) {
                // The lookup keeps a pair from getting a second relation while the entity stays
                // inside.
                if (!ZonesUtil::IsInZone(zone->Get<Zone>(), place) || Game().Find<Indices::EntityInZone>({zoneId, id}))
                    continue;
                GameEntity& relation = Game().CreateEntity();
                relation.Add<EntityInZone>({zoneId, id});
                relation.Add<Networking::Snapshots::PrivateToPlayer>({id});
            }
        }
    }

private:
    // Ids and places are copied first, so relations are not created during a walk through the
    // matched group.
    void Gather(const MatcherOf<In::Game>& p_matcher) {
        m_tracked.clear();
        for (const GameEntity& entity : Game().GetGroup(p_matcher))
            m_tracked.emplace_back(entity.Get<Id>().Value, PlaceOf(entity));
    }

    std::vector<std::pair<uint32_t, Vector2>> m_tracked;
};

struct EntityProgressionInZoneUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<EntityInZone, Authority>();
    void Update(GameEntity& p_relation) {
        const auto [zoneId, entityId] = p_relation.Get<EntityInZone>();
        const GameEntity *holder = Game().Find<Indices::Id>(zoneId), *entity = Game().Find<Indices::Id>(entityId);
        const Zone* zone = holder ? holder->TryGet<Zone>() : nullptr;
        // The relation keeps its last progress here; EntityInZoneCleaner deals with ids that find
        // nothing.
        if (!zone || !entity) return;
        const auto* before = p_relation.TryGet<EntityProgressionInZone>();
        const bool isByTime = zone->Borders.empty();
        const float value =
            isByTime ? ByTime(*zone, PlaceOf(*entity), before ? before->InZone : 0) : ByDepth(*zone, PlaceOf(*entity));
        // Progress by time must be exact, because the next step starts from this one. The end of a way must not be
        // missed either.
        const bool isExact = isByTime || value == 0;
        // The first value is written even if it is 0, because EntityInZoneRemover only matches
        // relations that have a progress.
        if (!before || (isExact ? value != before->InZone : !MathExtension::Approximately(before->InZone, value)))
            p_relation.Replace<EntityProgressionInZone>({value});
    }

private:
    // With a duration of 4 ticks the step is 0.25: three updates inside give 0.75, and three
    // outside lead back to 0. The minimum of 1 tick avoids a division by zero and lets a duration
    // of 0 switch in one update.
    static float ByTime(const Zone& p_zone, Vector2 p_place, float p_before) {
        const float step = 1 / static_cast<float>(std::max(static_cast<int32_t>(p_zone.TransitionDuration.Ticks), 1));
        return Clamp(p_before + (ZonesUtil::IsInZone(p_zone, p_place) ? step : -step), 0, 1);
    }
    static float ByDepth(const Zone& p_zone, Vector2 p_place) {
        if (!ZonesUtil::IsInZone(p_zone, p_place)) return 0;
        if (PolygonUtility::PointInPolygon(p_zone.Points, p_place)) return 1;
        const Vector2 inner = PolygonUtility::GetClosestPointOnPolygon(p_zone.Points, p_zone.Centroid, p_place);
        const Vector2 outer = PolygonUtility::GetClosestPointOnPolygon(p_zone.Borders, p_zone.Centroid, p_place);
        // The share of the way from border to inner polygon: 2 from the outer point, with 8
        // between the two points, gives 0.25. Equal points would divide by zero. The two points
        // need not be in line with the place, so the share is capped at 1.
        return inner == outer ? 1 : std::min(Distance(outer, p_place) / Distance(outer, inner), 1.0f);
    }
};

// A relation that has no progress yet is left alone. An entity that returns before the fade ends
// goes on from the current value, as its relation still exists.
struct EntityInZoneRemover : DrovSystem {
    static constexpr auto Whom = AllOf<EntityInZone, EntityProgressionInZone, Authority>().NoneOf<Networked>();
    void Update(GameEntity& p_relation) {
        if (MathExtension::Approximately(p_relation.Get<EntityProgressionInZone>().InZone, 0))
            p_relation.Set<Destroyed>(true);
    }
};

// Without this, a relation that the updater skips would keep its progress and stay for good.
struct EntityInZoneCleaner : DrovSystem {
    static constexpr auto Whom = AllOf<EntityInZone, Authority>().NoneOf<Networked>();
    void Cleanup(GameEntity& p_relation) {
        const auto [zone, entity] = p_relation.Get<EntityInZone>();
        if (!Game().Find<Indices::Id>(zone) || !Game().Find<Indices::Id>(entity)) p_relation.Set<Destroyed>(true);
    }
};

// Excluding Predicted makes this happen once for each relation, so Add does not meet a component
// that is already there.
struct PlayerInZonePredictionFilter : DrovSystem {
    static constexpr auto Whom = AllOf<EntityInZone>().NoneOf<Networking::Snapshots::Predicted>();
    void Update(GameEntity& p_relation) {
        p_relation.Add<Networking::Snapshots::Predicted>({p_relation.Get<EntityInZone>().EntityId});
    }
};

}

SCHEDULED(Zones::EntityInZoneCreator)
SCHEDULED(Zones::EntityProgressionInZoneUpdater)
SCHEDULED(Zones::EntityInZoneRemover)
SCHEDULED(Zones::EntityInZoneCleaner)
SCHEDULED(Zones::PlayerInZonePredictionFilter)
