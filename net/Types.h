// net/: connections, clients, clocks and inputs; transport/ carries the datagrams. May include core.
#pragma once

namespace Drovix {

class TypeTable;

void AddNetTypes(TypeTable& p_types);

}
