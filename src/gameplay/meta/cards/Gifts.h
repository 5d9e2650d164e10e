#pragma once
#include <string>
#include <vector>

#include "core/systems/Contexts.h"
#include "data/meta/Cards.h"
#include "engine/Routine.h"

namespace Drovix::Cards {

/// Shows cards that the backend has just made in the user's collection, and has that read again a frame later.
Engine::Routine UpdateCollection(GameContext& p_game, std::string p_user, std::vector<CardInstance> p_new);

}
