// core/components/: what the machinery of entities, time, assets and views itself relies on.
#pragma once

namespace Drovix {

class TypeTable;

void AddCoreTypes(TypeTable& p_types);

}
