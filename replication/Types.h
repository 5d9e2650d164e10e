#pragma once

namespace Drovix {

class TypeTable;

void AddReplicationTypes(TypeTable& p_types);

}
