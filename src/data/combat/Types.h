// data/combat/: health, weapons, and what players hold.
#pragma once

namespace Drovix {

class TypeTable;

void AddCombatTypes(TypeTable& p_types);

}
