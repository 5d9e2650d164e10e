// data/body/: players, where they are, how they move, and their cameras.
#pragma once

namespace Drovix {

class TypeTable;

void AddBodyTypes(TypeTable& p_types);

}
