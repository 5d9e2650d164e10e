#include <gtest/gtest.h>

#include <sstream>

#include "net/transport/BytesBuffer.h"

namespace Drovix::Networking {
namespace {

TEST(BytesBuffer, WritesNumbersBigEndianAndReadsThemBack) {
    BytesBuffer buffer(1);
    buffer.WriteUint(258);
    buffer.WriteUshort(0xABCD);
    buffer.WriteByte(7);
    const std::vector<uint8_t> expected = {0, 0, 1, 2, 0xAB, 0xCD, 7};
    EXPECT_EQ(std::vector(buffer.OutputAsSpan().begin(), buffer.OutputAsSpan().end()), expected);
    EXPECT_EQ(buffer.ReadUint(0), 258u);
    EXPECT_EQ(buffer.ReadUshort(4), 0xABCD);
    EXPECT_EQ(buffer.ReadByte(6), 7);
    EXPECT_THROW(buffer.ReadUint(4), std::out_of_range);
    EXPECT_THROW(buffer.ReadBlock(-1, 1), std::out_of_range);
    EXPECT_THROW(buffer.ReadBlock(7, 1), std::out_of_range) << "room that was not written";
}

TEST(BytesBuffer, GrowsToTwiceItsSizeOrByWhatIsAskedFor) {
    const struct {
        int32_t Capacity, Written, Asked, Expected;
    } CASES[] = {
        {256, 200, 50, 256}, {256, 200, 100, 512}, {256, 200, 1000, 1256}, {100, 100, 0, 356}, {512, 512, 0, 1024}};
    for (const auto& row : CASES) {
        BytesBuffer buffer(row.Capacity);
        buffer.WriteBlock(std::vector<uint8_t>(row.Written, 9));
        EXPECT_EQ(static_cast<int32_t>(buffer.GetSpan(row.Asked).size()), row.Expected - row.Written);
        EXPECT_EQ(buffer.ReadByte(row.Written - 1), 9) << "growing keeps what was written";
    }
}

TEST(BytesBuffer, RefusesWhatMakesNoSense) {
    EXPECT_THROW(BytesBuffer(0), std::invalid_argument);
    BytesBuffer buffer(16);
    buffer.WriteByte(1);
    EXPECT_THROW(buffer.GetSpan(-1), std::invalid_argument);
    EXPECT_THROW(buffer.GetSpan(std::numeric_limits<int32_t>::max()), std::overflow_error);
    EXPECT_THROW(buffer.Advance(-1), std::invalid_argument);
    EXPECT_THROW(buffer.Advance(16), std::logic_error);
    EXPECT_EQ(buffer.BytesWritten(), 1);

    buffer.Dispose();
    buffer.Dispose();
    EXPECT_THROW(buffer.WriteByte(1), std::logic_error);
    EXPECT_THROW(buffer.Clear(), std::logic_error);
}

TEST(BytesBuffer, CountsWhatItGivesToStreams) {
    BytesBuffer buffer(16);
    std::ostringstream stream;
    for (const uint8_t letter : {'a', 'b'}) {
        buffer.WriteByte(letter);
        buffer.CopyTo(stream);
    }
    EXPECT_EQ(stream.str(), "ab");
    EXPECT_EQ(buffer.BytesWritten(), 0);
    EXPECT_EQ(buffer.BytesCommitted(), 2);
}

}
}
