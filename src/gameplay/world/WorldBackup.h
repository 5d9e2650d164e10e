// A server saves its world to the file in the option `--backup=`, and loads it at the next start.
#pragma once
#include "engine/Routine.h"

namespace Drovix {
class Contexts;
class GameRoles;
}

namespace Drovix::Backup {

/// The first start-up hook. If the process is a server, it keeps the file for itself (BackupFile.h).
Engine::Routine ClaimBackup();
/// Call it before the server's systems exist. Values that don't fit this version of the program are left out and
/// logged.
void LoadBackup(Contexts& p_server);
/// The start-up hook. Does the same if the process is a server.
void LoadBackup(const GameRoles& p_roles);

/// Writes the backup of a server that ends, and returns when the file is there. After that nothing is saved any more.
void SaveLastBackup(const GameRoles& p_roles);
}
