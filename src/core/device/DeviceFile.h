// Small files in which this device keeps the program's values between runs.
#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace Drovix {

struct DeviceFolders {
    std::filesystem::path Data;
    std::filesystem::path Keys;      ///< apart from the data, so that a copy of the data tells no secret
    std::filesystem::path Pictures;  ///< the user's own, which other programs show too
    std::filesystem::path Videos;    ///< likewise

    /// Set once at the start by a platform that has its own folders.
    static DeviceFolders& Current();
};

/// While it lives, the program's values are kept below another folder. For tests.
class DeviceFolderScope {
public:
    explicit DeviceFolderScope(const std::filesystem::path& p_folder)
        : m_previous(std::exchange(DeviceFolders::Current(), {p_folder / "data", p_folder / "keys",
                                                              p_folder / "pictures", p_folder / "videos"})) {}
    ~DeviceFolderScope() { DeviceFolders::Current() = m_previous; }
    DeviceFolderScope(const DeviceFolderScope&) = delete;
    DeviceFolderScope& operator=(const DeviceFolderScope&) = delete;

private:
    DeviceFolders m_previous;
};

/// Other processes of this user wait while it lives: all who lock the same file.
class DeviceFileLock {
public:
    explicit DeviceFileLock(const std::filesystem::path& p_file = DeviceFolders::Current().Data / "lock");
    ~DeviceFileLock();
    DeviceFileLock(const DeviceFileLock&) = delete;
    DeviceFileLock& operator=(const DeviceFileLock&) = delete;

private:
    int m_file;
};

/// None when there is no such file. Throws std::system_error when it cannot be read.
std::optional<std::string> ReadDeviceFile(const std::filesystem::path& p_file);
/// Only this user can read it. After a crash there is the old content or the new one. Throws std::system_error.
void WriteDeviceFile(const std::filesystem::path& p_file, std::string_view p_content);

}
