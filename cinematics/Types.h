// cinematics/: staged scenes, light, and how much the device draws. May include audio.
#pragma once

namespace Drovix {

class TypeTable;

void AddCinematicTypes(TypeTable& p_types);

}
