#pragma once
#include <array>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/MemoryPool.h"

namespace Drovix::Arena {

/// The health of the buildings in the last seconds. It is on the episode, from some minutes after its beginning.
/// ArenaConfig says when a stalemate begins.
struct Stalemate {
    /// The health of all buildings, from 0 to 1: of each faction, its turrets by lane and then its core.
    using Shares = std::array<float, 8>;
    Engine::PooledVector<Shares> Seconds;  ///< one for each second since a building has last suffered
};
FIELDS(Stalemate, Seconds)
COMPONENT(Stalemate, .Game = {723}, .IsUnique = true, .InBackup = true)

}
