// A user for the tests that run without a backend, in place of what sign-in, login and the whitelist would do.
#pragma once
#include "backend/users/UserDBUtil.h"
#include "data/backend/Channels.h"
#include "data/backend/Whitelist.h"
#include "data/world/Users.h"

namespace Drovix {

inline Backend::UserAPI::V1::User TestUser(const std::string& p_id) {
    return {.Id = p_id, .DisplayName = p_id, .Perms = "User", .Faction = "fixers"};
}

/// The client counts as signed in, and connects from now on.
inline void SignInWithoutBackend(Contexts& p_client, const Backend::UserAPI::V1::User& p_user) {
    p_client.dBIO.ReplaceUnique<DB::AuthToken>({""});
    DB::Upsert(p_client.dB, p_user).Set<Users::LocalUser>(true);
}

/// Gives the connection to the user, who may then play on this server.
inline void BindWithoutBackend(Contexts& p_server, NetworkEntity& p_connection,
                               const Backend::UserAPI::V1::User& p_user) {
    p_server.dB.Unique<DB::WhitelistUsers>().UserIds->insert(p_user.Id);
    p_connection.Replace<Users::UniqueUserRef>({p_user.Id});
    DB::Upsert(p_server.dB, p_user);
    // A record stays only while an entity refers to it, and no backend would send it again.
    p_server.uI.CreateEntity().Add<Users::UserRef>({p_user.Id});
}

}
