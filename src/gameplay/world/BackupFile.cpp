#include "gameplay/world/BackupFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>

#include "core/base/JDebug.h"
#include "core/device/DeviceFile.h"
#include "core/types/Json.h"
#include "engine/Clock.h"
#include "engine/ServiceManager.h"

namespace Drovix::Backup {

using std::filesystem::path;
using namespace std::chrono_literals;

/// Each copy is replaced when it has this age. The newest comes first.
struct Copy {
    const char* Name;
    std::chrono::hours MaxAge;
};
static constexpr Copy COPIES[] = {{".hour", 1h}, {".day", 24h}, {".week", 7 * 24h}};

static path FileOf(const path& p_backup, const Copy& p_copy) { return BehindLinks(p_backup).string() + p_copy.Name; }

static bool IsDue(const path& p_copy, std::chrono::hours p_maxAge) {
    if (!exists(p_copy)) return true;
    // Somebody may have set the clock back: then the copy seems to come from the future.
    return std::chrono::abs(std::filesystem::file_time_type::clock::now() - last_write_time(p_copy)) >= p_maxAge;
}

/// Each backup is a new file, so the server must be allowed to write into the folder. Only a file that is mounted by
/// itself is written in place.
static bool MayWriteBeside(const path& p_file) {
    return access(absolute(BehindLinks(p_file)).parent_path().c_str(), W_OK) == 0;
}

void WriteBackup(const path& p_file, const std::string& p_text) {
    WriteDeviceFile(p_file, p_text);
    if (!MayWriteBeside(p_file)) return;  // WarnIfReadOnly has told the operator
    try {
        for (const Copy& copy : COPIES)
            if (const path file = FileOf(p_file, copy); IsDue(file, copy.MaxAge)) WriteDeviceFile(file, p_text);
    } catch (const std::system_error& error) {
        JDebug::LogWarning("The world is saved, but its backup has no copy: " + std::string(error.what()));
    }
}

/// Tells the operator at the start that backups or their copies will fail, and not only when the first one is due.
static void WarnIfReadOnly(const path& p_file) {
    const bool isMounted = IsMounted(p_file);
    if (isMounted ? access(p_file.c_str(), W_OK) != 0 : !MayWriteBeside(p_file))
        JDebug::LogError("This world can't be saved: " + p_file.string() + ": " +
                         std::generic_category().message(errno));
    else if (isMounted)
        JDebug::LogWarning("This world has no lasting copies of former backups: mount the folder of " +
                           p_file.string() + " instead of the file alone");
}

Engine::Routine ClaimBackup(path p_file) {
    constexpr int PATIENCE = 60;  // seconds
    const path file = BehindLinks(p_file);
    WarnIfReadOnly(file);
    // Two containers may have mounted the same file, each in a folder of its own. So the file itself is locked then: it
    // is never replaced by another.
    const std::string name = file.string() + (IsMounted(file) ? "" : ".lock");
    // The file stays open: the system releases the lock when the process ends, in whatever way.
    const int lock = open(name.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
    for (int waited = 0; lock < 0 || flock(lock, LOCK_EX | LOCK_NB) != 0; ++waited) {
        if (lock < 0 || errno != EWOULDBLOCK) {
            JDebug::LogWarning("Don't start a second server with the backup " + p_file.string() +
                               ": it would not notice this one, because " + name +
                               " can't be locked: " + std::generic_category().message(errno));
            co_return;
        }
        if (waited == 0) JDebug::Log("Waiting for another server, which keeps its world in " + p_file.string());
        if (waited == PATIENCE) {
            close(lock);
            throw std::runtime_error("Another server keeps its world in " + p_file.string() +
                                     ": give this one a file of its own with --backup=FILE");
        }
        Engine::GiveLifeSign();
        co_await Engine::Seconds(1);
    }
}

/// Keeps a copy of a broken backup, because the next one overwrites the file, and somebody may still want to repair it.
static void SetAside(const path& p_file, const std::string& p_text, const std::string& p_reason) {
    const path aside = BehindLinks(p_file).string() + ".bad";
    const std::string problem = "The backup " + p_file.string() + " can't be restored";
    try {
        WriteDeviceFile(aside, p_text);
        JDebug::LogError(problem + " and is kept as " + aside.string() + ": " + p_reason);
    } catch (const std::system_error& error) {
        JDebug::LogError(problem + ": " + p_reason + ". It can't be kept either: " + error.what());
    }
}

static bool TryCopy(const path& p_copy, const std::function<void(const std::string&)>& p_restore) {
    try {
        const std::string text = ReadDeviceFile(p_copy).value_or("");
        if (text.empty()) return false;
        p_restore(text);
        JDebug::LogWarning("The world is restored from " + p_copy.string());
        return true;
    } catch (const std::runtime_error& error) {
        JDebug::LogWarning(p_copy.string() + " can't be restored either: " + error.what());
        return false;
    }
}

void ReadBackup(const path& p_file, const std::function<void(const std::string&)>& p_restore) {
    const std::string text = ReadDeviceFile(p_file).value_or("");
    if (text.empty() && exists(FileOf(p_file, COPIES[0])))
        JDebug::LogWarning("The backup " + p_file.string() +
                           " is empty, so a new world begins. The copies beside it still have the former one");
    if (text.empty()) return;
    try {
        return p_restore(text);
    } catch (const JsonError& error) {
        SetAside(p_file, text, error.what());
    }
    // A file that is mounted by itself breaks when the server is killed while it writes. Then its new content is here.
    if (TryCopy(PartOf(p_file), p_restore)) return;
    for (const Copy& copy : COPIES)
        if (TryCopy(FileOf(p_file, copy), p_restore)) return;
    JDebug::LogError("No copy of the backup can be restored: the world starts empty");
}

}
