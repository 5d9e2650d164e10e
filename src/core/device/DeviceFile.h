// Small files in which this device keeps the program's values between runs.
#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "engine/Provided.h"

namespace Drovix {

struct DeviceFolders {
    std::filesystem::path Data;
    std::filesystem::path Keys;      ///< apart from the data, so that a copy of the data contains no secret
    std::filesystem::path Pictures;  ///< the user's own, which other programs show too
    std::filesystem::path Videos;    ///< likewise

    static DeviceFolders Below(const std::filesystem::path& p_folder) {
        return {p_folder / "data", p_folder / "keys", p_folder / "pictures", p_folder / "videos"};
    }

    static Provided<DeviceFolders> Current;
};

/// While it lives, other processes of this user that lock the same file wait.
class DeviceFileLock {
public:
    explicit DeviceFileLock(const std::filesystem::path& p_file = DeviceFolders::Current->Data / "lock");
    ~DeviceFileLock();
    DeviceFileLock(const DeviceFileLock&) = delete;
    DeviceFileLock& operator=(const DeviceFileLock&) = delete;

private:
    int m_file;
};

/// None when there is no such file. Throws std::system_error when it cannot be read.
std::optional<std::string> ReadDeviceFile(const std::filesystem::path& p_file);
/// Only this user can read the file. After a crash it has either the old content or the new one. If the path is a
/// symbolic link, the file behind it is written. Throws std::system_error, and then the old content stays.
///
/// A file that is mounted by itself, as into a container, can't be replaced, and is written in place. After a crash in
/// that moment it begins with a zero byte, and PartOf(p_file) has the new content if its folder could take it.
void WriteDeviceFile(const std::filesystem::path& p_file, std::string_view p_content);
/// The place where the new content is made ready.
std::filesystem::path PartOf(const std::filesystem::path& p_file);
/// The file that a path leads to. It may not exist yet.
std::filesystem::path BehindLinks(std::filesystem::path p_file);
/// True when the file is mounted by itself.
bool IsMounted(const std::filesystem::path& p_file);

}
