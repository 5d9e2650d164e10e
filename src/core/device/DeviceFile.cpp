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

path BehindLinks(path p_file) {
    constexpr int MAX_LINKS = 40;  // as the kernel allows
    for (int links = 0; std::filesystem::is_symlink(std::filesystem::symlink_status(p_file)); ++links) {
        errno = ELOOP;
        if (links == MAX_LINKS) Fail(p_file);
        p_file = p_file.parent_path() / std::filesystem::read_symlink(p_file);  // an absolute one replaces the folder
    }
    return p_file;
}

path PartOf(const path& p_file) { return BehindLinks(p_file).string() + ".part"; }

/// Closes the file at the end of its scope.
struct OpenFile {
    explicit OpenFile(int p_number) : Number(p_number) {}
    ~OpenFile() {
        const int error = errno;
        if (Number >= 0) close(Number);
        errno = error;
    }
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;

    const int Number;
};

static bool WriteAt(int p_file, std::string_view p_content, off_t p_place) {
    while (!p_content.empty()) {
        const ssize_t size = pwrite(p_file, p_content.data(), p_content.size(), p_place);
        if (size < 0 && errno == EINTR) continue;
        if (size < 0) return false;
        p_content.remove_prefix(static_cast<size_t>(size));
        p_place += size;
    }
    return true;
}

/// Opens the file in which new content is made ready. Other processes that write the same file wait. The name is always
/// the same: a process that is killed leaves only one such file, and the next one uses it again.
static int OpenPart(const path& p_part) {
    while (true) {
        const int part = open(p_part.c_str(), O_WRONLY | O_CREAT | O_NOFOLLOW | O_CLOEXEC, S_IRUSR | S_IWUSR);
        if (part < 0) return part;
        while (flock(part, LOCK_EX) != 0 && errno == EINTR) {
        }
        struct stat locked {
        }, named{};
        if (fstat(part, &locked) != 0 || (stat(p_part.c_str(), &named) == 0 && named.st_ino == locked.st_ino))
            return part;
        close(part);  // while we waited, another process has given it its real name
    }
}

bool IsMounted(const path& p_file) {
    struct statx info {};
    return statx(AT_FDCWD, p_file.c_str(), 0, STATX_BASIC_STATS, &info) == 0 &&
           (info.stx_attributes & STATX_ATTR_MOUNT_ROOT);
}

/// Until the whole content is there, the file begins with a zero byte, so that nobody takes a mixture of old and new
/// for a good file.
static bool Overwrite(int p_file, std::string_view p_content) {
    const auto size = static_cast<off_t>(p_content.size());
    if (size == 0) return ftruncate(p_file, 0) == 0 && fsync(p_file) == 0;
    return WriteAt(p_file, {"", 1}, 0) && fsync(p_file) == 0 && WriteAt(p_file, p_content.substr(1), 1) &&
           ftruncate(p_file, size) == 0 && fsync(p_file) == 0 && WriteAt(p_file, p_content.substr(0, 1), 0) &&
           fsync(p_file) == 0;
}

static bool WriteInPlace(const path& p_file, std::string_view p_content) {
    const std::string before = ReadDeviceFile(p_file).value_or("");
    const OpenFile file(open(p_file.c_str(), O_WRONLY | O_CLOEXEC));
    if (file.Number < 0) return false;
    // Most file systems notice a full disk here, before anything has changed.
    if (!p_content.empty() &&
        fallocate(file.Number, FALLOC_FL_KEEP_SIZE, 0, static_cast<off_t>(p_content.size())) != 0 &&
        errno != EOPNOTSUPP)
        return false;
    if (Overwrite(file.Number, p_content)) return true;
    const int reason = errno;
    Overwrite(file.Number, before);  // for which there is room
    errno = reason;
    return false;
}

void WriteDeviceFile(const path& p_file, std::string_view p_content) {
    const path file = BehindLinks(p_file), name = PartOf(file);
    CreateFolder(file.parent_path());
    const OpenFile part(OpenPart(name));
    if (part.Number >= 0 && ftruncate(part.Number, 0) == 0 && WriteAt(part.Number, p_content, 0) &&
        fsync(part.Number) == 0 && std::rename(name.c_str(), file.c_str()) == 0)
        return;
    int reason = errno;
    if (IsMounted(file)) reason = WriteInPlace(file, p_content) ? 0 : errno;
    if (part.Number >= 0) unlink(name.c_str());
    errno = reason;
    if (reason != 0) Fail(p_file);
}

}
