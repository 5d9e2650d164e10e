// Decides where a user plays: on the hub after the sign-in, and during a session on the session's server.
#pragma once
#include <string>
#include <vector>

#include "services/Store.h"

namespace Drovix::Services {

/// Call it when users have signed in or out, or when the players of a world or a session have changed.
void PublishWhitelists(Call& p_call);

void LeaveLine(Call& p_call, const std::vector<std::string>& p_users);

/// Does the work that depends on time: it starts sessions for players who have waited long enough, and ends sessions
/// whose server is lost.
void AdvanceMatchmaking(Call& p_call);

/// Call it for a world whose servers start without a backup. Otherwise they would play the old sessions again from the
/// beginning.
void ForgetMatches(Store& p_store);

}
