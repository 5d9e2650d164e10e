// core/components/: the components that entities, time, assets and views need everywhere.
#pragma once

namespace Drovix {

class TypeTable;

void AddCoreTypes(TypeTable& p_types);

}
