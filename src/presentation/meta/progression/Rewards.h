#pragma once
#include <string>

#include "engine/Object.h"

namespace Drovix::Progression::UI {

/// On the part "Outfit" of a reward: the icon and the name of that avatar item.
void ShowOutfit(Engine::Object& p_reward, const std::string& p_itemId);

}
