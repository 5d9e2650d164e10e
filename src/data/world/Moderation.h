// The requests of moderators, and their effects on players. Every target is a user of the backend, never an entity.
#pragma once
#include <algorithm>
#include <vector>

#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Moderation {

struct Ban {
    Text TargetID;
    Text Reason;
};
FIELDS(Ban, TargetID, Reason)
COMPONENT(Ban, .Commands = {117}, .Key = 144)
INPUT(Ban, .From = Mod, .PerTick = 1, .Bytes = 512, .PauseTicks = 15, .MustArrive = true)

struct Unban {
    Text TargetID;
};
FIELDS(Unban, TargetID)
COMPONENT(Unban, .Commands = {123}, .Key = 152)
INPUT(Unban, .From = Mod, .PerTick = 1, .Bytes = 256, .PauseTicks = 15, .MustArrive = true)

struct Report {
    Text TargetID;
    Text Reason;
};
FIELDS(Report, TargetID, Reason)
COMPONENT(Report, .Commands = {121}, .Key = 151)
INPUT(Report, .From = Player, .PerTick = 1, .Bytes = 512, .PauseTicks = 15, .MustArrive = true)

struct ForceChangeName {
    Text TargetID;
};
FIELDS(ForceChangeName, TargetID)
COMPONENT(ForceChangeName, .Commands = {119}, .Key = 147)
INPUT(ForceChangeName, .From = Mod, .PerTick = 1, .Bytes = 256, .PauseTicks = 15, .MustArrive = true)

struct ForceMute {
    Text TargetID;
};
FIELDS(ForceMute, TargetID)
COMPONENT(ForceMute, .Commands = {120}, .Key = 148)
INPUT(ForceMute, .From = Mod, .PerTick = 1, .Bytes = 256, .PauseTicks = 15, .MustArrive = true)

struct CancelForceMute {
    Text TargetID;
};
FIELDS(CancelForceMute, TargetID)
COMPONENT(CancelForceMute, .Commands = {118}, .Key = 146)
INPUT(CancelForceMute, .From = Mod, .PerTick = 1, .Bytes = 256, .PauseTicks = 15, .MustArrive = true)

struct Banned {};
FIELDS(Banned)
COMPONENT(Banned, .Game = {388}, .World = {10}, .Key = 145, .InBackup = true, .IsShared = true)

/// A moderator has muted the player: nobody hears it.
struct ForceMuted {};
FIELDS(ForceMuted)
COMPONENT(ForceMuted, .Game = {389}, .World = {11}, .Key = 149, .InBackup = true, .IsShared = true)

struct NameChangeRequired {};
FIELDS(NameChangeRequired)
COMPONENT(NameChangeRequired, .Game = {390}, .Key = 150, .InBackup = true)

/// All users that the backend reports as banned, or as muted. In the years of a world they become many.
struct UserList {
    std::vector<Text> Ids;  ///< ascending
    bool Has(const Text& p_user) const { return std::ranges::binary_search(Ids, p_user); }
};
FIELDS(UserList, Ids)

struct BannedUsers : UserList {};
DERIVED_FIELDS(BannedUsers, UserList)
COMPONENT(BannedUsers, .DB = {17}, .IsUnique = true)

struct MutedUsers : UserList {};
DERIVED_FIELDS(MutedUsers, UserList)
COMPONENT(MutedUsers, .DB = {25}, .IsUnique = true)

struct ModerationConfigComponent {
    AssetReference BannedScreen;
};
FIELDS(ModerationConfigComponent, BannedScreen)
COMPONENT(ModerationConfigComponent, .Config = {34}, .IsUnique = true)

}

namespace Drovix::Moderation::UI {

struct BannedScreen {};
FIELDS(BannedScreen)
COMPONENT(BannedScreen, .UI = {78}, .IsUnique = true)

struct PlayerInfoOverlay {};
FIELDS(PlayerInfoOverlay)
COMPONENT(PlayerInfoOverlay, .UI = {79}, .IsUnique = true)

/// Opens the overlay with information about a user. An empty UserId closes the overlay.
struct OpenPlayerInfoOverlay {
    Text UserId;
};
FIELDS(OpenPlayerInfoOverlay, UserId)
COMPONENT(OpenPlayerInfoOverlay, .Commands = {122})

}
