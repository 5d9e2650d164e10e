#pragma once

namespace Drovix {

class TypeTable;
void AddViewTypes(TypeTable& p_types);

}
