// Signs a player or a test bot in. Once that has worked, the role has its AuthToken and the record of its LocalUser,
// and the device remembers enough for the next start to sign in silently. Main thread only.
#pragma once
#include <memory>

#include "backend/auth/DiscordAuth.h"
#include "backend/auth/OAuthProviders.h"
#include "engine/JAction.h"

namespace Drovix::DB::Auth {

using SignInResult = Api::AuthResponse;

/// A sign-in. Its error code is an EAuthError, and its message is meant for the player.
using AuthOperation = AsyncOperation<SignInResult>;

enum class EAuthError : int32_t {
    FreshRestart,
    NoCachedCredentials,
    NoEmail,
    NoPassword,
    NoBotSecret,
    Provider,  ///< Apple or Google did not vouch for the player
    Refused,   ///< the backend has refused the sign-in
    Banned,
    Unreachable,  ///< another attempt may work
};
inline EAuthError ErrorOf(const AuthOperation& p_failed) { return static_cast<EAuthError>(p_failed.ErrorCode()); }

/// Each role that signs somebody in has one: `Role().State<AuthService>()`.
class AuthService {
public:
    /// The message when the text for the address is no e-mail address.
    static constexpr const char* INVALID_ARGUMENTS = "Invalid arguments.";

    /// True when the regional channel is open.
    static bool IsReady(Contexts& p_role);

    explicit AuthService(Contexts& p_role) : Discord(p_role), m_role(p_role) {}

    /// Signs in without asking the player: with the account that has signed in last in this process. The first time,
    /// that is the one of the options, or else the one that the device has kept.
    AuthOperation QuickSignIn();
    /// Creates the account if there is none.
    AuthOperation SignInWithPassword(const std::string& p_email, const std::string& p_password);

    /// Call it for a player who wants another account. From now on nobody is signed in here, and QuickSignIn fails
    /// until somebody has signed in by hand. The next start tries this account again.
    void LeaveAccount();
    /// The device forgets the sign-in. The running process stays signed in, but QuickSignIn fails until somebody has
    /// signed in by hand.
    void LogOut();
    bool HasLeft() const { return m_hasLeft; }

    bool SignInWithAppleAvailable() const { return m_apple != nullptr; }
    bool SignInWithGoogleAvailable() const { return m_google != nullptr; }
    AuthOperation SignInWithApple() { return SignInThrough(m_apple.get()); }
    AuthOperation SignInWithGoogle() { return SignInThrough(m_google.get()); }

    DiscordAuth Discord;
    JAction<> OnSignIn;
    JAction<> OnSignUp;  ///< called instead when the account is new
    /// The player has deleted the account, and the title has not said so yet. The settings say it too, but the server
    /// hangs up at once, and the loading screen covers that text.
    bool IsDeleted = false;

private:
    AuthOperation Begin(AsyncOperation<SignInResult> p_signin);
    AuthOperation SignInThrough(IOAuthTokenProvider* p_provider);
    AuthOperation BotLogin();
    Engine::Routine AskProvider(IOAuthTokenProvider& p_provider, AuthOperation p_operation);
    Engine::Routine SignInCompletion(AsyncOperation<SignInResult> p_signin, AuthOperation p_operation);
    Engine::Routine EndBotLogin(AuthOperation p_signIn, AuthOperation p_operation);
    void LeaveServer();
    void SetLocalUser(const Api::User& p_user, const std::string& p_avatarId);

    Contexts& m_role;
    const std::unique_ptr<IOAuthTokenProvider> m_apple = MakeAppleTokenProvider();
    const std::unique_ptr<IOAuthTokenProvider> m_google = MakeGoogleTokenProvider();
    Text m_quickToken;  ///< of the last sign-in
    std::string m_botId;
    bool m_hasLeft = false;
    int m_leaveCount = 0;  ///< how often the player has left; a sign-in from before the last time doesn't count
    Engine::Routines m_routines;
};

namespace AuthUtil {

/// The next start on this device will not sign in by itself. A player logs out with `LogOut`.
void ClearCredentials();
void SetFreshInstall();

}

}
