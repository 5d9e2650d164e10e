// The file that keeps a world, and copies of former backups beside it: "world.json.hour", ".day" and ".week".
#pragma once
#include <filesystem>
#include <functional>
#include <string>

#include "engine/Routine.h"

namespace Drovix::Backup {

/// Writes the backup, and each copy that is an hour, a day or a week old. Throws std::system_error when it can't write
/// the backup. Any thread.
void WriteBackup(const std::filesystem::path& p_file, const std::string& p_text);

/// Keeps the file for this process until it ends: two servers would overwrite each other's world. Another server that
/// is ending gets a minute for its last backup. Then it throws std::runtime_error.
Engine::Routine ClaimBackup(std::filesystem::path p_file);

/// Calls p_restore with the text of the backup. When that throws a JsonError, it keeps the file as "world.json.bad" and
/// tries the copies, newest first. An empty file is a new world. Throws std::system_error when it can't read the file.
void ReadBackup(const std::filesystem::path& p_file, const std::function<void(const std::string& p_text)>& p_restore);

}
