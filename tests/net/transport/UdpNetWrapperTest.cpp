/*
 * Tests a bridge that carries datagrams over TCP, each behind its length in two bytes, low byte
 * first. Given the port of a game, it accepts TCP callers and speaks to the game over UDP for
 * them; given an endpoint, it takes UDP and calls a TCP server. The tests play the other side with
 * plain sockets: Stream is a TCP caller, MakeGame a UDP socket. Waiting in Receive also keeps the
 * steps in order, as it shows that the bridge has handled what was sent. The last two tests use
 * whole endpoints.
 */
#include "net/transport/UdpNetWrapper.h"

#include <gtest/gtest.h>
#include <sys/socket.h>

#include "engine/Log.h"
#include "tests/net/transport/TestEndpoint.h"

namespace Drovix::Networking::Udp {
namespace {

using Bytes = std::vector<uint8_t>;

/// Datagrams found in the stream when it arrives in parts of the given size. Ends with "too long" when it gives up.
std::vector<std::string> Read(const std::string& p_stream, size_t p_part) {
    FrameReader reader;
    std::vector<std::string> found;
    for (size_t start = 0; start < p_stream.size();) {
        // A part is never larger than the room that the reader has left, as the copy below does
        // not check it.
        const std::string part = p_stream.substr(start, std::min(p_part, reader.FreeRoom().size()));
        std::ranges::copy(part, reader.FreeRoom().begin());
        reader.Advance(part.size());
        start += part.size();
        while (const auto datagram = reader.Next()) found.emplace_back(datagram->begin(), datagram->end());
        // Called when Next has nothing more to give. False means that the datagram that has begun
        // can never fit, so further reading is useless.
        if (reader.Compact()) continue;
        found.emplace_back("too long");
        break;
    }
    return found;
}

TEST(FrameReader, FindsDatagramsHoweverTheStreamIsCut) {
    const std::string largest(2998, 'x');
    std::string stream;
    const std::vector<std::string> datagrams = {"abc", "", "d", largest, "e"};
    for (const std::string& datagram : datagrams) {
        // The low byte goes first: 2998 = 0x0BB6 is written as B6 0B. The casts cut off the higher
        // bits.
        stream += static_cast<char>(datagram.size());
        stream += static_cast<char>(datagram.size() >> 8);
        stream += datagram;
    }
    // Parts of one byte also cut the length itself in two, and parts of 3000 hold several
    // datagrams at once.
    for (const size_t part : {1, 2, 3, 7, 3000}) EXPECT_EQ(Read(stream, part), datagrams) << "in parts of " << part;
    // The length 5 is given because the text has a zero byte in it, at which the string would
    // otherwise end.
    EXPECT_EQ(Read(std::string("\1\0a\xB7\x0B", 5), 100), (std::vector<std::string>{"a", "too long"})) << "2,999 bytes";
}

/// A TCP connection to a port of this machine, with calls that wait for a minute.
class Stream {
public:
    explicit Stream(uint16_t p_port, uint32_t p_from = LOOPBACK) : m_socket(::socket(AF_INET, SOCK_STREAM, 0)) {
        const timeval limit = {60, 0};
        setsockopt(m_socket.Handle(), SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof(limit));
        // Otherwise, no other test could listen on its port for a minute.
        const int on = 1;
        setsockopt(m_socket.Handle(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
        const Endpoint target = MakeEndpoint(LOOPBACK, p_port);
        // Binding to another 127.x.x.x address makes this connection look like a caller from
        // elsewhere, which the limits per address need.
        Bind(m_socket, MakeEndpoint(p_from, 0));
        IsConnected = connect(m_socket.Handle(), reinterpret_cast<const sockaddr*>(&target), sizeof(target)) == 0;
    }
    void Send(const Bytes& p_bytes) { send(m_socket.Handle(), p_bytes.data(), p_bytes.size(), MSG_NOSIGNAL); }
    // Waits for all the bytes asked for. Fewer come back when the connection ends or the minute is
    // over, none on an error.
    Bytes Receive(size_t p_count) {
        Bytes bytes(p_count);
        const ssize_t count = recv(m_socket.Handle(), bytes.data(), bytes.size(), MSG_WAITALL);
        bytes.resize(std::max<ssize_t>(count, 0));
        return bytes;
    }
    // Reads one byte, so it takes a byte away if there is one. Data and a timeout both give false;
    // with MSG_DONTWAIT it answers at once, and false then means that no end has been seen yet.
    bool IsClosedByOther(int p_flags = 0) {
        char byte;
        const ssize_t count = recv(m_socket.Handle(), &byte, 1, p_flags);
        return count == 0 || (count < 0 && errno == ECONNRESET);
    }
    bool IsConnected;

private:
    Socket m_socket;
};

/// A UDP socket on a free port, with receives that wait for a minute.
Socket MakeGame() {
    Socket game(::socket(AF_INET, SOCK_DGRAM, 0));
    const timeval limit = {60, 0};
    setsockopt(game.Handle(), SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof(limit));
    Bind(game, MakeEndpoint(INADDR_ANY, 0));
    return game;
}

struct Datagram {
    Bytes Content;
    Endpoint From;
};

// After a timeout the content is empty and the sender all zero, so a comparison fails and the test
// does not hang.
Datagram Receive(const Socket& p_socket) {
    Datagram datagram{Bytes(2000), {}};
    socklen_t size = sizeof(datagram.From);
    const ssize_t count = recvfrom(p_socket.Handle(), datagram.Content.data(), datagram.Content.size(), 0,
                                   reinterpret_cast<sockaddr*>(&datagram.From), &size);
    datagram.Content.resize(std::max<ssize_t>(count, 0));
    return datagram;
}

void SendTo(const Socket& p_from, const Endpoint& p_to, const Bytes& p_bytes) {
    sendto(p_from.Handle(), p_bytes.data(), p_bytes.size(), 0, reinterpret_cast<const sockaddr*>(&p_to), sizeof(p_to));
}

TEST(UdpNetWrapper, SpeaksToTheGameForEachCaller) {
    const Socket game = MakeGame();
    const uint16_t port = FreePort();
    const UdpNetWrapper bridge(port, PortOf(game.LocalEndpoint()));
    Stream first(port), second(port);

    Bytes frame(302, 7);
    // 0x012C = 300, the number of bytes behind the two of the length.
    frame[0] = 0x2C;
    frame[1] = 0x01;
    first.Send(frame);
    const Datagram fromFirst = Receive(game);
    EXPECT_EQ(fromFirst.Content, Bytes(300, 7));
    second.Send({1, 0, 42});
    const Datagram fromSecond = Receive(game);
    EXPECT_EQ(fromSecond.Content, Bytes{42});
    // The game tells players apart by the port that a datagram comes from, so two callers must not
    // share one.
    EXPECT_NE(PortOf(fromFirst.From), PortOf(fromSecond.From));

    // A stranger who finds the port of a player must not be able to send to that player, nor get the player's datagrams
    // from then on.
    const Socket stranger = MakeGame();
    // Sent before the game's answer, so if the bridge let it through, its bytes would be the first
    // that the player reads.
    SendTo(stranger, fromFirst.From, {66, 66});
    SendTo(game, fromFirst.From, {1, 2, 3});
    EXPECT_EQ(first.Receive(5), (Bytes{3, 0, 1, 2, 3}));

    // 0x0FA0 = 4,000, above the largest datagram of 2,998. The length alone must end the
    // connection, as the content is never sent.
    second.Send({0xA0, 0x0F, 1});
    EXPECT_TRUE(second.IsClosedByOther()) << "a datagram of 4,000 bytes can never come";
}

TEST(UdpNetWrapper, StrangersKeepNobodyElseOutAndPutNoPlayerOut) {
    constexpr int PLACES = 256;
    const Socket game = MakeGame();
    const uint16_t port = FreePort();
    const auto players = std::make_shared<KnownPlayers>();
    const UdpNetWrapper bridge(port, PortOf(game.LocalEndpoint()), AddressLimit::DEFAULT, players);
    // The game must answer. Otherwise, the bridge soon ends the connection.
    const auto greet = [&](Stream& p_player) {
        p_player.Send({1, 0, 42});
        const Datagram datagram = Receive(game);
        EXPECT_EQ(datagram.Content, Bytes{42});
        SendTo(game, datagram.From, {42});
        return datagram.From;
    };
    Stream first(port, LOOPBACK + 2);
    // A known player is named by the endpoint that the game sees, which is the bridge's UDP side,
    // not by the player's own TCP address.
    players->Add(greet(first));
    std::list<Stream> strangers;
    // With the first player, these 255 fill all 256 places. A new address is used after every
    // DEFAULT strangers, so that the limit per address does not refuse them first.
    for (int i = 1; i < PLACES; ++i) {
        strangers.emplace_back(port, LOOPBACK + 2 + (i - 1) / AddressLimit::DEFAULT);
        // Keeps the first player's connection in use while the strangers are being added.
        if (i % 16 == 0) greet(first);
    }
    Stream player(port);
    greet(player);
    // All places were taken, so the newcomer gets that of the stranger who has waited longest. The
    // known player came even earlier and must still be there.
    EXPECT_TRUE(strangers.front().IsClosedByOther());
    greet(first);

    Stream& flooder = strangers.back();
    const Bytes frames(100'000, 0);  // without content
    while (!flooder.IsClosedByOther(MSG_DONTWAIT)) flooder.Send(frames);
    greet(player);
}

TEST(UdpNetWrapper, LetsASchoolInOneAfterTheOther) {
    constexpr uint16_t SHARE = 4;
    const Socket game = MakeGame();
    const uint16_t port = FreePort();
    const auto players = std::make_shared<KnownPlayers>();
    const UdpNetWrapper bridge(port, PortOf(game.LocalEndpoint()), SHARE, players);
    const double start = Engine::SecondsSinceStart();
    std::list<Stream> pupils;
    Endpoint first{};
    // All pupils share one address. Waiting for each datagram makes sure that the bridge has taken
    // in one pupil before the next one calls.
    for (uint8_t i = 0; i < SHARE; ++i) {
        pupils.emplace_back(port, LOOPBACK + 2).Send({1, 0, i});
        const Datagram datagram = Receive(game);
        if (i == 0) first = datagram.From;
    }
    const bool isRefused = Stream(port, LOOPBACK + 2).IsClosedByOther();
    // The refusal holds just while the others count as logging in. On a slow machine that time may
    // have passed, and the result would then say nothing.
    if (Engine::SecondsSinceStart() > start + 4) GTEST_SKIP() << "so slow that the others had their time to log in";
    EXPECT_TRUE(isRefused) << "the others are just logging in";
    // Once the first pupil is known, the address has room for one more newcomer. The loop at the
    // end shows that all five are still connected.
    players->Add(first);
    pupils.emplace_back(port, LOOPBACK + 2);
    if (Engine::SecondsSinceStart() > start + 4) GTEST_SKIP() << "so slow that the others had their time to log in";
    for (Stream& pupil : pupils) {
        pupil.Send({1, 0, 42});
        EXPECT_EQ(Receive(game).Content, Bytes{42});
    }
}

TEST(UdpNetWrapper, CallsAgainWhenTheServerHasNoPlace) {
    const uint16_t port = FreePort(), ownPort = FreePort();
    const Socket server(::socket(AF_INET, SOCK_STREAM, 0));
    // Makes accept give up after 50 milliseconds, so that the loop can send the next datagram when
    // no call has come.
    const timeval limit = {0, 50'000};
    setsockopt(server.Handle(), SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof(limit));
    Bind(server, MakeEndpoint(LOOPBACK, port));
    ASSERT_EQ(listen(server.Handle(), 10), 0);
    const UdpNetWrapper bridge(ownPort, MakeEndpoint(LOOPBACK, port));
    const Socket library = MakeGame();
    for (int refused = 0; refused < 3;) {
        SendTo(library, MakeEndpoint(LOOPBACK, ownPort), {42});  // as the library does until somebody answers
        // The accepted connection is closed at the end of each round, which is how the server
        // turns the bridge away. Three of them show that the bridge calls again after a refusal.
        const Socket caller(accept(server.Handle(), nullptr, nullptr));
        refused += caller ? 1 : 0;
    }
}

TEST(UdpNetWrapper, SaysWhenItsPortIsTaken) {
    const uint16_t port = FreePort();
    const UdpNetWrapper bridge(port, port);
    EXPECT_THROW(UdpNetWrapper(port, port), std::system_error);
    // The same port number is free for this one, as it listens on UDP and the first bridge on TCP.
    // A second one of either kind must fail.
    const UdpNetWrapper caller(port, MakeEndpoint(LOOPBACK, port));
    EXPECT_THROW(UdpNetWrapper(port, MakeEndpoint(LOOPBACK, port)), std::system_error);
}

TEST(UdpNetWrapper, CarriesAPlayerWhoseNetworkLetsNoUdpThrough) {
    const Engine::LogCapture log;
    TestEndpoint server;
    const uint16_t port = FreePort();
    // The player is given the bridge's port, where nothing answers UDP. The server itself listens
    // on another port.
    const UdpNetWrapper onlyTcp(port, server.Listen());
    TestEndpoint player;
    player.Call(port);
    EXPECT_EQ(player.Manager.Protocol(), EProtocol::Udp);
    ASSERT_TRUE(
        Until({&server, &player}, [&] { return server.Plugin->Peers.size() + player.Plugin->Peers.size() == 2; }));
    EXPECT_EQ(player.Manager.Protocol(), EProtocol::Tcp);
    EXPECT_EQ(player.Manager.Port(), port);

    // Both messages are larger than one datagram can be, so they cross the bridge in pieces.
    const Packet message = MakePacket(1, 1, 10'000);
    server.Plugin->Peers[0]->Send(PacketMode::Reliable, MakePacket(1, 1, 50'000));
    player.Plugin->Peers[0]->Send(PacketMode::Reliable, message);
    // No endpoint is updated here: messages have to arrive without the help of Update.
    EXPECT_TRUE(Until({}, [&] { return !server.Plugin->Messages().empty(); }));
    EXPECT_TRUE(Until({}, [&] { return !player.Plugin->Messages().empty(); }));
    EXPECT_EQ(server.Plugin->Messages(), std::vector<Bytes>{BytesOf(message)});
    player.Manager.StopClient();
    EXPECT_TRUE(Until({&server}, [&] { return server.Plugin->Closed == 1; }));
}

// The bridge's datagrams reach the game from this machine, whose relays are trusted.
TEST(UdpNetWrapper, MakesNobodyARelay) {
    const Engine::LogCapture log;
    TestEndpoint server;
    const uint16_t port = server.Listen(EProtocol::Any);
    // The relay has to come first: both rounds use the same server, and a client that was let in
    // would leave a peer in its list.
    for (const auto& [type, isLetIn] : {std::pair(EClientType::Relay, false), std::pair(EClientType::Client, true)}) {
        TestEndpoint unused;
        // Used without a TestEndpoint, so that TCP can be asked for from the start. The other
        // endpoint just provides the manager to register with.
        UdpNetworkProvider caller;
        caller.Register(unused.Manager);
        caller.StartClient("localhost", port, type, EProtocol::Tcp);
        const auto isConnected = [&] {
            // Until updates the server alone, so the condition has to update the caller.
            caller.Update();
            return !server.Plugin->Peers.empty();
        };
        // A refusal can be seen only by waiting in vain, so half a second must do for the relay;
        // the client gets the full limit.
        EXPECT_EQ(Until({&server}, isConnected, isLetIn ? 180 : 0.5), isLetIn);
    }
}

}
}
