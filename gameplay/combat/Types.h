#pragma once

namespace Drovix {

class TypeTable;

void AddCombatTypes(TypeTable& p_types);

}
