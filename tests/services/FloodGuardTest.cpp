/*
 * Tests the flood guard on real loopback connections, with both ends held by the test. A test
 * opens Lines to a listener, reports calls with Note or asks Admits, lets Look examine the
 * connections on the given ports, and then checks from the client's end whether a Line was cut
 * off. The function given to the guard names the place of a peer, and an empty place stands for
 * this machine. The last test uses a real Host instead, to compare the peer names that both sides
 * see.
 */
#include "services/FloodGuard.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <fstream>
#include <list>
#include <mutex>
#include <set>

#include "tests/services/Caller.h"

namespace Drovix::Services {
namespace {

// Gives the port of the socket's own end: for a listener the one the kernel chose, for a connected
// client its temporary one.
int PortOfSocket(int p_socket) {
    sockaddr_in own{};
    socklen_t size = sizeof own;
    EXPECT_EQ(getsockname(p_socket, reinterpret_cast<sockaddr*>(&own), &size), 0);
    return ntohs(own.sin_port);
}

struct TestListener {
    TestListener() {
        EXPECT_EQ(bind(Socket, reinterpret_cast<const sockaddr*>(&ANY_PORT), sizeof ANY_PORT), 0);
        // The backlog lets connect in Line succeed before anyone accepts, so one thread can do
        // both in turn.
        EXPECT_EQ(listen(Socket, 8), 0);
    }
    ~TestListener() { close(Socket); }

    static constexpr sockaddr_in ANY_PORT{
        .sin_family = AF_INET, .sin_port = 0, .sin_addr = {0x0100007f}, .sin_zero = {}};
    const int Socket = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
};

/// Both ends of a connection.
struct Line {
    explicit Line(const TestListener& p_listener) {
        sockaddr_in address = TestListener::ANY_PORT;
        address.sin_port = htons(PortOfSocket(p_listener.Socket));
        EXPECT_EQ(connect(Caller, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
        Service = accept4(p_listener.Socket, nullptr, nullptr, SOCK_CLOEXEC);
    }
    ~Line() {
        close(Caller);
        close(Service);
    }
    // The client's end as the service sees it, in the form gRPC uses for peers. The guard has to
    // match this name to the connection.
    std::string Peer() const { return "ipv4:127.0.0.1:" + std::to_string(PortOfSocket(Caller)); }
    // Returns only when the bytes have reached the service's end, so a Look straight afterwards
    // does not come too early.
    void Send(const std::string& p_bytes) const {
        EXPECT_EQ(send(Caller, p_bytes.data(), p_bytes.size(), 0), std::ssize(p_bytes));
        std::string arrived(p_bytes.size(), '\0');
        EXPECT_EQ(recv(Service, arrived.data(), arrived.size(), MSG_WAITALL), std::ssize(p_bytes));
    }
    // With nothing to read, an open connection gives EAGAIN, while a closed one gives 0 or another
    // error. This relies on the service's end never sending anything.
    bool IsOpen() const {
        char byte;
        return recv(Caller, &byte, 1, MSG_DONTWAIT) < 0 && errno == EAGAIN;
    }
    /// The news of it may take a while on a busy machine.
    bool IsCutOff() const {
        constexpr int LONGEST_MS = 3 * 60'000;
        pollfd news{Caller, POLLIN, 0};
        // The poll wakes when the connection closes or fails; after three minutes without news it
        // returns 0, and the answer is false.
        return poll(&news, 1, LONGEST_MS) == 1 && !IsOpen();
    }

    const int Caller = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int Service = -1;
};

TEST(FloodGuard, CutsOffWhoGoesOnAfterRefusalsOrSendsMuchWithoutACall) {
    const TestListener listener;
    const std::deque<int> ports = {PortOfSocket(listener.Socket)};
    FloodGuard guard([](const std::string&) { return "a school"; },
                     {.Refused = 2, .RefusedOfPlace = 5, .IdleBytes = 1'000});
    const Line greedy(listener), modest(listener);
    // Three refusals are more than the two allowed.
    for (int call = 0; call < 3; ++call) guard.Note(greedy.Peer(), true);
    // Only calls 7 and 8 are refused, which just keeps to the limit of two. With the three of the
    // greedy line, the place has five, also just within its limit.
    for (int call = 0; call < 9; ++call) guard.Note(modest.Peer(), call > 6);
    guard.Look(ports);
    EXPECT_TRUE(greedy.IsCutOff());
    EXPECT_TRUE(modest.IsOpen());

    const std::string request(600, 'a');
    // These are 1,800 bytes in all, but a call is noted after each 600, so the line never has more
    // than 1,000 without one.
    for (int second = 0; second < 3; ++second) {
        modest.Send(request);
        guard.Note(modest.Peer(), false);
        guard.Look(ports);
    }
    modest.Send(request);
    guard.Look(ports);
    EXPECT_TRUE(modest.IsOpen());
    const Line silent(listener);
    // Neither line has passed 1,000 bytes alone since its last call, but 600 from each make 1,200
    // for their shared place.
    silent.Send(request);
    guard.Look(ports);
    EXPECT_TRUE(silent.IsCutOff()) << "together they have sent too much";
}

TEST(FloodGuard, LeavesRoomForTheConnectionsOfOtherPlaces) {
    const TestListener listener;
    std::string place = "a school";
    // The place is captured by reference, so assigning to it below moves the next connections
    // elsewhere.
    FloodGuard guard([&](const std::string&) { return place; }, {.Connections = 2, .AllConnections = 3});
    // A list builds each Line where it stays, so its descriptors are closed only once.
    std::list<Line> lines;
    while (lines.size() < 3) lines.emplace_back(listener);
    const auto admits = [&] { return guard.Admits(lines.back().Service); };
    for (const int present : {0, 1}) EXPECT_TRUE(admits()) << present;
    // The total still has room for a third, but this place already has its two.
    EXPECT_FALSE(admits());
    place = "home";
    EXPECT_TRUE(admits());
    EXPECT_FALSE(admits()) << "there are three";
    place = "";
    EXPECT_TRUE(admits()) << "this machine always has room";
    place = "a school";
    while (lines.size() > 1) lines.pop_front();
    // One connection is left after this look, so both the place and the total are below their
    // limits again.
    guard.Look({PortOfSocket(listener.Socket)});
    EXPECT_TRUE(admits()) << "two have gone";
}

TEST(FloodGuard, LeavesThisMachineAndOtherPortsAlone) {
    const TestListener listener;
    const Line line(listener);
    for (const char* place : {"", "a school"}) {
        // With limits of zero, a single byte or refusal would be too much. The first round is
        // spared for its empty place, the second because the guard looks at port 1 instead of the
        // listener's.
        FloodGuard guard([place](const std::string&) { return place; }, {.Refused = 0, .IdleBytes = 0});
        line.Send("a");
        guard.Note(line.Peer(), true);
        guard.Look({*place ? 1 : PortOfSocket(listener.Socket)});
        EXPECT_TRUE(line.IsOpen());
    }
}

/// Otherwise, the guard would take a game server that calls all the time for one that never calls, and cut it off.
TEST_F(ServicesTest, TheGuardKnowsCallersByTheNamesThatGrpcGivesThem) {
    char byte;
    for (const char* address : {"127.0.0.1", "[::1]"}) {
        // Without IPv6 there is no such file, or an empty one where it was only switched off, as in many containers.
        if (*address == '[' && !std::ifstream("/proc/net/if_inet6").get(byte)) continue;
        // These and the mutex are declared before the host, so they outlive the callback it holds.
        std::set<std::string> calling, connected;
        std::mutex mutex;
        const auto noteIn = [&mutex](std::set<std::string>& p_names) {
            return [&mutex, &names = p_names](const std::string& p_peer) {
                const std::lock_guard lock(mutex);
                names.insert(p_peer);
                // An empty place means this machine, so neither guard cuts the connection while
                // names are collected.
                return "";
            };
        };
        const Host host(m_services.Store(), {.Addresses = {std::string(address) + ":0"}, .PlaceOf = noteIn(calling)});
        const Caller caller(std::string(address) + ":" + std::to_string(host.Port()));
        // How the call ends does not matter; it only has to reach the host. The caller stays in
        // scope, which keeps its connection there for Look to find.
        caller.Try("world.v1.Worlds/Get");
        FloodGuard(noteIn(connected), {}).Look({host.Port()});
        EXPECT_EQ(calling.size(), 1);
        EXPECT_EQ(calling, connected);
    }
}

}
}
