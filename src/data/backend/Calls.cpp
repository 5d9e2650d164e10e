/*
 * Decides whether a call may take its secret over a channel, and builds the bearer value.
 * Authorize asks IsThisMachine only when there is a secret and the channel is unencrypted.
 */
#include "data/backend/Calls.h"

#include <arpa/inet.h>
#include <strings.h>

namespace Drovix::Backend {

bool IsThisMachine(std::string_view p_host) {
    // inet_pton takes no brackets: "[::1]" must become "::1".
    if (p_host.starts_with('[') && p_host.ends_with(']')) p_host = p_host.substr(1, p_host.size() - 2);
    const std::string host(p_host);
    in_addr v4;
    if (inet_pton(AF_INET, host.c_str(), &v4) == 1) return ntohl(v4.s_addr) >> 24 == IN_LOOPBACKNET;
    in6_addr v6;
    if (inet_pton(AF_INET6, host.c_str(), &v6) == 1) return IN6_IS_ADDR_LOOPBACK(&v6);
    return strcasecmp(host.c_str(), "localhost") == 0;
}

std::string Authorize(const Call& p_call, const Channel& p_channel, std::string_view p_token) {
    // InMessage counts too, although such a call gets an empty value below.
    if (p_call.Secret != ESecret::None && !p_channel.IsEncrypted && !IsThisMachine(p_channel.Host)) {
        throw UnsafeChannel(std::string(p_call.Service) + "." + std::string(p_call.Method) +
                            " would send a password or token unencrypted to " + std::string(p_channel.Host) +
                            ": set SSL for this backend endpoint");
    }
    return p_call.Secret == ESecret::Bearer ? "Bearer " + std::string(p_token) : std::string();
}

}
