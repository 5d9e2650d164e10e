#pragma once
#include <string>
#include <string_view>
#include <unordered_set>

#include "core/systems/Contexts.h"
#include "ecs/IndexKey.h"

namespace Drovix::DB {

/// The backend's whitelist, which can have all signed-in users of a world. Several systems ask for each player in each
/// tick.
struct AllowedUsers {
    std::unordered_set<std::string, KeyHash, std::equal_to<>> Ids;
    uint32_t Changes = 0;     ///< grows when the ids change
    bool HasArrived = false;  ///< the backend has told who may play
    std::string Failure;      ///< why no news come from the backend; empty while they do
};

/// True when the user plays on this server. The backend's whitelist decides that. Without matchmaking, it follows from
/// the type of the server, and from whether the user's player is exploring.
bool HasAuthority(Contexts& p_server, std::string_view p_userId);

/// True when the backend has not sent its first list yet. Nobody may come in then, but players from a backup must not
/// be thrown out.
bool AwaitsWhitelist(Contexts& p_server);

}
