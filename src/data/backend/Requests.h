// What the game wants from the backend: an entity per request, destroyed once it is answered or has failed.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "data/backend/Records.h"
#include "engine/Fields.h"
#include "engine/Set.h"
#include "engine/Text.h"

namespace Drovix::DB {

/// A call that was sent: running, answered or failed.
class PendingCall;

/// On a request that is under way.
struct Task {
    std::shared_ptr<PendingCall> Value;
};
FIELDS(Task, Value)

struct ManyReadTask {
    Set<Text> Ids;
    std::shared_ptr<PendingCall> Value;
};
FIELDS(ManyReadTask, Ids, Value)

struct CreateRequest {};
FIELDS(CreateRequest)
struct ReadRequest {};
FIELDS(ReadRequest)
struct UpdateRequest {};
FIELDS(UpdateRequest)
struct DeleteRequest {};
FIELDS(DeleteRequest)
struct ListRequest {};
FIELDS(ListRequest)

/// The request is about records of pieces of clothing.
struct AssetCRUDRequest {};
FIELDS(AssetCRUDRequest)

struct RequestTargetId {
    Text DBId;
};
FIELDS(RequestTargetId, DBId)

struct RequestTargetIds {
    std::vector<Text> DBId;
};
FIELDS(RequestTargetIds, DBId)

/// Avatars to read with the next batch.
struct GetAvatarsRequest {
    Set<Text> AvatarIds;
};
FIELDS(GetAvatarsRequest, AvatarIds)

/// Users to read with the next batch.
struct GetUsersRequest {
    Set<Text> UserIds;
};
FIELDS(GetUsersRequest, UserIds)

struct UpdateAvatarRequest {
    Backend::AvatarAPI::V1::Avatar Avatar;
};
FIELDS(UpdateAvatarRequest, Avatar)

struct SetDisplayNameRequest {
    Text UserId;
    Text DisplayName;
};
FIELDS(SetDisplayNameRequest, UserId, DisplayName)

struct SetFactionRequest {
    Text UserId;
    Text FactionName;
};
FIELDS(SetFactionRequest, UserId, FactionName)

struct OwnedItemsRequest {
    Text UserId;
};
FIELDS(OwnedItemsRequest, UserId)

}

namespace Drovix::DB::Bank {

struct ReadWalletRequest {
    Text UserId;
};
FIELDS(ReadWalletRequest, UserId)

struct WalletOperationRequest {
    Text UserId;
    int32_t Value = 0;  ///< added to the balance
};
FIELDS(WalletOperationRequest, UserId, Value)

}

namespace Drovix::DB::Cards {

struct CardTemplatesListRequest {};
FIELDS(CardTemplatesListRequest)

}

namespace Drovix::DB::Progression {

struct UserProgressionRequest {
    Text UserId;
};
FIELDS(UserProgressionRequest, UserId)

/// Experience to add to a user's.
struct UserPoints {
    Text UserId;
    uint32_t Points = 0;
};
FIELDS(UserPoints, UserId, Points)

}

namespace Drovix::DB::Universes {

/// Its timer paces the question whether the world is open.
struct WorldIsOpenRequestTimer {};
FIELDS(WorldIsOpenRequestTimer)

}

namespace Drovix::Backend::ModerationAPI {

struct BannedUsersRequest {};
FIELDS(BannedUsersRequest)

struct LastBannedUsersRequest {
    uint32_t Tick = 0;
};
FIELDS(LastBannedUsersRequest, Tick)

}
