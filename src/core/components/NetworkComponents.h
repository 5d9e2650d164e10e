// Components about the network that clocks and timers use.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Networking::Snapshots {

/// This process simulates the entity.
struct Authority {};
FIELDS(Authority)
COMPONENT(Authority, .Game = {395}, .InBackup = true)

}

namespace Drovix::Networking::Time {

/// A client's estimate of the server's tick.
struct ServerTick {
    uint32_t Current = 0;
};
FIELDS(ServerTick, Current)
COMPONENT(ServerTick, .Game = {409}, .IsUnique = true, .InBackup = true)

/// Ticks that this client runs ahead of the server.
struct PredictionDuration {
    uint8_t Value = 0;
};
FIELDS(PredictionDuration, Value)
COMPONENT(PredictionDuration, .Game = {408}, .IsUnique = true, .InBackup = true)

}
