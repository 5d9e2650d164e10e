// world/: matches and who takes part in them: users, teams, factions. May include gameplay/combat.
#pragma once

namespace Drovix {

class TypeTable;

void AddWorldTypes(TypeTable& p_types);

}
