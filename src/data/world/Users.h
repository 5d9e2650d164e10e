// The user to whom an entity or a connection belongs, and what a client says about itself when it logs in.
#pragma once
#include <cstdint>

#include "core/types/InputContract.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Users {

/// Links an entity to a user of the backend.
struct UserRef {
    Text UserID;
};
FIELDS(UserRef, UserID)
COMPONENT(UserRef, .Analytics = {.Number = 114, .Changed = 2, .Removed = 3},
          .Game = {.Number = 552, .Changed = 579, .Removed = 580},
          .UI = {.Number = 202, .Changed = 272, .Removed = 273}, .World = {.Number = 21, .Changed = 33, .Removed = 34},
          .Key = 199, .InBackup = true, .IsShared = true)

/// Stands on the connection of a client that has logged in, and names its user.
struct UniqueUserRef {
    Text UserID;
};
FIELDS(UniqueUserRef, UserID)
COMPONENT(UniqueUserRef, .Network = {57})

/// Stands on the record of the user who is signed in here.
struct LocalUser {};
FIELDS(LocalUser)
COMPONENT(LocalUser, .DB = {21}, .IsUnique = true)

/// The backend was asked for the record of the entity's user; it is asked once.
struct UserReadRequestSent {};
FIELDS(UserReadRequestSent)
COMPONENT(UserReadRequestSent, .Game = {551}, .UI = {201})

/// The server wants to know who the client is.
struct LoginRequest {};
FIELDS(LoginRequest)
COMPONENT(LoginRequest, .Commands = {176}, .Key = 198)
INPUT(LoginRequest, .From = Server)

/// Sent just before the Login. The server sends it to the backend, which confirms the user. So the server never sees
/// the token itself.
struct LoginSignature {
    Text Signature;
    uint64_t Wire = 0;  ///< the client's WIRE_NUMBER. 0: the client is older than this field
};
FIELDS(LoginSignature, Signature, Wire)
COMPONENT(LoginSignature, .Commands = {180}, .Key = 385)
INPUT(LoginSignature, .From = Stranger, .PerTick = 2, .Bytes = 256, .AtReception = true)

struct Login {
    Text UserID;
    Text AppVersion;
    Text OS;
    Text OSVersion;
    Text DeviceModel;
    Text DeviceType;
    Text Language;
    Text DeviceId;
    bool TrackingEnabled = false;
    Text AdvertisingId;
};
FIELDS(Login, UserID, AppVersion, OS, OSVersion, DeviceModel, DeviceType, Language, DeviceId, TrackingEnabled,
       AdvertisingId)
COMPONENT(Login, .Commands = {175}, .Key = 197)
INPUT(Login, .From = Stranger, .PerTick = 1, .Bytes = 1024, .PauseTicks = 60, .AtReception = true)

}

namespace Drovix::Users::UI {

/// The screens of a first start are open.
struct Onboarding {
    int32_t MinNameCharacters = 0;
    int32_t MaxNameCharacters = 0;
};
FIELDS(Onboarding, MinNameCharacters, MaxNameCharacters)
COMPONENT(Onboarding, .UI = {200}, .IsUnique = true)

}

namespace Drovix::Users::UI::Inputs {

struct BackToPreviousMenu {};
FIELDS(BackToPreviousMenu)
COMPONENT(BackToPreviousMenu, .Commands = {177})

struct CloseNotification {
    uint32_t Id = 0;
};
FIELDS(CloseNotification, Id)
COMPONENT(CloseNotification, .Commands = {178})

struct SetUserDisplayName {
    Text DisplayName;
};
FIELDS(SetUserDisplayName, DisplayName)
COMPONENT(SetUserDisplayName, .Commands = {179}, .Key = 363)
INPUT(SetUserDisplayName, .From = Player, .PerTick = 1, .Bytes = 256, .PauseTicks = 15, .MustArrive = true)

}

namespace Drovix::Users {

/// The last name that a player chose and can't have. Its client says so in the menu of names.
struct RefusedName {
    Text DisplayName;
    bool IsTaken = false;  ///< by another player; otherwise it has a bad word
};
FIELDS(RefusedName, DisplayName, IsTaken)
COMPONENT(RefusedName, .Game = {711}, .Key = 394, .ForPredictor = true)

}

namespace Drovix::Indices {

struct UserRef : Many<&Users::UserRef::UserID, In::Analytics, In::Game, In::UI, In::World> {};
struct UniqueUserRef : One<&Users::UniqueUserRef::UserID, In::Network> {};

}
