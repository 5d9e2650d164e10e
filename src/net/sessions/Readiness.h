#pragma once
#include "core/systems/Contexts.h"

namespace Drovix::Networking {

/// True when the server has the world's clock, its realm and its navigation mesh.
bool IsReadyForPlayers(Contexts& p_server);

}
