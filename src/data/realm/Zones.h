// Polygons on the ground, and the progress of entities into them.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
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
COMPONENT(Zone, .Game = {.Number = 568, .Changed = 699, .Removed = 700}, .Key = 12, .InBackup = true)

/// An entity is in a zone. Each pair has an entity of its own.
struct EntityInZone {
    uint32_t ZoneId = 0;
    uint32_t EntityId = 0;
};
FIELDS(EntityInZone, ZoneId, EntityId)
COMPONENT(EntityInZone, .Game = {565}, .Key = 11, .InBackup = true)

struct EntityProgressionInZone {
    float InZone = 0;  ///< 0 outside, 1 inside
};
FIELDS(EntityProgressionInZone, InZone)
COMPONENT(EntityProgressionInZone, .Game = {.Number = 566, .Changed = 77, .Removed = 78}, .Key = 10, .InBackup = true)

/// The entities that the zone watches. A zone without it watches none.
struct ShouldComputeEntityInZone {
    MatcherOf<In::Game> EntityMatcher;
};
FIELDS(ShouldComputeEntityInZone, EntityMatcher)
COMPONENT(ShouldComputeEntityInZone, .Game = {567})

}

namespace Drovix::Indices {

struct EntityInZoneZoneId : Many<&Zones::EntityInZone::ZoneId, In::Game> {};
struct EntityInZoneEntityId : Many<&Zones::EntityInZone::EntityId, In::Game> {};

struct EntityInZoneKey {
    uint32_t ZoneId = 0, EntityId = 0;
    friend bool operator==(const EntityInZoneKey&, const EntityInZoneKey&) = default;
};
FIELDS(EntityInZoneKey, ZoneId, EntityId)

struct EntityInZone : OneByRule<EntityInZoneKey, In::Game> {};

}
