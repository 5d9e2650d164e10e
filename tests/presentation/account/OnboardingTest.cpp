#include <fstream>

#include "backend/api/Moderation.h"
#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetLoad.h"
#include "core/device/KeyStore.h"
#include "core/device/PushNotifications.h"
#include "data/backend/RecordCache.h"
#include "data/meta/Cards.h"
#include "data/realm/Realms.h"
#include "data/replication/Snapshots.h"
#include "data/telemetry/Analytics.h"
#include "engine/devices/Desktop.h"
#include "engine/input/Touches.h"
#include "engine/ui/Image.h"
#include "engine/ui/controls/TextField.h"
#include "net/sessions/NetworkSetup.h"
#include "presentation/account/onboarding/AppVersion.h"
#include "presentation/account/onboarding/OnboardingStep.h"
#include "presentation/ui/elements/ServicesAway.h"
#include "services/Belongings.h"
#include "tests/TestHands.h"
#include "tests/TestOnline.h"
#include "tests/backend/TestUser.h"
#include "tests/core/assets/TestContent.h"
#include "tests/support/Patience.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestServer.h"

namespace Drovix::Users::UI {
namespace {

using Engine::FindTouchable;
using Refusal = Services::EStatus;

TEST(AppVersion, ComparesByItsFirstFourNumbers) {
    EXPECT_EQ(AppVersion("1.4"), AppVersion("1..4.0.0.7"));
    EXPECT_EQ(AppVersion("1.2.300"), AppVersion("1.2.3a"));
    EXPECT_LT(AppVersion("1.3.9"), AppVersion("1.4"));
    EXPECT_LT(AppVersion("1.9"), AppVersion("1.10"));
    EXPECT_LT(AppVersion(""), AppVersion("200"));
}

/// Tests the game's own chain of first screens.
class Start : public testing::Test, public TestHands {
protected:
    void RunTicks(int p_ticks) override { Online.RunTicks(p_ticks); }

    /// Starts a client on a device that has signed in before. The caller must hold the version check back meanwhile.
    Contexts& Launch(const Services::Credential& p_who) {
        Contexts& client = Online.AddClient(true);
        EXPECT_TRUE(Online.Wait([&] { return Online.Services.CallsTo(VERSION_CHECK) > 0; }));
        Online.Ended(client.State<DB::Auth::AuthService>().SignInWithPassword(p_who.Email, p_who.Password));
        client.dBIO.UniqueEntity<DB::AuthToken>()->Remove<DB::AuthToken>();
        return client;
    }

    static constexpr const char* VERSION_CHECK = "world.v1.Worlds/Get";
    TestOnline Online{TestMatch::WithOnboarding(TestMatch::ConfigsOfGame())};
};

TEST_F(Start, TheSecondOneWaitsForTheServicesAndThenAsksNothing) {
    Online.Services.Fail(VERSION_CHECK);
    Contexts& client = Launch(Online.Services.Player("Ann"));
    WAIT(Online, Shows("The game's services can't be reached. We keep trying."));
    EXPECT_THAT(Drovix::UI::ToldOfServicesAway(true), testing::HasSubstr("Your device's date must be right, too."));
    EXPECT_FALSE(Online.Match().Connection());
    Online.Services.Heal();
    Online.Services.Fail("auth.v1.QuickSignin", Refusal::Unavailable, 2);
    WAIT(Online, client.game.Is<Players::LocalPlayer>());
    EXPECT_FALSE(client.uI.HasUnique<Onboarding>());
}

TEST_F(Start, APlayerWhoseSignInReachesNobodyCanUseAnotherAccount) {
    Online.Services.Hold(VERSION_CHECK);
    Contexts& client = Launch(Online.Services.Player("Ann"));
    Online.Services.Heal();
    Online.Services.Fail("auth.v1.QuickSignin");
    WAIT(Online, Shows("The game's services can't be reached. We keep trying."));
    Tap("Use another account");
    WAIT(Online, FindTouchable("Play").has_value());
    EXPECT_FALSE(client.dBIO.HasUnique<DB::AuthToken>());
}

TEST_F(Start, ComesBackWhenTheServicesRefuseThePlayerAndThenAnotherOneCanPlay) {
    const std::string ann = Online.IdOf("Ann"), bob = Online.IdOf("Bob");
    Online.Services.Hold(VERSION_CHECK);
    Contexts& client = Launch(Online.Services.Player("Ann"));
    Online.Services.Heal();
    const auto plays = [&](const std::string& p_user) {
        const GameEntity* player = LocalPlayerOf(client.game);
        return player && player->Get<UserRef>().UserID == p_user && !client.uI.HasUnique<Onboarding>();
    };
    WAIT(Online, plays(ann));
    WAIT(Online, client.dB.HasUnique<DB::Shop::ShopContent>());
    std::string card;
    {
        Services::Call call(Online.Services.Store());
        call.Db.Run("DELETE FROM tokens WHERE user = ?", {ann});
        card = Services::GiveCard(call, bob, "CardWhetstone").Id;
        call.Commit();
    }
    (void)DB::Call(client.dBIO, Api::Users::GetMany, {});
    WAIT(Online, Shows("Team up. Take the valley."));
    WAIT(Online, FindTouchable("Play").has_value());
    Tap("Play");
    WAIT(Online, FindTouchable("Accept").has_value());
    Tap("Accept");
    const auto [email, password] = Online.Services.Player("Bob");
    Type(email);
    Type(password);
    WAIT(Online, plays(bob));
    EXPECT_EQ(DB::UserDBUtil::Local(client.dB)->DisplayName, "Bob");
    const auto hasCard = [&] {
        const GameEntity* cards =
            client.game.Find<Indices::CardsCollection>(LocalPlayerOf(client.game)->Get<Id>().Value);
        return cards && std::ranges::count(cards->Get<Cards::CardsCollection>().Cards, Text(card),
                                           &Cards::CardInstance::InstanceId) == 1;
    };
    WAIT(Online, plays(bob));
    WAIT(Online, hasCard());
    WAIT(Online, client.dB.HasUnique<DB::Shop::ShopContent>());
    WAIT(Online, client.dB.Find<Indices::DBId>(bob)->Has<DB::OwnedItems>());
    EXPECT_FALSE(Online.Server().network.Find<Indices::UniqueUserRef>(ann)) << "her place must be free";
}

TEST_F(Start, TellsAPlayerWhoWasAwayForLongToSignInAgain) {
    KeyChain::SetString("Auth.QuickSignInToken", "it has run out");
    Online.AddClient(true);
    for (const char* button : {"Play", "Accept"}) {
        WAIT(Online, FindTouchable(button).has_value());
        Tap(button);
    }
    WAIT(Online, Shows("Please sign in again."));
}

TEST_F(Start, ComesAgainForAPlayerWhoWasRefusedDuringTheFirstSteps) {
    Online.Services.Hold(VERSION_CHECK);
    Contexts& client = Launch({"new@example.org", "a long secret"});
    Online.Services.Heal();
    WAIT(Online, FindTouchable("I promise").has_value());
    client.dBIO.UniqueEntity<DB::AuthToken>()->Remove<DB::AuthToken>();
    Tap("I promise");
    WAIT(Online, client.dBIO.HasUnique<DB::AuthToken>());
    WAIT(Online, !client.uI.HasUnique<Onboarding>());
}

TEST_F(Start, EndsForAProgramThatIsTooOld) {
    Online.Services.Stop();
    Online.Services.Catalogue().World.MinVersion = "200";
    Online.Services.Start();
    Contexts& client = Online.AddClient(true);
    WAIT(Online, Shows("Time to update"));
    RunTicks(60);
    EXPECT_TRUE(Shows("Time to update"));
    EXPECT_TRUE(client.uI.HasUnique<Onboarding>());
}

TEST_F(Start, StopsForABannedAccountUntilTheBanIsLifted) {
    Online.Services.Hold(VERSION_CHECK);
    Contexts& client = Launch(Online.Services.Player("Ann"));
    Online.Services.Heal();
    Online.Services.Fail("auth.v1.QuickSignin", Refusal::PermissionDenied);
    WAIT(Online, Shows("You are banned"));
    RunTicks(60);
    EXPECT_TRUE(client.uI.HasUnique<Onboarding>());
    EXPECT_FALSE(Online.Match().Connection());
    Online.Services.Heal();
    WAIT(Online, client.game.Is<Players::LocalPlayer>());
    WAIT(Online, !Shows("You are banned"));
}

TEST_F(Start, ABannedPlayerCanUseAnotherAccountAndLaterThisOne) {
    const std::string ann = Online.IdOf("Ann"), bob = Online.IdOf("Bob");
    const auto tellServices = [&](const auto& p_method, const std::string& p_user) {
        EXPECT_FALSE(Online.Ended(DB::Call(Online.Server().dBIO, p_method, {p_user, "Spam", ""})).HasFailed());
    };
    const auto plays = [&](Contexts& p_client, const std::string& p_user) {
        const GameEntity* player = LocalPlayerOf(p_client.game);
        return player && player->Get<UserRef>().UserID == p_user && !p_client.uI.HasUnique<Onboarding>();
    };
    const auto useAnother = [&] {
        WAIT(Online, Shows("You are banned"));
        WAIT(Online, FindTouchable("OtherAccount").has_value());
        RunTicks(15);
        Tap("OtherAccount");
        WAIT(Online, !Shows("You are banned"));
    };
    const auto reachForm = [&] {
        for (const char* button : {"Play", "Accept"}) {
            WAIT(Online, FindTouchable(button).has_value());
            Tap(button);
        }
        RunTicks(15);
    };
    const auto typeIn = [&](const std::string& p_name) {
        const auto [email, password] = Online.Services.Player(p_name);
        Type(email);
        Type(password);
    };
    Online.Services.Hold(VERSION_CHECK);
    Contexts& client = Launch(Online.Services.Player("Ann"));
    tellServices(Api::Bans::Ban, ann);
    Online.Services.Heal();
    ASSERT_NO_FATAL_FAILURE(useAnother()) << "at the start";
    ASSERT_NO_FATAL_FAILURE(reachForm());
    typeIn("Ann");
    ASSERT_NO_FATAL_FAILURE(useAnother()) << "over the form";
    typeIn("Bob");
    WAIT(Online, plays(client, bob));

    tellServices(Api::Bans::Ban, bob);
    WAIT(Online, !Online.Server().network.Find<Indices::UniqueUserRef>(bob));
    // In this process, the client knows where its server is. Elsewhere it asks the services.
    client.State<Networking::NetworkSetup>().GetServer(client, "1", [](const auto&) {});
    ASSERT_NO_FATAL_FAILURE(useAnother()) << "over the game";
    ASSERT_NO_FATAL_FAILURE(reachForm());
    tellServices(Api::Bans::Unban, ann);
    typeIn("Ann");
    WAIT(Online, plays(client, ann));
    RunTicks(15);
    EXPECT_FALSE(Shows("You are banned"));
}

TEST_F(Start, GivesANewAccountItsFactionOnRetryAndKeepsItsPlayerApartUntilItHasAName) {
    Online.Services.Hold(VERSION_CHECK);
    Contexts& client = Launch({"new@example.org", "a long secret"});
    Online.Services.Heal();
    Online.Services.Fail("faction.v1.Picker/");
    WAIT(Online, FindTouchable("Try again").has_value());
    EXPECT_EQ(Online.Services.CallsTo("faction.v1.Picker/"), 3);
    Online.Services.Heal();
    Tap("Try again");
    WAIT(Online, FindTouchable("I promise").has_value());
    Tap("I promise");
    const Api::User user = *DB::UserDBUtil::Local(client.dB);
    EXPECT_NE(user.Faction, "");
    EXPECT_EQ(SettingsStore::GetString("Rules"), user.Id);

    Online.Server().game.Set<Realms::RealmSpawned>(true);
    WAIT(Online, FindTouchable("hair_ponytail").has_value());
    WAIT(Online, !Shows("Loading…"));
    RunTicks(15);
    Tap("hair_ponytail");
    // On a slow machine, the look may be there or be saved too late. Then a player taps again.
    const auto accept = [&] { return FindTouchable("Accept") && (Tap("Accept"), true); };
    WAIT(Online, FindTouchable("NameField") || (accept() && FindTouchable("NameField")));
    RunTicks(30);
    const GameEntity& player = *Online.Server().game.Find<Indices::PlayerByUser>(user.Id);
    EXPECT_TRUE(player.Has<Players::InFTUe>());
    EXPECT_TRUE(player.Has<Networking::Snapshots::PrivateToPlayer>());
    // The new name is late, so the first look at the record comes too early.
    Online.Services.Hold("user.v1.Users/SetDisplayName");
    Type("Rosa");
    RunTicks(45);
    Online.Services.Heal();
    WAIT(Online, !player.Has<Players::InFTUe>());
    WAIT(Online, !FindTouchable("NameField"));
    RunTicks(30);
    EXPECT_FALSE(client.uI.HasUnique<Players::UI::ChangeNameMenu>());
}

/// A bot that is refused must not get the form for a new sign-in, because nobody would fill it in.
TEST(StartOfABot, GoesOnTryingWhenItIsRefused) {
    constexpr const char* SIGN_IN = "auth.v1.LoginPassword";
    TestServices services;
    const Replaced device(DeviceFolders::Current, DeviceFolders::Below(services.Folder()));
    const Replaced backend(DB::BackendOfProcess, DB::BackendAddress::Of(services.Address()));
    const Replaced options(CLIOptions::Current, {.Password = "of all bots", .IsBot = true});
    services.Fail(SIGN_IN, Refusal::Unauthenticated, 2);
    TestMatch match({ETarget::Client}, TestMatch::WithOnboarding(TestMatch::ConfigsOfGame()));
    const auto wait = [&](const std::function<bool()>& p_isSo) {
        return StepUntil(p_isSo, [&] {
            match.RunTicks(1);
            std::this_thread::sleep_for(std::chrono::microseconds(500));
        });
    };
    Contexts& bot = match.Client();
    const auto plays = [&] { return DB::UserDBUtil::Local(bot.dB) && !bot.uI.HasUnique<Onboarding>(); };
    ASSERT_TRUE(wait(plays)) << match.Errors();

    const DB::AuthToken before = bot.dBIO.Unique<DB::AuthToken>();
    services.Skip(std::chrono::hours(2));
    services.Fail(SIGN_IN, Refusal::Unauthenticated, 2);
    (void)DB::Call(bot.dBIO, Api::Users::GetMany, {});
    ASSERT_TRUE(wait([&] { return bot.dBIO.Unique<DB::AuthToken>().Token != before.Token; })) << match.Errors();
    EXPECT_TRUE(plays());
}

/// A chain that the test writes itself. It begins with its object "Step".
class Chain : public TestHands {
    TestMatch m_match{{ETarget::Client}, {}};
    Assets::TestContent m_content;
    std::shared_ptr<Assets::AssetLoad> m_screen = Assets::GetOrLoadAssetAsync("Chain");
    Engine::Object& m_canvas = Engine::Object::Create("Canvas");

public:
    explicit Chain(const std::string& p_steps)
        : m_content(
              {{"Chain", {"Screen", R"({"OnboardingView": {"FirstStep": "Step"}, "Children": [)" + p_steps + "]}"}},
               {"Countries", {"Text", R"([{"alpha-2": "FR", "region": "Europe"}])"}}}) {
        Assets::FinishLoads();
        if (!m_screen->Prefab()) throw std::runtime_error(m_match.Errors());
        m_canvas.Add<Engine::Canvas>();
        m_screen->Prefab()->Clone(&m_canvas, "Chain");
    }
    void RunTicks(int p_ticks) override {
        for (; p_ticks > 0; --p_ticks) {
            m_match.RunTicks(1);
            Engine::Touches::Update();
        }
    }

    void Begin() {
        UIEntity& element = Client.uI.CreateEntity();
        element.Add<Onboarding>({3, 8});
        Get<Views::AObjectView>("Chain").Link(Client, &element);
        RunTicks(30);
    }
    bool IsOver() {
        RunTicks(30);
        return !Client.uI.HasUnique<Onboarding>();
    }
    template <class T>
    T& Get(std::string_view p_name) const {
        return Engine::PartOf<T>(m_canvas, p_name);
    }

    Contexts& Client = m_match.Client();
};

struct Witness : Engine::Component, IOnboardingStepEnded {
    void OnboardingStepEnded(OnboardingStep&) override { ++Ends; }
    int Ends = 0;
};

TEST(DiscordOnboardingStep, InvitesOnceAndReportsOnlyWhoWent) {
    for (const bool joins : {true, false}) {
        Chain chain(
            R"({"Name": "Step", "IsActive": false, "DiscordOnboardingStep": {"Next": "Again", "InviteUrl": "https://chat.invalid"},
                        "Children": [{"Is": "Button", "Name": "Join", "At": "Left"}, {"Is": "Button", "Name": "Later"}]},
                       {"Name": "Again", "IsActive": false, "DiscordOnboardingStep": {"InviteUrl": "https://chat.invalid"}})");
        std::string opened;
        const JSubscription note =
            Engine::Desktop::OnOpened.Subscribe([&](const std::string& p_address) { opened = p_address; });
        const Witness& witness = chain.Get<OnboardingStep>("Step").Owner().Add<Witness>();
        chain.Begin();
        EXPECT_FALSE(chain.IsOver());
        chain.Tap(joins ? "Join" : "Later");
        EXPECT_TRUE(chain.IsOver());
        EXPECT_EQ(opened, joins ? "https://chat.invalid" : "");
        EXPECT_EQ(witness.Ends, joins ? 1 : 0);
    }
}

constexpr const char* NAME_STEP = R"({"Name": "Step", "IsActive": false, "NameOnboardingStep": {}, "Children": [
    {"Is": "Popup", "Children": [{"Is": "TextField", "Name": "NameField"}, {"Is": "ErrorLine"}, {"Is": "Button", "Name": "Validate"}]}]})";

TEST(NameOnboardingStep, GoesOnWhenSlowServicesStoreTheNameAfterAll) {
    Chain chain(NAME_STEP);
    chain.Begin();
    SignInWithoutBackend(chain.Client, TestUser("Ann"));
    EXPECT_TRUE(chain.IsOver());
}

TEST(NameOnboardingStep, ChecksWhatItHasMadeOfTheTypedName) {
    Chain chain(NAME_STEP);
    chain.Begin();
    const std::pair<const char*, const char*> CASES[] = {{"B OT", "You can't use this name"},
                                                         {"", "Name is empty"},
                                                         {"Al", "Your name is too short"},
                                                         {"Alexandra", "Your name is too long"},
                                                         {"ANN", ""}};
    for (const auto& [typed, error] : CASES) {
        chain.Get<Engine::TextField>("NameField").SetText(typed);
        EXPECT_EQ(chain.Get<Engine::Label>("Error").Text(), error);
    }
    chain.Tap("Validate");
    EXPECT_FALSE(chain.IsOver());
    SignInWithoutBackend(chain.Client, TestUser("Ann"));
    EXPECT_TRUE(chain.IsOver());
}

TEST(RegionPickingStep, TakesTheOnlyRegionAndElseLetsThePlayerChoose) {
    for (const std::vector<Text>& names : {std::vector<Text>{"Europe"}, std::vector<Text>{"Asia", "Europe"}}) {
        const Replaced none(DB::DBUtil::SetPreferedRegion, std::string(), "");
        Chain chain(R"({"Name": "Step", "IsActive": false, "RegionPickingStep": {}, "Children": [
            {"Is": "Popup", "Children": [{"Is": "Button", "Name": "Entry", "IsActive": false}]}]})");
        DB::BackendConfigComponent backend;
        for (const Text& name : names) backend.RegionEnpoints.push_back({.Name = name});
        chain.Client.config.ReplaceUnique(backend);
        chain.Client.config.ReplaceUnique<Analytics::AnalyticsConfigComponent>({});
        chain.Begin();
        if (names.size() > 1) chain.Tap("Europe");
        EXPECT_EQ(DB::DBUtil::PreferedRegion(), "Europe");
        EXPECT_FALSE(chain.IsOver()) << "until its channel is open";
    }
}

TEST(RegionPickingStep, TakesTheRegionOfTheCountryAndAsksWhereItHasNone) {
    for (const auto& [country, region] : {std::pair("FR", "Europe"), {"AQ", ""}}) {
        const Replaced none(DB::DBUtil::SetPreferedRegion, std::string(), "");
        TestServer lookUp({Answer("200 OK", R"({"country": ")" + std::string(country) + "\"}")});
        Chain chain(
            R"({"Name": "Step", "IsActive": false, "RegionPickingStep": {"LookupAddress": ")" + lookUp.Address +
            R"("}, "Children": [{"Is": "Popup", "Children": [{"Is": "Button", "Name": "Entry", "IsActive": false}]}]})");
        chain.Client.config.ReplaceUnique<DB::BackendConfigComponent>(
            {.RegionEnpoints = {{.Name = "Asia"}, {.Name = "Europe"}}});
        chain.Client.config.ReplaceUnique<Analytics::AnalyticsConfigComponent>({.CountryInfosRef = {"Countries"}});
        chain.Begin();
        EXPECT_TRUE(StepUntil([] { return !DB::DBUtil::PreferedRegion().empty() || FindTouchable("Asia"); },
                              [&] { chain.RunTicks(1); }));
        EXPECT_EQ(DB::DBUtil::PreferedRegion(), region);
        EXPECT_EQ(FindTouchable("Asia").has_value(), *region == 0);
    }
}

TEST(PermissionsStep, WaitsForTheAnswerAndRegistersTheUser) {
    using Native::EPermissionStatus;
    struct Phone : PushNotifications::IPushNotificationsImpl {
        EPermissionStatus GetPermissionStatus() override { return EPermissionStatus::NotDetermined; }
        void PromptPermission(Native::PermissionCallback p_callback) override { Answer = p_callback; }
        void SetUserId(const std::string& p_userId) override { User = p_userId; }
        void SetTag(const std::string&, const std::string&) override {}
        Native::PermissionCallback Answer;
        std::string User;
    };
    const auto phone = std::make_shared<Phone>();
    const Replaced service(PushNotifications::PushNotificationsService, phone);
    Chain chain(R"({"Name": "Step", "IsActive": false, "PermissionsStep": {}})");
    SignInWithoutBackend(chain.Client, TestUser("Ann"));
    chain.Begin();
    EXPECT_FALSE(chain.IsOver());
    phone->Answer(EPermissionStatus::Authorized);
    EXPECT_TRUE(chain.IsOver());
    EXPECT_EQ(phone->User, "Ann");
}

TEST(BackgroundVideoStep, PlaysBehindTheNextStepsUntilItIsReachedAgain) {
    const TestFolder folder;
    const std::string file = folder / "backdrop.y4m";
    const std::string frame = "FRAME\n" + std::string(16 * 8 * 3, 'x');
    std::ofstream(file) << "YUV4MPEG2 W16 H8 F1:10 C444\n" << frame << frame;  // 20 s, longer than the test
    Chain chain(R"({"Name": "Video", "Size": 1, "RawImage": {}, "VideoPlayer": {}},
        {"Name": "Step", "IsActive": false, "BackgroundVideoStep": {"Next": "Title", "File": ")" +
                file + R"("}},
        {"Name": "Title", "IsActive": false, "DiscordOnboardingStep": {"Next": "Step", "InviteUrl": "https://chat.invalid"},
         "Children": [{"Is": "Button", "Name": "Later"}]})");
    chain.Begin();
    ASSERT_TRUE(StepUntil([] { return FindTouchable("Later").has_value(); }, [] { Engine::RunFrame(0); }));
    EXPECT_EQ(chain.Get<Engine::RectTransform>("Video").Size().X, 1440) << "it covers the screen";
    EXPECT_TRUE(chain.Get<Engine::RawImage>("Video").GetTexture());
    chain.Tap("Later");
    EXPECT_FALSE(chain.Get<Engine::RawImage>("Video").GetTexture());
}

}
}
