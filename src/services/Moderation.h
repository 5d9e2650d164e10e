// The administrator's actions about players, also while the services run. Failures are Refusals.
#pragma once
#include <string>
#include <vector>

#include "services/Store.h"

namespace Drovix::Services {

/// The measures of moderators against a user, which last until somebody lifts them. The database and the texts for
/// operators have these words.
inline constexpr char BANNED[] = "banned", MUTED[] = "muted";

bool IsPunished(Call& p_call, const std::string& p_user, const char* p_kind);
/// A line for each penalty of that kind, the newest first.
std::vector<std::string> ListPenalties(Store& p_store, const char* p_kind);
/// A line for each user whose level is higher than User.
std::vector<std::string> ListLevels(Store& p_store);
/// A line for each name that a moderator has removed, the newest first.
std::vector<std::string> ListRemovedNames(Store& p_store);
/// A line for each report, the newest first.
std::vector<std::string> ListReports(Store& p_store);
/// Bans or mutes a player, also one who has left, and whom no moderator sees any more.
void Penalize(Store& p_store, const char* p_kind, const std::string& p_email);
void LiftPenalty(Store& p_store, const char* p_kind, const std::string& p_email);
/// Gives a user the name again that a moderator has removed last.
void RestoreName(Store& p_store, const std::string& p_email);

inline constexpr char RECORD[] = "record";
/// Notes that a user's penalty or record has changed: p_kind is BANNED, MUTED or RECORD. The process to which the game
/// servers are connected tells them within a second. It may be another one. A deleted account counts as banned.
void AnnounceSoon(Call& p_call, const std::string& p_user, const char* p_kind);
/// Tells the game servers of the changes that were noted.
void AnnounceChanges(Call& p_call);

}
