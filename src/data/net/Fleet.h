// This process as one of the game servers that a fleet manager starts and fills.
#pragma once
#include <cstdint>

#include "engine/Fields.h"
#include "engine/Ref.h"

namespace Drovix::Networking::Infra {

class FleetManagerSdk;

struct FleetSettings {
    bool HealthEnabled = false;
    float HealthIntervalSeconds = 0;
};
FIELDS(FleetSettings, HealthEnabled, HealthIntervalSeconds)

struct FleetSdk {
    Engine::Ref<FleetManagerSdk> Sdk;
};
FIELDS(FleetSdk, Sdk)

struct FleetConnected {};
FIELDS(FleetConnected)
/// The manager knows that players can come.
struct FleetReady {};
FIELDS(FleetReady)
/// The manager knows that somebody plays here.
struct FleetAllocated {};
FIELDS(FleetAllocated)

struct FleetPlayersCapacity {
    int32_t Value = 0;
};
FIELDS(FleetPlayersCapacity, Value)

}
