// The arena: two factions, each with a core and a turret on every lane, and the minions in between. Lanes are numbered
// from 0, top to bottom.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/MemoryPool.h"
#include "engine/Values.h"

namespace Drovix::Arena {

/// As designers choose it. In lower case, the names are those of the factions.
enum class EFaction : int32_t { Occult = 0, Fixers = 1 };
VALUES(EFaction, Occult, Fixers)

struct Core {};
FIELDS(Core)

struct Turret {
    uint8_t LaneIndex = 0;
};
FIELDS(Turret, LaneIndex)

/// Corners on the ground, as (x, z).
struct Lane {
    uint8_t Index = 0;
    std::vector<Vector3> Waypoints;  ///< as "occult" walks them
    Vector2 BoundsMin;
    Vector2 BoundsMax;
};
FIELDS(Lane, Index, Waypoints, BoundsMin, BoundsMax)

/// Shows a faction's players the way.
struct LaneGuide {
    uint8_t Index = 0;
};
FIELDS(LaneGuide, Index)

struct Minion {
    Engine::PooledVector<Vector3> Waypoints;
    uint8_t CurrentIndex = 0;  ///< of the one it walks to
};
FIELDS(Minion, Waypoints, CurrentIndex)

/// Where a player stands.
struct CurrentLane {
    uint8_t LaneIndex = 0;
};
FIELDS(CurrentLane, LaneIndex)

/// Where a player shall fight.
struct TargetLane {
    uint8_t LaneIndex = 0;
};
FIELDS(TargetLane, LaneIndex)

/// On a core or turret that is being damaged.
struct BuildingInDanger {
    uint32_t EndTick = 0;
};
FIELDS(BuildingInDanger, EndTick)

struct CoreSpawner {};
FIELDS(CoreSpawner)

struct TurretSpawner {
    uint8_t LaneIndex = 0;
};
FIELDS(TurretSpawner, LaneIndex)

struct MinionSpawner {
    uint8_t LaneIndex = 0;
};
FIELDS(MinionSpawner, LaneIndex)

// What a faction's spawners are found by.

struct TurretSpawnerKey {
    uint32_t LaneIndex = 0;
    uint32_t FactionId = 0;
    friend bool operator==(const TurretSpawnerKey&, const TurretSpawnerKey&) = default;
};
FIELDS(TurretSpawnerKey, LaneIndex, FactionId)

struct MinionSpawnerKey {
    uint32_t LaneIndex = 0;
    uint32_t FactionId = 0;
    friend bool operator==(const MinionSpawnerKey&, const MinionSpawnerKey&) = default;
};
FIELDS(MinionSpawnerKey, LaneIndex, FactionId)

struct ArenaConfigComponent {
    ObjectReference TurretTemplate;
    ObjectReference CoreTemplate;
    ObjectReference RangeMinionTemplate;
    ObjectReference MeleeMinionTemplate;
    Times::Duration MinionWaveInterval;
    uint8_t NbRangeMinionsPerWave = 0;  ///< for each lane and faction
    uint8_t NbMeleeMinionsPerWave = 0;
    Times::Duration FirstWaveDelay;
    Times::Duration BuildingInDangerDuration;
    LocalizedString BuildingInDangerNotification;  ///< with the variable BUILDING_NAME, like the next one
    LocalizedString TurretDestroyedNotification;
    Times::Duration TeleportDuration;  ///< from a player's wish to be back at the base to its fulfilment
};
FIELDS(ArenaConfigComponent, TurretTemplate, CoreTemplate, RangeMinionTemplate, MeleeMinionTemplate, MinionWaveInterval,
       NbRangeMinionsPerWave, NbMeleeMinionsPerWave, FirstWaveDelay, BuildingInDangerDuration,
       BuildingInDangerNotification, TurretDestroyedNotification, TeleportDuration)

IN_BACKUP(Core, Turret, Lane, LaneGuide, Minion, CurrentLane, TargetLane, BuildingInDanger, CoreSpawner, TurretSpawner)
IN_BACKUP(MinionSpawner)

}
