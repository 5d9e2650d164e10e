// core/assets/: reads the authored files of content/.
#pragma once

namespace Drovix {

class TypeTable;
void AddAssetTypes(TypeTable& p_types);

}
