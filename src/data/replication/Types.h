// data/replication/: snapshots, and how they reach a client.
#pragma once

namespace Drovix {

class TypeTable;

void AddReplicationTypes(TypeTable& p_types);

}
