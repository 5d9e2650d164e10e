// Polygons on the ground, and how far each entity is inside them.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "ecs/Matcher.h"
#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix::Zones {

/// Points are (x, z) of the world. With borders an entity's progression grows on the way from them to the polygon,
/// without them it grows with time.
struct Zone {
    std::vector<Vector2> Points;
    std::vector<Vector2> Borders;
    Times::Duration TransitionDuration{60};
    Vector2 Centroid;
    float MaxDistance = 0;  ///< metres from the centroid; nothing farther is inside

    static Zone Cleared() {
        Zone cleared;
        cleared.TransitionDuration = {};
        return cleared;
    }
};
FIELDS(Zone, Points, Borders, TransitionDuration, Centroid, MaxDistance)

/// On an entity of its own for each pair.
struct EntityInZone {
    uint32_t ZoneId = 0;
    uint32_t EntityId = 0;
};
FIELDS(EntityInZone, ZoneId, EntityId)

struct EntityProgressionInZone {
    float InZone = 0;  ///< 0 outside, 1 inside
};
FIELDS(EntityProgressionInZone, InZone)

/// Which entities the zone keeps track of: none without it.
struct ShouldComputeEntityInZone {
    MatcherOf<In::Game> EntityMatcher;
};
FIELDS(ShouldComputeEntityInZone, EntityMatcher)

IN_BACKUP(Zone, EntityInZone, EntityProgressionInZone)

}
