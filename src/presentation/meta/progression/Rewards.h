#pragma once
#include <string>

#include "engine/Object.h"

namespace Drovix::Progression::UI {

/// Shows the icon and the name of an avatar item on the part "Outfit" of a reward.
void ShowOutfit(Engine::Object& p_reward, const std::string& p_itemId);

}
