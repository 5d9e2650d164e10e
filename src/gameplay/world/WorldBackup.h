// A server saves its world to the file in the option `backup=`, and loads it at the next start.
#pragma once

namespace Drovix {
class Contexts;
class GameRoles;
}

namespace Drovix::Backup {

/// Call it before the server's systems exist. A file that can't be read is set aside as "<name>.bad.<time>", and the
/// world starts empty.
void LoadBackup(Contexts& p_server);
/// The start-up hook. Does the same if the process is a server.
void LoadBackup(const GameRoles& p_roles);
}
