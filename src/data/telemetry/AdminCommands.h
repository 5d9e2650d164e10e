// Commands of testers and developers to a running match. The server obeys privileged players only.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Debugging {

struct DebugSpawnPoint {};
FIELDS(DebugSpawnPoint)
COMPONENT(DebugSpawnPoint, .Game = {325}, .IsUnique = true, .InBackup = true)

struct TeleportToSight {};
FIELDS(TeleportToSight)
COMPONENT(TeleportToSight, .Commands = {88})

}

namespace Drovix::Debugging::Inputs {

struct AdminKill {
    uint32_t EntityId = 0;
};
FIELDS(AdminKill, EntityId)
COMPONENT(AdminKill, .Commands = {80}, .Key = 287)
INPUT(AdminKill, .From = Privileged, .PerTick = 4, .Bytes = 16, .MustArrive = true)

// The server that leads the world carries out the next two.

struct AdminSkipPhase {};
FIELDS(AdminSkipPhase)
COMPONENT(AdminSkipPhase, .Commands = {81}, .World = {2}, .Key = 288, .IsShared = true)
INPUT(AdminSkipPhase, .From = Privileged, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct AdminSkipTime {
    Times::Duration Duration;
};
FIELDS(AdminSkipTime, Duration)
COMPONENT(AdminSkipTime, .Commands = {82}, .World = {3}, .Key = 289, .IsShared = true)
INPUT(AdminSkipTime, .From = Privileged, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct CloseDirectConnection {};
FIELDS(CloseDirectConnection)
COMPONENT(CloseDirectConnection, .Commands = {83}, .Key = 290)
INPUT(CloseDirectConnection, .From = Privileged, .PerTick = 1, .Bytes = 16, .MustArrive = true)

/// A line of the server's log that clients show.
struct DebugLog {
    Text Content;
    uint16_t Level = 0;  ///< 0: plain, 1: warning, 2: error
};
FIELDS(DebugLog, Content, Level)
COMPONENT(DebugLog, .Commands = {84}, .Key = 291)
INPUT(DebugLog, .From = Server)

struct FreezeServer {
    float Duration = 0;  ///< seconds
};
FIELDS(FreezeServer, Duration)
COMPONENT(FreezeServer, .Commands = {85}, .Key = 292)
INPUT(FreezeServer, .From = Privileged, .PerTick = 1, .Bytes = 16, .MustArrive = true)

/// Writes the client's state to files.
struct LocalDumpInput {};
FIELDS(LocalDumpInput)
COMPONENT(LocalDumpInput, .Commands = {86})

/// Fills the server's memory until it breaks.
struct MemoryBomb {};
FIELDS(MemoryBomb)
COMPONENT(MemoryBomb, .Commands = {87}, .Key = 293)
INPUT(MemoryBomb, .From = Privileged, .PerTick = 1, .Bytes = 16, .MustArrive = true)

}
