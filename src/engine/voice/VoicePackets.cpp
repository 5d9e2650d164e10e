/*
 * Turns a packet into the bytes of one datagram and back. Seal writes the kind and the members
 * into a body, encrypts it with the login's signature and puts the claims, with their length, and
 * a random nonce before it. Open takes these parts off in the same order, checks the seal and
 * reads the body into a packet of that kind. Describe gives one order of members to both Writer
 * and Reader, so the two can't drift apart. ClaimsOf reads just the plain claims, which are needed
 * to work out the key for Open.
 */
#include "engine/voice/VoicePackets.h"

#include <sodium.h>

#include <bit>
#include <cmath>
#include <stdexcept>

namespace Drovix::Voip {
namespace {

constexpr size_t NONCE = crypto_secretbox_NONCEBYTES, MAC = crypto_secretbox_MACBYTES;

uint8_t* BytesOf(std::string& p_text) { return reinterpret_cast<uint8_t*>(p_text.data()); }

/// The members in their order on the wire, for writing and for reading.
void Describe(auto& p_to, Vector3& p_value) { p_to(p_value.X), p_to(p_value.Y), p_to(p_value.Z); }
void Describe(auto& p_to, Seat& p_value) { p_to(p_value.Id), p_to(p_value.Token), p_to(p_value.Position); }
void Describe(auto& p_to, Presence& p_value) {
    p_to(p_value.Counter), p_to(p_value.IsLeaving), p_to(p_value.Seats), p_to(p_value.Proof);
}
void Describe(auto& p_to, Roster& p_value) {
    p_to(p_value.SeatId), p_to(p_value.IsAdmitted), p_to(p_value.Users), p_to(p_value.Proof), p_to(p_value.Time);
}
void Describe(auto& p_to, Spoken& p_value) { p_to(p_value.Sequence), p_to(p_value.SeatIds), p_to(p_value.Opus); }
void Describe(auto& p_to, Heard& p_value) {
    p_to(p_value.SeatId), p_to(p_value.User), p_to(p_value.Position), p_to(p_value.Sequence), p_to(p_value.Opus);
}

/// Numbers take seven bits a byte, the lowest first.
struct Writer {
    std::string Bytes;

    void operator()(uint32_t p_value) {
        // 300 becomes the bytes 172 and 2: the low seven bits, 44, with 128 added because more
        // follows, then 300 >> 7 = 2.
        for (; p_value >= 128; p_value >>= 7) Bytes += static_cast<char>(p_value | 128);
        Bytes += static_cast<char>(p_value);
    }
    void operator()(bool p_value) { (*this)(uint32_t{p_value}); }
    void operator()(float p_value) { (*this)(std::bit_cast<uint32_t>(p_value)); }
    // Not const, because the overload for `auto&` would then fit a string better and look for a
    // Describe.
    void operator()(std::string& p_text) {
        (*this)(static_cast<uint32_t>(p_text.size()));
        Bytes += p_text;
    }
    template <class T>
    void operator()(std::vector<T>& p_list) {
        (*this)(static_cast<uint32_t>(p_list.size()));
        for (T& item : p_list) (*this)(item);
    }
    void operator()(auto& p_value) { Describe(*this, p_value); }
};

struct Reader {
    std::string_view Bytes;
    bool IsValid = true;

    uint32_t Number() {
        uint32_t value = 0;
        // At most five bytes, with shifts from 0 to 28. If the fifth still says that more follows,
        // or the bytes run out, the reader becomes invalid and stays so.
        for (int shift = 0; shift < 32 && !Bytes.empty(); shift += 7) {
            const auto byte = static_cast<uint8_t>(Bytes.front());
            Bytes.remove_prefix(1);
            value |= uint32_t{byte & 127u} << shift;
            if (byte < 128) return value;
        }
        IsValid = false;
        return 0;
    }
    size_t Count() {
        const size_t count = Number();
        // An item takes at least one byte, so a count above the bytes left can't be true. Without
        // this check, a few bytes could make `resize` ask for memory for four billion items.
        IsValid = IsValid && count <= Bytes.size();
        return IsValid ? count : 0;
    }
    void operator()(uint32_t& p_value) { p_value = Number(); }
    void operator()(bool& p_value) { p_value = Number() != 0; }
    void operator()(float& p_value) {
        p_value = std::bit_cast<float>(Number());
        // Also false for NaN and infinity, so a packet with these is refused.
        IsValid = IsValid && std::abs(p_value) < 1e9f;
    }
    void operator()(std::string& p_text) {
        const size_t count = Count();
        p_text = Bytes.substr(0, count);
        Bytes.remove_prefix(count);
    }
    template <class T>
    void operator()(std::vector<T>& p_list) {
        p_list.resize(Count());
        for (T& item : p_list) (*this)(item);
    }
    void operator()(auto& p_value) { Describe(*this, p_value); }
};

}

std::string Seal(const Packet& p_packet, const Token& p_login) {
    static const int isReady = sodium_init();
    if (isReady < 0) throw std::runtime_error("libsodium cannot start");
    Writer body, datagram;
    body(static_cast<uint32_t>(p_packet.index()));
    // By value, because Describe wants a value it may change, and the packet is const.
    std::visit([&](auto p_kind) { body(p_kind); }, p_packet);
    std::string claims = std::holds_alternative<Presence>(p_packet) ? p_login.Claims.ToText() : "";
    datagram(claims);
    const size_t start = datagram.Bytes.size();
    datagram.Bytes.resize(start + NONCE + MAC + body.Bytes.size());
    uint8_t* nonce = BytesOf(datagram.Bytes) + start;
    randombytes_buf(nonce, NONCE);
    crypto_secretbox_easy(nonce + NONCE, BytesOf(body.Bytes), body.Bytes.size(), nonce, p_login.Signature.data());
    return std::move(datagram.Bytes);
}

std::optional<Claims> ClaimsOf(std::string_view p_datagram) {
    std::string claims;
    Reader{p_datagram}(claims);
    return Claims::Parse(claims);
}

std::optional<Packet> Open(std::string_view p_datagram, const Signature& p_key) {
    Reader datagram{p_datagram};
    std::string claims;
    datagram(claims);
    // Must come before the subtraction below, which would otherwise wrap around to a huge size.
    if (!datagram.IsValid || datagram.Bytes.size() < NONCE + MAC) return std::nullopt;
    std::string bytes(datagram.Bytes.size() - NONCE - MAC, 0);
    const auto* nonce = reinterpret_cast<const uint8_t*>(datagram.Bytes.data());
    if (crypto_secretbox_open_easy(BytesOf(bytes), nonce + NONCE, bytes.size() + MAC, nonce, p_key.data()) != 0)
        return std::nullopt;
    // In the order of the types in Packet, because Seal writes the variant's index.
    static const Packet KINDS[] = {Presence{}, Roster{}, Spoken{}, Heard{}};
    Reader body{bytes};
    // An unreadable kind comes back as 0 and passes the next check, but IsValid is then false and
    // the packet is refused at the end.
    const uint32_t kind = body.Number();
    if (kind >= std::size(KINDS)) return std::nullopt;
    Packet packet = KINDS[kind];
    std::visit([&](auto& p_kind) { body(p_kind); }, packet);
    if (!body.IsValid) return std::nullopt;
    return packet;
}

}
