// Outside services that a platform may bring. The services of this build only write to the log. Main thread only.
#pragma once
#include <memory>
#include <string>

#include "core/base/AsyncOperation.h"
#include "engine/Provided.h"
#include "engine/Routine.h"

namespace Drovix {
class Contexts;
class GameRoles;
}

namespace Drovix::Analytics {

/// Finds out which link or advertisement brought a player.
class IAttribution {
public:
    virtual ~IAttribution() = default;
    /// Fails with the provider's own words.
    virtual AsyncOperation<bool> InitSession(bool p_mayTrack) = 0;
    virtual void SetIdentity(const std::string& p_userId) = 0;
};

/// Films the screen of a new player.
class ISessionRecording {
public:
    virtual ~ISessionRecording() = default;
    virtual void Setup(const std::string& p_apiKey) = 0;
    virtual void SetRecording(bool p_isRecording) = 0;
    virtual void SetUserIdentifier(const std::string& p_userId) = 0;
    virtual void TrackCustomEvent(std::string_view p_name) = 0;
};

/// Keeps values that go with the report of a crash.
class ICrashReports {
public:
    virtual ~ICrashReports() = default;
    virtual void SetUserMetadata(const std::string& p_key, const std::string& p_value) = 0;
};

namespace Providers {

extern Provided<std::shared_ptr<IAttribution>> Attribution;
extern Provided<std::shared_ptr<ISessionRecording>> SessionRecording;
extern Provided<std::shared_ptr<ICrashReports>> CrashReports;

// Each of these routines must be stopped before its role ends.
Engine::Routine AttributionService(Contexts& p_client);
/// Records from the first start until the result of the player's first match, even when the game is restarted between
/// them.
Engine::Routine SessionRecordingService(Contexts& p_client);

/// A hook for the start of the game. In a process with a client, it runs the two routines above until the role ends.
void Start(const GameRoles& p_roles);

}

}
