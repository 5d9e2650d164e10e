// The hours at which a world is open.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "core/math/Times.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::TimedSessions {

// Has no value for the change from one state to the other; TimedSessionInTransition stands for
// that.
enum class ETimedSessionState : int32_t { Closed = 0, Open = 1 };
VALUES(ETimedSessionState, Closed, Open)

struct TimedSession {
    ETimedSessionState State = ETimedSessionState::Closed;
    // Holds a time, not a state: with State Open and 22:00 here, the world closes at 22:00. Empty
    // means that no change is set, so check it before reading.
    std::optional<Times::DayTime> NextState;  ///< when that changes, UTC
};
FIELDS(TimedSession, State, NextState)
COMPONENT(TimedSession, .Game = {.Number = 502, .Changed = 663, .Removed = 664}, .Key = 8, .IsUnique = true,
          .InBackup = true)

struct TimedSessionInTransition {};
FIELDS(TimedSessionInTransition)
COMPONENT(TimedSessionInTransition, .Game = {.Number = 503, .Changed = 661, .Removed = 662}, .Key = 183,
          .InBackup = true)

/// The opening hours of this server, UTC.
struct TimedSessionRange {
    // A list, because a day can have several openings, such as 10:00 to 12:00 and 18:00 to 22:00.
    std::vector<Times::TimeRange> Values;
};
FIELDS(TimedSessionRange, Values)
COMPONENT(TimedSessionRange, .Game = {504}, .IsUnique = true, .InBackup = true)

/// The floor of the place where players meet while the world is closed.
struct TimedSessionSocialTriggerZone {
    // Together with Depth this gives an area on the floor; the zone has no field for a height.
    float Width = 0;
    float Depth = 0;
};
FIELDS(TimedSessionSocialTriggerZone, Width, Depth)
COMPONENT(TimedSessionSocialTriggerZone, .Game = {505}, .Key = 7, .IsUnique = true, .InBackup = true)

struct ClosedHoursCinematic {};
FIELDS(ClosedHoursCinematic)
COMPONENT(ClosedHoursCinematic, .Game = {499}, .Key = 182, .InBackup = true)

struct EndSocialAudioSource {};
FIELDS(EndSocialAudioSource)
COMPONENT(EndSocialAudioSource, .Game = {500}, .Key = 9, .InBackup = true)

struct ShouldBeActive {};
FIELDS(ShouldBeActive)
COMPONENT(ShouldBeActive, .Game = {.Number = 501, .Changed = 648, .Removed = 649}, .Key = 5, .InBackup = true)

struct ExplorationTimeNotification {};
FIELDS(ExplorationTimeNotification)
COMPONENT(ExplorationTimeNotification, .UI = {140}, .IsUnique = true)

struct TimedSessionConfigComponent {
    // The lower bound of the wait, so it must not exceed TransitionMaxWaitDuration.
    Times::Duration TransitionMinWaitDuration;
    Times::Duration TransitionMaxWaitDuration;
    // Has the same form as TimedSessionRange::Values, but belongs to the config, while those are
    // the hours of this server.
    std::vector<Times::TimeRange> OpenHours;
};
FIELDS(TimedSessionConfigComponent, TransitionMinWaitDuration, TransitionMaxWaitDuration, OpenHours)
COMPONENT(TimedSessionConfigComponent, .Config = {44}, .IsUnique = true)

}

namespace Drovix::TimedSessions::UI {

struct TimedSessionOverlay {};
FIELDS(TimedSessionOverlay)
COMPONENT(TimedSessionOverlay, .UI = {141}, .IsUnique = true)

}
