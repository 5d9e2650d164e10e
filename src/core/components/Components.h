// Components that every context needs: ids, links between entities, and the end of entities.
#pragma once
#include <cstdint>
#include <vector>

#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix {

/// Unique within its context and role. Entities refer to each other by it, never by address.
struct Id {
    uint32_t Value = 0;
};
FIELDS(Id, Value)
COMPONENT(Id, .Cards = {58}, .DBIO = {64}, .Game = {368}, .Network = {13}, .UI = {76}, .Key = 1, .InBackup = true)

/// The entity disappears at the end of its phase; until then the systems that follow still see it.
struct Destroyed {};
FIELDS(Destroyed)
COMPONENT(Destroyed, .Analytics = {109}, .Cards = {57}, .Commands = {89}, .Config = {25}, .DB = {14}, .DBIO = {63},
          .Game = {326}, .Modifiers = {38}, .Network = {12}, .UI = {66}, .World = {4}, .InBackup = true)

/// The entity is destroyed together with its owner.
struct CascadeDestroyed {
    uint32_t Dependency = 0;
};
FIELDS(CascadeDestroyed, Dependency)
COMPONENT(CascadeDestroyed, .Analytics = {108}, .Cards = {56}, .Commands = {40}, .Config = {16}, .DB = {5}, .DBIO = {7},
          .Game = {210}, .Modifiers = {25}, .Network = {11}, .UI = {44}, .World = {1}, .Key = 45, .ForRelays = true,
          .InBackup = true, .IsShared = true)

/// A client still sees it when its owner is hidden from that client.
struct IgnoreCascadeDestroyFilter {};
FIELDS(IgnoreCascadeDestroyFilter)
COMPONENT(IgnoreCascadeDestroyFilter, .Analytics = {110}, .Cards = {59}, .Commands = {110}, .Config = {29}, .DB = {15},
          .DBIO = {65}, .Game = {369}, .Modifiers = {39}, .Network = {14}, .UI = {77}, .World = {9}, .Key = 48,
          .ForRelays = true, .InBackup = true, .IsShared = true)

/// The entity that created this one.
struct CreatorRef {
    uint32_t Id = 0;
};
FIELDS(CreatorRef, Id)
COMPONENT(CreatorRef, .Game = {324}, .UI = {65}, .Key = 46, .InBackup = true)

/// The entity's position and rotation are relative to its parent.
struct Parent {
    uint32_t Id = 0;
};
FIELDS(Parent, Id)
COMPONENT(Parent, .Game = {.Number = 412, .Changed = 575, .Removed = 576},
          .UI = {.Number = 80, .Changed = 268, .Removed = 269}, .Key = 44, .InBackup = true)
/// Parents arrive from snapshots and backups, and may form a circle. So nobody follows more of them than this.
inline constexpr int MAX_PARENTS = 64;

struct ParentBackup {
    uint32_t Id = 0;
};
FIELDS(ParentBackup, Id)
COMPONENT(ParentBackup, .Game = {413}, .Key = 47, .InBackup = true)

struct Inactive {};
FIELDS(Inactive)
COMPONENT(Inactive, .Commands = {111}, .Game = {370}, .InBackup = true)

/// A client moves a replicated entity smoothly from one snapshot's position to the next one's.
struct InterpolatePosition {
    Vector3 Start;
    Vector3 End;
    uint32_t StartTick = 0;
    uint32_t EndTick = 0;
};
FIELDS(InterpolatePosition, Start, End, StartTick, EndTick)
COMPONENT(InterpolatePosition, .Game = {371}, .InBackup = true)

struct InterpolateRotation {
    Quaternion Start;
    Quaternion End;
    uint32_t StartTick = 0;
    uint32_t EndTick = 0;
};
FIELDS(InterpolateRotation, Start, End, StartTick, EndTick)
COMPONENT(InterpolateRotation, .Game = {372}, .InBackup = true)

/// Asks for one new entity per template, each linked to this one.
struct CreateEntities {
    std::vector<AssetReference> Templates;
    bool SetAsParent = false;
    bool CascadeDestroy = false;
};
FIELDS(CreateEntities, Templates, SetAsParent, CascadeDestroy)
COMPONENT(CreateEntities, .Game = {323}, .UI = {64}, .InBackup = true)

struct EntitiesCreated {};
FIELDS(EntitiesCreated)
COMPONENT(EntitiesCreated, .Game = {327}, .UI = {67}, .Key = 49, .InBackup = true)

struct ExcludeFromBackup {};
FIELDS(ExcludeFromBackup)
COMPONENT(ExcludeFromBackup, .Game = {346}, .InBackup = true)

struct LastBackup {
    float Timestamp = 0;  ///< seconds since the process started
};
FIELDS(LastBackup, Timestamp)
COMPONENT(LastBackup, .DB = {16}, .IsUnique = true)

/// The pace of the main loop. Measured durations and rates are averages over the last five seconds.
struct FramerateInfo {
    float ExecuteDuration = 0;  ///< milliseconds of a logic tick
    float EngineDuration = 0;   ///< milliseconds of a rendered frame
    int32_t WaitingTime = 0;    ///< milliseconds that the loop is late now
    float TickRate = 0;
    float TargetTickRate = 0;
    float RenderFrameRate = 0;
};
FIELDS(FramerateInfo, ExecuteDuration, EngineDuration, WaitingTime, TickRate, TargetTickRate, RenderFrameRate)
COMPONENT(FramerateInfo, .Game = {352}, .IsUnique = true, .InBackup = true)

}

namespace Drovix::Indices {

struct CascadeDestroyed : Many<&Drovix::CascadeDestroyed::Dependency, In::Analytics, In::Cards, In::Commands,
                               In::Config, In::DB, In::DBIO, In::Game, In::Modifiers, In::Network, In::UI, In::World> {
};
struct Id : One<&Drovix::Id::Value, In::Cards, In::DBIO, In::Game, In::Network, In::UI> {};
struct CreatorRef : Many<&Drovix::CreatorRef::Id, In::Game, In::UI> {};
struct Parent : Many<&Drovix::Parent::Id, In::Game, In::UI> {};
struct ParentBackup : Many<&Drovix::ParentBackup::Id, In::Game> {};

}
