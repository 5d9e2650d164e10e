#pragma once
#include "core/systems/Contexts.h"

namespace Drovix::Networking {

/// The server has the world's clock, its realm and its navigation mesh.
bool IsReadyForPlayers(Contexts& p_server);

}
