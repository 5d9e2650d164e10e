// replication/: snapshots and their way to a client. May include net.
#pragma once

namespace Drovix {

class TypeTable;

void AddReplicationTypes(TypeTable& p_types);

}
