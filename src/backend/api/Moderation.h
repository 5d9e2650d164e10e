// The backend's methods for bans, mutes, forced name changes and reports of players. Only servers may call them.
#pragma once
#include "backend/api/Accounts.h"

namespace Drovix::Api {

// Serves for a ban and for lifting it, and for mutes as well, so the method called is what gives
// it its meaning.
struct UserBan {
    std::string UserId;
    std::string Reason;
    std::string ModeratorId;
};
FIELDS(UserBan, UserId, Reason, ModeratorId)

struct BanEvent {
    enum class EType : int32_t { Banned, Unbanned };
    std::string UserId;
    // An event made without a type says Banned, so a lifted ban must set it.
    EType EventType = EType::Banned;
};
FIELDS(BanEvent, UserId, EventType)

namespace Bans {
inline constexpr Method<BansClient, UserBan, Empty> Ban{CallTo("moderation.v1.Bans", "Ban")};
inline constexpr Method<BansClient, UserBan, Empty> Unban{CallTo("moderation.v1.Bans", "Unban")};
// Gives the ids as a list, while Watch tells of one user at a time. Keeping a current list takes
// both.
inline constexpr Method<BansClient, Empty, UserIDList> Scan{CallTo("moderation.v1.Bans", "Scan")};
inline constexpr Method<BansClient, Empty, BanEvent> Watch{CallTo("moderation.v1.Bans", "Watch")};
}

/// Here, the messages of a ban stand for a mute.
namespace Mutes {
inline constexpr Method<MutesClient, UserBan, Empty> Mute{CallTo("moderation.v1.Mutes", "Mute")};
inline constexpr Method<MutesClient, UserBan, Empty> Unmute{CallTo("moderation.v1.Mutes", "Unmute")};
inline constexpr Method<MutesClient, Empty, UserIDList> Scan{CallTo("moderation.v1.Mutes", "Scan")};
// `Banned` here means muted. The event itself does not say which Watch it came from, so keep the
// two apart.
inline constexpr Method<MutesClient, Empty, BanEvent> Watch{CallTo("moderation.v1.Mutes", "Watch")};
}

struct RequestNameChange {
    std::string UserId;
    std::string ModeratorId;
};
FIELDS(RequestNameChange, UserId, ModeratorId)

namespace Names {
inline constexpr Method<NamesClient, RequestNameChange, Empty> RequestChange{
    CallTo("moderation.v1.Names", "RequestChange")};
}

struct CreateUserReport {
    // First who reports, then who is reported: both are strings, so swapped values compile.
    std::string ReporterId;
    std::string UserId;
    std::string Reason;
};
FIELDS(CreateUserReport, ReporterId, UserId, Reason)

namespace Reports {
inline constexpr Method<ReportsClient, CreateUserReport, Empty> ReportUser{
    CallTo("moderation.v1.Reports", "ReportUser")};
}

}
