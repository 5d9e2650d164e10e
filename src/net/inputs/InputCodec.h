// Inputs as bytes, and the checks at the door: behind them a handler trusts the sender's role and every number to be
// finite. Any thread.
#pragma once
#include <cstdint>
#include <span>
#include <stdexcept>

#include "ecs/Component.h"
#include "ecs/Fwd.h"
#include "net/inputs/NetworkPeerResolver.h"
#include "net/transport/Packet.h"

namespace Drovix::Networking {

/// A peer's fault. The network manager drops the datagram and logs it, once a second at most.
class InputRefused : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// A byte of a list can become a hundred in memory. A whole avatar, the largest input of a player, is far below this.
inline constexpr size_t MAX_BODY_OF_CLIENT = 16 * 1024;

/// Throws InputRefused unless the type's INPUT row lets that role send it.
void CheckSender(InputOrigin p_origin, uint16_t p_key, size_t p_bodySize);
/// For a key that has passed that check. None for nil. Throws InputRefused.
AnyComponent DecodeInput(uint16_t p_key, std::span<const uint8_t> p_body);
/// For such a key too.
ComponentNumber CommandNumberOf(uint16_t p_key);

/// The value is of the type that the header names.
Packet InputPacket(const PacketInfos& p_header, const AnyComponent& p_data);
Packet InputPacket(const PacketInfos& p_header, std::span<const uint8_t> p_body);

}
