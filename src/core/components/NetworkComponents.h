// What clocks and timers know of the network.
#pragma once
#include <cstdint>

#include "engine/Fields.h"

namespace Drovix::Networking::Snapshots {

/// This process simulates the entity.
struct Authority {};
FIELDS(Authority)

IN_BACKUP(Authority)

}

namespace Drovix::Networking::Time {

/// A client's estimate of the server's tick.
struct ServerTick {
    uint32_t Current = 0;
};
FIELDS(ServerTick, Current)

/// Ticks that this client runs ahead of the server.
struct PredictionDuration {
    uint8_t Value = 0;
};
FIELDS(PredictionDuration, Value)

IN_BACKUP(ServerTick, PredictionDuration)

}
