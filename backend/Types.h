#pragma once

namespace Drovix {

class TypeTable;

void AddBackendTypes(TypeTable& p_types);

}
