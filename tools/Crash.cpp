// crash: how the game gets over the sudden end of its processes. Test bots play, half of them through a relay, while
// services, server and relay are killed at random moments and started again. Each time everybody must play again within
// 15 seconds, and what was paid meanwhile must be there in the end, once. With --split there is no relay, and matches
// have a server of their own. The last line is JSON.
#include <unistd.h>

#include <cstdio>
#include <deque>
#include <fstream>
#include <nlohmann/json.hpp>

#include "app/Program.h"
#include "backend/api/Meta.h"
#include "backend/calls/Call.h"
#include "core/base/ContentFolder.h"
#include "core/base/Format.h"
#include "core/math/Numbers.h"
#include "core/math/Random.h"
#include "engine/Clock.h"
#include "engine/Log.h"
#include "engine/Loop.h"
#include "services/Accounts.h"
#include "tools/crowd/GameProcess.h"

namespace Drovix::Crowd {
namespace {

using Engine::SecondsSinceStart;
namespace fs = std::filesystem;
using Settings = std::vector<std::string>;  // of a process

constexpr const char* USAGE = "crash --kills N [--players N] [--split]\n";
constexpr double PATIENCE_SECONDS = 15;

struct Options {
    int Kills = 0;
    int Players = 4;
    bool IsSplit = false;
};

std::optional<Options> Parse(const std::vector<std::string_view>& p_words) {
    Options options;
    for (auto word = p_words.begin(); word != p_words.end();) {
        const std::string_view name = *word++;
        if (name == "--split") {
            options.IsSplit = true;
            continue;
        }
        if ((name != "--kills" && name != "--players") || word == p_words.end()) return std::nullopt;
        (name == "--kills" ? options.Kills : options.Players) = ParseNumber<int>(*word++).value_or(0);
    }
    if (options.Kills < 1 || options.Players < 1 || options.Players > 100) return std::nullopt;
    return options;
}

/// Pays one coin after the other, and counts those that the services have confirmed.
class Ledger {
public:
    Ledger(DB::CallOptions p_options, std::string p_user)
        : m_options(std::move(p_options)), m_user(std::move(p_user)), m_paying(Engine::StartRoutine(Pay())) {}

    void Close() { m_isOpen = false; }
    /// The last payment has been answered.
    bool IsSettled() const { return !m_paying.IsRunning(); }

    int Confirmed = 0;
    std::string Fault;

private:
    Engine::Routine Pay() {
        while (m_isOpen && Fault.empty()) {
            const auto paid = DB::Call(m_options, Api::Bank::AddMoney, {{{m_user, 1}}});
            co_await paid;
            if (!paid.HasFailed())
                ++Confirmed;
            else if (!DB::WasNotCarriedOut(DB::StatusOf(paid)))
                Fault = paid.ErrorMessage();
        }
    }

    const DB::CallOptions m_options;
    const std::string m_user;
    bool m_isOpen = true;
    Engine::RunningRoutine m_paying;
};

class Run {
public:
    Run(const Options& p_options, fs::path p_folder) : m_options(p_options), m_folder(std::move(p_folder)) {
        for (const char* name :
             m_options.IsSplit ? std::vector{"town-hq-1", "vale-exploration-1"} : std::vector{"main"})
            m_servers.push_back({name});
        m_victims.push_back({"services", [this] { StartServices(); }, [this] { m_services->Kill(); }});
        for (Server& server : m_servers)
            m_victims.push_back(
                {server.Name, [this, &server] { StartServer(server); }, [&server] { server.Process->Kill(); }});
        if (!m_options.IsSplit) m_victims.push_back({"relay", [this] { StartRelay(); }, [this] { m_relay->Kill(); }});

        Services::Store store(
            {.Folder = m_folder / "services", .Catalogue = Services::ReadCatalogue(ContentFolder() / "services")});
        m_account = Services::ServerAccount(store);
        const std::string email = Services::PlayerAccount(store, "Payee").Email;
        m_payee = Services::Call(store).Db.First("SELECT id FROM users WHERE login = ?", {email}).value().Text();
        WriteCatalogue();
    }

    /// The last line.
    std::string Play() {
        constexpr double PATIENCE_AT_START = 90;
        for (const Victim& victim : m_victims) victim.Start();
        for (int player = 0; player < m_options.Players; ++player) StartPlayer(player);
        AwaitEverybody(PATIENCE_AT_START);

        const DB::CallOptions asServer{m_channel, Ended(SignIn(), PATIENCE_SECONDS).AuthorizationToken};
        Ledger ledger(asServer, m_payee);
        double slowest = 0;
        std::vector<const Victim*> next;
        for (int kill = 0; kill < m_options.Kills; ++kill) {
            constexpr float LONGEST_CALM = 3, LONGEST_ABSENCE = 2;
            RunFor(Random::Float(0, LONGEST_CALM));
            if (next.empty()) {
                for (const Victim& one : m_victims) next.push_back(&one);
                ListUtil::Shuffle(next);
            }
            const Victim& victim = *next.back();
            next.pop_back();
            victim.Kill();
            RunFor(Random::Float(0, LONGEST_ABSENCE));
            victim.Start();
            const double seconds = AwaitEverybody(PATIENCE_SECONDS);
            std::printf("%s: all play after %.1f s\n", victim.Name.c_str(), seconds);
            slowest = std::max(slowest, seconds);
        }

        ledger.Close();
        RunUntil([&] { return ledger.IsSettled(); }, PATIENCE_SECONDS, "The last payment was never answered");
        if (!ledger.Fault.empty()) throw std::runtime_error("A payment is uncertain: " + ledger.Fault);
        const auto stored = Ended(DB::Call(asServer, Api::Bank::GetMany, {{m_payee}}), PATIENCE_SECONDS).UserMoney;
        if (stored.at(m_payee) != static_cast<uint64_t>(ledger.Confirmed))
            throw std::runtime_error(Format("%d coins were confirmed, and %llu are there", ledger.Confirmed,
                                            static_cast<unsigned long long>(stored.at(m_payee))));
        return Format(R"({"kills":%d,"slowest_return_s":%.1f,"payments":%d})", m_options.Kills, slowest,
                      ledger.Confirmed);
    }

private:
    struct Victim {
        std::string Name;
        std::function<void()> Start, Kill;
    };
    struct Server {
        std::string Name;
        uint16_t Port = FreePort(SOCK_DGRAM);
        std::optional<GameProcess> Process{};
    };

    static uint16_t FreePort(int p_type) {
        const Networking::Socket held = Networking::OpenSocket(p_type);
        Networking::Bind(held, Networking::MakeEndpoint(Networking::LOOPBACK, 0));
        return Networking::PortOf(held.LocalEndpoint());
    }

    fs::path NextLog(const std::string& p_name) { return m_folder / Format("%s.%d.log", p_name.c_str(), ++m_lives); }

    /// The game's, with these servers.
    void WriteCatalogue() const {
        fs::create_directories(m_folder / "content");
        fs::copy(ContentFolder() / "services", m_folder / "content/services");
        const fs::path file = m_folder / "content/services/World.json";
        nlohmann::json world = nlohmann::json::parse(std::ifstream(file));
        world["Servers"].clear();
        for (const Server& server : m_servers)
            world["Servers"].push_back({{"Name", server.Name},
                                        {"Address", "127.0.0.1"},
                                        {"Port", server.Port},
                                        {"HostsSessions", &server == &m_servers.back()}});
        std::ofstream(file) << world;
    }

    void StartServices() {
        const fs::path program = fs::read_symlink("/proc/self/exe").replace_filename("marrowvale-services");
        m_services.emplace(
            Settings{"setpriv", "--pdeathsig", "TERM", program, "--data=" + (m_folder / "services").string(),
                     "--content=" + (m_folder / "content").string(), Format("--listen=127.0.0.1:%d", m_servicesPort)},
            Settings{}, NextLog("services"));
    }

    void StartGame(std::optional<GameProcess>& p_process, const std::string& p_name, Settings p_settings) {
        p_settings.insert(p_settings.end(), {Format("DROVIX_BACKEND=127.0.0.1:%d", m_servicesPort),
                                             "DROVIX_ADMIN_PORT=0", "XDG_DATA_HOME=" + (m_folder / p_name).string()});
        p_process.emplace(std::move(p_settings), NextLog(p_name));
    }
    void StartServer(Server& p_server) {
        StartGame(p_server.Process, p_server.Name,
                  {"DROVIX_MODE=server", "DROVIX_SERVERNAME=" + p_server.Name, "DROVIX_LEADER=" + m_servers[0].Name,
                   "DROVIX_BACKUP=none", "DROVIX_MAX_PLAYER_BOTS=0", Format("DROVIX_PORT=%d", p_server.Port),
                   "DROVIX_EMAIL=" + m_account.Email, "DROVIX_PASSWORD=" + m_account.Password});
    }
    void StartRelay() {
        StartGame(m_relay, "relay",
                  {"DROVIX_MODE=relay", "DROVIX_ADDRESS=127.0.0.1", Format("DROVIX_PORT=%d", m_servers[0].Port),
                   Format("DROVIX_PORT_RELAY=%d", m_relayPort)});
    }
    void StartPlayer(int p_number) {
        Settings settings{"DROVIX_MODE=client", "DROVIX_BOT=1", "DROVIX_PASSWORD=secret"};
        if (!m_options.IsSplit && p_number % 2 == 1)
            settings.insert(settings.end(), {"DROVIX_ADDRESS=127.0.0.1", Format("DROVIX_PORT=%d", m_relayPort)});
        StartGame(m_players.emplace_back(), Format("player%d", p_number), std::move(settings));
    }

    AsyncOperation<Api::AuthResponse> SignIn() const {
        return DB::Call(DB::CallOptions{m_channel, ""}, Api::LoginPasswordConnection::Signin,
                        {m_account.Email, m_account.Password});
    }

    /// Says how long it took, also until somebody new could sign in.
    double AwaitEverybody(double p_patience) {
        // A client notices after a second that nothing comes any more.
        constexpr double STEADY_SECONDS = 2;
        const double start = SecondsSinceStart();
        // What they have said before counts no more.
        for (auto& player : m_players) player->TakeReports();
        std::vector<bool> plays(m_players.size());
        double since = start;
        auto signIn = SignIn();
        const auto playSteadily = [&] {
            for (size_t player = 0; player < m_players.size(); ++player)
                for (const TickReport& report : m_players[player]->TakeReports()) plays[player] = report.PlayersIn > 0;
            if (signIn.HasFailed()) signIn = SignIn();
            if (!signIn.IsDone() || std::ranges::count(plays, false) > 0) since = SecondsSinceStart();
            return SecondsSinceStart() - since > STEADY_SECONDS;
        };
        RunUntil(playSteadily, p_patience + STEADY_SECONDS, "Somebody cannot play or sign in again");
        return since - start;
    }

    static void RunFor(double p_seconds) {
        const double end = SecondsSinceStart() + p_seconds;
        do {
            static double s_last = SecondsSinceStart();
            Engine::RunFrame(SecondsSinceStart() - std::exchange(s_last, SecondsSinceStart()));
            Engine::SleepFor(std::chrono::milliseconds(2));
        } while (SecondsSinceStart() < end);
    }
    static void RunUntil(const std::function<bool()>& p_isSo, double p_patience, const char* p_otherwise) {
        for (const double end = SecondsSinceStart() + p_patience; !p_isSo(); RunFor(0))
            if (SecondsSinceStart() > end) throw std::runtime_error(p_otherwise);
    }
    template <class T>
    static T Ended(const AsyncOperation<T>& p_call, double p_patience) {
        RunUntil([&] { return p_call.IsDone(); }, p_patience, "The services do not answer");
        if (p_call.HasFailed()) throw std::runtime_error(p_call.ErrorMessage());
        return p_call.Result();
    }

    const Options m_options;
    const fs::path m_folder;
    const uint16_t m_servicesPort = FreePort(SOCK_STREAM), m_relayPort = FreePort(SOCK_DGRAM);
    const std::shared_ptr<DB::Connection> m_channel =
        std::make_shared<DB::Connection>(DB::BackendEndpoint{{}, "127.0.0.1", m_servicesPort});
    std::deque<Server> m_servers;  ///< the hub first; the last one hosts the matches
    std::vector<Victim> m_victims;
    Services::Credential m_account;
    std::string m_payee;
    int m_lives = 0;
    std::optional<ChildProcess> m_services;
    std::optional<GameProcess> m_relay;
    std::deque<std::optional<GameProcess>> m_players;
};

int Main(const Options& p_options) {
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const Engine::LogCapture ownLog;
    std::string folder = fs::temp_directory_path() / "marrowvale-crash-XXXXXX";
    if (!mkdtemp(folder.data())) throw std::runtime_error("No temporary folder");
    try {
        const std::string figures = Run(p_options, folder).Play();
        fs::remove_all(folder);
        std::puts(figures.c_str());
        return EXIT_SUCCESS;
    } catch (const std::exception& error) {
        std::printf("%s. The logs are in %s\n", error.what(), folder.c_str());
        return EXIT_FAILURE;
    }
}

}
}

int main(int p_count, char** p_arguments) {
    using namespace Drovix::Crowd;
    if (p_count == 2 && p_arguments[1] == GameProcess::AS_GAME) return GameProcess::RunGame(p_arguments);
    if (const std::optional<Options> options = Parse({p_arguments + 1, p_arguments + p_count})) return Main(*options);
    std::fputs(USAGE, stderr);
    return 2;
}
