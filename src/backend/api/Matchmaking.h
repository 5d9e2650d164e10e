// The backend's methods for getting into a match: opening hours, the waiting line, and the sessions made of it.
#pragma once
#include <optional>

#include "backend/api/Worlds.h"

namespace Drovix::Api {

struct IsOpenRequest {
    std::string Name;  ///< of the world
};
FIELDS(IsOpenRequest, Name)

struct IsOpenResponse {
    bool IsOpen = false;
    // Can be missing, so check it first. It is a point of wall-clock time, to be compared with
    // `system_clock::now()`.
    std::optional<std::chrono::system_clock::time_point> Until;
};
FIELDS(IsOpenResponse, IsOpen, Until)

namespace OpenHours {
inline constexpr Method<OpenHoursClient, IsOpenRequest, IsOpenResponse> IsOpen{CallTo("world.v1.OpenHours", "IsOpen")};
}

struct WaitingLineRequest {
    std::string WorldInstance;
    // AddPlayers and RemovePlayers take the same message; nothing in it says whether the users
    // come or go.
    std::vector<std::string> UserIds;
};
FIELDS(WaitingLineRequest, WorldInstance, UserIds)

struct WaitingLineStatus {
    std::vector<std::string> UserIds;
};
FIELDS(WaitingLineStatus, UserIds)

struct WaitingLineState {
    // Watch answers with UserID records, but Get with plain strings, so the two lists need
    // converting before they can be compared.
    std::vector<UserID> Players;
};
FIELDS(WaitingLineState, Players)

struct WaitingLineEvent {
    WaitingLineState WaitingLine;  ///< an event without it means that nobody waits
};
FIELDS(WaitingLineEvent, WaitingLine)

struct FlushRequest {
    std::string WorldInstance;
    bool Force = false;
};
FIELDS(FlushRequest, WorldInstance, Force)

namespace WaitingLine {
inline constexpr Method<WaitingLineClient, WorldInstanceName, WaitingLineStatus> Get{
    CallTo("world.v1.WaitingLine", "Get")};
// An event lists players without saying who is new or gone. Replace the known line with it, do not
// merge.
inline constexpr Method<WaitingLineClient, WorldInstanceName, WaitingLineEvent> Watch{
    CallTo("world.v1.WaitingLine", "Watch")};
inline constexpr Method<WaitingLineClient, WaitingLineRequest, Empty> AddPlayers{
    CallTo("world.v1.WaitingLine", "AddPlayers")};
inline constexpr Method<WaitingLineClient, WaitingLineRequest, Empty> RemovePlayers{
    CallTo("world.v1.WaitingLine", "RemovePlayers")};
inline constexpr Method<WaitingLineClient, FlushRequest, Empty> Flush{CallTo("world.v1.WaitingLine", "Flush")};
}

struct SessionRequest {
    std::string WorldInstance;
    std::string Playground{};  ///< the name of a server; empty for all of them
};
FIELDS(SessionRequest, WorldInstance, Playground)

struct Session {
    std::string Playground;
    std::vector<std::string> UserIds;
    // Not optional: a session made without it seems to have started at the epoch, in 1970.
    std::chrono::system_clock::time_point StartedAt;
    bool IsDecided = false;  ///< nobody may join any more
};
FIELDS(Session, Playground, UserIds, StartedAt, IsDecided)

struct SessionList {
    std::vector<Session> Sessions;
    bool IsBusy = false;  ///< true when no server is free for another session
};
FIELDS(SessionList, Sessions, IsBusy)

struct SessionEvent {
    // Unlike in OAuthEvent, value 0 is a real event: a SessionEvent made without a type says
    // Started.
    enum class EType : int32_t { Started = 0, Ended = 1, KeepAlive = 2 };
    EType Type = EType::Started;
    // The `Api::` is needed because the member has the name of its type.
    Api::Session Session;
};
VALUES(SessionEvent::EType, Started, Ended, KeepAlive)
FIELDS(SessionEvent, Type, Session)

struct SessionPlayer {
    std::string WorldInstance;
    std::string Playground;
    std::string UserId;
};
FIELDS(SessionPlayer, WorldInstance, Playground, UserId)

namespace Sessions {
inline constexpr Method<SessionsClient, SessionRequest, SessionList> Get{CallTo("world.v1.Sessions", "Get")};
inline constexpr Method<SessionsClient, SessionRequest, SessionEvent> Watch{CallTo("world.v1.Sessions", "Watch")};
// Takes the request that Get also uses, so name the server here: an empty `Playground` stands for
// all of them.
inline constexpr Method<SessionsClient, SessionRequest, Empty> SessionDecided{
    CallTo("world.v1.Sessions", "SessionDecided")};
// Has no deadline: if the caller gave up waiting, it could not know whether the backend had ended
// the session.
inline constexpr Method<SessionsClient, SessionRequest, Empty> SessionEnded{CallTo("world.v1.Sessions", "SessionEnded"),
                                                                            NO_DEADLINE};
inline constexpr Method<SessionsClient, SessionPlayer, Empty> JoinPlayer{CallTo("world.v1.Sessions", "JoinPlayer")};
inline constexpr Method<SessionsClient, SessionPlayer, Empty> RemovePlayer{CallTo("world.v1.Sessions", "RemovePlayer")};
}

}
