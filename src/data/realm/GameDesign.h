// What the designers placed in a realm, roads included.
#pragma once
#include <cstdint>
#include <vector>
#include "engine/Text.h"

#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::GD {

/// Names an entity that the designers placed in a realm, by its GdId.
struct GameDesignComponentRef {
    Text Id;
};
FIELDS(GameDesignComponentRef, Id)

/// Names the entity in configurations and in the data of other entities.
struct GdId {
    Text Value;
};
FIELDS(GdId, Value)

IN_BACKUP(GdId)

}

namespace Drovix::Realms::GD {

struct GameDesignData {
    AssetReference DataFile;  ///< JSON of entities
};
FIELDS(GameDesignData, DataFile)

struct GameDesignDataLoading {};
FIELDS(GameDesignDataLoading)

struct GameDesignDataLoaded {};
FIELDS(GameDesignDataLoaded)

IN_BACKUP(GameDesignData, GameDesignDataLoading, GameDesignDataLoaded)

}

namespace Drovix::Realms::Roads {

struct Road {
    Text Name;  ///< its id
};
FIELDS(Road, Name)

struct RoadPart {
    Text RoadId;
    std::vector<Vector3> Points;
    int32_t Preset = 0;
    float Extend = 0;  ///< radius of the part with a margin
};
FIELDS(RoadPart, RoadId, Points, Preset, Extend)

struct OnRoad {
    int32_t RoadPreset = 0;
};
FIELDS(OnRoad, RoadPreset)

IN_BACKUP(Road, RoadPart, OnRoad)

}
