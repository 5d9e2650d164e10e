// How the game reaches the backend: endpoints, channels, and one client per service.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "core/math/Times.h"
#include "data/backend/Calls.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::DB {

class Connection;

struct BackendEndpoint {
    Text Name;  ///< of the region; none for an endpoint given on the command line
    Text Address;
    int32_t Port = 0;
    bool SSL = false;
};
FIELDS(BackendEndpoint, Name, Address, Port, SSL)

struct BackendConfigComponent {
    BackendEndpoint GlobalEnpoint;
    std::vector<BackendEndpoint> RegionEnpoints;
    Times::Duration ClientRefreshTokenDelay;
    Times::Duration ServerRefreshTokenDelay;
    Times::Duration RefreshWorldOpenDelay;
    Times::Duration BackupDelay;
    Times::Duration BannedUsersDelay;
    Text BotAccountDomain;  ///< of the e-mail addresses of test bots
    Text PicturesAddress;   ///< where online pictures are fetched from; none: they keep their placeholders
    int32_t MinNameCharacters = 0;
    int32_t MaxNameCharacters = 0;
};
FIELDS(BackendConfigComponent, GlobalEnpoint, RegionEnpoints, ClientRefreshTokenDelay, ServerRefreshTokenDelay,
       RefreshWorldOpenDelay, BackupDelay, BannedUsersDelay, BotAccountDomain, PicturesAddress, MinNameCharacters,
       MaxNameCharacters)
COMPONENT(BackendConfigComponent, .Config = {23}, .IsUnique = true)

struct OrvatConfigComponent {
    Times::Duration ReadManyDelay;  ///< between two batches of users and avatars
};
FIELDS(OrvatConfigComponent, ReadManyDelay)
COMPONENT(OrvatConfigComponent, .Config = {24}, .IsUnique = true)

/// One entity per type. It also carries the clients of the services that are reached there.
struct GrpcChannel {
    EBackendEnpointType Type = EBackendEnpointType::Global;
    std::shared_ptr<Connection> Channel;
};
FIELDS(GrpcChannel, Type, Channel)
COMPONENT(GrpcChannel, .DBIO = {48})

/// The bearer token of this role. Never log it.
struct AuthToken {
    Text Token;
    Text Signature;  ///< proves to a game server who this client is, without giving it the token
};
FIELDS(AuthToken, Token, Signature)
COMPONENT(AuthToken, .DBIO = {9}, .IsUnique = true)

}

namespace Drovix::Indices {

struct GrpcChannel : One<&DB::GrpcChannel::Type, In::DBIO> {};

}
