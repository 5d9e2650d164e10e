#pragma once

namespace Drovix {

class TypeTable;

void AddWorldTypes(TypeTable& p_types);

}
