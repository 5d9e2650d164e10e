// A server saves its world to the file that `backup=` names, and starts from it again.
#pragma once

namespace Drovix {
class Contexts;
}

namespace Drovix::Backup {

/// Before the server's systems exist. A file that can't be read is set aside as "<name>.bad.<time>", and the world
/// starts empty.
void LoadBackup(Contexts& p_server);
/// The start-up hook: the same, if the process is a server.
void LoadBackup();

}
