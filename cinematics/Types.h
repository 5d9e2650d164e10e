#pragma once

namespace Drovix {

class TypeTable;

void AddCinematicTypes(TypeTable& p_types);

}
