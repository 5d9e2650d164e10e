/*
 * Tests the functions that read raw datagrams before the library sees them: who is calling, which
 * slot sent it, and how many messages it holds. The datagrams are written out byte by byte, and an
 * empty result means that the datagram is refused.
 */
#include "net/transport/UdpDatagrams.h"

#include <gtest/gtest.h>

#include <vector>

namespace Drovix::Networking::Udp {
namespace {

TEST(ReadConnectRequest, FindsTheTypeOfTheCaller) {
    std::vector<uint8_t> request(56, 0);
    request[0] = 0x8F;  // with a time
    request[1] = 0xFF;
    request[8] = 0x82;  // connect, please acknowledge
    // The type is the last of the 56 bytes, so a request that is one byte shorter has none and is
    // refused.
    request[55] = 3;
    EXPECT_EQ(ReadConnectRequest(request)->Type, EClientType::Relay);
    // No client type has this number.
    request[55] = 5;
    EXPECT_FALSE(ReadConnectRequest(request));
    request[55] = 1;
    EXPECT_FALSE(ReadConnectRequest(std::span(request).first(55)));
    request[8] = 0x85;
    EXPECT_FALSE(ReadConnectRequest(request)) << "a ping";
}

TEST(CountMessages, RefusesWhatOurProgramsNeverSend) {
    using Bytes = std::vector<uint8_t>;
    const auto pings = [](size_t p_count) {
        Bytes commands;
        while (commands.size() < 4 * p_count) commands.insert(commands.end(), {5, 0, 0, 0});
        return commands;
    };
    const struct {
        const char* Name;
        uint16_t LastMessage;
        Bytes Commands;
        // Empty means refused. That differs from 0, which is a valid datagram without messages,
        // such as one of pings alone.
        std::optional<int> Expected;
    } CASES[] = {
        {"next message", 7, {6, 0, 0, 8, 0, 1, 'a'}, 1},
        {"two messages and a ping", 7, {6, 0, 0, 8, 0, 0, 5, 0, 0, 0, 9, 0, 0, 0, 0, 1, 0, 1, 'a'}, 2},
        {"a double", 7, {6, 0, 0, 7, 0, 1, 'a'}, 1},
        {"1,024 ahead, numbers begin again", 65535, {6, 0, 3, 0xFF, 0, 0}, 1},
        {"1,025 ahead", 65535, {6, 0, 4, 0, 0, 0}, {}},
        {"1,025 ahead, behind others", 0, {5, 0, 0, 0, 9, 0, 0, 0, 0, 1, 0, 1, 'a', 6, 0, 4, 1, 0, 0}, {}},
        {"longer than the datagram", 7, {6, 0, 0, 8, 0, 2, 'a'}, {}},
        {"half a command", 7, {6, 0, 0, 8, 0}, {}},
        {"no such command", 7, {13, 0, 0, 0, 0, 0, 0, 0}, {}},
        {"sequenced", 7, {7, 0, 0, 8, 0, 1, 0, 1, 'a'}, {}},
        {"as many commands as the library sends", 7, pings(32), 0},
        {"one more", 7, pings(33), {}},
    };
    // A message has its number in its third and fourth byte, and the distance from LastMessage is
    // taken modulo 65536. From 65535, 1,024 ahead is 1023 = 0x03FF, which is allowed, and 1,025
    // ahead is 1024 = 0x0400, which is not. From 0, 1,025 ahead is 0x0401, and it is found even
    // behind other commands.
    for (const auto& row : CASES) {
        Bytes datagram = {0x00, 0x03, 1, 2, 3, 4};  // from slot 3, without a time, and the connection's number
        datagram.insert(datagram.end(), row.Commands.begin(), row.Commands.end());
        EXPECT_EQ(ReadSender(datagram), 3);
        EXPECT_EQ(CountMessages(datagram, row.LastMessage, 1024), row.Expected) << row.Name;
    }
}

}
}
