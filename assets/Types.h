// assets/: reads the authored files of content/. May include life.
#pragma once

namespace Drovix {

class TypeTable;
void AddAssetTypes(TypeTable& p_types);

}
