// data/net/: connections, clients, clocks and inputs.
#pragma once

namespace Drovix {

class TypeTable;

void AddNetTypes(TypeTable& p_types);

}
