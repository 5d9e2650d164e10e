// Accounts, passwords and tokens. Failures are Refusals.
#pragma once
#include <filesystem>
#include <string>

#include "services/Store.h"

namespace Drovix::Services {

struct Credential {
    std::string Email;
    std::string Password;
};

/// Creates a user of level User, with an avatar. When p_login is empty, nobody can sign in as this user.
void CreateUser(Call& p_call, const std::string& p_id, const std::string& p_login, const std::string& p_passwordHash);
void RequireUser(Call& p_call, const std::string& p_id);
/// Throws a Refusal for the account of the game servers: without it, they let nobody play. p_measure is "banned",
/// "muted" or "deleted".
void RequireNoServer(Call& p_call, const std::string& p_user, const char* p_measure);
/// The account that opens with that address, or a Refusal.
std::string UserWithEmail(Call& p_call, const std::string& p_email);
/// A number that grows with the user's level. -1 when there is no such user.
int RankOf(Call& p_call, const std::string& p_id);

/// The sender of this request of a method with EAccess::Password.
Guest GuestOf(Store& p_store, const std::string& p_request, const std::string& p_place);

/// Finds out who calls. p_authorization is "Bearer <token>".
void Authenticate(Call& p_call, const std::string& p_authorization);
void ForgetExpiredTokens(Call& p_call);

/// p_level is a name of the game's permission levels, in any case.
void Grant(Store& p_store, const std::string& p_email, const std::string& p_level);

/// An account of this machine, whose random password is in <p_name>.env of the store's folder: DROVIX_EMAIL=... and
/// DROVIX_PASSWORD=..., readable by the user alone. Makes the account and the file if they are missing.
Credential ServerAccount(Store& p_store);                             ///< "server"
Credential PlayerAccount(Store& p_store, const std::string& p_name);  ///< with that name and a faction

}
