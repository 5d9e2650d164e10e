#pragma once
#include <string_view>

#include "core/systems/Contexts.h"

namespace Drovix::DB {

/// Whether this server is the one that the user plays on. The backend's whitelist says so; without matchmaking, the
/// type of the server and whether the user's player is exploring.
bool HasAuthority(Contexts& p_server, std::string_view p_userId);

/// The backend has not sent its first list yet. Nobody may come in, but who is here from a backup must not be judged.
bool AwaitsWhitelist(Contexts& p_server);

}
