#pragma once
#include <string>

#include "services/Store.h"

namespace Drovix::Services {

/// Refuses a name that another user has.
void RequireFreeName(Call& p_call, const std::string& p_name, const std::string& p_user);

/// The faction of the newest player, so that friends who come together are on one side. When that is ten accounts
/// ahead, the smallest one.
std::string FactionOfNewcomer(Call& p_call);

/// Creates or updates the users of the catalogue's bots, with their present names, factions and looks.
void UpdateBotAccounts(Call& p_call);
/// Gives a new account a look, so that its player needn't make an avatar first. It takes the free items from the look
/// of a bot, which depends on the name.
void GiveStarterLook(Call& p_call, const std::string& p_user, const std::string& p_name);

/// Deletes the account of a player who has asked the operator.
void DeleteAccount(Store& p_store, const std::string& p_email);

}
