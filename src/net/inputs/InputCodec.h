// Inputs as bytes, and the checks at the door: behind them a handler trusts the sender's role and rights, and every
// number to be finite. Any thread.
#pragma once
#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>

#include "core/types/InputContract.h"
#include "ecs/Component.h"
#include "ecs/Fwd.h"
#include "net/inputs/NetworkPeerResolver.h"
#include "net/transport/Packet.h"

namespace Drovix::Networking {

/// A peer has sent an input that it may not send. The network manager drops the datagram, and logs that at most once a
/// second.
class InputRefused : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// The type's name, or "Data key 999" for a key that is none.
std::string NameOfKey(uint16_t p_key);
/// The contract in the row of that type. For a key that is no input, it is a contract by which nobody may send it.
const InputContract& ContractOf(uint16_t p_key);
/// False for a client without the rights. Its input is ignored, which is no error: an honest client plays on while its
/// login is confirmed. Throws InputRefused for a type that no client or no such role may send, and for a body that is
/// too large.
[[nodiscard]] bool CheckSender(InputOrigin p_origin, uint16_t p_key, size_t p_bodySize);

/// Decodes the body for a key that has passed CheckSender. Empty for nil. Throws InputRefused.
AnyComponent DecodeInput(uint16_t p_key, std::span<const uint8_t> p_body);
/// The memory that the value takes, with all that it points to.
size_t MemoryOf(uint16_t p_key, const AnyComponent& p_data);
/// The component number for a key that has passed CheckSender.
ComponentNumber CommandNumberOf(uint16_t p_key);

/// Behind an input that needs a login stands the client's seal, once it has a key for it (engine/InputSeal.h).
inline constexpr size_t SEAL_BYTES = 8;
bool NeedsSeal(uint16_t p_key);
/// The value must have the type that the header names.
Packet InputPacket(const PacketInfos& p_header, const AnyComponent& p_data,
                   const std::optional<Engine::SealKey>& p_seal = {});
Packet InputPacket(const PacketInfos& p_header, std::span<const uint8_t> p_body,
                   const std::optional<Engine::SealKey>& p_seal = {});
/// The body without its seal; none when the seal is missing or wrong.
std::optional<std::span<const uint8_t>> OpenSeal(const PacketInfos& p_header, std::span<const uint8_t> p_body,
                                                 const Engine::SealKey& p_key);

}
