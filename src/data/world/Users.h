// Who stands behind an entity or a connection, and what a client tells about itself when it logs in.
#pragma once
#include <cstdint>

#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::Users {

/// Links an entity to a user of the backend.
struct UserRef {
    Text UserID;
};
FIELDS(UserRef, UserID)

/// On the connection of a client that has logged in.
struct UniqueUserRef {
    Text UserID;
};
FIELDS(UniqueUserRef, UserID)

/// On the record of the user who is signed in here.
struct LocalUser {};
FIELDS(LocalUser)

/// The backend was asked for the record of the entity's user; it is asked once.
struct UserReadRequestSent {};
FIELDS(UserReadRequestSent)

/// The server wants to know who the client is.
struct LoginRequest {};
FIELDS(LoginRequest)

/// Goes just before the Login: with it the server has the backend confirm the user, and never sees the token itself.
struct LoginSignature {
    Text Signature;
};
FIELDS(LoginSignature, Signature)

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

IN_BACKUP(UserRef)
IN_SHARED_STATE(UserRef)

}

namespace Drovix::Users::UI {

/// The screens of a first start are open.
struct Onboarding {
    int32_t MinNameCharacters = 0;
    int32_t MaxNameCharacters = 0;
};
FIELDS(Onboarding, MinNameCharacters, MaxNameCharacters)

}

namespace Drovix::Users::UI::Inputs {

struct BackToPreviousMenu {};
FIELDS(BackToPreviousMenu)

struct CloseNotification {
    uint32_t Id = 0;
};
FIELDS(CloseNotification, Id)

struct SetUserDisplayName {
    Text DisplayName;
};
FIELDS(SetUserDisplayName, DisplayName)

}
