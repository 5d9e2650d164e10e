/*
 * Derives a signing key pair from a secret, and uses it to sign and check login questions. Sign
 * writes the question, the public key and the signature as one text with spaces between them, and
 * Read takes the same three parts apart and verifies them. Read shows only that the sender holds
 * the key named in the text: whether the question and the key are the expected ones is for the
 * caller to compare.
 */
#include "engine/LoginProof.h"

#include <sodium.h>

#include <array>
#include <charconv>

#include "engine/Hex.h"

namespace Drovix::Engine {

namespace {

using PublicBytes = std::array<uint8_t, crypto_sign_PUBLICKEYBYTES>;
using PrivateBytes = std::array<uint8_t, crypto_sign_SECRETKEYBYTES>;
using SignatureBytes = std::array<uint8_t, crypto_sign_BYTES>;

const uint8_t* BytesOf(std::string_view p_text) { return reinterpret_cast<const uint8_t*>(p_text.data()); }

// The hash turns a secret of any length into a seed of fixed size. The same secret gives the same
// pair each time, so the pair needn't be stored.
std::pair<PublicBytes, PrivateBytes> KeysOf(std::string_view p_secret) {
    std::array<uint8_t, crypto_sign_SEEDBYTES> seed;
    crypto_generichash(seed.data(), seed.size(), BytesOf(p_secret), p_secret.size(), nullptr, 0);
    std::pair<PublicBytes, PrivateBytes> keys;
    crypto_sign_seed_keypair(keys.first.data(), keys.second.data(), seed.data());
    return keys;
}

}

std::string PublicKeyOf(std::string_view p_secret) { return ToHex(KeysOf(p_secret).first); }
std::array<uint8_t, 64> PrivateKeyOf(std::string_view p_secret) { return KeysOf(p_secret).second; }

std::string LoginProof::Sign(uint64_t p_question, std::string_view p_secret) {
    const auto [publicKey, privateKey] = KeysOf(p_secret);
    // The decimal text is signed, not the eight bytes of the number, so byte order plays no part.
    const std::string question = std::to_string(p_question);
    SignatureBytes signature;
    crypto_sign_detached(signature.data(), nullptr, BytesOf(question), question.size(), privateKey.data());
    return question + " " + ToHex(publicKey) + " " + ToHex(signature);
}

std::optional<LoginProof> LoginProof::Read(std::string_view p_text) {
    const std::string_view question = p_text.substr(0, p_text.find(' '));
    // Without a space, size() + 1 would lie past the end and substr would throw. The minimum makes
    // the rest empty instead.
    const std::string_view rest = p_text.substr(std::min(question.size() + 1, p_text.size()));
    const std::string_view key = rest.substr(0, rest.find(' '));
    PublicBytes publicKey;
    SignatureBytes signature;
    LoginProof proof{.PublicKey = std::string(key)};
    const auto [end, error] = std::from_chars(question.data(), question.data() + question.size(), proof.Question);
    // The number must fill its whole part: "12x" stops at the x and is refused. The signature
    // comes last, because it needs the bytes that both FromHex calls fill in.
    if (error != std::errc() || end != question.data() + question.size() || !FromHex(key, publicKey) ||
        !FromHex(rest.substr(std::min(key.size() + 1, rest.size())), signature) ||
        crypto_sign_verify_detached(signature.data(), BytesOf(question), question.size(), publicKey.data()) != 0)
        return std::nullopt;
    return proof;
}

}
