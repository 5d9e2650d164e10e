/*
 * Plays purchases, reward claims and admin gifts from a client through the match server to the
 * backend services and back. A test creates an input for Ann, makes service calls fail or wait,
 * and then checks that the client's money, cards and pass steps agree with what the services
 * stored. The fixture signs Ann in first and waits for her starters, so each test begins with 0
 * money and 12 cards.
 */
#include "backend/users/UserDBUtil.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/meta/Bank.h"
#include "data/meta/CardInputs.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Progression.h"
#include "data/meta/Shop.h"
#include "data/ui/Notifications.h"
#include "data/ui/Overlays.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "tests/TestOnline.h"

namespace Drovix {
namespace {

using Cards::UI::CardsBoosterOverlay;
using Progression::UI::GettingRewardOverlay;
using Shop::Inputs::BuyFromBoosterPacks;
using Status = TestServices::EStatus;

struct Purchases : testing::Test {
    static constexpr size_t STARTERS = 12, BOOSTER_CARDS = 3;
    static constexpr int PRICE = 80;
    static constexpr const char* CLAIM = "progression.v3.UserProgressions/ClaimReward";

    void SetUp() override {
        // Offers are stored with a day, so a change of date during a test could change the shelf.
        Online.Services.AvoidMidnight();
        SignIn();
        AwaitHoldings(0, STARTERS);
    }
    // The helpers below read through Ann, so this comes before them, and again after a server
    // restart.
    void SignIn() { Ann = &Online.AddPlayer("Ann"); }
    // Puts the requests straight into the server's database context. The waits compare with the
    // whole balance and score, not with the gain, so call it while both are 0.
    void Earn(int p_money, uint32_t p_points) {
        Online.Server().dBIO.CreateEntity().Add<DB::Bank::WalletOperationRequest>({AnnId, p_money});
        Online.Server().dBIO.CreateEntity().Add<DB::Progression::UserPoints>({AnnId, p_points});
        WAIT(Online, Money() == p_money);
        // Pass() is null until the progression has reached the client, and the next wait
        // dereferences it.
        WAIT(Online, Pass());
        WAIT(Online, Pass()->Points == static_cast<int>(p_points));
    }
    /// Waits until Ann's client and the services have this money and these cards.
    void AwaitHoldings(int64_t p_money, size_t p_cards) {
        const auto collections = Ann->game.GetGroup(AllOf<Cards::CardsCollection>());
        const auto hasCards = [&] {
            // Single() is asked only when there is exactly one collection; until then the wait
            // goes on.
            const GameEntity* cards = collections.size() == 1 ? collections.Single() : nullptr;
            // New cards join the collection only, so the deck is expected to stay at 12 whatever
            // p_cards is.
            return cards && cards->Get<Cards::CardsCollection>().Cards.size() == p_cards &&
                   cards->Get<Cards::CardsDeck>().Cards.size() == STARTERS;
        };
        WAIT(Online, Money() == p_money) << "money: " << Money();
        WAIT(Online, Ann->dB.HasUnique<DB::Shop::ShopContent>());
        WAIT(Online, hasCards());
        // Gives money and card count as one text, such as "120 15". Neither query names a user, so
        // the check suits tests in which Ann alone has money and cards.
        EXPECT_EQ(Online.Stored("SELECT MAX(money) || ' ' || (SELECT COUNT(*) FROM cards) FROM users"),
                  std::to_string(p_money) + " " + std::to_string(p_cards));
    }
    // Gives -1 while there is no wallet, so that waiting for 0 can't succeed before the wallet has
    // arrived.
    int64_t Money() const {
        const GameEntity* wallet = Ann->game.Find<Indices::UserWallet>(AnnId);
        return wallet ? static_cast<int64_t>(wallet->Get<Bank::UserWallet>().Money) : -1;
    }
    const Progression::UserProgression* Pass() const {
        const GameEntity* entity = Ann->game.Find<Indices::UserProgression>(AnnId);
        return entity ? &entity->Get<Progression::UserProgression>() : nullptr;
    }

    bool IsMoneyShown() const {
        const auto* overlay = Ann->uI.TryUnique<GettingRewardOverlay>();
        return overlay && overlay->Reward.Money;
    }

    TestOnline Online;
    Contexts* Ann = nullptr;
    // Members are initialized in the order of their declaration, so Online must stay above this
    // one.
    const std::string AnnId = Online.IdOf("Ann");
};

TEST_F(Purchases, NothingIsBoughtWithoutMoneyAndOneBoosterByADoubleTap) {
    CreateInput<BuyFromBoosterPacks>(*Ann, {0});
    WAIT(Online, Online.Match().Log.Contains("Cannot buy booster pack: "));
    AwaitHoldings(0, STARTERS);

    Earn(200, 1);
    // With the call held, the later taps arrive while the first purchase is still open.
    Online.Services.Hold("shop.v1.Shop/BuyBooster");
    for (int taps = 0; taps < 3; ++taps, Online.RunTicks(2)) CreateInput<BuyFromBoosterPacks>(*Ann, {0});
    Online.Services.Heal();
    // One purchase leaves 200 - 80 = 120 money and 12 + 3 = 15 cards; a second would leave 40 and
    // 18.
    AwaitHoldings(200 - PRICE, STARTERS + BOOSTER_CARDS);
    EXPECT_EQ(Online.Services.CallsTo("shop.v1.Shop/BuyBooster"), 2);
}

TEST_F(Purchases, WhatIsPaidForArrivesThoughTheShelfCannotBeReadAndOutlastsARestart) {
    Earn(PRICE + 5, 1);
    // Only one read of the shelf fails; the booster must arrive and be shown all the same.
    Online.Services.Fail("shop.v1.Shop/GetBoosterPacks", Status::Internal, 1);
    CreateInput<BuyFromBoosterPacks>(*Ann, {0});
    AwaitHoldings(5, STARTERS + BOOSTER_CARDS);
    const auto isUnpacked = [&] {
        const auto* overlay = Ann->uI.TryUnique<CardsBoosterOverlay>();
        return overlay && overlay->CardInstances.size() == BOOSTER_CARDS;
    };
    WAIT(Online, isUnpacked());

    // The server stops before the services and returns after them, and Ann signs in only when the
    // new server has its AuthToken. Her holdings must then come from what the services stored.
    Online.StopServer(0);
    Online.Services.Stop();
    Online.Services.Start();
    Online.AddServer("main");
    WAIT(Online, Online.Server().dBIO.HasUnique<DB::AuthToken>());
    SignIn();
    AwaitHoldings(5, STARTERS + BOOSTER_CARDS);
}

TEST_F(Purchases, TheSecondOfTwoBoostersIsShownAfterTheFirst) {
    const auto isShown = [&](const char* p_booster) {
        return View(Ann->uI.Unique<CardsBoosterOverlay>().BoosterId) == p_booster;
    };
    // The first booster costs 80 and the second takes the other 400. They hold 3 and 5 cards, so
    // Ann ends with 0 money and 12 + 3 + 5 = 20 cards.
    Earn(480, 1);
    CreateInput<BuyFromBoosterPacks>(*Ann, {0});
    CreateInput<BuyFromBoosterPacks>(*Ann, {1});
    WAIT(Online, isShown("BoosterValley"));
    // Both purchases must have been called for while the first overlay is still open, or nothing
    // would have to queue.
    WAIT(Online, Online.Services.CallsTo("shop.v1.Shop/BuyBooster") == 2);
    Online.RunTicks(60);  // until then, a replay would open the first booster again
    CreateInput<Cards::UI::Inputs::CloseCardsBoosterOverlay>(*Ann);
    WAIT(Online, isShown("BoosterRoyal"));
    AwaitHoldings(0, STARTERS + BOOSTER_CARDS + 5);
}

TEST_F(Purchases, ABoosterIsShownOnlyWhenTheLoadingScreenHasGone) {
    Earn(PRICE, 1);
    UIEntity& loading = Ann->uI.CreateEntity();
    loading.Add<UI::LoadingScreenRequest>({.Reason = UI::ELoadingScreenReason::BackToTownLoading});
    CreateInput<BuyFromBoosterPacks>(*Ann, {0});
    // The purchase is stored first; the 30 ticks after it give the overlay time to appear wrongly
    // behind the loading screen.
    WAIT(Online, Online.Stored("SELECT MAX(money) || '' FROM users") == "0");
    Online.RunTicks(30);
    EXPECT_TRUE(IsEmpty(Ann->uI.Unique<CardsBoosterOverlay>().BoosterId));
    Ann->uI.Destroy(loading);
    WAIT(Online, !IsEmpty(Ann->uI.Unique<CardsBoosterOverlay>().BoosterId));
}

TEST_F(Purchases, TapsWhileTheServicesAreSlowClaimOneStepOfThePass) {
    const auto claim = [&] { CreateInput<Progression::Inputs::ClaimReward>(*Ann); };
    Earn(1, 600);  // enough for three steps, which give money, a booster and a card
    Online.Services.Fail(CLAIM, Status::Internal, 1);
    claim();
    // The failed call has to be counted before the hold begins, so that the taps below are new
    // attempts.
    WAIT(Online, Online.Services.CallsTo(CLAIM) == 1);
    Online.Services.Hold(CLAIM);
    for (int taps = 0; taps < 3; ++taps, Online.RunTicks(1)) claim();
    // The failure must not block a new claim, and the three taps together add just one call: 1 + 1
    // = 2.
    WAIT(Online, Online.Services.CallsTo(CLAIM) == 2);
    Online.RunTicks(90);  // the server takes two claims a second
    Online.Services.Heal();
    // The first step pays 80, the same amount as PRICE, so the balance is 1 + 80 = 81.
    AwaitHoldings(1 + PRICE, STARTERS);
    WAIT(Online, IsMoneyShown());
    EXPECT_EQ(Pass()->ClaimedStep, 1);

    // Each claim waits for the step before it, since a claim made while another is open would be
    // dropped like the taps above.
    for (const int step : {2, 3}) {
        claim();
        WAIT(Online, Pass()->ClaimedStep == step);
    }
    // Steps two and three give 3 cards and 1 card, so 16 in all, and leave the money at 81.
    AwaitHoldings(1 + PRICE, STARTERS + BOOSTER_CARDS + 1);
}

TEST_F(Purchases, ARewardIsShownToAPlayerWhoHasAnotherConnectionByThen) {
    TestMatch& match = Online.Match();
    const uint16_t former = match.ClientId();
    Earn(1, 600);
    Online.Services.Hold(CLAIM);
    CreateInput<Progression::Inputs::ClaimReward>(*Ann);
    WAIT(Online, Online.Services.CallsTo(CLAIM) == 1);
    match.Disconnect();
    // A new client id alone isn't enough: the reply is let go only when the new connection is tied
    // to a user again.
    WAIT(Online, match.ClientId() != former && match.Connection() && match.Connection()->Has<Users::UniqueUserRef>());
    Online.Services.Heal();
    WAIT(Online, IsMoneyShown());
}

TEST_F(Purchases, WhatWasDoneShowsThoughItsReplyIsLost) {
    // Writes money and step straight to the store, which stands for work that the services
    // finished although their reply was an error.
    const auto change = [&](int64_t p_money, int64_t p_step) {
        Services::Call call(Online.Services.Store());
        call.Db.Run("UPDATE users SET money = ?, claimed_step = ? WHERE id = ?", {p_money, p_step, AnnId});
        call.Commit();
    };
    Earn(PRICE, 10);
    Online.Services.Fail("shop.v1.Shop/BuyBooster", Status::Internal, 1);
    // The first read of the money fails too, so the client can reach 0 only through a later read.
    Online.Services.Fail("shop.v1.Bank/GetMany", Status::Unavailable, 1);
    change(0, 0);
    CreateInput<BuyFromBoosterPacks>(*Ann, {0});
    AwaitHoldings(0, STARTERS);

    Online.Services.Fail(CLAIM, Status::Internal, 1);
    // The stored step is already 1 when the claim fails, and the client must still come to show it
    // along with the 80 money.
    change(80, 1);
    CreateInput<Progression::Inputs::ClaimReward>(*Ann);
    AwaitHoldings(80, STARTERS);
    WAIT(Online, Pass()->ClaimedStep == 1);
}

TEST_F(Purchases, APlayerWhoIsTurnedAwayHearsOfIt) {
    using UI::Notifications::NotificationText;
    // Compares only the end of each notice, so text before it doesn't matter.
    const auto isTold = [&](std::string_view p_text) {
        for (const UIEntity& notice : Ann->uI.GetGroup(AllOf<NotificationText>()))
            if (View(notice.Get<NotificationText>().Value).ends_with(p_text)) return true;
        return false;
    };
    Earn(PRICE, 1);
    Online.Services.Fail("shop.v1.Shop/BuyBooster", Status::ResourceExhausted, 1);
    CreateInput<BuyFromBoosterPacks>(*Ann, {0});
    WAIT(Online, isTold("You have paid nothing."));
    Online.Services.Fail("card.v1.Decks/RemoveCard", Status::ResourceExhausted, 1);
    CreateInput<Cards::Inputs::RemoveCardFromDeck>(
        *Ann, {Ann->game.GetGroup(AllOf<Cards::CardsDeck>()).Single()->Get<Cards::CardsDeck>().Cards[0].InstanceId});
    WAIT(Online, isTold("Your deck couldn't be changed. Try again in a moment."));
    // Neither refused call may have changed anything: the money is still 80 and the deck still has
    // 12 cards.
    AwaitHoldings(PRICE, STARTERS);
}

TEST_F(Purchases, TheShelfOfYesterdayGivesWayToTodays) {
    const auto isBought = [&] { return Ann->dB.Unique<DB::Shop::ShopContent>().DailyOffers.Buckets[0].AlreadyBought; };
    CreateInput<Shop::Inputs::BuyFromDailyOffers>(*Ann, {0});
    WAIT(Online, isBought());
    Online.RunTicks(2);
    {
        Services::Call call(Online.Services.Store());
        // Makes the stored shelf one day old. The next purchase must bring a new shelf, recognized
        // by its first offer not being bought.
        call.Db.Run("UPDATE offers SET day = day - 1");
        call.Commit();
    }
    CreateInput<Shop::Inputs::BuyFromDailyOffers>(*Ann, {1});
    WAIT(Online, !isBought());
}

TEST_F(Purchases, TheShopOpensLaterWhenItsFirstReadHasFailed) {
    Online.Services.Fail("shop.v1.Shop/GetDailyOffer", Status::Internal, 1);  // the host's disk is full
    // Ann's shop content was already loaded in SetUp, so a second player is needed to meet a
    // failing first read.
    Contexts& bob = Online.AddPlayer("Bob");
    WAIT(Online, Online.Match().Log.Contains("Failed to get shop content: "));
    WAIT(Online, LocalPlayerOf(bob.game));
    Online.RunTicks(30);
    // The first request only has to get the content read again; the second, made once it is there,
    // must open the menu.
    CreateInput<Shop::Inputs::OpenShopMenu>(bob);
    WAIT(Online, bob.dB.HasUnique<DB::Shop::ShopContent>());
    CreateInput<Shop::Inputs::OpenShopMenu>(bob);
    WAIT(Online, bob.uI.Is<Shop::UI::ShopMenu>());
}

TEST_F(Purchases, MoneyIsReadAlsoWhenTheCardsAreJustBeingReadAgain) {
    Earn(PRICE, 1);
    {
        Services::Call call(Online.Services.Store());
        call.Db.Run("UPDATE users SET money = 7 WHERE id = ?", {AnnId});
        call.Commit();
    }
    Contexts& server = Online.Server();
    // Marks the server's only card collection for destruction just before the command asks for
    // fresh holdings, so the money must be read without relying on that entity. The 7 exists only
    // in the store until then.
    server.game.GetGroup(AllOf<Cards::CardsCollection>()).Single()->Set<Destroyed>(true);
    CreateCommand<Cards::Inputs::BoosterUnpacked>(server, {}, LocalPlayerOf(Ann->game)->Get<Id>().Value);
    WAIT(Online, Money() == 7);
}

TEST_F(Purchases, OnlyAnAdminGetsABoosterForNothing) {
    CreateInput<Cards::Inputs::AdminGiveBooster>(*Ann, {"BoosterValley"});
    // Gives the refused gift time to arrive if it were granted; its 3 cards would make the total
    // 20 instead of 12 + 5 = 17.
    Online.RunTicks(20);
    auto record = *DB::UserDBUtil::Find(Online.Server().dB, AnnId);
    record.Perms = "Privileged";
    DB::Upsert(Online.Server().dB, record);
    CreateInput<Cards::Inputs::AdminGiveBooster>(*Ann, {"BoosterRoyal"});
    AwaitHoldings(0, STARTERS + 5);
    WAIT(Online, Ann->uI.Unique<CardsBoosterOverlay>().BoosterId == "BoosterRoyal");

    Online.RunTicks(60);  // until then, a replay would open the cards again
    CreateInput<Cards::UI::Inputs::CloseCardsBoosterOverlay>(*Ann);
    WAIT(Online, IsEmpty(Ann->uI.Unique<CardsBoosterOverlay>().BoosterId));
    CreateInput<Cards::Inputs::AdminShowBoosterUnpacking>(*Ann);
    WAIT(Online, Ann->uI.Unique<CardsBoosterOverlay>().BoosterId == "BoosterValley");
    // Showing the unpacking again must not hand out cards, so the total is still 17.
    AwaitHoldings(0, STARTERS + 5);
}

}
}
