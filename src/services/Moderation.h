// The administrator's actions about players, also while the services run. Failures are Refusals.
#pragma once
#include <string>
#include <vector>

#include "services/Store.h"

namespace Drovix::Services {

/// A line for each ban, the newest first.
std::vector<std::string> ListBans(Store& p_store);
/// A line for each report, the newest first.
std::vector<std::string> ListReports(Store& p_store);
void LiftBan(Store& p_store, const std::string& p_email);

/// Tells the game servers of the bans that another process has lifted.
void AnnounceLiftedBans(Call& p_call);

}
