// Checks datagrams of the UDP library before the library reads them, because it trusts its peers too much.
#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "data/net/EndpointTypes.h"

namespace Drovix::Networking::Udp {

/// The sender's number in our table of connections. None for a sender that has no connection yet.
std::optional<uint16_t> ReadSender(std::span<const uint8_t> p_datagram);

struct ConnectRequest {
    EClientType Type;
    uint32_t Data;       ///< with the cookie
    uint32_t ConnectId;  ///< chosen by the caller, copied as it is
};
/// None when the datagram is no correct request.
std::optional<ConnectRequest> ReadConnectRequest(std::span<const uint8_t> p_datagram);
/// A request without a cookie. A listener answers it only with a cookie.
std::vector<uint8_t> MakeConnectRequest(EClientType p_type, uint32_t p_connectId);

/// True when one of our programs could have sent this datagram of a connection. `p_lastMessage` is the number of the
/// last reliable message that was handed over. Messages more than `p_mostAhead` ahead of it are refused: they would
/// wait in a list that the library searches from one end, so a few of them could keep a server busy. Honest peers send
/// such a message again later.
bool IsAcceptable(std::span<const uint8_t> p_datagram, uint16_t p_lastMessage, int p_mostAhead);

}
