// What testers and developers can do to a running match. The server obeys privileged players only.
#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Debugging {

struct DebugSpawnPoint {};
FIELDS(DebugSpawnPoint)

struct TeleportToSight {};
FIELDS(TeleportToSight)

IN_BACKUP(DebugSpawnPoint)

}

namespace Drovix::Debugging::Inputs {

struct AdminKill {
    uint32_t EntityId = 0;
};
FIELDS(AdminKill, EntityId)

struct AdminSkipPhase {};
FIELDS(AdminSkipPhase)

struct AdminSkipTime {
    Times::Duration Duration;
};
FIELDS(AdminSkipTime, Duration)

struct CloseDirectConnection {};
FIELDS(CloseDirectConnection)

/// A line of the server's log for the clients.
struct DebugLog {
    Text Content;
    uint16_t Level = 0;  ///< 0: plain, 1: warning, 2: error
};
FIELDS(DebugLog, Content, Level)

struct FreezeServer {
    float Duration = 0;  ///< seconds
};
FIELDS(FreezeServer, Duration)

/// Writes the client's state to files.
struct LocalDumpInput {};
FIELDS(LocalDumpInput)

/// Fills the server's memory until it breaks.
struct MemoryBomb {};
FIELDS(MemoryBomb)

// The leader of the world carries them out.
IN_SHARED_STATE(AdminSkipPhase, AdminSkipTime)

}
