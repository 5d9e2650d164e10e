// Decides where a user plays: on the hub after the sign-in, and during a session on the session's server.
#pragma once
#include <string>
#include <vector>

#include "services/Store.h"

namespace Drovix::Services {

/// True for a user who has signed in or is still in the world. The hub's whitelist has them all, unless they are in a
/// session.
bool IsListed(Call& p_call, const std::string& p_user);
/// Call it with the users for whom `IsListed` has changed, or who have entered or left a session. Tells the servers who
/// of them may play where now.
void PublishWhitelists(Call& p_call, const std::vector<std::string>& p_users);

/// Call it with a user who has got money or experience. A match server may pay a reward only after its player has come
/// home, and then the hub must read both again.
void TellHubOfGain(Call& p_call, const std::string& p_user);

void LeaveLine(Call& p_call, const std::vector<std::string>& p_users);

/// Does the work that depends on time: it starts sessions for players who have waited long enough, and ends sessions
/// whose server is lost.
void AdvanceMatchmaking(Call& p_call);

/// Call it for a world whose servers start without a backup. Otherwise they would play the old sessions again from the
/// beginning. It also forgets players whose sign-in has run out since they were here.
void ForgetMatches(Store& p_store);

}
