// gameplay/combat/: health, weapons, and what players hold. May include gameplay/body.
#pragma once

namespace Drovix {

class TypeTable;

void AddCombatTypes(TypeTable& p_types);

}
