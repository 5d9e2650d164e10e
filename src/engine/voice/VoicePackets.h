// What a client and the voice service say to each other: datagrams that may be lost, each sealed with the signature of
// the client's login. Nothing is acknowledged: a client keeps saying where it is, and hears back who else is there.
// Any thread.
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
    uint32_t Id = 0;  ///< the client's own name for it
    std::string Token;
    bool IsPositional = false;
    float Range = 0;  ///< beyond it nothing is forwarded to this client; 0 until it has a place
    Vector3 Position;
};

struct Presence {
    uint32_t Counter = 0;  ///< grows, so that a recorded one is of no use
    bool IsLeaving = false;
    std::vector<Seat> Seats;
};

/// The answer to a presence: one for each seat, and one for the login, whose seat is 0.
struct Roster {
    uint32_t SeatId = 0;
    bool IsAdmitted = false;
    std::vector<std::string> Users;  ///< the others, the nearest first
};

/// 20 ms of a client's microphone.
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

/// A presence carries the claims of its login in the clear, from which the service gets the key.
std::string Seal(const Packet& p_packet, const Token& p_login);
/// None for a datagram without them. Unproven until the datagram has been opened.
std::optional<Claims> ClaimsOf(std::string_view p_datagram);
/// None for what is forged or malformed.
std::optional<Packet> Open(std::string_view p_datagram, const Signature& p_key);

}
