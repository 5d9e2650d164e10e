/*
 * Enters the collection of configurations in the given type table.
 */
#include "assets/Types.h"

#include "assets/Config.h"
#include "core/types/TypeTable.h"

namespace Drovix {

void AddAssetTypes(TypeTable& p_types) { p_types.Add<Configs::ConfigCollection>(); }

}
