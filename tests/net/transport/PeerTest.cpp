/*
 * Checks how Peer cuts a packet above the connection's payload limit into numbered fragments, and
 * how a receiving Peer joins them. Send hands the datagrams to a TestPeer, whose Sent list is then
 * fed to MessageReceived in a chosen order; a result comes back with the piece that completes a
 * packet. Later tests use FragmentedPacketsList directly and pass the time themselves, so that
 * ages and limits can be tried without waiting.
 */
#include "net/transport/Peer.h"

#include <gtest/gtest.h>

#include "tests/net/transport/TestPeer.h"

namespace Drovix::Networking {
namespace {

Packet MakeFragment(uint32_t p_id, uint16_t p_index, uint16_t p_count, uint8_t p_byte) {
    return MakePacket(std::vector<uint8_t>{p_byte}).CreateFragment(p_id, p_index, p_count, 0, 1);
}

TEST(Peer, SplitsWhatTheTransportCannotSendInOnePiece) {
    const struct {
        int32_t Size;
        std::vector<size_t> Expected;
    } CASES[] = {{1000, {1000}}, {1001, {1000, 19}}, {3000, {1000, 1000, 1000, 36}}};
    // A fragment starts with a header of 9 bytes, which leaves 991 of the 1000 for content. So
    // 1001 bytes become 991 + 10, sent as 1000 and 19, and 3000 become three times 991 and a rest
    // of 27, sent as 36. A packet of exactly 1000 goes out whole and does not count as a fragment.
    for (const auto& row : CASES) {
        const auto connection = std::make_shared<TestPeer>();
        const auto counters = std::make_shared<NetworkStatsCounters>();
        Peer(connection, counters).Send(PacketMode::Reliable, MakePacket(7, 0, row.Size));
        std::vector<size_t> sizes;
        int64_t bytes = 0;
        for (const auto& datagram : connection->Sent) {
            sizes.push_back(datagram.size());
            bytes += static_cast<int64_t>(datagram.size());
        }
        EXPECT_EQ(sizes, row.Expected);
        EXPECT_EQ(counters->NbBytesSent(), bytes);
        EXPECT_EQ(counters->NbPacketsSent(), static_cast<int64_t>(sizes.size()));
        EXPECT_EQ(counters->NbFragmentSent(), sizes.size() > 1 ? static_cast<int64_t>(sizes.size()) : 0);
    }
}

TEST(Peer, JoinsThePiecesInWhateverOrderTheyCome) {
    const auto connection = std::make_shared<TestPeer>();
    Peer sender(connection);
    const Packet first = MakePacket(7, 1, 3000), second = MakePacket(8, 2, 3000);
    sender.Send(PacketMode::Unreliable, first);
    sender.Send(PacketMode::Unreliable, second);
    // Sent[0] to Sent[3] are the pieces of the first packet and Sent[4] to Sent[7] those of the
    // second, so index 5 is the second packet's piece 1.
    const std::vector<uint8_t> header(connection->Sent[5].begin(), connection->Sent[5].begin() + 9);
    EXPECT_EQ(header, (std::vector<uint8_t>{255, 0, 0, 0, 2, 0, 1, 0, 4})) << "packet 2, piece 1 of 4";

    Peer receiver(connection);
    // The pieces of both packets are mixed, and piece 0 comes twice. The double must not count as
    // progress: after this loop, packet one still lacks Sent[1] and packet two Sent[7].
    for (const size_t piece : {2, 4, 0, 0, 5, 3, 6})
        EXPECT_FALSE(receiver.MessageReceived(MakePacket(connection->Sent[piece])));
    const auto joinedFirst = receiver.MessageReceived(MakePacket(connection->Sent[1]));
    const auto joinedSecond = receiver.MessageReceived(MakePacket(connection->Sent[7]));
    ASSERT_TRUE(joinedFirst);
    ASSERT_TRUE(joinedSecond);
    EXPECT_EQ(BytesOf(*joinedFirst), BytesOf(first));
    EXPECT_EQ(BytesOf(*joinedSecond), BytesOf(second));
    EXPECT_FALSE(receiver.MessageReceived(MakePacket(connection->Sent[1]))) << "a late double completes nothing again";
}

TEST(Peer, DropsPiecesThatDoNotFit) {
    Peer peer(std::make_shared<TestPeer>(1, EClientType::Client));
    // This piece opens packet 1 with a count of 2. The bad pieces that follow must neither
    // complete it nor spoil it, as the right second piece still joins with it at the end.
    EXPECT_FALSE(peer.MessageReceived(MakeFragment(1, 0, 2, 'a')));
    EXPECT_FALSE(peer.MessageReceived(MakeFragment(1, 1, 3, 'x'))) << "another count than the first piece";
    EXPECT_FALSE(peer.MessageReceived(MakeFragment(1, 2, 2, 'x'))) << "index beyond the count";
    EXPECT_FALSE(peer.MessageReceived(MakeFragment(2, 0, 0, 'x')));
    EXPECT_FALSE(peer.MessageReceived(MakePacket({255, 0, 0, 0, 1, 0, 1, 0}))) << "no whole header";
    EXPECT_FALSE(peer.MessageReceived(MakePacket({255, 0, 0, 0, 3, 0, 0, 0, 1}))) << "a datagram without bytes";
    const auto joined = peer.MessageReceived(MakeFragment(1, 1, 2, 'b'));
    ASSERT_TRUE(joined);
    EXPECT_EQ(BytesOf(*joined), (std::vector<uint8_t>{'a', 'b'}));
}

TEST(Peer, TakesLargeDatagramsOnlyFromServersAndRelays) {
    // Sends all pieces but the last, then tells whether the last one completes the packet. The
    // limit depends on the type of the connection: 16 pieces for a client, 4096 for a relay.
    const auto acceptsPieces = [](EClientType p_type, uint16_t p_count) {
        Peer peer(std::make_shared<TestPeer>(1, p_type));
        for (uint16_t i = 0; i + 1 < p_count; ++i) (void)peer.MessageReceived(MakeFragment(1, i, p_count, 'a'));
        return peer.MessageReceived(MakeFragment(1, p_count - 1, p_count, 'a')).has_value();
    };
    EXPECT_TRUE(acceptsPieces(EClientType::Client, 16));
    EXPECT_FALSE(acceptsPieces(EClientType::Client, 17));
    EXPECT_FALSE(acceptsPieces(EClientType::Bot, 17));
    EXPECT_TRUE(acceptsPieces(EClientType::Relay, 4096));
    EXPECT_FALSE(acceptsPieces(EClientType::Server, 4097)) << "it would fill a phone";
}

std::optional<Packet> Add(FragmentedPacketsList& p_list, uint32_t p_id, uint8_t p_index, double p_now) {
    return p_list.AddFragment(*MakeFragment(p_id, p_index, 3, 'a').AsFragment(), p_now);
}

TEST(FragmentedPacketsList, ForgetsWhatNeverCompletes) {
    FragmentedPacketsList list(64);
    // A reliable datagram whose pieces keep coming is kept, however many other datagrams have lost a piece.
    for (uint32_t id = 1; id <= 500; ++id) {
        // Datagram 0 gets a piece at every twentieth id: piece 0 at 1, piece 1 at 21, piece 0
        // again at 41 and so on. Even a double has to keep it from being pushed out. Piece 2 is
        // held back until after the loop, where it completes the datagram.
        if (id % 20 == 1) {
            EXPECT_FALSE(Add(list, 0, id % 40 == 1 ? 0 : 1, id * 0.01));
        }
        EXPECT_FALSE(Add(list, id, 0, id * 0.01));
        ASSERT_LE(list.Count(), FragmentedPacketsList::MAX_PARTIAL_PACKETS);
    }
    EXPECT_TRUE(Add(list, 0, 2, 5.0));

    // The youngest of the old datagrams got its piece at 5.0, which is 10.1 seconds ago, so the
    // new one is all that remains.
    EXPECT_FALSE(Add(list, 1000, 0, 15.1));
    EXPECT_EQ(list.Count(), 1u) << "messages that waited for more than ten seconds are gone";
}

TEST(FragmentedPacketsList, HasABudgetAndForgetsByTheClock) {
    FragmentedPacketsList list(64);
    // Each of the ten datagrams stays one piece short of 64, so none leaves by being completed.
    // Their times are at most nine seconds apart, so none leaves by age either: the budget alone
    // brings the count down to 2.
    for (uint32_t id = 1; id <= 10; ++id)
        for (uint8_t piece = 0; piece < 63; ++piece)
            list.AddFragment(*MakeFragment(id, piece, 64, 'a').AsFragment(), id);
    EXPECT_EQ(list.Count(), 2u);
    // The newest pieces came at 10, so by now even they are 10.5 seconds old.
    list.ForgetOld(20.5);
    EXPECT_EQ(list.Count(), 0u);
}

TEST(ThreadSafeCounter, BeginsAgainBehindTheMaximum) {
    UShortCounter counter(5, 7);
    // The first call already steps on from the start value 5, to 6. After the maximum 7 it returns
    // to 5, not to 0.
    for (const int expected : {6, 7, 5, 6}) EXPECT_EQ(counter.Increment(), expected);
}

}
}
