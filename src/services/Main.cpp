#include <fcntl.h>
#include <malloc.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <charconv>
#include <csignal>
#include <cstdio>

#include "engine/Log.h"
#include "engine/ServiceManager.h"
#include "services/Accounts.h"
#include "services/Certificate.h"
#include "services/Host.h"
#include "services/Matchmaking.h"
#include "services/Moderation.h"
#include "services/Removed.h"
#include "services/Users.h"
#include "services/VoiceRelay.h"

namespace Drovix::Services {
namespace {

using std::filesystem::path;

constexpr const char* USAGE = R"(marrowvale-services [OPTIONS]                    serves the game until Ctrl+C
marrowvale-services [OPTIONS] grant EMAIL LEVEL  gives an account a level: User, Mod, Privileged, Admin ...
marrowvale-services [OPTIONS] levels             lists who has a higher level than User
marrowvale-services [OPTIONS] ban EMAIL          bans a player, also one who has left
marrowvale-services [OPTIONS] bans               lists who is banned, and why
marrowvale-services [OPTIONS] unban EMAIL        lifts a ban. Game servers that run hear of it at once
marrowvale-services [OPTIONS] mute EMAIL         mutes a player, also one who has left
marrowvale-services [OPTIONS] mutes              lists whom moderators have muted
marrowvale-services [OPTIONS] unmute EMAIL       lifts a mute. Game servers that run hear of it at once
marrowvale-services [OPTIONS] renames            lists the names that moderators have removed
marrowvale-services [OPTIONS] unrename EMAIL     gives a player the old name again
marrowvale-services [OPTIONS] reports            lists what players have reported
marrowvale-services [OPTIONS] delete EMAIL       deletes an account for good
marrowvale-services [OPTIONS] player NAME        makes a player whose credential is NAME.env in the data folder
marrowvale-services [OPTIONS] end-matches        before they serve: forgets the sessions, the waiting line, and
                                                 players who left more than an hour ago

  --data=FOLDER       of the database and the credentials (~/.local/share/marrowvale/services)
  --content=FOLDER    of the game's content, whose services/ is the catalogue
  --listen=HOST:PORT  once or more (127.0.0.1:50051 and :50052); beyond loopback only with TLS.
                      Voices take the UDP port of the first
  --certificate=FILE  and --key=FILE, both PEM: speak TLS. New files count at once
  --hub=HOST:PORT     where clients find the hub, instead of what the catalogue says
)";

struct CommandLine {
    std::vector<std::string> Words;
    path Data, Content, Certificate, Key;
    std::string Hub;
    HostOptions Host;
};

path DefaultData() {
    constexpr const char* OURS = "marrowvale/services";
    if (const char* folder = std::getenv("XDG_DATA_HOME"); folder && *folder == '/') return path(folder) / OURS;
    if (const char* home = std::getenv("HOME"); home && *home) return path(home) / ".local/share" / OURS;
    throw std::runtime_error("There is no home folder: give --data");
}

path DefaultContent() {
    if (const char* named = std::getenv("DROVIX_CONTENT"); named && *named) return named;
    for (path above = std::filesystem::read_symlink("/proc/self/exe"); above.has_relative_path();) {
        above = above.parent_path();
        if (exists(above / "content/services")) return above / "content";
    }
    return "content";
}

std::pair<std::string, uint16_t> HostAndPort(const std::string& p_option, const std::string& p_value) {
    const size_t colon = p_value.rfind(':');
    const char* end = p_value.data() + p_value.size();
    uint16_t port = 0;
    const auto read = std::from_chars(p_value.data() + (colon + 1), end, port);
    if (colon == std::string::npos || read.ec != std::errc() || read.ptr != end)
        throw std::runtime_error(p_option + p_value + " is no HOST:PORT");
    return {p_value.substr(0, colon), port};
}

/// Returns nothing when the command line cannot be understood.
std::optional<CommandLine> Parse(const std::vector<std::string>& p_arguments) {
    CommandLine line;
    const std::map<std::string, std::function<void(const std::string&)>> options = {
        {"--data=", [&](const std::string& p_value) { line.Data = p_value; }},
        {"--content=", [&](const std::string& p_value) { line.Content = p_value; }},
        {"--listen=",
         [&](const std::string& p_value) {
             HostAndPort("--listen=", p_value);  // gRPC would take 443 for a missing port, and 34463 for 99999
             line.Host.Addresses.push_back(p_value);
         }},
        {"--certificate=", [&](const std::string& p_value) { line.Certificate = p_value; }},
        {"--key=", [&](const std::string& p_value) { line.Key = p_value; }},
        {"--hub=", [&](const std::string& p_value) { line.Hub = p_value; }},
    };
    for (const std::string& argument : p_arguments) {
        const size_t value = argument.find('=') + 1;
        if (const auto option = options.find(argument.substr(0, value)); option != options.end()) {
            option->second(argument.substr(value));
        } else if (argument.starts_with("-")) {
            return std::nullopt;
        } else {
            line.Words.push_back(argument);
        }
    }
    if (line.Data.empty()) line.Data = DefaultData();
    if (line.Content.empty()) line.Content = DefaultContent();
    if (line.Host.Addresses.empty()) line.Host.Addresses = {"127.0.0.1:50051", "127.0.0.1:50052"};
    return line;
}

Settings SettingsOf(const CommandLine& p_line) {
    Settings settings{.Folder = p_line.Data, .Catalogue = ReadCatalogue(p_line.Content / "services")};
    if (p_line.Hub.empty() || settings.Catalogue.World.Servers.empty()) return settings;
    GameServer& hub = settings.Catalogue.World.Servers.front();
    std::tie(hub.Address, hub.Port) = HostAndPort("--hub=", p_line.Hub);
    return settings;
}

/// Two services with the same data would end each other's matches, and a newer version would change the tables of an
/// older one. The system releases the lock when the process ends.
void ClaimData(const path& p_folder) {
    std::error_code error;
    create_directories(p_folder.parent_path(), error);
    mkdir(p_folder.c_str(), S_IRWXU);
    const int folder = open(p_folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0 && flock(folder, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK)
        throw std::runtime_error("A world already runs with the data in " + p_folder.string() +
                                 ". Play there as its players do, or end it first");
}

/// Starts the voice service on the UDP port with the same number as the first address. If that fails, the game works
/// without voices.
std::unique_ptr<VoiceHost> StartVoice(const CommandLine& p_line, int p_port) {
    const std::string& address = p_line.Host.Addresses.front();
    try {
        return std::make_unique<VoiceHost>(address.substr(0, address.rfind(':') + 1) + std::to_string(p_port),
                                           VoiceKey(p_line.Data));
    } catch (const std::runtime_error& error) {
        Engine::WriteLog(Engine::ELogLevel::Error, std::string("No voice chat: ") + error.what());
        return nullptr;
    }
}

/// Each player has two connections, and each connection takes a file. With the usual limit of 1,024 files, half of a
/// thousand players could not connect.
void AllowManyConnections() {
    rlimit files{};
    if (getrlimit(RLIMIT_NOFILE, &files) != 0) return;
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
}

/// Tells systemd that calls are still carried out. If one never ends, this doesn't either, and systemd starts the
/// services again.
void GiveLifeSign(Store& p_store) {
    try {
        const Call call(p_store);
    } catch (const std::runtime_error&) {
        // Another process uses the database. A new start wouldn't change that.
    }
    Engine::GiveLifeSign();
}

/// For `tools/hosting/state`. On a full disk the services go on, but nobody can sign in, buy or get anything.
std::string StateOf(const CommandLine& p_line, int p_port) {
    constexpr uintmax_t LEAST_BYTES = 1 << 20;
    std::error_code error;
    const bool isFull = std::filesystem::space(p_line.Data, error).available < LEAST_BYTES;
    return isFull ? "THE DISK IS FULL, so nobody can sign in" : "Listening on port " + std::to_string(p_port);
}

void ServeUntilSignal(CommandLine p_line) {
    AllowManyConnections();
    LimitLogOfLibraries();
    // This happens before the first thread starts, so that no other thread gets the signal.
    sigset_t signals;
    sigemptyset(&signals);
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) sigaddset(&signals, signal);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    // A program that reads the log through a pipe may end first, and that must not end this process.
    std::signal(SIGPIPE, SIG_IGN);

    ClaimData(p_line.Data);
    Store store(SettingsOf(p_line));
    ServerAccount(store);
    for (const std::string& line : ListRemoved(store)) Engine::WriteLog(Engine::ELogLevel::Warning, line);
    std::optional<CertificateCopy> certificate;
    if (!p_line.Certificate.empty() || !p_line.Key.empty()) {
        p_line.Host.Certificate = p_line.Data / "tls.pem";
        certificate.emplace(p_line.Certificate, p_line.Key, p_line.Host.Certificate);
    }
    const Host host(store, p_line.Host);
    const std::unique_ptr<VoiceHost> voice = StartVoice(p_line, host.Port());
    // ./play waits for this line.
    Engine::WriteLog(Engine::ELogLevel::Information,
                     "Listening on port " + std::to_string(host.Port()) + ", data in " + p_line.Data.string());
    Engine::TellServiceManager("READY=1");
    const timespec pause{5, 0};
    do {
        GiveLifeSign(store);
        std::string state = StateOf(p_line, host.Port());
        const std::string problem = certificate ? certificate->Renew(std::time(nullptr)) : "";
        if (!problem.empty()) state += ". " + problem;
        Engine::TellServiceManager("STATUS=" + state);
        malloc_trim(0);  // after a flood, the C library would keep all the memory for a next one
    } while (sigtimedwait(&signals, nullptr, &pause) < 0);
    Engine::WriteLog(Engine::ELogLevel::Information, "Stopping");
}

/// Opens the store for a command that may run beside the services. After an update, those may still be old, and old
/// ones can't use upgraded tables.
Store OpenBesideServices(const CommandLine& p_line) {
    Settings settings = SettingsOf(p_line);
    settings.UpgradesDatabase = false;
    return Store(std::move(settings));
}

/// Opens the store for a command about known players. In a new folder it would find nobody, as if all were well.
Store OpenKnown(const CommandLine& p_line) {
    if (!exists(p_line.Data / "services.db"))
        throw std::runtime_error("No services have run with the folder " + p_line.Data.string() +
                                 ": name theirs with --data=FOLDER, or run this as their user");
    return OpenBesideServices(p_line);
}

/// A command that only reads.
struct Listing {
    std::string Name;
    std::vector<std::string> (*Read)(Store&);
    const char* IfEmpty;
};
const Listing LISTINGS[] = {
    {"levels", ListLevels, "Nobody has a higher level than User"},
    {"bans", [](Store& p_store) { return ListPenalties(p_store, BANNED); }, "Nobody is banned"},
    {"mutes", [](Store& p_store) { return ListPenalties(p_store, MUTED); }, "Nobody is muted"},
    {"renames", ListRemovedNames, "No moderator has removed a name"},
    {"reports", ListReports, "Nobody has reported anybody"},
};

/// A command about the user with that address.
struct Remedy {
    std::string Name;
    void (*Run)(Store&, const std::string& p_email);
    const char* Result;
};
const Remedy REMEDIES[] = {
    {"ban", [](Store& p_store, const std::string& p_email) { Penalize(p_store, BANNED, p_email); }, "may not play"},
    {"mute", [](Store& p_store, const std::string& p_email) { Penalize(p_store, MUTED, p_email); }, "may not speak"},
    {"unban", [](Store& p_store, const std::string& p_email) { LiftPenalty(p_store, BANNED, p_email); },
     "may play again"},
    {"unmute", [](Store& p_store, const std::string& p_email) { LiftPenalty(p_store, MUTED, p_email); },
     "may speak again"},
    {"unrename", RestoreName, "has the old name again"},
    {"delete", DeleteAccount, "is deleted, with all cards, clothes and money"},
};

/// Runs a command. False when there is no such command.
bool Run(const CommandLine& p_line) {
    const std::vector<std::string>& words = p_line.Words;
    for (const Listing& list : LISTINGS) {
        if (words.size() != 1 || words[0] != list.Name) continue;
        Store store = OpenKnown(p_line);
        const std::vector<std::string> lines = list.Read(store);
        for (const std::string& line : lines) std::puts(line.c_str());
        if (lines.empty()) std::puts(list.IfEmpty);
        return true;
    }
    for (const Remedy& remedy : REMEDIES) {
        if (words.size() != 2 || words[0] != remedy.Name) continue;
        Store store = OpenKnown(p_line);
        remedy.Run(store, words[1]);
        std::printf("%s %s\n", words[1].c_str(), remedy.Result);
        return true;
    }
    if (words.empty()) {
        ServeUntilSignal(p_line);
    } else if (words.size() == 3 && words[0] == "grant") {
        Store store = OpenKnown(p_line);
        Grant(store, words[1], words[2]);
        std::printf("%s has the level %s. Its buttons are there after the next start of the game\n", words[1].c_str(),
                    words[2].c_str());
    } else if (words.size() == 2 && words[0] == "player") {
        Store store = OpenBesideServices(p_line);
        std::puts(PlayerAccount(store, words[1]).Email.c_str());
    } else if (words.size() == 1 && words[0] == "end-matches") {
        ClaimData(p_line.Data);
        Store store(SettingsOf(p_line));
        ForgetMatches(store);
    } else {
        return false;
    }
    return true;
}

}
}

int main(int p_count, char** p_arguments) {
    using namespace Drovix::Services;
    if (p_count == 2 && p_arguments[1] == std::string_view("--help")) {
        std::fputs(USAGE, stdout);
        return 0;
    }
    try {
        const std::optional<CommandLine> line = Parse({p_arguments + 1, p_arguments + p_count});
        if (line && Run(*line)) return 0;
        std::fputs(USAGE, stderr);
        return 2;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "marrowvale-services: %s\n", error.what());
        return 1;
    }
}
