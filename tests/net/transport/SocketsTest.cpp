/*
 * Sends empty and filled datagrams over loopback to a socket that drops the empty ones, and checks
 * that just the filled ones can be received.
 */
#include "net/transport/Sockets.h"

#include <gtest/gtest.h>
#include <sys/socket.h>

#include <string>

namespace Drovix::Networking {
namespace {

TEST(Sockets, CanDropDatagramsWithoutContent) {
    const Socket listener = OpenSocket(SOCK_DGRAM), caller = OpenSocket(SOCK_DGRAM);
    Bind(listener, MakeEndpoint(LOOPBACK, 0));
    DropEmptyDatagrams(listener.Handle());
    const Endpoint target = listener.LocalEndpoint();
    for (const std::string text : {"", "a", "", "bc"})
        sendto(caller.Handle(), text.data(), text.size(), 0, reinterpret_cast<const sockaddr*>(&target), sizeof target);
    char bytes[8];
    // An undropped empty datagram would make recv return 0 here, so the lengths 1 and 2 in a row
    // show that both were skipped.
    EXPECT_EQ(recv(listener.Handle(), bytes, sizeof bytes, 0), 1);
    EXPECT_EQ(recv(listener.Handle(), bytes, sizeof bytes, 0), 2);
}

}
}
