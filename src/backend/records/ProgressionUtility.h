#pragma once
#include "backend/api/Meta.h"
#include "core/systems/Contexts.h"

namespace Drovix::Progression::ProgressionUtility {

/// Writes what the backend says of a user's progress where the user's client gets it. Needs the steps of the pass.
void UpdateUserProgression(Contexts& p_server, const std::string& p_userId, const Api::UserProgression& p_progression);

}
