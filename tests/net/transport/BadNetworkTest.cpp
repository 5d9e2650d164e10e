#include "tools/BadNetwork.h"

#include <gtest/gtest.h>

#include "engine/Log.h"
#include "tests/net/transport/TestEndpoint.h"

namespace Drovix::Networking {
namespace {

/// Both directions carry reliable messages, some in pieces, among unreliable datagrams.
struct Traffic {
    explicit Traffic(const NetworkProfile& p_profile) : Network(p_profile, 0, MakeEndpoint(LOOPBACK, Server.Listen())) {
        Caller.Call(Network.Port());
    }

    bool IsConnected() const { return !Server.Plugin->Peers.empty() && !Caller.Plugin->Peers.empty(); }

    void Send(int p_number) {
        for (TestEndpoint* endpoint : {&Server, &Caller}) {
            const std::shared_ptr<Peer> peer = endpoint->Plugin->Peers.at(0);
            peer->Send(PacketMode::Reliable, MakePacket(RELIABLE, p_number, p_number % 10 == 0 ? 5000 : 50));
            peer->Send(PacketMode::Unreliable, MakePacket(UNRELIABLE, p_number, 40));
        }
    }

    static std::vector<std::vector<uint8_t>> Received(const TestEndpoint& p_endpoint, uint8_t p_tag) {
        std::vector<std::vector<uint8_t>> messages = p_endpoint.Plugin->Messages();
        std::erase_if(messages, [&](const auto& p_message) { return p_message[0] != p_tag; });
        return messages;
    }

    static constexpr uint8_t RELIABLE = 1, UNRELIABLE = 2;
    TestEndpoint Server;
    BadNetwork Network;
    TestEndpoint Caller;
};

TEST(BadNetwork, LetsEveryReliableMessageThroughOnceAndInOrder) {
    const Engine::LogCapture log;
    constexpr int MESSAGES = 30;
    // All profiles run at the same time, since most of this test's time is waiting.
    std::list<Traffic> all;
    for (const NetworkProfile& profile : NETWORK_PROFILES) all.emplace_back(profile);
    Traffic& withGaps = all.emplace_back(CALM);
    const auto updateUntil = [&](const std::function<bool(const Traffic&)>& p_isSo) {
        return Until({}, [&] {
            for (Traffic& traffic : all) {
                traffic.Server.Manager.Update();
                traffic.Caller.Manager.Update();
            }
            return std::ranges::all_of(all, p_isSo);
        });
    };
    ASSERT_TRUE(updateUntil(&Traffic::IsConnected));
    // The gaps begin only now: callers try to connect every half second, and would meet a gap each time.
    withGaps.Network.ChangeTo({"gaps", 0.02, 0.01, 0.01, 0.3, 0.5});

    std::vector<std::vector<uint8_t>> sent;
    for (int i = 0; i < MESSAGES; ++i) {
        for (Traffic& traffic : all) traffic.Send(i);
        sent.push_back(BytesOf(MakePacket(Traffic::RELIABLE, i, i % 10 == 0 ? 5000 : 50)));
        Engine::SleepFor(std::chrono::milliseconds(5));
    }
    for (const auto endpoint : {&Traffic::Server, &Traffic::Caller})
        EXPECT_TRUE(updateUntil([&](const Traffic& p_traffic) {
            return Traffic::Received(p_traffic.*endpoint, Traffic::RELIABLE).size() >= sent.size();
        }));
    for (const Traffic& traffic : all)
        for (const TestEndpoint* endpoint : {&traffic.Server, &traffic.Caller}) {
            EXPECT_EQ(Traffic::Received(*endpoint, Traffic::RELIABLE), sent);
            const size_t unreliable = Traffic::Received(*endpoint, Traffic::UNRELIABLE).size();
            // The network with gaps, which is the last one, may lose all of them.
            if (&traffic != &all.back()) {
                EXPECT_GT(unreliable, sent.size() / 2);
            }
        }
}

}
}
