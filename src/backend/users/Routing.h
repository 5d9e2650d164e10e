#pragma once
#include "core/systems/Contexts.h"

namespace Drovix::DB {

/// Lets the network of a role ask the backend on which server a user plays, and whether a user may play here.
void ConnectNetworkToBackend(Contexts& p_role);

}
