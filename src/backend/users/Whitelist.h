#pragma once
#include <string_view>

#include "core/systems/Contexts.h"

namespace Drovix::DB {

/// True when the user plays on this server. The backend's whitelist decides that. Without matchmaking, it follows from
/// the type of the server, and from whether the user's player is exploring.
bool HasAuthority(Contexts& p_server, std::string_view p_userId);

/// True when the backend has not sent its first list yet. Nobody may come in then, but players from a backup must not
/// be thrown out.
bool AwaitsWhitelist(Contexts& p_server);

}
