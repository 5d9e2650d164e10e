// The hours at which a world is open.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "core/math/Times.h"
#include "engine/Fields.h"

namespace Drovix::TimedSessions {

enum class ETimedSessionState : int32_t { Closed = 0, Open = 1 };
VALUES(ETimedSessionState, Closed, Open)

struct TimedSession {
    ETimedSessionState State = ETimedSessionState::Closed;
    std::optional<Times::DayTime> NextState;  ///< when that changes, UTC
};
FIELDS(TimedSession, State, NextState)

struct TimedSessionInTransition {};
FIELDS(TimedSessionInTransition)

/// The opening hours of this server, UTC.
struct TimedSessionRange {
    std::vector<Times::TimeRange> Values;
};
FIELDS(TimedSessionRange, Values)

/// The floor of the place where players meet while the world is closed.
struct TimedSessionSocialTriggerZone {
    float Width = 0;
    float Depth = 0;
};
FIELDS(TimedSessionSocialTriggerZone, Width, Depth)

struct ClosedHoursCinematic {};
FIELDS(ClosedHoursCinematic)

struct EndSocialAudioSource {};
FIELDS(EndSocialAudioSource)

struct ShouldBeActive {};
FIELDS(ShouldBeActive)

struct ExplorationTimeNotification {};
FIELDS(ExplorationTimeNotification)

struct TimedSessionConfigComponent {
    Times::Duration TransitionMinWaitDuration;
    Times::Duration TransitionMaxWaitDuration;
    std::vector<Times::TimeRange> OpenHours;
};
FIELDS(TimedSessionConfigComponent, TransitionMinWaitDuration, TransitionMaxWaitDuration, OpenHours)

IN_BACKUP(TimedSession, TimedSessionInTransition, TimedSessionRange, TimedSessionSocialTriggerZone)
IN_BACKUP(ClosedHoursCinematic, EndSocialAudioSource, ShouldBeActive)

}

namespace Drovix::TimedSessions::UI {

struct TimedSessionOverlay {};
FIELDS(TimedSessionOverlay)

}
