#include "core/device/DeviceFile.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <system_error>

namespace Drovix {

using std::filesystem::path;

static path Home() {
    const char* home = std::getenv("HOME");
    if (home && *home) return home;
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_dir : "/";
}

static path UserFolder(const char* p_variable, const path& p_otherwise) {
    const char* folder = std::getenv(p_variable);
    return folder && *folder == '/' ? path(folder) : p_otherwise;
}

/// Desktops name these folders in the user's language. A file has their names: XDG_PICTURES_DIR="$HOME/Images".
static path MediaFolder(const path& p_config, const std::string& p_variable, const char* p_usualName) {
    std::ifstream folders(p_config / "user-dirs.dirs");
    for (std::string line, name; std::getline(folders, line);) {
        if (!line.starts_with(p_variable + "=\"") || !line.ends_with('"')) continue;
        name = line.substr(line.find('"') + 1, line.rfind('"') - line.find('"') - 1);
        return Home() / (name.starts_with("$HOME/") ? name.substr(name.find('/') + 1) : name);
    }
    return Home() / p_usualName;
}

static DeviceFolders FoldersOfUser() {
    constexpr const char* NAME = "marrowvale";
    const path config = UserFolder("XDG_CONFIG_HOME", Home() / ".config");
    return {UserFolder("XDG_DATA_HOME", Home() / ".local/share") / NAME, config / NAME,
            UserFolder("XDG_PICTURES_DIR", MediaFolder(config, "XDG_PICTURES_DIR", "Pictures")),
            UserFolder("XDG_VIDEOS_DIR", MediaFolder(config, "XDG_VIDEOS_DIR", "Videos"))};
}

Provided<DeviceFolders> DeviceFolders::Current{FoldersOfUser()};

[[noreturn]] static void Fail(const path& p_file) {
    throw std::system_error(errno, std::generic_category(), p_file.string());
}

/// Only this user may enter the last folder of the path.
static void CreateFolder(const path& p_folder) {
    std::error_code error;
    std::filesystem::create_directories(p_folder.parent_path(), error);
    mkdir(p_folder.c_str(), S_IRWXU);
}

DeviceFileLock::DeviceFileLock(const path& p_file) {
    CreateFolder(p_file.parent_path());
    m_file = open(p_file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (m_file < 0) return;  // a folder that cannot be written to needs no lock
    while (flock(m_file, LOCK_EX) != 0 && errno == EINTR) {
    }
}

DeviceFileLock::~DeviceFileLock() {
    if (m_file >= 0) close(m_file);
}

std::optional<std::string> ReadDeviceFile(const path& p_file) {
    const int file = open(p_file.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0 && (errno == ENOENT || errno == ENOTDIR)) return std::nullopt;
    if (file < 0) Fail(p_file);
    std::string content;
    char part[4096];
    ssize_t size = 0;
    while ((size = read(file, part, sizeof part)) > 0) content.append(part, static_cast<size_t>(size));
    const int error = errno;
    close(file);
    errno = error;
    if (size < 0) Fail(p_file);
    return content;
}

void WriteDeviceFile(const path& p_file, std::string_view p_content) {
    CreateFolder(p_file.parent_path());
    std::string part = p_file.string() + ".XXXXXX";
    const int file = mkostemp(part.data(), O_CLOEXEC);  // readable by its user only
    if (file < 0) Fail(p_file);
    const bool isWritten =
        write(file, p_content.data(), p_content.size()) == static_cast<ssize_t>(p_content.size()) && fsync(file) == 0;
    const int error = errno;
    close(file);
    errno = error;
    if (isWritten && std::rename(part.c_str(), p_file.c_str()) == 0) return;
    const int reason = errno;
    unlink(part.c_str());
    errno = reason;
    Fail(p_file);
}

}
