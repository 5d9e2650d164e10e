// core/assets/: reads the authored files of content/.
#pragma once

namespace Drovix {

class TypeTable;
void AddAssetTypes(TypeTable& p_types);
/// What is drawn, and its way from the catalogues to the renderers.
void AddRenderTypes(TypeTable& p_types);
/// The components that screens are made of.
void AddInterfaceTypes();

}
