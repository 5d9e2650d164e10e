// This process as one of the game servers that a fleet manager starts and fills.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Ref.h"

namespace Drovix::Networking::Infra {

class FleetManagerSdk;

struct FleetSettings {
    bool HealthEnabled = false;
    float HealthIntervalSeconds = 0;
};
FIELDS(FleetSettings, HealthEnabled, HealthIntervalSeconds)
COMPONENT(FleetSettings, .Network = {27}, .IsUnique = true)

struct FleetSdk {
    Engine::Ref<FleetManagerSdk> Sdk;
};
FIELDS(FleetSdk, Sdk)
COMPONENT(FleetSdk, .Network = {26}, .IsUnique = true)

struct FleetConnected {};
FIELDS(FleetConnected)
COMPONENT(FleetConnected, .Network = {23})
/// The manager knows that players can come.
struct FleetReady {};
FIELDS(FleetReady)
COMPONENT(FleetReady, .Network = {25})
/// The manager knows that somebody plays here.
struct FleetAllocated {};
FIELDS(FleetAllocated)
COMPONENT(FleetAllocated, .Network = {22})

struct FleetPlayersCapacity {
    int32_t Value = 0;
};
FIELDS(FleetPlayersCapacity, Value)
COMPONENT(FleetPlayersCapacity, .Network = {24})

}
