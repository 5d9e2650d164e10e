// Checks datagrams of the UDP library before the library reads them, because it trusts its peers too much.
#pragma once
#include <enet/enet.h>

#include <cstdint>
#include <optional>
#include <span>

#include "data/net/EndpointTypes.h"

namespace Drovix::Networking::Udp {

/// The sender's number in our table of connections. None for a sender that has no connection yet.
std::optional<uint16_t> ReadSender(std::span<const uint8_t> p_datagram);

/// Behind its header, each datagram has the secret number that the caller has chosen for the connection; 0 before there
/// is one. A stranger who writes a player's address on a datagram doesn't know it.
uint32_t ReadConnectionNumber(std::span<const uint8_t> p_datagram);
/// Makes a host of the library send these numbers, and refuse datagrams with others.
void UseConnectionNumbers(ENetHost& p_host);

struct ConnectRequest {
    EClientType Type;
    uint32_t Data;       ///< with the cookie
    uint32_t ConnectId;  ///< chosen by the caller, copied as it is
};
/// None when the datagram is no correct request.
std::optional<ConnectRequest> ReadConnectRequest(std::span<const uint8_t> p_datagram);

/// The number of messages in a datagram of a connection, or none when none of our programs could have sent it.
/// `p_lastMessage` is the number of the last reliable message that was handed over. Messages more than `p_mostAhead`
/// ahead of it are refused: they would wait in a list that the library searches from one end, so a few of them could
/// keep a server busy. Honest peers send such a message again later.
std::optional<int> CountMessages(std::span<const uint8_t> p_datagram, uint16_t p_lastMessage, int p_mostAhead);

}
