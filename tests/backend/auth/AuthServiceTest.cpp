/*
 * Signs players, bots and servers in against test services and checks what each way in or out
 * leaves on the device, in the contexts and at the backend. A sign-in returns an operation, which
 * online.Ended waits for; a refusal that needs no backend has ended already. A sign-in leaves
 * credentials in the KeyChain, from which QuickSignIn works later, and a log-out takes them away.
 * The last tests skip hours on the services' clock, so that tokens expire and the program has to
 * get new ones.
 */
#include "backend/users/UserDBUtil.h"
#include "core/device/Device.h"
#include "core/device/KeyStore.h"
#include "core/math/Random.h"
#include "data/audio/Voice.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "net/inputs/InputService.h"
#include "tests/TestOnline.h"

namespace Drovix::DB::Auth {
namespace {

using Refusal = TestServices::EStatus;
using testing::HasSubstr;

// Returns a copy, which a test can still compare after the component has been replaced. The role
// must have a token already.
std::string TokenOf(Contexts& p_role) { return p_role.dBIO.Unique<AuthToken>().Token.value(); }

TEST(AuthService, SignsUpThenInAgainByWhatTheDeviceRemembers) {
    TestOnline online;
    Contexts& client = online.AddClient();
    AuthService& auth = client.State<AuthService>();
    std::string events;
    auth.OnSignUp.Always([&] { events += "up "; });
    auth.OnSignIn.Always([&] { events += "in "; });

    // Nobody has this address yet, so signing in with a password creates the account. That raises
    // only OnSignUp, and the quick sign-in after it only OnSignIn.
    const SignInResult first = online.Ended(auth.SignInWithPassword("ada@example.org", "a long secret")).Result();
    EXPECT_EQ(UserDBUtil::Local(client.dB)->Id, first.UserId);
    EXPECT_EQ(online.Ended(auth.QuickSignIn()).Result().UserId, first.UserId);
    EXPECT_EQ(events, "up in ");
    {
        // Changes the address for the whole process until the block ends. The new service finds
        // the same KeyChain, but what it remembers belongs to the other address, so it refuses
        // without a call.
        const Replaced ofAFriend(BackendOfProcess, BackendAddress::Of("https://192.0.2.1:50051"));
        EXPECT_EQ(ErrorOf(AuthService(client).QuickSignIn()), EAuthError::NoCachedCredentials)
            << "another world must not get the token";
    }
    // Neither the password nor a token may appear in the log, which players may pass on.
    for (const std::string& secret : {std::string("a long secret"), first.AuthorizationToken, first.QuickSigninToken})
        EXPECT_FALSE(online.Match().Log.Contains(secret));

    // With this option a quick sign-in refuses and forgets its token, but keeps the user's id. The
    // option is still set at the end of the test, where a sign-in by hand has made the quick one
    // work again.
    const Replaced options(CLIOptions::Current, {.FreshRestart = true});
    AuthService restarted(client);
    EXPECT_EQ(restarted.QuickSignIn().ErrorMessage(), "Fresh restart.");
    EXPECT_FALSE(KeyChain::KeyExist("Auth.QuickSignInToken"));
    EXPECT_TRUE(KeyChain::KeyExist("Auth.UserId"));
    online.Ended(restarted.SignInWithPassword("ada@example.org", "a long secret"));
    EXPECT_EQ(online.Ended(restarted.QuickSignIn()).Result().UserId, first.UserId) << "the new sign-in is remembered";
}

TEST(AuthService, TellsThePlayerWhatWentWrongAndLeavesNoHalfUser) {
    TestOnline online;
    Contexts& client = online.AddClient();
    AuthService& auth = client.State<AuthService>();
    const auto [email, password] = online.Services.Player("Ann");
    // These three refusals come before any call to the backend, so there is nothing to wait for.
    EXPECT_EQ(auth.QuickSignIn().ErrorMessage(), "No credentials in cache.");
    EXPECT_EQ(auth.SignInWithPassword("", "x").ErrorMessage(), "Email address is empty.");
    EXPECT_EQ(auth.SignInWithPassword(email, "").ErrorMessage(), "Password is empty.");
    EXPECT_EQ(online.Ended(auth.SignInWithPassword(email, "not the one")).ErrorMessage(), "Wrong credentials.");

    // The last argument limits the failure to one call. The same email and password get past this
    // step in the next attempt.
    online.Services.Fail("auth.v1.LoginPassword", Refusal::PermissionDenied, 1);
    EXPECT_EQ(ErrorOf(online.Ended(auth.SignInWithPassword(email, password))), EAuthError::Banned);
    // This failure comes after the password was accepted, when a part of the user is already
    // known. The client must still end up without a local user.
    online.Services.Fail("avatar.v1.Avatars/GetIDForUser", Refusal::Unavailable, 1);
    EXPECT_EQ(online.Ended(auth.SignInWithPassword(email, password)).ErrorMessage(),
              "Connection failed, please try again.");
    EXPECT_FALSE(client.dB.Is<Users::LocalUser>());
}

TEST(AuthService, TellsThePlayerWhenTheCertificateOfTheWorldIsBad) {
    TestOnline online;
    const std::string folder = online.Services.Folder();
    // Makes a certificate that is signed only by itself, so the client has no reason to accept it.
    // The key is appended to the same file because the host is given just one path.
    ASSERT_EQ(std::system(("cd '" + folder + "' && openssl req -x509 -newkey rsa:2048 -nodes -subj /CN=localhost " +
                           "-keyout tls.key -out tls.pem 2>/dev/null && cat tls.key >>tls.pem")
                              .c_str()),
              0);
    // Port 0 lets the system choose a free port, so the client's address can be built only after
    // the host has started.
    const Services::Host host(online.Services.Store(),
                              {.Addresses = {"127.0.0.1:0"}, .Certificate = folder + "/tls.pem"});
    const Replaced backend(BackendOfProcess, BackendAddress::Of("https://127.0.0.1:" + std::to_string(host.Port())));
    AuthService& auth = online.AddClient().State<AuthService>();
    EXPECT_EQ(online.Ended(auth.SignInWithPassword("ann@example.org", "x")).ErrorMessage(),
              "The certificate of this world is not valid. Tell its host.");
}

// The secret comes from the password option, and the account is created by the first sign-in that
// has the right one.
TEST(AuthService, OpensTheAccountOfABotOnlyWithTheSecret) {
    TestOnline online;
    Contexts& client = online.AddClient();
    const auto signIn = [&](Text p_secret) {
        const Replaced options(CLIOptions::Current, {.Password = p_secret, .IsBot = true});
        // The same seed before each attempt makes the bot choose the same account, so the second
        // attempt finds what the first created.
        Random::Seed(5);
        return online.Ended(client.State<AuthService>().QuickSignIn());
    };
    EXPECT_EQ(ErrorOf(signIn({})), EAuthError::NoBotSecret);
    EXPECT_TRUE(signIn("of all bots").Result().UserCreated);
    EXPECT_EQ(UserDBUtil::Local(client.dB)->DisplayName, "Bot");
    EXPECT_THAT(UserDBUtil::Local(client.dB)->Faction, testing::AnyOf("occult", "fixers"));
    EXPECT_FALSE(signIn("of all bots").Result().UserCreated);
    EXPECT_EQ(online.Services.CallsTo("user.v1.Users/Set"), 2);
    EXPECT_EQ(signIn("a guess").ErrorMessage(), "Wrong credentials.");
}

/// Further windows of ./play name an account in their options.
TEST(AuthService, StaysWithTheAccountThatSignedInLastAfterASleep) {
    TestOnline online;
    Contexts& client = online.AddClient();
    AuthService& auth = client.State<AuthService>();
    const auto [annsEmail, annsPassword] = online.Services.Player("Ann");
    const auto [bobsEmail, bobsPassword] = online.Services.Player("Bob");
    // The options name Ann in each call, whoever has signed in since.
    const auto signIn = [&] {
        const Replaced options(CLIOptions::Current, {.Email = annsEmail, .Password = annsPassword});
        return online.Ended(auth.QuickSignIn());
    };
    // Nothing is remembered yet, so the options decide.
    EXPECT_EQ(signIn().Result().UserId, online.IdOf("Ann"));
    online.Ended(auth.SignInWithPassword(bobsEmail, bobsPassword));
    AuthUtil::ClearCredentials();  // another window on the same device has logged out
    // The KeyChain is empty and the options say Ann, so only the running service itself can still
    // know that Bob was the last.
    EXPECT_EQ(signIn().Result().UserId, online.IdOf("Bob"));

    const std::string ann = online.Ended(auth.SignInWithPassword(annsEmail, annsPassword)).Result().UserId;
    // Signing in with an unknown address would create an account, so after this deletion the
    // options must not be tried again.
    online.Ended(Call(client.dBIO, Api::Users::Delete, {ann}));
    auth.LogOut();
    EXPECT_EQ(ErrorOf(signIn()), EAuthError::NoCachedCredentials) << "a deleted account must not come back";
}

TEST(AuthService, OptionsCountAtEachStartAndALogOutHoldsUntilTheProgramEnds) {
    TestOnline online;
    const auto [annsEmail, annsPassword] = online.Services.Player("Ann");
    const auto [bobsEmail, bobsPassword] = online.Services.Player("Bob");
    const Replaced options(CLIOptions::Current, {.Email = annsEmail, .Password = annsPassword});
    // Each start adds a client with a service of its own, which knows nothing of an earlier
    // log-out.
    const auto start = [&]() -> AuthService& { return online.AddClient().State<AuthService>(); };
    // The second round begins after Bob was the last to sign in, and the options must still bring
    // Ann.
    for (int starts = 0; starts < 2; ++starts) {
        AuthService& auth = start();
        EXPECT_EQ(online.Ended(auth.QuickSignIn()).Result().UserId, online.IdOf("Ann"));
        auth.LogOut();
        // The options still name Ann, but after a log-out they no longer count for this service.
        // Bob's sign-in by hand then decides what the quick one does.
        EXPECT_EQ(ErrorOf(online.Ended(auth.QuickSignIn())), EAuthError::NoCachedCredentials);
        online.Ended(auth.SignInWithPassword(bobsEmail, bobsPassword));
        EXPECT_EQ(online.Ended(auth.QuickSignIn()).Result().UserId, online.IdOf("Bob"));
    }
}

TEST(AuthService, ASignInThatIsUnderWayEndsWhenThePlayerLogsOut) {
    TestOnline online;
    AuthService& auth = online.AddPlayer("Ann").State<AuthService>();
    // Not waited for, so that the log-out comes while the answer is still on its way. That answer
    // must not store credentials again.
    const AuthOperation signIn = auth.QuickSignIn();
    auth.LogOut();
    EXPECT_EQ(ErrorOf(online.Ended(signIn)), EAuthError::NoCachedCredentials);
    EXPECT_FALSE(KeyChain::KeyExist("Auth.QuickSignInToken")) << "the next start would sign in by itself";
}

TEST(AuthService, NothingOfOneUserIsLeftForTheNext) {
    TestOnline online;
    Contexts& client = online.AddPlayer("Ann");
    const std::string bob = online.IdOf("Bob");
    // True once the client's own player in the game belongs to this user, which needs both the
    // sign-in and a connection to the server.
    const auto plays = [&](const std::string& p_user) {
        const GameEntity* player = LocalPlayerOf(client.game);
        return player && player->Get<Users::UserRef>().UserID == p_user;
    };
    WAIT(online, plays(online.IdOf("Ann")));
    // Taken while Ann is signed in and used after Bob has come: a call made in her name must be
    // cancelled, not sent with his token.
    const CallOptions ofAnn = GetCallOptions(client.dBIO, Api::Users::GetMany);
    // Without a connection, her wish for a new name waits.
    client.State<Networking::NetworkSetup>().WaitsUntilReady = true;
    // Keeps the client from connecting again until Bob has signed in, where it is removed.
    client.uI.SetUnique<Users::UI::Onboarding>({});
    online.Match().Disconnect();
    // The wish must be made after the connection is gone, or it would be sent at once as Ann's.
    WAIT(online, client.network.GetGroup(AllOf<Networking::NetworkPeer>()).empty());
    CreateInput<Users::UI::Inputs::SetUserDisplayName>(client, {"Annabel"});
    online.RunTicks(5);

    const auto [email, password] = online.Services.Player("Bob");
    online.Ended(client.State<AuthService>().SignInWithPassword(email, password));
    client.uI.DestroyUnique<Users::UI::Onboarding>();
    WAIT(online, plays(bob));
    // Gives a leftover wish time to go out over Bob's connection. Without these ticks the count of
    // zero would prove nothing.
    online.RunTicks(60);
    EXPECT_EQ(online.Services.CallsTo("user.v1.Users/SetDisplayName"), 0);
    EXPECT_EQ(StatusOf(online.Ended(Call(ofAnn, Api::Users::GetMany, {}))), EStatus::Cancelled);
}

TEST(AuthService, TheNextPlayerOfADeviceBeginsWithTheMicrophoneOff) {
    using Audio::Voice::LocalPlayerMuted;
    TestOnline online;
    Contexts& client = online.AddPlayer("Ann");
    AuthService& auth = client.State<AuthService>();
    // Stands for what the device keeps about a player besides the credentials. A log-out has to
    // remove it too.
    KeyChain::SetString("HintPrefLowLife", "true");
    auth.LogOut();
    EXPECT_FALSE(KeyChain::KeyExist("HintPrefLowLife"));
    client.network.Set<LocalPlayerMuted>(false);  // Ann still plays

    const auto [email, password] = online.Services.Player("Bob");
    online.Ended(auth.SignInWithPassword(email, password));
    EXPECT_TRUE(client.network.Is<LocalPlayerMuted>());
    client.network.Set<LocalPlayerMuted>(false);
    // The same user signs in again, which is no change of player, so his own choice stays.
    online.Ended(auth.QuickSignIn());
    EXPECT_FALSE(client.network.Is<LocalPlayerMuted>()) << "Bob has switched it on himself";

    // Leaves the account without the clean-up of a log-out, so the next sign-in itself has to
    // notice that another user has come.
    auth.LeaveAccount();
    const auto [annsEmail, annsPassword] = online.Services.Player("Ann");
    online.Ended(auth.SignInWithPassword(annsEmail, annsPassword));
    EXPECT_TRUE(client.network.Is<LocalPlayerMuted>()) << "Bob has left without logging out";
}

/// A platform's sign-in that knows nobody until the player has been asked.
struct ScriptedKit : IAppleSignIn, IGooglePlayGames {
    // Notes the step and returns an operation that has already ended, so Steps shows the order in
    // which the service asked.
    template <class T>
    AsyncOperation<T> Answer(const char* p_step, bool p_works, T p_result = {}) {
        Steps += p_step;
        const AsyncOperation<T> operation;
        p_works ? operation.Complete(p_result) : operation.Fail(0, "Canceled");
        return operation;
    }
    AsyncOperation<Credential> QuickLogin() override { return Answer<Credential>("quick ", false); }
    AsyncOperation<Credential> LoginAskingForEmail() override {
        return Answer<Credential>("ask ", Agrees, {"t", "a@b"});
    }
    AsyncOperation<> AuthenticateSilently() override { return Answer<std::monostate>("silent ", false); }
    AsyncOperation<> AuthenticateInteractively() override { return Answer<std::monostate>("ask ", Agrees); }
    AsyncOperation<std::string> RequestServerSideAccess() override { return Answer<std::string>("code ", true, "c"); }

    // What the player answers when asked: false cancels. The silent ways fail in both cases, so
    // the service has to go on to the question.
    bool Agrees = false;
    std::string Steps;
};

TEST(AuthService, TakesTheTokenOfAProviderToTheBackend) {
    TestOnline online;
    const auto kit = std::make_shared<ScriptedKit>();
    // One object plays both providers, which puts the steps of both into one string.
    const Replaced kits(SignInKits::Current, {kit, kit});
    AuthService& auth = online.AddClient().State<AuthService>();

    EXPECT_EQ(online.Ended(auth.SignInWithApple()).ErrorMessage(), "Error with Apple sign in: Canceled");
    EXPECT_EQ(online.Ended(auth.SignInWithGoogle()).ErrorMessage(), "Status: Canceled");
    // A cancelled sign-in has no token to offer, so the backend must not be called.
    EXPECT_EQ(online.Services.CallsTo("auth.v1.OAuthConnection/Signin"), 0);

    kit->Agrees = true;
    kit->Steps.clear();
    for (const auto signIn :
         {&AuthService::SignInWithApple, &AuthService::SignInWithApple, &AuthService::SignInWithGoogle})
        online.Ended((auth.*signIn)());
    // Three sign-ins, but steps for two: the first with Apple gives "quick ask", the second none,
    // as it uses what the first brought, and Google gives "silent ask code". The backend is still
    // called three times.
    EXPECT_EQ(kit->Steps, "quick ask silent ask code ");
    EXPECT_EQ(online.Services.CallsTo("auth.v1.OAuthConnection/Signin"), 3);
    EXPECT_EQ(KeyChain::GetString("SignInWithAppleTokenProvider.m_storedAppleEmail"), "a@b");
}

TEST(ServerTokenCreator, KeepsTryingUntilTheBackendIsThere) {
    TestOnline online;
    online.Services.Stop();
    Contexts& late = online.AddServer("second");
    // Waits for a failed attempt, so that the services surely come back only after the server has
    // met their absence.
    WAIT(online, online.Match().Log.Contains("Error signing in with"));
    online.Services.Start();
    WAIT(online, late.dBIO.HasUnique<AuthToken>());
    // A backend that can't be reached must not be mistaken for one that doesn't know the account,
    // which would lead to a sign-up.
    EXPECT_EQ(online.Services.CallsTo("auth.Authentication/PasswordSignup"), 0);
}

TEST(TokenRefresher, RenewsTokensAndSignsInAgainWhenOneHasExpired) {
    // Shorter delays for both roles bring a renewal within the time that the test waits.
    TestOnline online(TestOnline::ConfigsWith<BackendConfigComponent>(
        [](auto& p_config) { p_config.ClientRefreshTokenDelay = p_config.ServerRefreshTokenDelay = {300}; }));
    const Engine::LogCapture& log = online.Match().Log;
    const std::string first = TokenOf(online.Server());
    WAIT(online, TokenOf(online.Server()) != first);
    online.Services.Skip(std::chrono::hours(2));
    // The server's start accounts for the first sign-in, and the expired token must lead to a
    // second.
    WAIT(online, online.Services.CallsTo("auth.Authentication/PasswordSignin") >= 2);
    // The condition is evaluated anew each time, so this repeats the call until one succeeds with
    // the new token.
    WAIT(online, !online.Ended(Call(online.Server().dBIO, Api::Users::GetMany, {})).HasFailed());

    Contexts& client = online.AddPlayer("Ann");
    // A copy, since the renewal replaces the component. Token and signature must both be new, as
    // they belong together.
    const AuthToken before = client.dBIO.Unique<AuthToken>();
    WAIT(online, TokenOf(client) != before.Token);
    EXPECT_NE(client.dBIO.Unique<AuthToken>().Signature, before.Signature);
    online.Services.Skip(std::chrono::hours(2));
    WAIT(online, log.Contains("QuickSignIn success"));
}

/// The next renewal would come ten minutes later, and without a token a client can't even ask for its server.
TEST(TokenRefresher, SignsInAtOnceWhenTheTokenHasRunOutDuringASleepAndNoCallerNotices) {
    TestOnline online;
    // The caller sees only success: its call meets an expired token, and the new sign-in happens
    // before the call ends.
    const auto sleep = [&](Contexts& p_role) {
        online.Services.Skip(std::chrono::hours(2));
        EXPECT_EQ(StatusOf(online.Ended(Call(p_role.dBIO, Api::Users::GetMany, {}))), EStatus::OK);
    };
    sleep(online.Server());
    sleep(online.AddPlayer("Ann"));
}

/// Without a token, the player gets the sign-in form.
TEST(TokenRefresher, GivesUpWhenThePlayerHasLoggedOutBefore) {
    TestOnline online;
    Contexts& client = online.AddPlayer("Ann");
    client.State<AuthService>().LogOut();
    // The log-out has taken the credentials but not the token. The next call finds that token
    // expired, and as no quick sign-in is possible, the token has to go as well.
    online.Services.Skip(std::chrono::hours(2));
    (void)Call(client.dBIO, Api::Users::GetMany, {});
    WAIT(online, !client.dBIO.HasUnique<AuthToken>());
}

}
}
