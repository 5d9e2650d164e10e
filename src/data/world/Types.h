// data/world/: matches and who takes part in them: users, teams, factions.
#pragma once

namespace Drovix {

class TypeTable;

void AddWorldTypes(TypeTable& p_types);

}
