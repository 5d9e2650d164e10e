// data/: every component, command, configuration and enumeration of the features; no system, no view.
#pragma once

namespace Drovix {

class TypeTable;

/// Those of all topics, and of core/.
void AddDataTypes(TypeTable& p_types);

}
