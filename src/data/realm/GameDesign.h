// The things that designers have placed in a realm, roads included.
#pragma once
#include <cstdint>
#include <vector>

#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Text.h"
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
COMPONENT(GdId, .Game = {353}, .Key = 117, .InBackup = true)

}

namespace Drovix::Realms::GD {

struct GameDesignData {
    AssetReference DataFile;  ///< JSON of entities
};
FIELDS(GameDesignData, DataFile)
COMPONENT(GameDesignData, .Game = {447}, .InBackup = true)

struct GameDesignDataLoading {};
FIELDS(GameDesignDataLoading)
COMPONENT(GameDesignDataLoading, .Game = {449}, .InBackup = true)

struct GameDesignDataLoaded {};
FIELDS(GameDesignDataLoaded)
COMPONENT(GameDesignDataLoaded, .Game = {448}, .InBackup = true)

}

namespace Drovix::Realms::Roads {

struct Road {
    Text Name;  ///< its id
};
FIELDS(Road, Name)
COMPONENT(Road, .Game = {460}, .Key = 323, .InBackup = true)

struct RoadPart {
    Text RoadId;
    std::vector<Vector3> Points;
    int32_t Preset = 0;
    float Extend = 0;  ///< radius of the part with a margin
};
FIELDS(RoadPart, RoadId, Points, Preset, Extend)
COMPONENT(RoadPart, .Game = {461}, .Key = 324, .InBackup = true)

struct OnRoad {
    int32_t RoadPreset = 0;
};
FIELDS(OnRoad, RoadPreset)
COMPONENT(OnRoad, .Game = {.Number = 459, .Changed = 621, .Removed = 622}, .Key = 322, .InBackup = true)

}

namespace Drovix::Indices {

struct GdId : One<&GD::GdId::Value, In::Game> {};
struct Road : One<&Realms::Roads::Road::Name, In::Game> {};
struct RoadPart : Many<&Realms::Roads::RoadPart::RoadId, In::Game> {};

}
