#include "net/transport/AddressProof.h"

#include <gtest/gtest.h>
#include <poll.h>

#include <list>

#include "engine/Log.h"
#include "tests/net/transport/TestEndpoint.h"

namespace Drovix::Networking::Udp {
namespace {

using Bytes = std::vector<uint8_t>;
constexpr uint32_t ELSEWHERE = LOOPBACK + 8;

/// A client that writes its own requests to connect.
class Attacker {
public:
    Attacker(uint16_t p_port, int p_type = SOCK_DGRAM)
        : m_socket(OpenSocket(p_type)), m_isStream(p_type == SOCK_STREAM) {
        Bind(m_socket, MakeEndpoint(ELSEWHERE, 0));
        const Endpoint target = MakeEndpoint(LOOPBACK, p_port);
        (void)connect(m_socket.Handle(), reinterpret_cast<const sockaddr*>(&target), sizeof target);
    }

    /// Gives the answer, if one comes in time.
    std::optional<Bytes> Request(uint32_t p_cookie, int p_patienceMs = 60'000) {
        ENetProtocolConnect command{{0x82, 0xFF, htons(1)}};
        command.mtu = htonl(1200);
        command.channelCount = htonl(1);
        command.connectID = ++m_requests;
        command.data = htonl(RequestData(EClientType::Client, p_cookie));
        Bytes datagram = {0x8F, 0xFF, 0, 0, 0, 0, 0, 0};
        datagram.resize(8 + sizeof command);
        std::memcpy(&datagram[8], &command, sizeof command);
        if (m_isStream) datagram.insert(datagram.begin(), {static_cast<uint8_t>(datagram.size()), 0});
        send(m_socket.Handle(), datagram.data(), datagram.size(), 0);
        return Receive(p_patienceMs);
    }
    uint32_t GetCookie() {
        const Bytes answer = Request(0).value();
        return Challenge::Read(std::span(answer).subspan(m_isStream ? FrameReader::LENGTH_SIZE : 0)).value().Cookie;
    }

    /// Returns the next bytes, which are empty at the end of a stream.
    std::optional<Bytes> Receive(int p_patienceMs) {
        pollfd handle{m_socket.Handle(), POLLIN, 0};
        if (poll(&handle, 1, p_patienceMs) <= 0) return std::nullopt;
        Bytes bytes(2000);
        bytes.resize(std::max<ssize_t>(0, recv(m_socket.Handle(), bytes.data(), bytes.size(), 0)));
        return bytes;
    }
    void Send(const Bytes& p_datagram) { send(m_socket.Handle(), p_datagram.data(), p_datagram.size(), 0); }
    void Drip() { send(m_socket.Handle(), "\0\0", 2, MSG_NOSIGNAL); }

private:
    Socket m_socket;
    bool m_isStream;
    uint32_t m_requests = 0;
};

TEST(AddressProof, AFloodOfRequestsTakesNoSlotAndGetsFewerBytesThanItSent) {
    const Engine::LogCapture log;
    TestEndpoint server, player;
    const uint16_t port = server.Listen();
    Attacker attacker(port), accomplice(port);
    const uint32_t ofAnother = accomplice.GetCookie();
    for (size_t i = 0; i < UdpHost::MAX_CONNECTIONS; ++i)
        ASSERT_TRUE(Challenge::Read(attacker.Request(ofAnother).value()));
    player.Call(port);
    EXPECT_TRUE(Until({&server, &player}, [&] { return server.Plugin->Peers.size() == 1; }));
}

TEST(AddressProof, APlayerGetsInAndIsHeardThroughAFloodOfJunk) {
    const Engine::LogCapture log;
    TestEndpoint server, player;
    const uint16_t port = server.Listen();
    const std::jthread flood([port](const std::stop_token& p_end) {
        Attacker attacker(port);
        for (uint32_t i = 0; !p_end.stop_requested(); ++i) {
            attacker.Send(Bytes(1 + i % 1200, static_cast<uint8_t>(i * 37)));
            // The server's answer shows that it has read all of them, however little time it gets.
            if (i % 200 == 0) attacker.Request(0, 1000);
        }
    });
    player.Call(port);
    ASSERT_TRUE(Until({&server, &player}, [&] { return player.Plugin->Peers.size() == 1; }));
    for (uint8_t i = 0; i < 20; ++i) player.Plugin->Peers[0]->Send(PacketMode::Reliable, MakePacket(Bytes{7, i}));
    EXPECT_TRUE(Until({&server, &player}, [&] { return server.Plugin->Messages().size() == 20; }));
}

TEST(AddressProof, ANewcomerTakesThePlaceOfTheOldestStrangerOfHisAddressAndNeverThatOfAPlayer) {
    const Engine::LogCapture log;
    SharedThread thread;
    TestEndpoint server({}, 2);
    const uint16_t port = server.Listen();
    std::list<TestEndpoint> pupils;
    const auto call = [&](uint32_t p_address, size_t p_present) {
        TestEndpoint& pupil = pupils.emplace_back(thread, p_address);
        pupil.Call(port);
        ASSERT_TRUE(Until({&server, &pupil}, [&] { return !pupil.Plugin->Peers.empty(); }));
        ASSERT_TRUE(Until({&server, &pupil}, [&] { return server.Plugin->Peers.size() == p_present; }));
    };
    ASSERT_NO_FATAL_FAILURE(call(ELSEWHERE + 1, 1));
    for (size_t player = 0; player < 3; ++player) {
        ASSERT_NO_FATAL_FAILURE(call(ELSEWHERE, player + 2));
        server.Plugin->Peers.back()->LoggedIn();
    }
    ASSERT_NO_FATAL_FAILURE(call(ELSEWHERE, 5));
    ASSERT_NO_FATAL_FAILURE(call(ELSEWHERE, 6));
    const auto stranger = server.Plugin->Peers[4];
    ASSERT_NO_FATAL_FAILURE(call(ELSEWHERE, 6));
    EXPECT_EQ(server.Plugin->Closed, 1);
    EXPECT_EQ(std::ranges::count(server.Plugin->Peers, stranger), 0);
    EXPECT_TRUE(log.Contains("has 2 connections without a login"));
}

TEST(AddressProof, AWholeSchoolComesAtOnce) {
    const Engine::LogCapture log;
    SharedThread thread;
    TestEndpoint server;
    const uint16_t port = server.Listen();
    std::list<TestEndpoint> pupils;
    constexpr size_t PLACES = 99;
    while (pupils.size() < PLACES) pupils.emplace_back(thread, ELSEWHERE).Call(port);
    // A pupil who got no place in time calls again, as the game does.
    const auto isIn = [port](TestEndpoint& p_pupil) {
        p_pupil.Manager.Update();
        if (p_pupil.Manager.ConnectionFailed()) p_pupil.Call(port);
        return !p_pupil.Plugin->Peers.empty();
    };
    const double start = Engine::SecondsSinceStart();
    double nextLogins = start + 0.5;
    EXPECT_TRUE(Until({&server}, [&] {
        if (Engine::SecondsSinceStart() > nextLogins) {
            nextLogins += 0.5;
            for (const auto& peer : server.Plugin->Peers) peer->LoggedIn();
        }
        return std::ranges::count_if(pupils, isIn) == PLACES;
    }));
    EXPECT_TRUE(server.Plugin->Closed == 0 || Engine::SecondsSinceStart() > start + 5)
        << "it was too soon to put anybody out";
}

TEST(AddressProof, WhenNoSlotIsLeftTheBusiestAddressMakesRoom) {
    const Engine::LogCapture log;
    constexpr size_t SLOTS = 100;
    TestEndpoint server({}, SLOTS), player;
    const uint16_t port = server.Listen();
    std::list<Attacker> attackers;
    for (size_t i = 0; i < SLOTS; ++i) {
        Attacker& attacker = attackers.emplace_back(port);
        const uint32_t cookie = attacker.GetCookie();
        ASSERT_FALSE(Challenge::Read(attacker.Request(cookie).value())) << "accepted";
        attacker.Request(cookie, 0);  // takes no second slot
    }
    player.Call(port);
    EXPECT_TRUE(Until({&server, &player}, [&] { return player.Plugin->Peers.size() == 1; }));
}

TEST(AddressProof, AnAddressCallsOnlySoOften) {
    const Engine::LogCapture log;
    AddressLimit limit(32);
    const auto call = [&](uint32_t p_address) { return limit.MayCall(MakeEndpoint(p_address, 1)); };
    int accepted = 0;
    while (accepted < 1000 && call(ELSEWHERE)) ++accepted;
    EXPECT_GE(accepted, 64) << "a school";
    EXPECT_LT(accepted, 200);
    EXPECT_TRUE(call(ELSEWHERE + 1));
    EXPECT_TRUE(log.Contains("calls too often"));
}

TEST(AddressProof, AGoodRequestThatIsRepeatedWithoutEndIsSoonIgnored) {
    const Engine::LogCapture log;
    TestEndpoint server({}, 1);
    Attacker attacker(server.Listen());
    const uint32_t cookie = attacker.GetCookie();
    EXPECT_TRUE(Until({}, [&] {
        for (int i = 0; i < 100; ++i) attacker.Request(cookie, 0);
        return log.Contains("calls too often");
    }));
}

TEST(AddressProof, CookiesGrowOld) {
    const Cookies cookies;
    const Endpoint caller = MakeEndpoint(ELSEWHERE, 7);
    const uint32_t data = RequestData(EClientType::Relay, cookies.For(caller, 100));
    EXPECT_TRUE(cookies.AreOf(data, caller, 109));
    EXPECT_FALSE(cookies.AreOf(data, caller, 121));
    EXPECT_FALSE(Cookies().AreOf(data, caller, 100)) << "another listener";
}

TEST(AddressProof, TheBridgeClosesWhatIsTooManyOrNeverBecomesAConnection) {
    const Engine::LogCapture log;
    const uint16_t port = FreePort();
    const UdpNetWrapper bridge(port, port, 1);
    const double start = Engine::SecondsSinceStart();
    Attacker first(port, SOCK_STREAM);
    Attacker second(port, SOCK_STREAM);
    EXPECT_EQ(second.Receive(60'000), Bytes());
    const bool isOpen = !first.Receive(200);
    EXPECT_TRUE(isOpen || Engine::SecondsSinceStart() > start + 4) << "only its own silence may close it";
    EXPECT_TRUE(Until({}, [&] { return first.Drip(), first.Receive(200) == Bytes(); }));
}

}
}
