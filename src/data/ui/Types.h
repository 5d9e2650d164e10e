// data/ui/: the interface that players see and tap.
#pragma once

namespace Drovix {

class TypeTable;

void AddUITypes(TypeTable& p_types);

}
