#pragma once

namespace Drovix {

class TypeTable;

void AddBodyTypes(TypeTable& p_types);

}
