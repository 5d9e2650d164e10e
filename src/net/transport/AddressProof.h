// A caller proves that the address it writes on its datagrams is its own, before it gets a slot or more bytes than it
// has sent: the listener answers a request with a cookie and remembers nothing, the caller asks again with the cookie.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "core/base/Flow.h"
#include "data/net/EndpointTypes.h"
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

/// How many connections one address may have, and how often it may call. The processes of this machine have no limit.
class AddressLimit {
public:
    static constexpr uint16_t DEFAULT = 32;

    explicit AddressLimit(uint16_t p_most) : m_most(p_most) {}
    /// p_present is the number of connections that the address has already. A refusal is logged at most once a second.
    bool AllowsAnother(const Endpoint& p_caller, size_t p_present);

private:
    void Tell(const Endpoint& p_caller, const std::string& p_why, double p_now);

    const uint16_t m_most;
    Flows m_calls;  ///< by address
    double m_nextLine = 0;
};

}
