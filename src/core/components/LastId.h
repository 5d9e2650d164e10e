#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix {

/// The id that a server has given last. After a restart it goes on from there, because the restored world still names
/// entities that had died before, such as the attacker who has hit a player last.
struct LastId {
    uint32_t Value = 0;
};
FIELDS(LastId, Value)
COMPONENT(LastId, .Game = {720}, .IsUnique = true, .InBackup = true)

}
