/*
 * Gives a caller a cookie that can be computed again and so needs no storage. Cookies hashes the
 * caller's address, port and a time step with a secret that the constructor draws, and AreOf
 * repeats that hash when the request comes back. Challenge carries the cookie in a datagram of
 * twelve bytes. KnownPlayers keeps endpoints in a set behind a lock, while MayAsk and MayCall go
 * through KeepsTo, with separate Flows for questions and calls.
 */
#include "net/transport/AddressProof.h"

#include <sodium.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <stdexcept>

#include "core/base/JDebug.h"
#include "engine/Clock.h"
#include "net/transport/BytesBuffer.h"

namespace Drovix::Networking::Udp {

static constexpr double COOKIE_SECONDS = 10;
/// For the UDP library these bytes come from no connection, and contain no command that it knows.
static constexpr std::array<uint8_t, 4> CHALLENGE_START = {0x0F, 0xFF, 0, 0};

std::array<uint8_t, 12> Challenge::Bytes() const {
    std::array<uint8_t, 12> bytes;
    const uint32_t cookie = htonl(Cookie);
    std::ranges::copy(CHALLENGE_START, bytes.begin());
    // ConnectId keeps the byte order it has in memory, here and in Read. Only the cookie is
    // big-endian, because Read takes it with ReadUint.
    std::memcpy(&bytes[4], &ConnectId, 4);
    std::memcpy(&bytes[8], &cookie, 4);
    return bytes;
}

std::optional<Challenge> Challenge::Read(std::span<const uint8_t> p_datagram) {
    if (p_datagram.size() != 12 || !std::ranges::equal(p_datagram.first(4), CHALLENGE_START)) return std::nullopt;
    Challenge challenge{.Cookie = ReadUint(p_datagram.subspan(8))};
    std::memcpy(&challenge.ConnectId, &p_datagram[4], 4);
    return challenge;
}

Cookies::Cookies() {
    if (sodium_init() < 0) throw std::runtime_error("This machine has no source of chance");
    randombytes_buf(m_secret.data(), m_secret.size());
}

uint32_t Cookies::For(const Endpoint& p_caller, double p_now) const {
    // Three numbers of the same type leave no padding, so the hash depends on nothing but their
    // values.
    const int64_t signedPart[] = {AddressOf(p_caller), PortOf(p_caller), std::llround(p_now / COOKIE_SECONDS)};
    uint8_t hash[crypto_shorthash_BYTES];
    crypto_shorthash(hash, reinterpret_cast<const uint8_t*>(signedPart), sizeof signedPart, m_secret.data());
    // The shift leaves 29 bits, so RequestData can shift the cookie up again without losing any.
    return std::max(1u, ReadUint(hash) >> TYPE_BITS);
}

bool Cookies::AreOf(uint32_t p_requestData, const Endpoint& p_caller, double p_now) const {
    const uint32_t cookie = p_requestData >> TYPE_BITS;
    // A cookie made at second 12 has step 1. At second 24 the step before is still 1, at second 25
    // it is 2, and the cookie is no longer valid.
    return cookie == For(p_caller, p_now) || cookie == For(p_caller, p_now - COOKIE_SECONDS);
}

static std::pair<uint32_t, uint16_t> Key(const Endpoint& p_caller) { return {AddressOf(p_caller), PortOf(p_caller)}; }

void KnownPlayers::Add(const Endpoint& p_caller) {
    const std::lock_guard lock(m_lock);
    m_callers.insert(Key(p_caller));
}
void KnownPlayers::Remove(const Endpoint& p_caller) {
    const std::lock_guard lock(m_lock);
    m_callers.erase(Key(p_caller));
}
bool KnownPlayers::Contains(const Endpoint& p_caller) const {
    const std::lock_guard lock(m_lock);
    return m_callers.contains(Key(p_caller));
}

bool AddressLimit::MayAsk(const Endpoint& p_caller) {
    // Pupils who wait for a place ask twice a second.
    return KeepsTo({20.0 * m_most, 10.0 * m_most}, m_questions, p_caller);
}

bool AddressLimit::MayCall(const Endpoint& p_caller) {
    // When a match ends, all players of a school call the next server at the same time, and some of them twice.
    return KeepsTo({3.0 * m_most, m_most / 8.0}, m_calls, p_caller);
}

bool AddressLimit::KeepsTo(Pace p_pace, Flows& p_flows, const Endpoint& p_caller) {
    if (AddressOf(p_caller) == LOOPBACK) return true;
    if (p_flows.TryAdd(CallerAt(AddressOf(p_caller)), 1, p_pace, Engine::SecondsSinceStart())) return true;
    Tell(p_caller, "calls too often, so this call gets no answer");
    return false;
}

void AddressLimit::Tell(const Endpoint& p_caller, const std::string& p_what) {
    const double now = Engine::SecondsSinceStart();
    // All addresses share this time, so a busy one can keep the line of another out of the log.
    if (now < m_nextLine) return;
    m_nextLine = now + 1;
    JDebug::LogWarning("The address of " + ToString(p_caller) + " " + p_what);
}

}
