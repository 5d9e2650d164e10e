// data/replication/: snapshots and their way to a client.
#pragma once

namespace Drovix {

class TypeTable;

void AddReplicationTypes(TypeTable& p_types);

}
