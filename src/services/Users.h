#pragma once
#include <string>

#include "services/Store.h"

namespace Drovix::Services {

/// The one with the fewest players; the first of equals.
std::string SmallestFaction(Call& p_call);

/// Makes the catalogue's bots users, with the name, faction and look that it gives them now.
void UpdateBotAccounts(Call& p_call);
/// For an account that shall not have to make its avatar first: what is free of the look of a bot, chosen by the name.
void GiveStarterLook(Call& p_call, const std::string& p_user, const std::string& p_name);

}
