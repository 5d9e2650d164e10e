/*
 * Writes claims as eight lines of text, signs that text with HMAC-SHA256 and reads both back. A
 * token's text is the signature in hex followed by the claims. Parse checks just the form;
 * IsSignedWith tells whether the signature is genuine, and neither looks at whether the claims
 * have expired. IsSignedWith writes the claims out again and signs them, so ToText must give the
 * same text for the same values, or genuine tokens fail.
 */
#include "engine/voice/VoiceToken.h"

#include <sodium.h>

#include <charconv>
#include <cmath>

#include "engine/Hex.h"

namespace Drovix::Voip {

static constexpr size_t HEX_LENGTH = 2 * sizeof(Signature);

/// Each field is a line. A number is written so that reading it gives the same number.
template <class T>
static std::string Line(T p_number) {
    char text[64];
    return "\n" + std::string(text, std::to_chars(text, std::end(text), p_number).ptr);
}

// User and Channel must have no line break: one more would make nine lines, which Parse refuses.
std::string Claims::ToText() const {
    const auto& [maySpeak, range, place] = Rights;
    return std::to_string(Expires) + "\n" + User + "\n" + Channel + Line(int{maySpeak}) + Line(range) + Line(place.X) +
           Line(place.Y) + Line(place.Z);
}

template <class T>
static bool Read(std::string_view p_line, T& p_number) {
    const char* end = p_line.data() + p_line.size();
    const auto [stop, error] = std::from_chars(p_line.data(), end, p_number);
    // The whole line must be the number: `12x` stops at the x and fails. from_chars also takes
    // `inf` and `nan`, which the limit turns away.
    return error == std::errc() && stop == end && std::abs(static_cast<double>(p_number)) < 1e15;
}

std::optional<Claims> Claims::Parse(std::string_view p_text) {
    std::array<std::string_view, 8> lines;
    for (std::string_view& line : lines) {
        // A null view means that the text is used up, while an empty last line still has a
        // pointer. So seven lines end here, and a ninth leaves p_text not null, which fails below.
        if (p_text.data() == nullptr) return std::nullopt;
        line = p_text.substr(0, p_text.find('\n'));
        p_text = line.size() < p_text.size() ? p_text.substr(line.size() + 1) : std::string_view();
    }
    Claims claims{std::string(lines[1]), std::string(lines[2])};
    auto& [maySpeak, range, place] = claims.Rights;
    int isAllowed = 0;
    const bool isValid = p_text.data() == nullptr && !claims.User.empty() && Read(lines[0], claims.Expires) &&
                         Read(lines[3], isAllowed) && Read(lines[4], range) && Read(lines[5], place.X) &&
                         Read(lines[6], place.Y) && Read(lines[7], place.Z);
    maySpeak = isAllowed != 0;
    return isValid ? std::optional(claims) : std::nullopt;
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

std::string Token::ToText() const { return Engine::ToHex(Signature) + Claims.ToText(); }

std::optional<Token> Token::Parse(std::string_view p_text) {
    const auto claims = p_text.size() > HEX_LENGTH ? Voip::Claims::Parse(p_text.substr(HEX_LENGTH)) : std::nullopt;
    if (!claims) return std::nullopt;
    Token token{*claims};
    return Engine::FromHex(p_text.substr(0, HEX_LENGTH), token.Signature) ? std::optional(token) : std::nullopt;
}

/// The signed text has no user, so nobody can take it for a login or a right.
std::string SignTime(int64_t p_now, std::string_view p_key) {
    return Engine::ToHex(Token::Sign({.Expires = p_now}, p_key).Signature) + std::to_string(p_now);
}

std::optional<int64_t> ReadTime(std::string_view p_text, std::string_view p_key) {
    int64_t time = 0;
    if (p_text.size() <= HEX_LENGTH || !Read(p_text.substr(HEX_LENGTH), time)) return std::nullopt;
    // Writes the text anew and compares the whole of it, so another spelling of the same time
    // fails: `01000` reads as 1000, which is written `1000`. How old the time is, the caller must
    // judge.
    const std::string genuine = SignTime(time, p_key);
    const bool isGenuine =
        genuine.size() == p_text.size() && sodium_memcmp(genuine.data(), p_text.data(), genuine.size()) == 0;
    return isGenuine ? std::optional(time) : std::nullopt;
}

}
