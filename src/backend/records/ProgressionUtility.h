#pragma once
#include "backend/api/Meta.h"
#include "core/systems/Contexts.h"

namespace Drovix::Progression::ProgressionUtility {

/// Writes a user's progress from the backend to the entity that the user's client gets. The steps of the pass must be
/// known.
void UpdateUserProgression(Contexts& p_server, const std::string& p_userId, const Api::UserProgression& p_progression);

}
