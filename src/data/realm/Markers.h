// Pings: a player points at a place, and those nearby see a marker there.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Markers {

/// The player wants to ping the thing in front of the eyes.
struct CreateMarker {};
FIELDS(CreateMarker)
COMPONENT(CreateMarker, .Commands = {116}, .Key = 140)
INPUT(CreateMarker, .From = Player, .PerTick = 4, .Bytes = 16)

struct Marker {
    uint32_t CreatorId = 0;
};
FIELDS(Marker, CreatorId)
COMPONENT(Marker, .Game = {386}, .Key = 142, .InBackup = true)

/// The last marker of which the player was told. The player sees only this one.
struct CurrentMarker {
    uint32_t MarkerId = 0;
};
FIELDS(CurrentMarker, MarkerId)
COMPONENT(CurrentMarker, .Game = {.Number = 385, .Changed = 66, .Removed = 67}, .Key = 141, .InBackup = true)

struct MarkersCreator {
    std::vector<uint32_t> LastCreationTicks;  ///< newest first
};
FIELDS(MarkersCreator, LastCreationTicks)
COMPONENT(MarkersCreator, .Game = {.Number = 387, .Changed = 618, .Removed = 619}, .Key = 143, .InBackup = true)

struct MarkersConfigComponent {
    LayerMask RaycastMask;
    float RaycastRange = 0;
    float AlertDistance = 0;
    AssetReference MarkerTemplate;
    Times::Duration MarkerLifetime;
    LocalizedString NotificationTerm;
    int32_t CooldownThreshold = 0;           ///< so many markers are a burst ...
    Times::Duration CooldownThresholdDelay;  ///< ... when they are created within this time
    Times::Duration CooldownDuration;        ///< how long a burst keeps the player from the next marker
};
FIELDS(MarkersConfigComponent, RaycastMask, RaycastRange, AlertDistance, MarkerTemplate, MarkerLifetime,
       NotificationTerm, CooldownThreshold, CooldownThresholdDelay, CooldownDuration)
COMPONENT(MarkersConfigComponent, .Config = {33}, .IsUnique = true)

}

namespace Drovix::Indices {

struct CurrentMarker : Many<&Markers::CurrentMarker::MarkerId, In::Game> {};

}
