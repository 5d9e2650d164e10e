#pragma once

namespace Drovix {

class TypeTable;

void AddAITypes(TypeTable& p_types);

}
