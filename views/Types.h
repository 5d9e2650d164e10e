// views/: the scene objects that show entities. May include assets.
#pragma once

namespace Drovix {

class TypeTable;
void AddViewTypes(TypeTable& p_types);

}
