// The arena: two factions, each with a core and a turret on every lane, and the minions in between. Lanes are numbered
// from 0, top to bottom.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "core/math/Times.h"
#include "core/types/WatchedPlace.h"
#include "ecs/ComponentRow.h"
#include "ecs/ContextOf.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/MemoryPool.h"
#include "engine/Values.h"

namespace Drovix::Arena {

/// The faction as designers choose it. The names in lower case are the factions' own.
enum class EFaction : int32_t { Occult = 0, Fixers = 1 };
VALUES(EFaction, Occult, Fixers)

/// The first faction walks the waypoints of a lane in their order, the second one backwards.
inline constexpr std::string_view FACTION_A = "occult", FACTION_B = "fixers";

struct Core {};
FIELDS(Core)
COMPONENT(Core, .Game = {138}, .Key = 78, .InBackup = true)

struct Turret {
    uint8_t LaneIndex = 0;
};
FIELDS(Turret, LaneIndex)
COMPONENT(Turret, .Game = {146}, .Key = 80, .InBackup = true)

inline bool IsBuilding(const GameEntity& p_entity) { return p_entity.Has<Turret>() || p_entity.Is<Core>(); }

/// Corners on the ground, as (x, z).
struct Lane {
    uint8_t Index = 0;
    std::vector<Vector3> Waypoints;  ///< as "occult" walks them
    Vector2 BoundsMin;
    Vector2 BoundsMax;
};
FIELDS(Lane, Index, Waypoints, BoundsMin, BoundsMax)
COMPONENT(Lane, .Game = {141}, .InBackup = true)

/// Shows a faction's players the way.
struct LaneGuide {
    uint8_t Index = 0;
};
FIELDS(LaneGuide, Index)
COMPONENT(LaneGuide, .Game = {142}, .Key = 369, .InBackup = true)

struct Minion {
    Engine::PooledVector<Vector3> Waypoints;
    uint8_t CurrentIndex = 0;  ///< the index of the waypoint that it walks to
};
FIELDS(Minion, Waypoints, CurrentIndex)
COMPONENT(Minion, .Game = {143}, .Key = 79, .InBackup = true)
WATCHED_PLACE(Minion, OnGround)
/// Only the server needs the minion's way.
inline Minion ForWatchers(const Minion&) { return {}; }

/// Stands on the episode and says when the next minions come.
struct NextMinionWave {
    uint32_t Tick = 0;
};
FIELDS(NextMinionWave, Tick)
COMPONENT(NextMinionWave, .Game = {704}, .InBackup = true)

/// Stands on the episode when the bots of the fixers attack in the first turn of this match, and not those of the
/// occult.
struct FixersAttackFirst {};
FIELDS(FixersAttackFirst)
COMPONENT(FixersAttackFirst, .Game = {721}, .InBackup = true)

/// The lane on which a player stands.
struct CurrentLane {
    uint8_t LaneIndex = 0;
};
FIELDS(CurrentLane, LaneIndex)
COMPONENT(CurrentLane, .Game = {140}, .Key = 382, .InBackup = true)

/// The lane on which a player should fight.
struct TargetLane {
    uint8_t LaneIndex = 0;
};
FIELDS(TargetLane, LaneIndex)
COMPONENT(TargetLane, .Game = {145}, .Key = 383, .InBackup = true)

/// Stands on a core or turret that is being damaged.
struct BuildingInDanger {
    uint32_t EndTick = 0;
};
FIELDS(BuildingInDanger, EndTick)
COMPONENT(BuildingInDanger, .Game = {.Number = 137, .Changed = 49, .Removed = 50}, .Key = 77, .InBackup = true)

struct CoreSpawner {};
FIELDS(CoreSpawner)
COMPONENT(CoreSpawner, .Game = {139}, .InBackup = true)

struct TurretSpawner {
    uint8_t LaneIndex = 0;
};
FIELDS(TurretSpawner, LaneIndex)
COMPONENT(TurretSpawner, .Game = {147}, .InBackup = true)

struct MinionSpawner {
    uint8_t LaneIndex = 0;
};
FIELDS(MinionSpawner, LaneIndex)
COMPONENT(MinionSpawner, .Game = {144}, .InBackup = true)

// The key by which a faction's spawners are found.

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
    Times::Duration TeleportDuration;  ///< how long a player waits to be taken back to the base
};
FIELDS(ArenaConfigComponent, TurretTemplate, CoreTemplate, RangeMinionTemplate, MeleeMinionTemplate, MinionWaveInterval,
       NbRangeMinionsPerWave, NbMeleeMinionsPerWave, FirstWaveDelay, BuildingInDangerDuration,
       BuildingInDangerNotification, TurretDestroyedNotification, TeleportDuration)
COMPONENT(ArenaConfigComponent, .Config = {6}, .IsUnique = true)

}

namespace Drovix::Indices {

struct CurrentLane : Many<&Arena::CurrentLane::LaneIndex, In::Game> {};
struct Core : OneByRule<uint32_t, In::Game> {};
struct CoreSpawner : OneByRule<uint32_t, In::Game> {};

struct LaneKey {
    uint8_t LaneIndex = 0;
    uint32_t FactionId = 0;
    friend bool operator==(const LaneKey&, const LaneKey&) = default;
};
FIELDS(LaneKey, LaneIndex, FactionId)

struct MinionSpawner : OneByRule<LaneKey, In::Game> {};
struct TurretSpawner : OneByRule<LaneKey, In::Game> {};
struct Lane : One<&Arena::Lane::Index, In::Game> {};
struct TargetLane : Many<&Arena::TargetLane::LaneIndex, In::Game> {};

}
