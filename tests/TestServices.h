// The game's services in the process of a test: real gRPC on a free port, a real database in a temporary folder.
//
//     TestServices services;                            // the catalogue of content/services
//     services.Address();                               // for DROVIX_BACKEND
//     services.Server();  services.Player("Ann");       // .Email and .Password
//     services.Fail("user.v1.Users/GetMany", EStatus::Unavailable, 1);
//
// Methods are chosen by the start of their name: "world.v1.Sessions/", or "" for all. The newest rule that fits holds.
#pragma once
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <climits>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "services/Accounts.h"
#include "services/Host.h"
#include "tests/support/TestFolder.h"

namespace Drovix {

class TestServices {
public:
    using EStatus = Services::EStatus;

    /// p_edit may change the catalogue: where the world's servers are, which cards there are.
    explicit TestServices(const std::function<void(Services::Catalogue&)>& p_edit = {}) {
        m_settings = {.Folder = m_folder,
                      .Catalogue = Services::ReadCatalogue("content/services"),
                      .Clock = [this] { return std::chrono::system_clock::now() + m_skipped.load(); },
                      .HashesCheaply = true};
        if (p_edit) p_edit(m_settings.Catalogue);
        ReservePort();
        Start();
        m_server = Services::ServerAccount(*m_store);
    }

    ~TestServices() {
        Stop();
        close(m_reservation);
    }

    int Port() const { return m_port; }
    std::string Address() const { return "127.0.0.1:" + std::to_string(m_port); }
    const std::filesystem::path& Folder() const { return m_folder; }

    const Services::Credential& Server() const { return m_server; }
    /// An account with that name and a faction, made when first asked for. Factions take turns: fixers, occult ...
    Services::Credential Player(const std::string& p_name) {
        const Services::Credential credential = Services::PlayerAccount(Store(), p_name);
        if (m_players.insert(p_name).second) {
            const std::vector<std::string>& factions = Catalogue().World.Factions;
            Services::Call call(Store());
            call.Db.Run("UPDATE users SET faction = ? WHERE login = ?",
                        {factions[(m_players.size() - 1) % factions.size()], credential.Email});
            call.Commit();
        }
        return credential;
    }
    void Grant(const std::string& p_email, const std::string& p_level) { Services::Grant(Store(), p_email, p_level); }
    std::string UserId(const std::string& p_email) {
        return Services::Call(Store()).Db.First("SELECT id FROM users WHERE login = ?", {p_email}).value().Text();
    }
    /// Use it to read or change the tables, through a Services::Call, but not while the services are stopped.
    Services::Store& Store() { return m_store.value(); }

    /// A change of the catalogue counts from the next Start on.
    Services::Catalogue& Catalogue() { return m_settings.Catalogue; }

    /// Ends the services: streams break and connections are refused. Start brings them back on the same port with the
    /// same data.
    void Stop() {
        m_host.reset();
        m_held.clear();
        m_store.reset();
    }
    void Start() {
        m_store.emplace(m_settings);
        // No call ends by itself, however slow the machine is.
        m_host.emplace(*m_store, Services::HostOptions{.Addresses = {Address()},
                                                       .Gate = std::bind_front(&TestServices::Meet, this),
                                                       .LongestRequest = std::chrono::hours(1),
                                                       .PlaceOf = [this](const std::string&) {
                                                           const std::lock_guard lock(m_mutex);
                                                           ++m_begun;
                                                           return m_place;
                                                       }});
    }

    /// The next so many calls end with that status and are not carried out.
    void Fail(const std::string& p_methods, EStatus p_status = EStatus::Unavailable, int p_times = INT_MAX) {
        Add({.Methods = p_methods, .Status = p_status, .Times = p_times});
    }
    void Slow(const std::string& p_methods, std::chrono::milliseconds p_delay) {
        Add({.Methods = p_methods, .Delay = p_delay});
    }
    /// Makes calls wait until Heal. A call is not carried out if its caller has given up by then.
    void Hold(const std::string& p_methods) { Add({.Methods = p_methods, .IsHeld = true}); }
    /// Forgets all rules.
    void Heal() {
        const std::lock_guard lock(m_mutex);
        m_rules.clear();
        for (const Services::Proceed& proceed : std::exchange(m_held, {})) proceed({}, EStatus::Ok);
    }

    /// From now on, calls seem to come from that address. Empty: from this machine.
    void ComeFrom(const std::string& p_address) {
        const std::lock_guard lock(m_mutex);
        m_place = p_address;
    }

    /// How many calls have begun, also those whose request isn't here yet. Their place can't change any more.
    int CallsBegun() const {
        const std::lock_guard lock(m_mutex);
        return m_begun;
    }
    /// How many calls have arrived, also those that failed.
    int CallsTo(const std::string& p_methods) const {
        const std::lock_guard lock(m_mutex);
        const auto fits = [&](const std::string& p_method) { return p_method.starts_with(p_methods); };
        return static_cast<int>(std::ranges::count_if(m_calls, fits));
    }
    std::vector<std::string> Calls() const {
        const std::lock_guard lock(m_mutex);
        return m_calls;
    }

    /// Puts the services' clock forward. Tokens last an hour.
    void Skip(std::chrono::seconds p_time) {
        m_skipped = m_skipped.load() + p_time;
        if (m_host) m_host->Advance();
    }
    /// The services' day won't end during a test of the shop. Call it before the player signs in.
    void AvoidMidnight() {
        using namespace std::chrono;
        const auto left = hours(24) - floor<seconds>(m_settings.Clock().time_since_epoch()) % hours(24);
        if (left <= minutes(30)) Skip(left);
    }

private:
    struct Rule {
        std::string Methods;
        EStatus Status = EStatus::Ok;
        std::chrono::milliseconds Delay{0};
        bool IsHeld = false;
        int Times = INT_MAX;
    };

    void Add(Rule p_rule) {
        const std::lock_guard lock(m_mutex);
        m_rules.insert(m_rules.begin(), std::move(p_rule));
    }

    void Meet(std::string_view p_method, Services::Proceed p_proceed) {
        const std::lock_guard lock(m_mutex);
        m_calls.emplace_back(p_method);
        for (Rule& rule : m_rules) {
            if (rule.Times == 0 || !p_method.starts_with(rule.Methods)) continue;
            --rule.Times;
            return rule.IsHeld ? m_held.push_back(std::move(p_proceed)) : p_proceed(rule.Delay, rule.Status);
        }
        p_proceed({}, EStatus::Ok);
    }

    /// Binds a socket that doesn't listen, so that the port stays ours while the services are stopped.
    void ReservePort() {
        m_reservation = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
        socklen_t size = sizeof address;
        const int yes = 1;
        if (bind(m_reservation, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
            getsockname(m_reservation, reinterpret_cast<sockaddr*>(&address), &size) != 0 ||
            setsockopt(m_reservation, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes) != 0)
            throw std::runtime_error("no free port");
        m_port = ntohs(address.sin_port);
    }

    const TestFolder m_folder;
    Services::Settings m_settings;
    Services::Credential m_server;
    std::set<std::string> m_players;  ///< by name
    int m_reservation = -1;
    int m_port = 0;
    std::atomic<std::chrono::seconds> m_skipped{};
    mutable std::mutex m_mutex;
    std::vector<Rule> m_rules;
    std::vector<std::string> m_calls;
    std::string m_place;
    int m_begun = 0;
    std::vector<Services::Proceed> m_held;
    std::optional<Services::Store> m_store;
    std::optional<Services::Host> m_host;
};

}
