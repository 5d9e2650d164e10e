// What moderators ask for and what it does to a player. Every target is a user of the backend, never an entity.
#pragma once
#include "engine/Fields.h"
#include "engine/Set.h"
#include "engine/Values.h"

namespace Drovix::Moderation {

struct Ban {
    Text TargetID;
    Text Reason;
};
FIELDS(Ban, TargetID, Reason)

struct Unban {
    Text TargetID;
};
FIELDS(Unban, TargetID)

struct Report {
    Text TargetID;
    Text Reason;
};
FIELDS(Report, TargetID, Reason)

struct ForceChangeName {
    Text TargetID;
};
FIELDS(ForceChangeName, TargetID)

struct ForceMute {
    Text TargetID;
};
FIELDS(ForceMute, TargetID)

struct CancelForceMute {
    Text TargetID;
};
FIELDS(CancelForceMute, TargetID)

struct Banned {};
FIELDS(Banned)

/// Nobody hears the player.
struct ForceMuted {};
FIELDS(ForceMuted)

struct NameChangeRequired {};
FIELDS(NameChangeRequired)

/// Everybody whom the backend reports as banned.
struct BannedUsers {
    Set<Text> Ids;
};
FIELDS(BannedUsers, Ids)

struct ModerationConfigComponent {
    AssetReference BannedScreen;
};
FIELDS(ModerationConfigComponent, BannedScreen)

IN_BACKUP(Banned, ForceMuted, NameChangeRequired)
IN_SHARED_STATE(Banned, ForceMuted)

}

namespace Drovix::Moderation::UI {

struct BannedScreen {};
FIELDS(BannedScreen)

struct PlayerInfoOverlay {};
FIELDS(PlayerInfoOverlay)

/// Without a user it closes the overlay.
struct OpenPlayerInfoOverlay {
    Text UserId;
};
FIELDS(OpenPlayerInfoOverlay, UserId)

}
