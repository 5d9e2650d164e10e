#pragma once
#include <string>
#include <vector>

#include "core/systems/Contexts.h"
#include "data/meta/Cards.h"
#include "engine/Routine.h"

namespace Drovix::Cards {

/// Adds cards that the backend has just made to the user's collection. A frame later the collection is read again.
Engine::Routine UpdateCollection(GameContext& p_game, std::string p_user, std::vector<CardInstance> p_new);

}
