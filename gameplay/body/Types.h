// gameplay/body/: players, where they are, how they move, and their cameras. May include views.
#pragma once

namespace Drovix {

class TypeTable;

void AddBodyTypes(TypeTable& p_types);

}
