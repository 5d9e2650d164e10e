// The file that keeps a world, and copies of former backups beside it: "world.json.0" to "world.json.9".
#pragma once
#include <ctime>
#include <filesystem>
#include <functional>
#include <string>

#include "engine/Routine.h"

namespace Drovix::Backup {

/// Writes the backup and one of the copies. Throws std::system_error when it can't write the backup. Any thread.
void WriteBackup(const std::filesystem::path& p_file, const std::string& p_text,
                 std::time_t p_now = std::time(nullptr));

/// Keeps the file for this process until it ends: two servers would overwrite each other's world. Another server that
/// is ending gets a minute for its last backup. Then it throws std::runtime_error.
Engine::Routine ClaimBackup(std::filesystem::path p_file);

/// Calls p_restore with the text of the backup. When that throws a JsonError, it keeps the file as "<name>.bad.<time>"
/// and tries the copies, newest first. An empty file is a new world. Throws std::system_error when it can't read the
/// file.
void ReadBackup(const std::filesystem::path& p_file, const std::function<void(const std::string& p_text)>& p_restore);

}
