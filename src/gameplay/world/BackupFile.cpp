#include "gameplay/world/BackupFile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <ranges>

#include "core/base/JDebug.h"
#include "core/device/DeviceFile.h"
#include "core/types/Json.h"
#include "engine/Clock.h"
#include "engine/ServiceManager.h"

namespace Drovix::Backup {

using std::filesystem::path;

static constexpr int COPIES = 10;

static path CopyOf(const path& p_file, int p_number) {
    return BehindLinks(p_file).string() + "." + std::to_string(p_number);
}

static std::time_t TimeOf(const path& p_file) {
    struct stat info {};
    return stat(p_file.c_str(), &info) == 0 ? info.st_mtime : 0;
}

/// When somebody has set the clock back, the copies keep their ages. Otherwise an old one would count as the newest for
/// as long as its time is to come.
static void KeepAges(const path& p_file, std::time_t p_now) {
    std::time_t newest = 0;
    for (int number = 0; number < COPIES; ++number) newest = std::max(newest, TimeOf(CopyOf(p_file, number)));
    std::error_code error;  // a file system may have no times that one can set
    for (int number = 0; number < COPIES && newest > p_now; ++number)
        if (const path copy = CopyOf(p_file, number); exists(copy, error))
            last_write_time(copy, last_write_time(copy, error) - std::chrono::seconds(newest - p_now + 1), error);
}

/// The copy that the next one replaces. It is never the newest, because the world may just have been damaged. It is the
/// one of the others that is missed least: its neighbours have nearly the same age. So there are copies of all ages,
/// about 5, 10, 20, 40 ... minutes, however often a server saves or starts again.
static path CopyToReplace(const path& p_file, std::time_t p_now) {
    constexpr double LONGEST = 3 * 24 * 60 * 60;
    std::vector<std::pair<double, path>> copies;  // by age, in seconds
    for (int number = 0; number < COPIES; ++number) {
        const path copy = CopyOf(p_file, number);
        const std::time_t time = TimeOf(copy);
        if (time == 0) return copy;
        copies.emplace_back(std::max(1.0, std::difftime(p_now, time)), copy);
    }
    std::ranges::sort(copies);
    // After a pause of days all copies are old. One of them then stays until the others have some age again.
    if (copies.back().first > LONGEST && copies[COPIES - 2].first > LONGEST / 4) return copies.back().second;
    const auto gapWithout = [&](int p_copy) { return copies[p_copy + 1].first / copies[p_copy - 1].first; };
    return copies[std::ranges::min(std::views::iota(1, COPIES - 1), {}, gapWithout)].second;
}

/// Each backup is a new file, so the server must be allowed to write into the folder. Only a file that is mounted by
/// itself is written in place.
static bool MayWriteBeside(const path& p_file) {
    return access(absolute(BehindLinks(p_file)).parent_path().c_str(), W_OK) == 0;
}

void WriteBackup(const path& p_file, const std::string& p_text, std::time_t p_now) {
    WriteDeviceFile(p_file, p_text);
    if (!MayWriteBeside(p_file)) return;  // WarnIfReadOnly has told the operator
    try {
        KeepAges(p_file, p_now);
        WriteDeviceFile(CopyToReplace(p_file, p_now), p_text);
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
    // With the time of the file, a server that starts several times keeps it only once.
    const path aside = BehindLinks(p_file).string() + ".bad." + std::to_string(TimeOf(p_file));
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
    if (text.empty() && TimeOf(CopyOf(p_file, 0)) != 0)
        JDebug::LogWarning("The backup " + p_file.string() +
                           " is empty, so a new world begins. The copies beside it still have the former one");
    if (text.empty()) return;
    try {
        return p_restore(text);
    } catch (const JsonError& error) {
        SetAside(p_file, text, error.what());
    }
    // A file that is mounted by itself breaks when the server is killed while it writes. Then its new content is here.
    std::vector<path> copies = {PartOf(p_file)};
    for (int number = 0; number < COPIES; ++number) copies.push_back(CopyOf(p_file, number));
    std::ranges::stable_sort(copies, std::greater(), TimeOf);
    for (const path& copy : copies)
        if (TryCopy(copy, p_restore)) return;
    JDebug::LogError("No copy of the backup can be restored: the world starts empty");
}

}
