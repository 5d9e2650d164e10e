// What the entity machinery itself relies on in every context: ids, links between entities, their end.
#pragma once
#include <cstdint>
#include <vector>

#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix {

/// Unique within its context and role. Entities refer to each other by it, never by address.
struct Id {
    uint32_t Value = 0;
};
FIELDS(Id, Value)

/// The entity disappears at the end of its phase; until then the systems that follow still see it.
struct Destroyed {};
FIELDS(Destroyed)

/// Destroyed together with its owner.
struct CascadeDestroyed {
    uint32_t Dependency = 0;
};
FIELDS(CascadeDestroyed, Dependency)

/// A client still sees it when its owner is hidden from that client.
struct IgnoreCascadeDestroyFilter {};
FIELDS(IgnoreCascadeDestroyFilter)

/// The entity that created this one.
struct CreatorRef {
    uint32_t Id = 0;
};
FIELDS(CreatorRef, Id)

/// Position and rotation are relative to it.
struct Parent {
    uint32_t Id = 0;
};
FIELDS(Parent, Id)

struct ParentBackup {
    uint32_t Id = 0;
};
FIELDS(ParentBackup, Id)

struct Inactive {};
FIELDS(Inactive)

/// A client moves a replicated entity smoothly from one snapshot's position to the next one's.
struct InterpolatePosition {
    Vector3 Start;
    Vector3 End;
    uint32_t StartTick = 0;
    uint32_t EndTick = 0;
};
FIELDS(InterpolatePosition, Start, End, StartTick, EndTick)

struct InterpolateRotation {
    Quaternion Start;
    Quaternion End;
    uint32_t StartTick = 0;
    uint32_t EndTick = 0;
};
FIELDS(InterpolateRotation, Start, End, StartTick, EndTick)

/// Asks for one new entity per template, each linked to this one.
struct CreateEntities {
    std::vector<AssetReference> Templates;
    bool SetAsParent = false;
    bool CascadeDestroy = false;
};
FIELDS(CreateEntities, Templates, SetAsParent, CascadeDestroy)

struct EntitiesCreated {};
FIELDS(EntitiesCreated)

struct ExcludeFromBackup {};
FIELDS(ExcludeFromBackup)

struct LastBackup {
    float Timestamp = 0;  ///< seconds since the process started
};
FIELDS(LastBackup, Timestamp)

/// How the main loop keeps its pace, averaged over the last five seconds.
struct FramerateInfo {
    float ExecuteDuration = 0;  ///< milliseconds of a logic tick
    float EngineDuration = 0;   ///< milliseconds of a rendered frame
    int32_t WaitingTime = 0;    ///< milliseconds that the loop is late
    float TickRate = 0;
    float TargetTickRate = 0;
    float RenderFrameRate = 0;
};
FIELDS(FramerateInfo, ExecuteDuration, EngineDuration, WaitingTime, TickRate, TargetTickRate, RenderFrameRate)

IN_BACKUP(Id, Destroyed, CascadeDestroyed, IgnoreCascadeDestroyFilter, CreatorRef, Parent, ParentBackup, Inactive)
IN_BACKUP(InterpolatePosition, InterpolateRotation, CreateEntities, EntitiesCreated, ExcludeFromBackup, FramerateInfo)
IN_SHARED_STATE(CascadeDestroyed, IgnoreCascadeDestroyFilter)

}
