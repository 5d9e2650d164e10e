// Ways to sign in without a password: the kits of the platform, where it has any. A desktop has none.
#pragma once
#include <memory>
#include <string>

#include "backend/api/Accounts.h"
#include "core/base/AsyncOperation.h"
#include "engine/Provided.h"

namespace Drovix::DB::Auth {

/// When it fails, the message is the provider's description.
class IAppleSignIn {
public:
    struct Credential {
        std::string IdentityToken;
        std::string Email;  ///< sent only at the first sign-in
    };

    virtual ~IAppleSignIn() = default;
    virtual AsyncOperation<Credential> QuickLogin() = 0;  ///< shows nothing
    virtual AsyncOperation<Credential> LoginAskingForEmail() = 0;
};

/// When it fails, the message is the name of the status.
class IGooglePlayGames {
public:
    virtual ~IGooglePlayGames() = default;
    virtual AsyncOperation<> AuthenticateSilently() = 0;
    virtual AsyncOperation<> AuthenticateInteractively() = 0;
    virtual AsyncOperation<std::string> RequestServerSideAccess() = 0;
};

struct SignInKits {
    std::shared_ptr<IAppleSignIn> Apple;
    std::shared_ptr<IGooglePlayGames> Google;

    static Provided<SignInKits> Current;
};

class IOAuthTokenProvider {
public:
    virtual ~IOAuthTokenProvider() = default;
    virtual Api::EProvider ProviderType() const = 0;
    /// Ends the operation with the provider's token, or with a message for the player.
    virtual Engine::Routine SignIn(AsyncOperation<std::string> p_token) = 0;
};

/// Null where the platform has no such kit.
std::unique_ptr<IOAuthTokenProvider> MakeAppleTokenProvider();
std::unique_ptr<IOAuthTokenProvider> MakeGoogleTokenProvider();

}
