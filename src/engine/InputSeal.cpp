/*
 * Derives the same key on both sides and computes seals with it. The server combines its private
 * half with the client's login key, the client its login key with the server's public half, and
 * both paths end in KeyFrom. Login keys are made for signing, so they are first converted to the
 * form that the key exchange takes.
 */
#include "engine/InputSeal.h"

#include <sodium.h>

#include <algorithm>

#include "engine/Hex.h"
#include "engine/LoginProof.h"

namespace Drovix::Engine {

namespace {

using Bytes32 = std::array<uint8_t, 32>;
static_assert(crypto_scalarmult_BYTES == 32 && crypto_scalarmult_SCALARBYTES == 32 && crypto_sign_PUBLICKEYBYTES == 32);
static_assert(std::tuple_size_v<SealKey> == crypto_shorthash_KEYBYTES);

std::optional<Bytes32> ReadHex(std::string_view p_text) {
    Bytes32 bytes;
    return FromHex(p_text, bytes) ? std::optional(bytes) : std::nullopt;
}

/// Both sides get the same from their own private key and the other's public one. The question makes the key another
/// one for each connection.
std::optional<SealKey> KeyFrom(const Bytes32& p_private, const Bytes32& p_public, uint64_t p_question) {
    Bytes32 shared;
    // Fails for degenerate public keys, whose result wouldn't depend on the private key.
    if (crypto_scalarmult(shared.data(), p_private.data(), p_public.data()) != 0) return std::nullopt;
    const std::string question = std::to_string(p_question);
    SealKey key;
    // The shared secret is the key of the hash and the question, in decimal, its message. Both
    // sides must use this same form, or their seals differ.
    crypto_generichash(key.data(), key.size(), reinterpret_cast<const uint8_t*>(question.data()), question.size(),
                       shared.data(), shared.size());
    return key;
}

}

ServerSeal::ServerSeal() {
    randombytes_buf(m_private.data(), m_private.size());
    Bytes32 key;
    crypto_scalarmult_base(key.data(), m_private.data());
    m_public = ToHex(key);
}

std::optional<SealKey> ServerSeal::KeyOf(std::string_view p_publicKeyOfClient, uint64_t p_question) const {
    const std::optional<Bytes32> signing = ReadHex(p_publicKeyOfClient);
    Bytes32 key;
    // Refuses text that isn't 64 hexadecimal digits, and bytes that aren't a valid signing key.
    if (!signing || crypto_sign_ed25519_pk_to_curve25519(key.data(), signing->data()) != 0) return std::nullopt;
    return KeyFrom(m_private, key, p_question);
}

std::optional<SealKey> SealKeyFor(std::string_view p_secret, std::string_view p_publicKeyOfServer,
                                  uint64_t p_question) {
    const std::optional<Bytes32> server = ReadHex(p_publicKeyOfServer);
    if (!server) return std::nullopt;
    const std::array<uint8_t, 64> signing = PrivateKeyOf(p_secret);
    Bytes32 key;
    crypto_sign_ed25519_sk_to_curve25519(key.data(), signing.data());
    return KeyFrom(key, *server, p_question);
}

uint64_t SealOf(std::span<const uint8_t> p_bytes, const SealKey& p_key) {
    std::array<uint8_t, crypto_shorthash_BYTES> hash;
    crypto_shorthash(hash.data(), p_bytes.data(), p_bytes.size(), p_key.data());
    uint64_t seal = 0;
    // The first byte ends up highest: 01 02 gives 0x01 and then 0x0102. So the number doesn't
    // depend on the processor's byte order.
    for (const uint8_t byte : hash) seal = seal << 8 | byte;
    return seal;
}

}
