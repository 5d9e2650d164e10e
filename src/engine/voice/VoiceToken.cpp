#include "engine/voice/VoiceToken.h"

#include <sodium.h>

#include <charconv>

namespace Drovix::Voip {

static constexpr size_t HEX_LENGTH = 2 * sizeof(Signature);

std::string Claims::ToText() const { return std::to_string(Expires) + "\n" + User + "\n" + Channel; }

std::optional<Claims> Claims::Parse(std::string_view p_text) {
    const size_t first = p_text.find('\n'), second = p_text.find('\n', first + 1);
    if (second == p_text.npos) return std::nullopt;
    Claims claims{std::string(p_text.substr(first + 1, second - first - 1)), std::string(p_text.substr(second + 1))};
    const char* end = p_text.data() + first;
    if (claims.User.empty() || std::from_chars(p_text.data(), end, claims.Expires).ptr != end) return std::nullopt;
    return claims;
}

Token Token::Sign(const Voip::Claims& p_claims, std::string_view p_key) {
    Token token{p_claims};
    const std::string text = p_claims.ToText();
    crypto_auth_hmacsha256_state state;
    crypto_auth_hmacsha256_init(&state, reinterpret_cast<const uint8_t*>(p_key.data()), p_key.size());
    crypto_auth_hmacsha256_update(&state, reinterpret_cast<const uint8_t*>(text.data()), text.size());
    crypto_auth_hmacsha256_final(&state, token.Signature.data());
    return token;
}

bool Token::IsSignedWith(std::string_view p_key) const {
    return crypto_verify_32(Signature.data(), Sign(Claims, p_key).Signature.data()) == 0;
}

std::string Token::ToText() const {
    char hex[HEX_LENGTH + 1];
    return sodium_bin2hex(hex, sizeof hex, Signature.data(), Signature.size()) + Claims.ToText();
}

std::optional<Token> Token::Parse(std::string_view p_text) {
    const auto claims = p_text.size() > HEX_LENGTH ? Voip::Claims::Parse(p_text.substr(HEX_LENGTH)) : std::nullopt;
    if (!claims) return std::nullopt;
    Token token{*claims};
    if (sodium_hex2bin(token.Signature.data(), token.Signature.size(), p_text.data(), HEX_LENGTH, nullptr, nullptr,
                       nullptr) != 0)
        return std::nullopt;
    return token;
}

}
