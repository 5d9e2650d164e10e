// ui/: what players see and tap. Clients only. May include every folder of the game but telemetry and app.
#pragma once

namespace Drovix {

class TypeTable;

void AddUITypes(TypeTable& p_types);

}
