// Requests of the game to the backend. Each has an entity, which is destroyed once the request is answered or has
// failed.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "data/backend/RecordCache.h"
#include "data/backend/Records.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Set.h"
#include "engine/Text.h"

namespace Drovix::DB {

/// A call that was sent: running, answered or failed.
class PendingCall;

/// Stands on a request that is under way.
struct Task {
    std::shared_ptr<PendingCall> Value;
};
FIELDS(Task, Value)
COMPONENT(Task, .DBIO = {59})

struct ManyReadTask {
    Set<Text> Ids;
    std::shared_ptr<PendingCall> Value;
};
FIELDS(ManyReadTask, Ids, Value)
COMPONENT(ManyReadTask, .DBIO = {50})

struct CreateRequest {};
FIELDS(CreateRequest)
COMPONENT(CreateRequest, .DBIO = {44})
struct ReadRequest {};
FIELDS(ReadRequest)
COMPONENT(ReadRequest, .DBIO = {54})
struct UpdateRequest {};
FIELDS(UpdateRequest)
COMPONENT(UpdateRequest, .DBIO = {62})
struct DeleteRequest {};
FIELDS(DeleteRequest)
COMPONENT(DeleteRequest, .DBIO = {45})
struct ListRequest {};
FIELDS(ListRequest)
COMPONENT(ListRequest, .DBIO = {49})

/// The request is about records of pieces of clothing.
struct AssetCRUDRequest {};
FIELDS(AssetCRUDRequest)
COMPONENT(AssetCRUDRequest, .DBIO = {8})

struct RequestTargetId {
    Text DBId;
};
FIELDS(RequestTargetId, DBId)
COMPONENT(RequestTargetId, .DBIO = {55})

struct RequestTargetIds {
    std::vector<Text> DBId;
};
FIELDS(RequestTargetIds, DBId)
COMPONENT(RequestTargetIds, .DBIO = {56})

/// Avatars to read with the next batch.
struct GetAvatarsRequest {
    Set<Text> AvatarIds;
};
FIELDS(GetAvatarsRequest, AvatarIds)
COMPONENT(GetAvatarsRequest, .DBIO = {46}, .IsUnique = true)

/// Users to read with the next batch.
struct GetUsersRequest {
    Set<Text> UserIds;
};
FIELDS(GetUsersRequest, UserIds)
COMPONENT(GetUsersRequest, .DBIO = {47}, .IsUnique = true)

struct UpdateAvatarRequest {
    Backend::AvatarAPI::V1::Avatar Avatar;
};
FIELDS(UpdateAvatarRequest, Avatar)
COMPONENT(UpdateAvatarRequest, .DBIO = {61})

struct SetDisplayNameRequest {
    Text UserId;
    Text DisplayName;
};
FIELDS(SetDisplayNameRequest, UserId, DisplayName)
COMPONENT(SetDisplayNameRequest, .DBIO = {57})

struct SetFactionRequest {
    Text UserId;
    Text FactionName;
};
FIELDS(SetFactionRequest, UserId, FactionName)
COMPONENT(SetFactionRequest, .DBIO = {58})

struct OwnedItemsRequest {
    Text UserId;
};
FIELDS(OwnedItemsRequest, UserId)
COMPONENT(OwnedItemsRequest, .DBIO = {51})

}

namespace Drovix::DB::Bank {

struct ReadWalletRequest {
    Text UserId;
};
FIELDS(ReadWalletRequest, UserId)
COMPONENT(ReadWalletRequest, .DBIO = {10})

struct WalletOperationRequest {
    Text UserId;
    int32_t Value = 0;  ///< added to the balance
    Text RewardKey;     ///< of the UnpaidReward that asks; none for other requests
};
FIELDS(WalletOperationRequest, UserId, Value, RewardKey)
COMPONENT(WalletOperationRequest, .DBIO = {11})

}

namespace Drovix::DB::Cards {

struct CardTemplatesListRequest {};
FIELDS(CardTemplatesListRequest)
COMPONENT(CardTemplatesListRequest, .DBIO = {12})

}

namespace Drovix::DB::Progression {

struct UserProgressionRequest {
    Text UserId;
};
FIELDS(UserProgressionRequest, UserId)
COMPONENT(UserProgressionRequest, .DBIO = {53})

/// Experience that is added to the user's.
struct UserPoints {
    Text UserId;
    uint32_t Points = 0;
    Text RewardKey;  ///< of the UnpaidReward that asks; none for other requests
};
FIELDS(UserPoints, UserId, Points, RewardKey)
COMPONENT(UserPoints, .DBIO = {52})

}

namespace Drovix::DB::Universes {

/// The timer on this entity says when to ask again whether the world is open.
struct WorldIsOpenRequestTimer {};
FIELDS(WorldIsOpenRequestTimer)
COMPONENT(WorldIsOpenRequestTimer, .DBIO = {60}, .IsUnique = true)

}

namespace Drovix::Backend::ModerationAPI {

struct BannedUsersRequest {};
FIELDS(BannedUsersRequest)
COMPONENT(BannedUsersRequest, .DBIO = {4})

struct LastBannedUsersRequest {
    uint32_t Tick = 0;
};
FIELDS(LastBannedUsersRequest, Tick)
COMPONENT(LastBannedUsersRequest, .DBIO = {5}, .IsUnique = true)

}

namespace Drovix::Indices {

struct RequestTargetId : Many<&DB::RequestTargetId::DBId, In::DBIO> {};
struct RequestTargetIds : Many<&DB::RequestTargetIds::DBId, In::DBIO> {};

}
