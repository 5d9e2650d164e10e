// core/assets/: reads the authored files of content/.
#pragma once

namespace Drovix {

class TypeTable;
void AddAssetTypes(TypeTable& p_types);
/// Adds the types of things that are drawn, and their readers.
void AddRenderTypes(TypeTable& p_types);
/// Adds the components that screens are made of.
void AddInterfaceTypes();

}
