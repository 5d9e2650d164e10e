// data/realm/: the map of a match and what stands on it.
#pragma once

namespace Drovix {

class TypeTable;

void AddRealmTypes(TypeTable& p_types);

}
