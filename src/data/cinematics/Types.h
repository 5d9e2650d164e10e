// data/cinematics/: staged scenes, light, and how much the device draws.
#pragma once

namespace Drovix {

class TypeTable;

void AddCinematicTypes(TypeTable& p_types);

}
