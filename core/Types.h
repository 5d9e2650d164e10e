#pragma once

namespace Drovix {

class TypeTable;

void AddCoreTypes(TypeTable& p_types);

}
