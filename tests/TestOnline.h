// Matches with the real services behind them.
//
//     TestOnline online;                            // services, and a server that has signed in
//     Contexts& ann = online.AddPlayer("Ann");      // a client that has signed in
//     WAIT(online, online.Match().Connection()->Has<UniqueUserRef>());
//
// Calls take real time and ticks don't, so tests wait for what they expect and never count ticks until an answer.
#pragma once
#include <list>
#include <thread>

#include "backend/auth/AuthService.h"
#include "backend/calls/Call.h"
#include "backend/calls/Endpoints.h"
#include "core/device/DeviceFile.h"
#include "data/world/Users.h"
#include "engine/ui/Gui.h"
#include "gameplay/world/sharing/WorldClock.h"
#include "net/sessions/NetworkSetup.h"
#include "tests/TestMatch.h"
#include "tests/TestServices.h"
#include "tests/support/Patience.h"

#define WAIT(ONLINE, ...)                                             \
    ASSERT_TRUE((ONLINE).Wait([&]() -> bool { return __VA_ARGS__; })) \
        << (ONLINE).EndOfLog() << Drovix::TextsOnScreen()

namespace Drovix {

/// For the message of a failed wait: it tells which of several conditions about the screen did not hold.
inline std::string TextsOnScreen() {
    std::string all = "On the screen:";
    for (const Engine::VisibleText& text : Engine::VisibleTexts()) all += " \"" + text.Text + "\"";
    return all + "\n";
}

class TestOnline {
public:
    /// The world has the hub "main", which leads, and "second".
    explicit TestOnline(std::vector<AnyComponent> p_configs = TestMatch::ConfigsOfGame())
        : m_configs(std::move(p_configs)) {
        AddServer("main");
        EXPECT_TRUE(Wait([this] { return Server().dBIO.HasUnique<DB::AuthToken>(); }));
    }

    /// The game's configurations, one of them changed.
    template <class T>
    static std::vector<AnyComponent> ConfigsWith(const std::function<void(T&)>& p_edit,
                                                 std::vector<AnyComponent> p_configs = TestMatch::ConfigsOfGame()) {
        for (AnyComponent& config : p_configs) {
            if (!config.Is<T>()) continue;
            T changed = config.As<T>();
            p_edit(changed);
            config = MakeComponent<T>(std::move(changed));
        }
        return p_configs;
    }

    /// The match of a server. The servers that still run are numbered in the order in which they were added.
    TestMatch& Match(int p_server = 0) { return *std::next(m_servers.begin(), p_server)->Match; }
    Contexts& Server(int p_server = 0) { return Match(p_server).Server(); }

    /// The leader keeps its world in the test's option `backup`, if there is one.
    Contexts& AddServer(const std::string& p_name) {
        RunningServer& server = m_servers.emplace_back();
        server.Options = {.Email = Services.Server().Email,
                          .Password = Services.Server().Password,
                          .ServerName = p_name,
                          .WorldLeader = "main"};
        if (p_name == "main") {
            server.Options.BackupPath = CLIOptions::BackupPath();
            server.Options.OnlineBackup = CLIOptions::OnlineBackup();
        }
        const Replaced options(CLIOptions::Current, server.Options);
        return server.Match.emplace(std::vector{ETarget::Server}, m_configs).Server();
    }
    void StopServer(int p_server) { m_servers.erase(std::next(m_servers.begin(), p_server)); }

    /// A client of the first server, which does not sign in by itself. It connects at once, or when it is ready, as in
    /// the game.
    Contexts& AddClient(bool p_waitsUntilReady = false) {
        // A client's routines also run in the frames of the other servers, and would find those servers' account in the
        // options.
        for (RunningServer& server : m_servers) {
            if (!server.Options.Email) continue;
            EXPECT_TRUE(Wait([&] { return server.Match->Server().dBIO.HasUnique<DB::AuthToken>(); }));
            server.Options.Email.reset();
        }
        // In one process with its server, a client can only jump to the server's clock, and it doesn't jump for a few
        // ticks.
        RunTicks(10);
        Contexts& client = Match().Add(ETarget::Client);
        client.State<Networking::NetworkSetup>().WaitsUntilReady = p_waitsUntilReady;
        RunTicks(3);
        return client;
    }
    Contexts& AddPlayer(const std::string& p_name) {
        Contexts& client = AddClient();
        const auto [email, password] = Services.Player(p_name);
        EXPECT_FALSE(Ended(client.State<DB::Auth::AuthService>().SignInWithPassword(email, password)).HasFailed());
        return client;
    }
    std::string IdOf(const std::string& p_name) { return Services.UserId(Services.Player(p_name).Email); }

    void RunTicks(int p_ticks) {
        for (; p_ticks > 0; --p_ticks, ++m_ticks) {
            for (RunningServer& server : m_servers) {
                const Replaced options(CLIOptions::Current, server.Options);
                server.Match->RunTicks(1);
            }
            std::this_thread::sleep_for(std::chrono::microseconds(500));
        }
    }
    [[nodiscard]] bool Wait(const std::function<bool()>& p_isSo) {
        return StepUntil(p_isSo, [this] { RunTicks(1); });
    }
    template <class T>
    AsyncOperation<T> Ended(AsyncOperation<T> p_operation) {
        if (!Wait([&] { return p_operation.IsDone(); })) throw std::runtime_error("it never ended");
        return p_operation;
    }

    std::string EndOfLog() {
        const std::vector<Engine::LogLine> lines = Match().Log.Lines();
        std::string text;
        for (size_t i = lines.size() - std::min<size_t>(lines.size(), 15); i < lines.size(); ++i)
            text += lines[i].Text + "\n";
        return text;
    }

    /// The first value of the first row in the services' tables; empty without one.
    std::string Stored(Services::Database::Sql p_query) {
        auto row = Services::Call(Services.Store()).Db.First(p_query, {});
        return row ? row->Text() : "";
    }

    TestServices Services{[](auto& p_catalogue) {
        p_catalogue.World.Servers.push_back({"second", "127.0.0.1", 1});
        // A card and a hat that the game doesn't know. The card has no rarity, so it is in no booster and on no shelf.
        p_catalogue.Cards.push_back({.Id = "TestCard", .Rarity = Drovix::Services::ERarity::None});
        p_catalogue.AvatarItems.push_back({.Id = "TestHat"});
    }};

private:
    struct RunningServer {
        StartOptions Options;
        std::optional<TestMatch> Match;
    };

    const Replaced m_device{DeviceFolders::Current, DeviceFolders::Below(Services.Folder())};
    const Replaced m_backend{DB::BackendOfProcess, DB::BackendAddress::Of(Services.Address())};
    const Replaced m_clock{Worlds::ClockAPI::GetTimestamp, [this] { return 1'800'000'000 + m_ticks / 30; }};
    const std::vector<AnyComponent> m_configs;
    int64_t m_ticks = 0;
    std::list<RunningServer> m_servers;
};

}
