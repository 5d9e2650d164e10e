// data/: every component, command, configuration and enumeration of the features; no system, no view.
#pragma once

namespace Drovix {

class TypeTable;

/// Adds the types of all topics, and those of core/.
void AddDataTypes(TypeTable& p_types);

}
