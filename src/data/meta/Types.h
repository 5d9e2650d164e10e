// data/meta/: what players earn, own and use: cards, abilities, loot, levels, the shop.
#pragma once

namespace Drovix {

class TypeTable;

void AddMetaTypes(TypeTable& p_types);

}
