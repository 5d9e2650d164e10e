// A caller proves that the address it writes on its datagrams is its own, before it gets a slot or more bytes than it
// has sent: the listener answers a request with a cookie and remembers nothing, the caller asks again with the cookie.
#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <utility>

#include "core/base/Flow.h"
#include "data/net/EndpointTypes.h"
#include "engine/Clock.h"
#include "net/transport/BusiestAddress.h"
#include "net/transport/Sockets.h"

namespace Drovix::Networking::Udp {

/// The number that the library carries with a request has the client type in its low bits, the cookie in the others.
inline constexpr uint32_t TYPE_BITS = 3;
constexpr uint32_t RequestData(EClientType p_type, uint32_t p_cookie) {
    return p_cookie << TYPE_BITS | static_cast<uint32_t>(p_type);
}
constexpr EClientType TypeIn(uint32_t p_data) { return static_cast<EClientType>(p_data & ((1 << TYPE_BITS) - 1)); }

/// The answer to a request without a valid cookie.
struct Challenge {
    uint32_t ConnectId = 0;  ///< copied from the request: a stranger who can't see it can't forge the answer
    uint32_t Cookie = 0;

    std::array<uint8_t, 12> Bytes() const;
    static std::optional<Challenge> Read(std::span<const uint8_t> p_datagram);
};

/// Makes and checks cookies with a listener's secret.
class Cookies {
public:
    Cookies();
    /// The cookie for a caller. It is never 0, and is valid for ten to twenty seconds.
    uint32_t For(const Endpoint& p_caller, double p_now) const;
    bool AreOf(uint32_t p_requestData, const Endpoint& p_caller, double p_now) const;

private:
    std::array<uint8_t, 16> m_secret;
};

/// The callers that have logged in, by the endpoints from which they call the game. The TCP bridge learns from it which
/// of its callers are players. Any thread.
class KnownPlayers {
public:
    void Add(const Endpoint& p_caller);
    void Remove(const Endpoint& p_caller);
    bool Contains(const Endpoint& p_caller) const;

private:
    mutable std::mutex m_lock;
    std::set<std::pair<uint32_t, uint16_t>> m_callers;  ///< address and port
};

/// Limits how many connections without a login one address may have, and how often it may call. Without that, one
/// attacker could take nine tenths of a server's places. The players of a school, who share an address, would then get
/// in only one by one (EntityConnection.cpp). The processes of this machine have no limit.
class AddressLimit {
public:
    static constexpr uint16_t DEFAULT = 32;

    explicit AddressLimit(uint16_t p_most) : m_most(p_most) {}
    /// True when the caller may ask for a place. A refusal is logged at most once a second, here and below.
    bool MayAsk(const Endpoint& p_caller);

    /// Chooses the stranger who must leave, so that the caller gets a place. In p_strangers, the oldest come first. If
    /// the caller's address has as many connections as it may have, its oldest stranger leaves. Otherwise, if all
    /// places are taken, it is the oldest one of the address with most strangers. Returns the end of the list when
    /// nobody has to leave, and none when the caller gets no place now. The caller may then ask again.
    template <std::ranges::forward_range T, class TAddressOf, class TCalledAt>
    std::optional<std::ranges::iterator_t<T>> FindPlace(const Endpoint& p_caller, T& p_strangers,
                                                        TAddressOf p_addressOf, TCalledAt p_calledAt, bool p_isFull) {
        const auto leaver = FindLeaver(p_caller, p_strangers, p_addressOf, p_isFull);
        const bool mustLeave = leaver != std::ranges::end(p_strangers);
        // A whole school may come at once. Callers who are just logging in stay, and the new caller's library soon
        // asks again.
        constexpr double SECONDS_TO_LOG_IN = 5;
        const bool mustWait =
            p_isFull ? !mustLeave
                     : mustLeave && Engine::SecondsSinceStart() < std::invoke(p_calledAt, *leaver) + SECONDS_TO_LOG_IN;
        return mustWait || !MayCall(p_caller) ? std::nullopt : std::optional(leaver);
    }
    /// Counts the call of somebody for whom there is a place.
    bool MayCall(const Endpoint& p_caller);

private:
    template <std::ranges::forward_range T, class TAddressOf>
    auto FindLeaver(const Endpoint& p_caller, T& p_strangers, TAddressOf p_addressOf, bool p_isFull) {
        const uint32_t address = CallerAt(AddressOf(p_caller));
        const auto isNeighbour = [&](const auto& p_one) { return std::invoke(p_addressOf, p_one) == address; };
        if (address != 0 && std::ranges::count_if(p_strangers, isNeighbour) >= m_most) {
            Tell(p_caller, "has " + std::to_string(m_most) + " connections without a login (MaxConnectionsPerAddress)");
            return std::ranges::find_if(p_strangers, isNeighbour);
        }
        return p_isFull ? FirstOfBusiest(p_strangers, p_addressOf) : std::ranges::end(p_strangers);
    }

    bool KeepsTo(Pace p_pace, Flows& p_flows, const Endpoint& p_caller);
    void Tell(const Endpoint& p_caller, const std::string& p_what);

    const uint16_t m_most;
    Flows m_questions, m_calls;  ///< by address
    double m_nextLine = 0;
};

}
