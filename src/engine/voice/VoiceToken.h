// Tokens that let a player into the voice service. Game servers sign them with a key that they share with the service.
// Any thread.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/Math.h"

namespace Drovix::Voip {

/// The environment variable in which a game server finds the signing key.
inline constexpr const char* KEY_VARIABLE = "DROVIX_VOICE_KEY";

/// The rights of a user in a channel. The game server renews them, so they last only as long as it agrees.
struct Rights {
    static constexpr int64_t SECONDS = 60;
    /// The client tells its place more often than the server. It is believed up to this distance from `Place`.
    static constexpr float TOLERANCE = 15;

    bool MaySpeak = false;
    float Range = 0;  ///< the user hears nobody beyond this distance; 0: everybody, wherever they are
    Vector3 Place;    ///< where the server saw the user
};

struct Claims {
    std::string User;
    std::string Channel;    ///< empty: to log in
    int64_t Expires = 0;    ///< Unix time: of rights by the clock of the voice service, of a login by the server's
    Voip::Rights Rights{};  ///< in the channel

    std::string ToText() const;
    static std::optional<Claims> Parse(std::string_view p_text);
};

using Signature = std::array<uint8_t, 32>;

/// The signature of a login is the key of all packets between client and service. It is never sent to the service,
/// which can work it out.
struct Token {
    Voip::Claims Claims;
    Voip::Signature Signature{};

    static Token Sign(const Voip::Claims& p_claims, std::string_view p_key);
    bool IsSignedWith(std::string_view p_key) const;

    std::string ToText() const;
    static std::optional<Token> Parse(std::string_view p_text);
};

/// Writes what time it is for the voice service. A client gets this text from the service, and hands it to its game
/// server when it asks for rights. So rights end by one clock, whatever time it is on the servers that sign them.
std::string SignTime(int64_t p_now, std::string_view p_key);
/// None when the text is forged.
std::optional<int64_t> ReadTime(std::string_view p_text, std::string_view p_key);

}
