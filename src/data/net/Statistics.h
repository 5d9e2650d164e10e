// Traffic and devices, for the people who look after the game.
#pragma once
#include <cstdint>
#include <memory>

#include "core/collections/Historic.h"
#include "ecs/ComponentRow.h"
#include "ecs/ContextOf.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Networking {

/// The traffic of the last tick. Bytes include the game's own headers; each fragment is a packet.
struct NetworkStats {
    int64_t NbBytesReceived = 0;
    int64_t NbBytesSent = 0;
    int64_t NbPacketsReceived = 0;
    int64_t NbPacketsSent = 0;
    int64_t NbFragmentReceived = 0;
    int64_t NbFragmentSent = 0;
};
FIELDS(NetworkStats, NbBytesReceived, NbBytesSent, NbPacketsReceived, NbPacketsSent, NbFragmentReceived, NbFragmentSent)
COMPONENT(NetworkStats, .Network = {40}, .IsUnique = true)

/// The same for each tick of the last second.
struct NetworkStatsHistoric {
    std::shared_ptr<Collections::Historic<int64_t>> NbBytesReceived;
    std::shared_ptr<Collections::Historic<int64_t>> NbBytesSent;
    std::shared_ptr<Collections::Historic<int64_t>> NbPacketsReceived;
    std::shared_ptr<Collections::Historic<int64_t>> NbPacketsSent;
    std::shared_ptr<Collections::Historic<int64_t>> NbFragmentReceived;
    std::shared_ptr<Collections::Historic<int64_t>> NbFragmentSent;
};
FIELDS(NetworkStatsHistoric, NbBytesReceived, NbBytesSent, NbPacketsReceived, NbPacketsSent, NbFragmentReceived,
       NbFragmentSent)
COMPONENT(NetworkStatsHistoric, .Network = {41}, .IsUnique = true)

/// The traffic of the last tick, with everything that the transport adds.
struct NetworkProviderStats {
    int64_t NbBytesReceived = 0;
    int64_t NbBytesSent = 0;
};
FIELDS(NetworkProviderStats, NbBytesReceived, NbBytesSent)
COMPONENT(NetworkProviderStats, .Network = {39}, .IsUnique = true)

/// This device.
struct SystemInfo {
    Text AppVersion;
    Text OS;
    Text OSVersion;
    Text DeviceModel;
    Text DeviceType;
    Text Language;
    Text DeviceId;
    bool TrackingEnabled = false;
    Text AdvertisingId;
};
FIELDS(SystemInfo, AppVersion, OS, OSVersion, DeviceModel, DeviceType, Language, DeviceId, TrackingEnabled,
       AdvertisingId)
COMPONENT(SystemInfo, .Network = {44}, .IsUnique = true)

/// A client's device, as the client gave it when it logged in.
struct ClientSystemInfo {
    Text AppVersion;
    Text OS;
    Text OSVersion;
    Text DeviceModel;
    Text DeviceType;
    Text Language;
    Text DeviceId;
    bool TrackingEnabled = false;
    Text AdvertisingId;
};
FIELDS(ClientSystemInfo, AppVersion, OS, OSVersion, DeviceModel, DeviceType, Language, DeviceId, TrackingEnabled,
       AdvertisingId)
COMPONENT(ClientSystemInfo, .Network = {16})

}

namespace Drovix::Network {

struct SnapshotServerStats {
    int32_t FullSnapshotCount = 0;
    int32_t DeltaSnapshotCount = 0;
    int32_t SerializableDataCount = 0;
};
FIELDS(SnapshotServerStats, FullSnapshotCount, DeltaSnapshotCount, SerializableDataCount)
COMPONENT(SnapshotServerStats, .Network = {15}, .IsUnique = true)

}

namespace Drovix {

// A relay has one for its server and one for its clients.
template <>
inline constexpr bool SEVERAL_CARRY<Networking::NetworkStats> = true;
template <>
inline constexpr bool SEVERAL_CARRY<Networking::NetworkProviderStats> = true;
template <>
inline constexpr bool SEVERAL_CARRY<Networking::NetworkStatsHistoric> = true;

}
