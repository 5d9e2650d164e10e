// Where a user plays: on the hub from the sign-in, and during a session on the server of that session.
#pragma once
#include <string>
#include <vector>

#include "services/Store.h"

namespace Drovix::Services {

/// After a change of who is signed in, among the players or in a session.
void PublishWhitelists(Call& p_call);

void LeaveLine(Call& p_call, const std::vector<std::string>& p_users);

/// What time brings about: sessions for those who have waited long enough, and the end of those whose server is lost.
void AdvanceMatchmaking(Call& p_call);

/// For a world whose servers start without a backup: they would play the old sessions again from their beginning.
void ForgetMatches(Store& p_store);

}
