/*
 * Pins the layout of the packet header byte by byte, in both directions, and what happens when
 * bytes are missing or a packet's content cannot be written. The header follows a tag byte and has
 * its numbers with the high byte first, so the literal arrays here are the wire format.
 */
#include <gtest/gtest.h>

#include "engine/Log.h"
#include "tests/net/transport/TestPackets.h"

namespace Drovix::Networking {
namespace {

TEST(PacketInfos, TravelAsFifteenBytes) {
    BytesBuffer buffer(16);
    buffer.WriteByte(254);
    PacketInfos{.Id = 7, .DataKey = 54}.Serialize(buffer);
    // After the tag come Id 7 and Tick 0 in four bytes each, source and target in two each, 0xFFFF
    // when not set, then DataKey 54 = 0x36 in two and UserData in one.
    const std::vector<uint8_t> expected = {254, 0, 0, 0, 7, 0, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF, 0, 0x36, 0};
    const Packet packet(std::move(buffer));
    EXPECT_EQ(BytesOf(packet), expected);

    const Packet received = MakePacket({254, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16});
    const PacketInfos infos = PacketInfos::Load(received);
    EXPECT_EQ(infos.Id, 0x01020304u);
    EXPECT_EQ(infos.Tick, 0x05060708u);
    EXPECT_EQ(infos.SourceId, 0x090A);
    EXPECT_EQ(infos.TargetId, 0x0B0C);
    EXPECT_EQ(infos.DataKey, 0x0D0E);
    EXPECT_EQ(infos.UserData, 15);
    EXPECT_FALSE(infos.IsMulticast());
    EXPECT_FALSE(infos.HandleAtReception());
    EXPECT_EQ(PacketInfos::PacketSourceID(received), infos.SourceId);
    EXPECT_EQ(PacketInfos::PacketDataKey(received), infos.DataKey);
    EXPECT_EQ(PacketInfos::PacketUserData(received), infos.UserData);
}

TEST(PacketInfos, AreRefusedWhenTheDatagramIsTooShort) {
    // The tag and 13 of the 15 header bytes: DataKey would be at offsets 13 and 14, UserData at
    // 15.
    const Packet packet = MakePacket({254, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    EXPECT_THROW(PacketInfos::Load(packet), std::runtime_error);
    EXPECT_THROW(PacketInfos::PacketDataKey(packet), std::out_of_range) << "one of its two bytes is missing";
    EXPECT_THROW(PacketInfos::PacketUserData(packet), std::out_of_range);
    EXPECT_THROW(PacketInfos::PacketSourceID(MakePacket({254})), std::out_of_range);
}

TEST(Packet, IsNotMadeWhenItsContentCannotBeWritten) {
    const auto packet = Packet::Create(0, [](BytesBuffer& p_buffer) { p_buffer.WriteUshort(258); });
    ASSERT_TRUE(packet);
    EXPECT_EQ(BytesOf(*packet), (std::vector<uint8_t>{0, 1, 2}));

    const Engine::LogCapture log;
    // An exception of the writer does not reach the caller: it is logged, and the result is empty.
    EXPECT_FALSE(Packet::Create(0, [](BytesBuffer&) { throw std::runtime_error("no such key"); }));
    EXPECT_TRUE(log.Contains("Exception packet create : no such key"));
}

}
}
