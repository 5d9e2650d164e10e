// Gets a role's first token without a player's help, and renews it.
#include "backend/auth/AuthService.h"
#include "backend/calls/Backoff.h"
#include "backend/calls/Call.h"
#include "backend/calls/Endpoints.h"
#include "core/components/TimeComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "data/world/Users.h"
#include "engine/Loop.h"

namespace Drovix::DB::Auth {

namespace {

/// Signs a server in with an e-mail address and a password.
struct BackendHelper {
    /// The address and password of the server's options.
    static std::optional<Api::PasswordCredentials> Credentials() {
        if (!CLIOptions::Email() || !CLIOptions::Password()) return std::nullopt;
        return Api::PasswordCredentials{*CLIOptions::Email(), *CLIOptions::Password()};
    }

    /// Creates the account if there is none. p_status gets the result of the last sign-in. If it is OK, the role has
    /// its token.
    static Engine::Routine Login(DBIOContext& p_dbio, Api::PasswordCredentials p_account, EStatus& p_status) {
        co_await TrySignIn(p_dbio, p_account, p_status);
        if (p_status == EStatus::OK || !IsRefusal(p_status)) co_return;
        JDebug::Log("Try sign up with " + p_account.Login);
        const auto signUp = Call(p_dbio, Api::ServerAuthentication::PasswordSignup, p_account);
        co_await signUp;
        if (!signUp.HasFailed()) co_return co_await TrySignIn(p_dbio, p_account, p_status);
        p_status = StatusOf(signUp);
        JDebug::Log("Error signing up with " + p_account.Login + ": " + signUp.ErrorMessage());
    }

    /// True when the backend refuses the account itself. Other errors can pass by themselves, for example when the
    /// services have room on their disk again.
    static bool IsRefusal(EStatus p_status) {
        using enum EStatus;
        return p_status == Unauthenticated || p_status == PermissionDenied || p_status == InvalidArgument ||
               p_status == NotFound || p_status == AlreadyExists;
    }

private:
    static Engine::Routine TrySignIn(DBIOContext& p_dbio, Api::PasswordCredentials p_account, EStatus& p_status) {
        JDebug::Log("Try sign in with " + p_account.Login);
        const auto signIn = Call(p_dbio, Api::ServerAuthentication::PasswordSignin, p_account);
        co_await signIn;
        p_status = StatusOf(signIn);
        if (signIn.HasFailed())
            co_return JDebug::Log("Error signing in with " + p_account.Login + ": " + signIn.ErrorMessage());
        p_dbio.ReplaceUnique<AuthToken>({signIn.Result().AuthorizationToken});
        JDebug::Log("Successfully signed in with " + p_account.Login);
    }
};

}

/// The server already runs while it signs in. Systems that need the token wait for it.
struct ServerTokenCreator : DrovSystem {
    void Initialize() {
        if (!*BackendOfProcess) return;
        const auto account = BackendHelper::Credentials();
        if (account && !CLIOptions::Token()) return m_routine.Start(SignIn(*account));
        if (CLIOptions::Token())
            JDebug::Log("Sign in with a token");
        else
            JDebug::LogWarning(
                "The backend will refuse this server: start it with --token=, or --email= and --password=");
        DBIO().SetUnique<AuthToken>({CLIOptions::Token().value_or("")});
    }

private:
    Engine::Routine SignIn(Api::PasswordCredentials p_account) {
        co_await Engine::Until([this] { return DBIO().HasUnique<GrpcChannel>(); });
        Backoff backoff;
        for (EStatus status = EStatus::Unknown; status != EStatus::OK;) {
            co_await BackendHelper::Login(DBIO(), p_account, status);
            if (status == EStatus::OK) break;
            const bool isRefusal = BackendHelper::IsRefusal(status);
            if (isRefusal) JDebug::LogError("The backend refuses the e-mail address and password of this server");
            co_await Engine::Seconds(isRefusal ? 10 * Backoff::LONGEST : backoff.Next());
        }
    }

    Engine::RunningRoutine m_routine;
};

/// Gets a new token before the old one runs out. If it has run out already, because the machine slept or the backend
/// was away, this signs the role in again at once: without a token, a client that has lost its connection can't even
/// ask for its server.
///
/// Counts local ticks, because the tick of the game may jump, even backwards, when a role joins the clock of its world.
struct TokenRefresher : DrovSystem {
    static constexpr auto RETRY_DELAY = Times::Duration::FromSeconds(30);

    void Execute() {
        if (!CanCall(DBIO(), Api::Authentication::RefreshAuthToken)) return;
        if (!m_dueAt) Wait(Period());
        if (IsRefused()) return SignInAgain();
        m_backoff.Reset();
        if (Times::Duration::Between(*m_dueAt, TimeHelpers::RunTicks(Role())).Ticks < 0) return;
        Wait(Period());
        m_routines.Start(Refresh());
    }

private:
    void Wait(Times::Duration p_delay) { m_dueAt = TimeHelpers::RunTicks(Role()) + p_delay.Ticks; }
    Times::Duration Period() const {
        const auto& config = Config().Unique<BackendConfigComponent>();
        return IsClient() ? config.ClientRefreshTokenDelay : config.ServerRefreshTokenDelay;
    }
    bool IsRefused() const {
        const std::string_view token = View(DBIO().Unique<AuthToken>().Token);
        for (const DBIOEntity& channel : DBIO().GetGroup(AllOf<GrpcChannel>()))
            if (channel.Get<GrpcChannel>().Channel->HasRefused(token)) return true;
        return false;
    }

    Engine::Routine Refresh() {
        const auto& method = DB().Is<Users::LocalUser>() ? Api::Authentication::RefreshAuthToken
                                                         : Api::Authentication::RefreshServerToken;
        const auto refresh = Call(DBIO(), method, {}, "Failed to refresh token");
        co_await refresh;
        if (!DBIO().HasUnique<AuthToken>()) co_return;  // the player has left the account
        if (!refresh.HasFailed()) {
            const auto& [token, signature] = refresh.Result();
            DBIO().ReplaceUnique<AuthToken>({token, signature});
            co_return JDebug::Log("Token refreshed");
        }
        // The old token may expire before two whole periods are over, so a failed attempt is repeated earlier.
        if (RETRY_DELAY.Ticks < Period().Ticks) Wait(RETRY_DELAY);
    }

    void SignInAgain() {
        if (m_signIn.IsRunning() || Engine::GameTime() < m_nextSignIn) return;
        m_nextSignIn = Engine::GameTime() + m_backoff.Next();
        if (IsClient())
            m_signIn.Start(SignInClient());
        else if (const auto account = BackendHelper::Credentials())
            m_signIn.Start(BackendHelper::Login(DBIO(), *account, m_status));
        else if (!std::exchange(m_hasComplained, true))
            JDebug::LogError(
                "The token of this server has run out. Start it again with a new one, or with --email= and "
                "--password=, with which it can sign in by itself");
    }

    Engine::Routine SignInClient() {
        JDebug::Log("Try QuickSignIn");
        const AuthOperation signIn = Role().State<AuthService>().QuickSignIn();
        co_await signIn;
        JDebug::Log(!signIn.HasFailed()                     ? "QuickSignIn success"
                    : ErrorOf(signIn) == EAuthError::Banned ? "Banned"
                                                            : "Cannot auto sign in: " + signIn.ErrorMessage());
        // Without any token, the player gets the form to sign in, or reads of the ban. Nobody would fill in the form
        // for a test bot, so it goes on trying here.
        const bool mayWork = !signIn.HasFailed() || ErrorOf(signIn) == EAuthError::Unreachable || CLIOptions::IsBot();
        if (!mayWork) DBIO().TryDestroyUnique<AuthToken>();
    }

    std::optional<uint32_t> m_dueAt;
    Engine::Routines m_routines;
    Engine::RunningRoutine m_signIn;
    EStatus m_status = EStatus::OK;  ///< of the server's last sign-in
    Backoff m_backoff;
    double m_nextSignIn = 0;
    bool m_hasComplained = false;
};

}

SCHEDULED(DB::Auth::ServerTokenCreator)
SCHEDULED(DB::Auth::TokenRefresher)
