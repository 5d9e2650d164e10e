// Pings: a player points at a place, and those nearby see a marker there.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Times.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Markers {

/// A player's wish to ping what is in front of the eyes.
struct CreateMarker {};
FIELDS(CreateMarker)

struct Marker {
    uint32_t CreatorId = 0;
};
FIELDS(Marker, CreatorId)

/// The marker that the player was alerted to last; the player sees no other.
struct CurrentMarker {
    uint32_t MarkerId = 0;
};
FIELDS(CurrentMarker, MarkerId)

struct MarkersCreator {
    std::vector<uint32_t> LastCreationTicks;  ///< newest first
};
FIELDS(MarkersCreator, LastCreationTicks)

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

IN_BACKUP(Marker, CurrentMarker, MarkersCreator)

}
