// How a client proves to a game server who its user is. The services give the client a secret, and keep only the public
// key that belongs to it. The client signs the server's question with the secret. So neither that server nor anybody
// who listens gets something that could be used later. A hostile server can still pass on another server's question
// while the client logs in: engine/InputSeal.h makes that useless. Any thread.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Drovix::Engine {

/// The public key in hexadecimal. Nobody can work out the secret from it.
std::string PublicKeyOf(std::string_view p_secret);
/// The key with which the client signs.
std::array<uint8_t, 64> PrivateKeyOf(std::string_view p_secret);

struct LoginProof {
    uint64_t Question = 0;
    std::string PublicKey;

    /// A text of at most 215 characters.
    static std::string Sign(uint64_t p_question, std::string_view p_secret);
    /// None when the text is no proof, or is not signed with the key that it names.
    static std::optional<LoginProof> Read(std::string_view p_text);
};

}
