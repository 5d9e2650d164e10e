// A client seals its inputs with a key that only it and its game server can work out. A hostile server can let its
// visitor sign another server's question, and so log in there in the visitor's name. But without the key it can't play
// there: that server takes only sealed inputs. Any thread.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace Drovix::Engine {

using SealKey = std::array<uint8_t, 16>;

/// A server's half of the keys. It is made anew with each server.
class ServerSeal {
public:
    ServerSeal();
    /// The half that the clients get, in hexadecimal.
    const std::string& PublicKey() const { return m_public; }
    /// The key of the client that has answered the question with that proof (engine/LoginProof.h). None when the public
    /// key makes no sense.
    std::optional<SealKey> KeyOf(std::string_view p_publicKeyOfClient, uint64_t p_question) const;

private:
    std::array<uint8_t, 32> m_private;
    std::string m_public;
};

/// Works out the same key for the client that has the secret. None when the server's key makes no sense.
std::optional<SealKey> SealKeyFor(std::string_view p_secret, std::string_view p_publicKeyOfServer, uint64_t p_question);

uint64_t SealOf(std::span<const uint8_t> p_bytes, const SealKey& p_key);

}
