// core/views/: the scene objects that show entities.
#pragma once

namespace Drovix {

class TypeTable;
void AddViewTypes(TypeTable& p_types);

}
