#pragma once

namespace Drovix {

class TypeTable;
void AddAssetTypes(TypeTable& p_types);

}
