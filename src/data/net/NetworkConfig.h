#pragma once
#include <cstdint>

#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Networking {

/// Amounts are in ticks. Despite its name, a frequency is an interval: 3 means once in three ticks.
struct NetworkConfigComponent {
    Text World;          ///< where no option names one
    Text WorldInstance;  ///< where no option names one
    uint8_t MinPredictionAmount = 0;
    uint8_t MaxPredictionAmount = 0;  ///< twice as many past ticks keep their inputs
    uint8_t PaddingPredictionAmount = 0;
    uint8_t SnapshotFrequency = 0;
    /// Must be less than 15: the clock follows the mean of ten answers, and with longer intervals it swings for ever.
    uint8_t PingFrequency = 0;
    uint8_t RttBufferSize = 0;
    float RttPercentile = 0;
    uint8_t PacketDuplication = 0;            ///< how many times an input with a tick is sent
    Times::Duration MaxSnapshotsAgeRetained;  ///< how long snapshots are kept as a base for deltas
    Times::Duration FullSnapshotRepetitionDelay;
    bool DebugStats = false;
    AssetReference HttpServerPrefab;
    Times::Duration SharedStateInterval;
    uint16_t MaxConnectionsPerAddress = 32;  ///< many players of a school or a mobile network share one address
};
FIELDS(NetworkConfigComponent, World, WorldInstance, MinPredictionAmount, MaxPredictionAmount, PaddingPredictionAmount,
       SnapshotFrequency, PingFrequency, RttBufferSize, RttPercentile, PacketDuplication, MaxSnapshotsAgeRetained,
       FullSnapshotRepetitionDelay, DebugStats, HttpServerPrefab, SharedStateInterval, MaxConnectionsPerAddress)
COMPONENT(NetworkConfigComponent, .Config = {35}, .IsUnique = true)

}
