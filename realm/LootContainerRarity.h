// Points of interest choose loot containers by rarity; the loot itself belongs to meta.
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Loots {

enum class ELootContainerRarity : uint8_t { Common = 0, Rare = 1, Epic = 2, Legendary = 3 };
VALUES(ELootContainerRarity, Common, Rare, Epic, Legendary)

}
