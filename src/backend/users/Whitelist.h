#pragma once
#include <string>
#include <string_view>

#include "core/systems/Contexts.h"

namespace Drovix::DB {

/// Why no news of the whitelist come from the backend; empty while they do.
struct WhitelistFailure {
    std::string Reason;
};

/// True when the user plays on this server. The backend's whitelist decides that. Without matchmaking, it follows from
/// the type of the server, and from whether the user's player is exploring.
bool HasAuthority(Contexts& p_server, std::string_view p_userId);

}
