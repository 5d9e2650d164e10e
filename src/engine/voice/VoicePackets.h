// The datagrams between a client and the voice service. They may be lost, and each is sealed with the signature of the
// client's login. Nothing is acknowledged: a client says again and again where it is, and the service answers who else
// is there. Any thread.
#pragma once
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "engine/Math.h"
#include "engine/voice/VoiceToken.h"

namespace Drovix::Voip {

/// One channel of a client.
struct Seat {
    uint32_t Id = 0;  ///< the client's own number for the channel
    std::string Token;
    Vector3 Position;
};

struct Presence {
    uint32_t Counter = 0;  ///< grows, so that a recorded presence is of no use
    bool IsLeaving = false;
    std::vector<Seat> Seats;
    std::string Proof;  ///< the newest one that the service has sent
};

/// The answers to a presence: one for the login, whose seat is 0, and one for each seat. A seat that has just had its
/// answer gets the next one a second later.
struct Roster {
    uint32_t SeatId = 0;
    bool IsAdmitted = false;
    std::vector<std::string> Users;  ///< the other users, the nearest first
    /// The answer for the login has a proof. The service obeys a presence only with this proof, because it shows that
    /// the client gets what is sent to its address. Otherwise somebody could have voices sent to a stranger.
    std::string Proof;
    std::string Time;  ///< of the service, as `SignTime` writes it; in the answer for the login, once that is proven
};

/// 20 ms of a client's microphone, in at most MOST_OPUS_BYTES.
struct Spoken {
    uint32_t Sequence = 0;
    std::vector<uint32_t> SeatIds;
    std::string Opus;
};

struct Heard {
    uint32_t SeatId = 0;
    std::string User;
    Vector3 Position;
    uint32_t Sequence = 0;
    std::string Opus;
};

using Packet = std::variant<Presence, Roster, Spoken, Heard>;

inline constexpr size_t MAX_DATAGRAM = 1400;
inline constexpr size_t MOST_OPUS_BYTES = 256;  ///< usually, there are about 70

/// Seals a packet. A presence also carries the claims of its login as plain text: from them the service works out the
/// key.
std::string Seal(const Packet& p_packet, const Token& p_login);
/// Reads the claims of a datagram; none when it has none. They are not proven until Open has accepted the datagram.
std::optional<Claims> ClaimsOf(std::string_view p_datagram);
/// Opens a datagram; none when it is forged or malformed.
std::optional<Packet> Open(std::string_view p_datagram, const Signature& p_key);

}
