/*
 * Plays systemd's side of the notify protocol on a datagram socket and checks what a server tells
 * it. NOTIFY_SOCKET leads the server there, so each test makes the manager before the match.
 * Status lines are kept in their order, while watchdog signs are only counted.
 */
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cstddef>
#include <cstring>

#include "backend/calls/Endpoints.h"
#include "core/components/TimeComponents.h"
#include "tests/TestOnline.h"

namespace Drovix::Debugging {
namespace {

/// Listens as systemd does.
class ServiceManager {
public:
    ServiceManager() {
        sockaddr_un address{AF_UNIX, {}};
        // The name is an abstract one: the first byte of sun_path stays null where the variable
        // has its "@". The size leaves out a closing null, since in such an address each byte up
        // to the size belongs to the name.
        std::strcpy(address.sun_path + 1, m_name.c_str() + 1);
        const auto size = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + m_name.size());
        EXPECT_EQ(bind(m_socket, reinterpret_cast<const sockaddr*>(&address), size), 0);
    }
    ~ServiceManager() { close(m_socket); }

    std::string Newest() { return All().back(); }
    const std::vector<std::string>& All() {
        char news[200];
        for (ssize_t size = 0; (size = recv(m_socket, news, sizeof news, MSG_DONTWAIT)) > 0;)
            if (const std::string text(news, static_cast<size_t>(size)); text == "WATCHDOG=1")
                ++LifeSigns;
            else
                m_all.push_back(text);
        return m_all;
    }

    int LifeSigns = 0;  ///< which All has read

private:
    const std::string m_name = "@marrowvale-test-" + std::to_string(getpid());  // no file: its path could be too long
    const Replaced m_variable{EnvironmentVariable{"NOTIFY_SOCKET"}, m_name};
    const int m_socket = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    // The empty first entry lets Newest answer before any status has come.
    std::vector<std::string> m_all{""};
};

TEST(StateLine, TellsHowAServerIsAndWarnsWhileItIsNotSignedIn) {
    ServiceManager manager;
    TestMatch match;
    match.LogIn(0, "ann");
    match.RunTicks(90);
    EXPECT_EQ(manager.Newest(), "STATUS=players: 1, no match");
    EXPECT_FALSE(match.Log.Contains("isn't signed in"));

    const Replaced backend(DB::BackendOfProcess, DB::BackendAddress::Of("127.0.0.1:1"));
    // The backend is replaced only after the log-in. In these 3900 ticks the log must get exactly
    // two warnings, not one for each tick.
    match.RunTicks(30 * 130);
    EXPECT_EQ(manager.Newest(), "STATUS=NOT SIGNED IN to the services: see its log");
    EXPECT_EQ(std::ranges::count_if(
                  match.Log.Lines(),
                  [](const auto& p_line) { return p_line.Text.find("isn't signed in") != std::string::npos; }),
              2);
}

TEST(StateLine, GivesNoSignOfLifeWhileEachTickEndsWithAnError) {
    ServiceManager manager;
    TestMatch match({ETarget::Server});
    const auto signsOfAMinute = [&] {
        manager.LifeSigns = 0;
        // The socket is emptied after each tick, even one that threw, so that its queue can't fill
        // up and signs aren't lost.
        for (int tick = 0; tick < 30 * 60; ++tick, manager.All()) try {
                match.RunTicks(1);
            } catch (const std::exception&) {
                // The game reports it and goes on.
            }
        return manager.LifeSigns;
    };
    EXPECT_GE(signsOfAMinute(), 10);
    // Without this component the ticks fail, and the signs must stop altogether.
    match.Server().game.DestroyUnique<Times::Tick>();
    EXPECT_EQ(signsOfAMinute(), 0);
}

TEST(StateLine, SaysThatTheServicesDoNotKnowTheServersName) {
    ServiceManager manager;
    TestOnline online;
    online.AddServer("nowhere");
    // Searches all lines and not just the newest, as another status may follow.
    WAIT(online, std::ranges::count(manager.All(),
                                    "STATUS=players: 0, no match; NO NEW PLAYERS: NotFound: "
                                    "services/World.json lists no server with the name \"nowhere\"") > 0);
}

}
}
