// Datagrams as the UDP library makes them, looked at before the library does: it trusts its peers too much.
#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "data/net/EndpointTypes.h"

namespace Drovix::Networking::Udp {

/// The sender's number in our table of connections. None for one that has no connection yet.
std::optional<uint16_t> ReadSender(std::span<const uint8_t> p_datagram);

struct ConnectRequest {
    EClientType Type;
    uint32_t Data;       ///< with the cookie
    uint32_t ConnectId;  ///< the caller's own, as it stands there
};
/// None for anything that is no proper request.
std::optional<ConnectRequest> ReadConnectRequest(std::span<const uint8_t> p_datagram);
/// Without a cookie: a listener only answers it with one.
std::vector<uint8_t> MakeConnectRequest(EClientType p_type, uint32_t p_connectId);

/// Whether a connection's datagram is what a program of ours sends. `p_lastMessage` is the number of the last reliable
/// message that was handed over. Messages far ahead of it would have to wait in a list that the library searches from
/// one end: a few such datagrams would keep a server busy. Honest ones are sent again when their turn is nearer.
bool IsAcceptable(std::span<const uint8_t> p_datagram, uint16_t p_lastMessage);

}
