// years: checks whether a world lives for years. `build/years 1000` starts a server 1000 times with the same backup.
// Most times the server is killed at a random moment, while it saves without a pause. In between it ends by itself, its
// disk is full, or it finds a backup of another version of the game. Each time the backup must be whole, and have every
// player, team and landmark of the one before. The last line is JSON.
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <nlohmann/json.hpp>

#include "app/Types.h"
#include "core/base/Format.h"
#include "core/device/DeviceFile.h"
#include "core/math/Numbers.h"
#include "core/math/Random.h"
#include "core/types/TypeTable.h"
#include "data/backend/Channels.h"
#include "tests/TestEpisode.h"
#include "tests/support/TestFolder.h"

namespace Drovix {
namespace {

namespace fs = std::filesystem;
using Json = nlohmann::ordered_json;

enum class EEnd : uint8_t { Killed, Usual, DiskFull };

/// The name of PlayerName in the other version.
constexpr const char* FORMER_NAME = "NameOfPlayer";

/// One run of a server with two players.
int Live(const std::string& p_backup, EEnd p_end) {
    TypesOfProgram();
    AllTypes().AddFormerName<Players::PlayerName>(FORMER_NAME);
    const Replaced options(CLIOptions::Current, StartOptions{.BackupPath = p_backup, .OnlineBackup = false});
    std::vector<AnyComponent> configs = TestMatch::ConfigsWithRealm();
    for (AnyComponent& config : configs) {
        if (!config.Is<DB::BackendConfigComponent>()) continue;
        auto changed = config.As<DB::BackendConfigComponent>();
        changed.BackupDelay = {};
        config = MakeComponent(std::move(changed));
    }
    TestEpisode world({"fixers", "occult"}, 0, configs);
    world.AwaitAll("teams", [](const GameEntity& p_player) { return p_player.Has<Teams::TeamRef>(); });
    if (p_end == EEnd::DiskFull) {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit half{fs::file_size(p_backup) / 2, RLIM_INFINITY};
        setrlimit(RLIMIT_FSIZE, &half);
    }
    do world.Match.RunTicks(30);
    while (p_end == EEnd::Killed);
    return EXIT_SUCCESS;
}

class Years {
public:
    explicit Years(int p_starts) : m_starts(p_starts) { WriteDeviceFile(m_backup, ""); }

    void Run() {
        for (int start = 0; start < m_starts; ++start) {
            const EEnd end = start % 10 == 0 ? EEnd::Usual : start % 10 == 5 ? EEnd::DiskFull : EEnd::Killed;
            if (start % 10 == 8) ChangeVersion();
            Start(end);
            Check(end, Format("start %d, %s", start,
                              end == EEnd::Killed  ? "killed"
                              : end == EEnd::Usual ? "ended"
                                                   : "full"));
        }
        std::printf(
            "{\"starts\": %d, \"kills\": %d, \"killed_while_writing\": %d, \"kilobytes\": %zu, "
            "\"first_kilobytes\": %zu, \"known\": %zu}\n",
            m_starts, m_kills, m_writes, fs::file_size(m_backup) / 1000, m_firstSize / 1000, m_known.size());
    }

private:
    void Start(EEnd p_end) {
        const pid_t server = fork();
        if (server == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);  // it would run for ever
            if (!std::freopen(m_log.c_str(), "w", stdout) || dup2(STDOUT_FILENO, STDERR_FILENO) < 0) _exit(2);
            setenv("TMPDIR", m_remains.c_str(), 1);
            execl("/proc/self/exe", "years", "--live", m_backup.c_str(),
                  std::to_string(static_cast<int>(p_end)).c_str(), nullptr);
            _exit(2);
        }
        if (p_end == EEnd::Killed) {
            AwaitSaves(server);
            kill(server, SIGKILL);
            ++m_kills;
        }
        int status = 0;
        waitpid(server, &status, 0);
        if (p_end != EEnd::Killed && status != 0) Fail("The server failed");
        m_writes += fs::exists(PartOf(m_backup));
    }

    /// Saving begins with the first tick, before the world is loaded, and never pauses. So the server dies early or
    /// late, however fast the machine is, and in the middle of writing.
    void AwaitSaves(pid_t p_server) const {
        const auto fileNumber = [&] {
            struct stat file {};
            return stat(m_backup.c_str(), &file) == 0 ? file.st_ino : 0;
        };
        ino_t last = fileNumber();
        for (int saves = 1 << Random::Integer(0, 7); saves > 0 || !fs::exists(PartOf(m_backup)); usleep(50)) {
            siginfo_t end{};
            waitid(P_PID, p_server, &end, WEXITED | WNOHANG | WNOWAIT);
            if (end.si_pid != 0) Fail("The server has ended by itself");
            if (last == fileNumber()) continue;
            last = fileNumber();
            --saves;
        }
    }

    /// A backup as another version would have written it: without one component, with an unknown one, with another name
    /// for a third, and with a value that this version doesn't know.
    void ChangeVersion() {
        Json world = Json::parse(*ReadDeviceFile(m_backup));
        for (Json& entity : world["Entities"]) {
            entity.erase("HeadBobbing");
            entity["Weather"] = {{"Rain", true}};
            if (entity.contains("Episode")) entity["Episode"]["CurrentPhase"] = "Overtime";
            if (!entity.contains("PlayerName")) continue;
            entity[FORMER_NAME] = entity["PlayerName"];
            entity.erase("PlayerName");
        }
        WriteDeviceFile(m_backup, world.dump());
    }

    void Check(EEnd p_end, const std::string& p_when) {
        const std::string text = *ReadDeviceFile(m_backup);
        if (text.empty() && m_known.empty()) return;
        std::set<std::string> known;
        const Json world = Json::parse(text);
        for (const Json& entity : world["Entities"])
            for (const char* kind : {"Player", "Team", "WorldPoint"})
                if (entity.contains(kind)) known.insert(Describe(kind, entity));
        for (const std::string& one : m_known) {
            // Landmarks come from the content at each start, and a server may have died before that.
            const bool mayBeMissing = p_end != EEnd::Usual && one.starts_with("WorldPoint");
            if (known.insert(one).second && !mayBeMissing) Fail(p_when + ": " + one + " is gone");
        }
        m_known = std::move(known);

        if (m_firstSize == 0) m_firstSize = text.size();
        if (text.size() > m_firstSize * 5 / 4)
            Fail(p_when + ": the backup has grown to " + std::to_string(text.size()));
        // The backup and its copies, each perhaps with a part that a killed server has left, and the log.
        const auto files = std::distance(fs::directory_iterator(m_folder), {});
        if (files > 9) Fail(p_when + ": there are " + std::to_string(files) + " files");
    }

    /// The state that must never change while nobody plays.
    static std::string Describe(const std::string& p_kind, const Json& p_entity) {
        std::string text = p_kind + " " + p_entity["Id"].dump();
        for (const char* name : {"UserRef", "PlayerName", FORMER_NAME, "FactionNameRef", "TeamNameRef", "Team",
                                 "WeaponInventory", "WorldPoint"})
            if (p_entity.contains(name)) text += " " + p_entity[name].dump();
        return text;
    }

    [[noreturn]] void Fail(const std::string& p_problem) const {
        std::ifstream log(m_log);
        for (std::string line; std::getline(log, line);) std::fprintf(stderr, "%s\n", line.c_str());
        throw std::runtime_error(p_problem);
    }

    const TestFolder m_folder, m_remains;  // the second has what killed servers leave behind
    const fs::path m_backup = m_folder / "world.json", m_log = m_folder / "log";
    const int m_starts;
    std::set<std::string> m_known;
    size_t m_firstSize = 0;
    int m_kills = 0, m_writes = 0;
};

}
}

int main(int p_count, char** p_words) try {
    using namespace Drovix;
    if (p_count == 4 && std::string_view(p_words[1]) == "--live")
        return Live(p_words[2], static_cast<EEnd>(std::stoi(p_words[3])));
    const int starts = p_count == 2 ? ParseNumber<int>(p_words[1]).value_or(0) : 0;
    if (starts < 1) return std::fprintf(stderr, "years STARTS\n"), EXIT_FAILURE;
    Years(starts).Run();
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return EXIT_FAILURE;
}
