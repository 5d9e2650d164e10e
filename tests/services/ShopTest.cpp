/*
 * Tests the shop, wallets, cards, outfits and the pass through the calls that a client and the
 * game server make. The player Ann buys and reads, while the server pays her and hands out
 * rewards. Most checks compare her money and belongings before and after a call, since a refused
 * or failed purchase must change neither. Some tests move the clock, restart the services or write
 * to the database directly to reach states that calls alone don't give.
 */
#include "services/Belongings.h"
#include "services/Removed.h"
#include "tests/services/Caller.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
using namespace std::chrono_literals;

class Shop : public ServicesTest {
protected:
    // The request of a purchase: the buyer and the place of the item on the shelf, counted from 0.
    Json Bucket(int p_index) const { return {{"user_id", m_ann.Id}, {"bucket_index", p_index}}; }
    Json Cards() const { return m_ann.Ask("card.v1.Collections/Get", {{"id", m_ann.Id}})["cards"]; }
    Json Owned() const { return m_ann.Ask("avatar.Assets/GetOwned", {{"id", m_ann.Id}})["ids"]; }

    Caller m_ann = Player("Ann");
    // Must stand below m_ann, whose id it takes when the fixture is made. It stays right when a
    // test signs Ann in again, as the account is the same.
    const Json m_me = {{"user_id", m_ann.Id}};
};

TEST_F(Shop, ADailyOfferIsSoldOnceAtItsPriceAndOnlyOnItsDay) {
    // Moves the clock and signs both callers in again, so that the test doesn't depend on how long
    // a token lasts.
    const auto skipTo = [&](std::chrono::seconds p_time) {
        m_services.Skip(p_time);
        m_ann = Player("Ann");
        m_server = m_anybody.SignedIn(m_services.Server());
    };
    // Sets the clock to noon, so that the day doesn't end by itself.
    const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
    // Leads to noon of the next day in UTC at any hour: at 15:00 it skips 36 - 15 = 21 hours, at
    // midnight 36.
    skipTo(36h - now.time_since_epoch() % 24h);
    const auto shelf = [&] { return m_ann.Ask("shop.v1.Shop/GetDailyOffer", m_me)["buckets"]; };
    EXPECT_EQ(shelf()[0]["price"], "0");
    EXPECT_EQ(shelf()[1]["price"], "250");
    EXPECT_EQ(shelf()[1]["item"]["card"]["card_template_id"], "Clover");

    // One less than the price. With the 251 below she has 500, and the purchase leaves 250.
    Pay(m_ann, 249);
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyFromDaily", Bucket(1)), FailedPrecondition);
    EXPECT_EQ(shelf()[1]["already_bought"], false);
    Pay(m_ann, 251);
    const Json purchase = m_ann.Ask("shop.v1.Shop/BuyFromDaily", Bucket(1));
    EXPECT_EQ(purchase["user_money"], "250");
    EXPECT_EQ(Cards()[purchase["items"][0]["card"]["card_id"].get<std::string>()]["template_id"], "Clover");
    EXPECT_EQ(shelf()[1]["already_bought"], true);
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyFromDaily", Bucket(1)), AlreadyExists);
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyFromDaily", Bucket(2)), NotFound);

    skipTo(24h);
    // Bucket 0 is free and wasn't bought, so the day alone can be the reason. Reading the shelf on
    // the next line brings the offer of the new day, which can then be bought.
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyFromDaily", Bucket(0)), NotFound) << "that was yesterday's";
    EXPECT_EQ(shelf()[1]["already_bought"], false);
    EXPECT_EQ(MoneyOf(m_ann), 250);

    m_ann.Ask("shop.v1.Shop/BuyFromDaily", Bucket(1));
    // The purchase of that former day is on record no more: going back brings a fresh offer, just
    // as going on does.
    skipTo(-24h);
    EXPECT_EQ(shelf()[1]["already_bought"], false) << "the clock was ahead";
}

TEST_F(Shop, ACallThatComesAgainUnderItsKeyIsCarriedOutOnceAlsoAfterAWeekend) {
    // Enough for two packs at 100. The key "first" leaves 150 and "second" 50, and "first" again
    // returns its old reply without charging.
    Pay(m_ann, 250);
    m_ann.Key = "first";
    const Json purchase = m_ann.Ask("shop.v1.Shop/BuyBooster", Bucket(0));
    m_services.Stop();
    m_services.Skip(72h);
    m_services.Start();
    // The restart ended the old channel, so both callers are made anew with the present address.
    Caller again = Caller(m_services.Address()).SignedIn(m_services.Player("Ann"));
    again.Key = "second";
    EXPECT_EQ(again.Ask("shop.v1.Shop/BuyBooster", Bucket(0))["user_money"], "50");
    again.Key = "first";
    EXPECT_EQ(again.Ask("shop.v1.Shop/BuyBooster", Bucket(0)), purchase);
    // A purchase that was refused may work later.
    again.Key = "third";
    EXPECT_EQ(again.Try("shop.v1.Shop/BuyBooster", Bucket(0)), FailedPrecondition);
    m_server = Caller(m_services.Address()).SignedIn(m_services.Server());
    // The refusal of "third" wasn't kept, so the same key buys the pack once 50 + 50 make up the
    // price.
    Pay(m_ann, 50);
    EXPECT_EQ(again.Ask("shop.v1.Shop/BuyBooster", Bucket(0))["user_money"], "0");
}

TEST_F(Shop, OnlyRepliesThatTellAnAmountAreKept) {
    m_ann.Key = m_server.Key = "key";
    m_ann.Ask("auth.v1.Authentication/RefreshAuthToken");
    m_ann.Ask("card.v1.Templates/GetAll");
    m_server.Ask("progression.v3.UserProgressions/AddXP", {{"user_xp", {{m_ann.Id, 0}}}});
    // Counts the stored replies in the database itself, as no reply tells whether it was kept.
    const auto kept = [&] { return Call(m_services.Store()).Db.First("SELECT COUNT(*) FROM replies")->Number(); };
    EXPECT_EQ(kept(), 0);
    // Both payments carry the same key, so 7 arrives and not 14, and one reply is stored.
    for (int repetition = 0; repetition < 2; ++repetition) Pay(m_ann, 7);
    EXPECT_EQ(MoneyOf(m_ann), 7);
    EXPECT_EQ(kept(), 1);
    m_ann.Key = std::string(5000, 'k');
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyFromDaily", Bucket(0)), InvalidArgument);
}

TEST_F(Shop, ManyPurchasesAtOnceSpendTheMoneyOnce) {
    EXPECT_EQ(m_ann.Ask("shop.v1.Shop/GetBoosterPacks", m_me)["buckets"][0]["price"], "100");
    // Pays for three packs of two cards and leaves 50. If two calls read the same balance before
    // either wrote it, there would be more than 6 cards.
    Pay(m_ann, 350);
    std::vector<std::unique_ptr<Caller::Pending>> calls;
    while (calls.size() < 20) calls.push_back(m_ann.Start("shop.v1.Shop/BuyBooster", Bucket(0), false));
    size_t cards = 0;
    for (const auto& call : calls) {
        // A refused purchase has no value and adds no cards.
        if (const auto purchase = call->Next()) cards += (*purchase)["items"][0]["booster"]["cards"].size();
    }
    EXPECT_EQ(cards, 6);
    EXPECT_EQ(Cards().size(), 6);
    EXPECT_EQ(MoneyOf(m_ann), 50);
    for (const int bucket : {-1, 1}) EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyBooster", Bucket(bucket)), NotFound);
}

TEST_F(Shop, APurchaseThatFailsHalfWayCostsNothing) {
    Pay(m_ann, 100);
    {
        Call call(m_services.Store());
        // Makes the database refuse a Clover, which the pack must contain for this test. The
        // purchase then fails in the midst of its writes, and money and cards must both be as
        // before.
        call.Db.Run(
            "CREATE TRIGGER full_disk BEFORE INSERT ON cards WHEN NEW.template = 'Clover' "
            "BEGIN SELECT RAISE(ABORT, 'the disk is full'); END");
        call.Commit();
    }
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyBooster", Bucket(0)), Internal);
    EXPECT_TRUE(m_log.Contains("the disk is full"));
    EXPECT_EQ(MoneyOf(m_ann), 100);
    EXPECT_TRUE(Cards().empty());
}

TEST_F(Shop, SellsOnlyWhatTheBuyerHasSeenThoughTheContentWasReordered) {
    // An order that also names the item which the buyer saw in the bucket.
    const auto order = [&](int p_bucket, const char* p_item) {
        Json request = Bucket(p_bucket);
        request["item_id"] = p_item;
        return request;
    };
    Pay(m_ann, 1000);
    m_ann.Ask("shop.v1.Shop/GetDailyOffer", m_me);
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyFromDaily", order(1, "Another")), NotFound);
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyBooster", order(0, "Another")), NotFound);
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyAvatarAsset", order(1, "Another")), NotFound);
    EXPECT_EQ(MoneyOf(m_ann), 1000);
    m_ann.Ask("shop.v1.Shop/BuyFromDaily", order(1, "Clover"));
    // The Crown is in bucket 1, as the test of outfits shows, yet it is sold under bucket 0: the
    // name decides, not the place.
    m_ann.Ask("shop.v1.Shop/BuyAvatarAsset", order(0, "Crown"));
    EXPECT_EQ(Owned(), Json::array({"Cap", "Crown"}));
}

TEST_F(Shop, SellsNothingForMoreThanTheBuyerHasRead) {
    Pay(m_ann, 1000);
    m_ann.Ask("shop.v1.Shop/GetDailyOffer", m_me);
    const struct {
        const char* Method;
        int Bucket, Price;
    } offers[] = {{"shop.v1.Shop/BuyFromDaily", 0, 0},
                  {"shop.v1.Shop/BuyFromDaily", 1, 250},
                  {"shop.v1.Shop/BuyBooster", 0, 100},
                  {"shop.v1.Shop/BuyAvatarAsset", 1, 300}};
    int money = 1000;
    for (const auto& [method, bucket, price] : offers) {
        Json order = Bucket(bucket);
        // One less than the price must be refused. For a free item that would be -1, so it is left
        // out.
        if (price > 0) {
            order["price"] = price - 1;
            EXPECT_EQ(m_ann.Try(method, order), OutOfRange) << method;
            EXPECT_EQ(MoneyOf(m_ann), money);
        }
        order["price"] = price;
        m_ann.Ask(method, order);
        // After the four purchases the balance is 1000, 750, 650 and 350. The macro evaluates its
        // arguments once, so the subtraction is done once.
        EXPECT_EQ(MoneyOf(m_ann), money -= price);
    }
}

TEST_F(Shop, AnOutfitIsOwnedOnlyOnceItIsPaid) {
    EXPECT_EQ(m_ann.Ask("avatar.Assets/List")["assets"][1]["cost"], "300");
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyAvatarAsset", Bucket(1)), FailedPrecondition);
    EXPECT_EQ(Owned(), Json::array({"Cap"}));
    Pay(m_ann, 600);
    m_ann.Ask("shop.v1.Shop/BuyAvatarAsset", Bucket(1));
    EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyAvatarAsset", Bucket(1)), AlreadyExists);
    EXPECT_EQ(Owned(), Json::array({"Cap", "Crown"}));
    EXPECT_EQ(MoneyOf(m_ann), 300);
    // Bucket 0 is the Cap, which she has from the start and can't buy, and bucket 2 is past the
    // end.
    for (const int bucket : {0, 2}) EXPECT_EQ(m_ann.Try("shop.v1.Shop/BuyAvatarAsset", Bucket(bucket)), NotFound);

    // The pass has the Crown too. Its owner gets the price.
    m_server.Ask("progression.v3.UserProgressions/AddXP", {{"user_xp", {{m_ann.Id, 40}}}});
    Json reward;
    // Claims all four steps and keeps the last reward. It would be the Crown, but she has it, so
    // she gets its price of 300.
    for (int step = 0; step < 4; ++step)
        reward = m_server.Ask("progression.v3.UserProgressions/ClaimReward", m_me)["reward"];
    EXPECT_EQ(reward["rewarded_money"]["amount"], 300);
}

TEST_F(Shop, AWalletNeitherGoesBelowZeroNorWrapsAround) {
    Pay(m_ann, 10);
    const auto remove = [&](uint64_t p_money) {
        return m_server.Try("shop.v1.Bank/RemoveMoney", {{"user_id", m_ann.Id}, {"money", p_money}});
    };
    EXPECT_EQ(remove(11), FailedPrecondition);
    // Read as a signed number this would be -1, and taking it away would add money.
    EXPECT_EQ(remove(UINT64_MAX), FailedPrecondition);
    EXPECT_EQ(m_server.Try("shop.v1.Bank/AddMoney", {{"user_money", {{m_ann.Id, UINT64_MAX}}}}), OutOfRange);
    EXPECT_EQ(remove(4), Ok);
    EXPECT_EQ(MoneyOf(m_ann), 6);
}

TEST_F(Shop, EachRewardOfThePassIsGivenOnceWhenItsStepIsReached) {
    constexpr const char* CLAIM = "progression.v3.UserProgressions/ClaimReward";
    const auto earn = [&](int p_xp) {
        return m_server.Try("progression.v3.UserProgressions/AddXP", {{"user_xp", {{m_ann.Id, p_xp}}}});
    };
    EXPECT_EQ(m_ann.Ask("progression.v3.AdventurePass/GetAllSteps")["steps"][0],
              Json({{"level", 1}, {"xp", 10}, {"reward", {{"money", {{"amount", 70}}}}}}));
    // Reaches the first step at 10 but not the second, so one claim works and the next is refused.
    earn(19);
    EXPECT_EQ(m_server.Ask(CLAIM, m_me)["reward"]["rewarded_money"]["amount"], 70);
    EXPECT_EQ(m_server.Try(CLAIM, m_me), FailedPrecondition);
    EXPECT_EQ(earn(-1), InvalidArgument);
    // 19 and the largest int32 would overflow. The sum stays at that largest value, as the
    // progression below shows.
    earn(INT32_MAX);
    EXPECT_EQ(m_server.Ask(CLAIM, m_me)["reward"]["rewarded_card"]["card_template"], "Boots");
    EXPECT_EQ(m_server.Ask(CLAIM, m_me)["reward"]["rewarded_booster"]["cards"].size(), 2);
    EXPECT_EQ(m_server.Ask(CLAIM, m_me)["progression"],
              Json({{"user_id", m_ann.Id}, {"xp", INT32_MAX}, {"claimed_step", 4}}));
    EXPECT_EQ(m_server.Try(CLAIM, m_me), FailedPrecondition);
    EXPECT_EQ(MoneyOf(m_ann), 70);
    // The Boots of the second step and two cards from the pack of the third.
    EXPECT_EQ(Cards().size(), 3);
    EXPECT_EQ(Owned().size(), 2);
}

TEST_F(Shop, ADeckHoldsCardsOfItsOwnCollectionOnly) {
    EXPECT_EQ(m_ann.Ask("card.v1.Templates/GetAll")["templates"]["Clover"]["rarity"], "RARE");
    m_server.Ask("card.v1.Collections/CreateCardsFromBooster", {{"user_id", m_ann.Id}, {"booster_id", "Pack"}});
    const Json card = m_server.Ask("card.v1.Collections/CreateCard", {{"user_id", m_ann.Id}, {"template_id", "Boots"}});
    const Json edit = {{"user_id", m_ann.Id}, {"card_id", card["card_id"]}};
    EXPECT_EQ(m_server.Ask("card.v1.Decks/AddCard", edit)["cards"], Json({{card["card_id"], card}}));
    EXPECT_EQ(m_server.Ask("card.v1.Decks/Get", {{"id", m_ann.Id}})["cards"].size(), 1);
    // The card exists but is Ann's, so for Bob's deck it is as good as missing.
    EXPECT_EQ(m_server.Try("card.v1.Decks/AddCard", {{"user_id", Player("Bob").Id}, {"card_id", card["card_id"]}}),
              NotFound);
    EXPECT_TRUE(m_server.Ask("card.v1.Decks/RemoveCard", edit)["cards"].empty());
    // Two cards from the pack and the Boots. Taking a card out of the deck leaves it in the
    // collection.
    EXPECT_EQ(Cards().size(), 3);
    EXPECT_EQ(m_server.Try("card.v1.Collections/CreateCard", {{"user_id", m_ann.Id}, {"template_id", "?"}}), NotFound);
}

TEST_F(Shop, WhatTheContentNoLongerHasIsLeftOutUntilItComesBack) {
    // The services must start anew to take a changed catalogue.
    const auto restart = [&] {
        m_services.Stop();
        m_services.Start();
        m_anybody = Caller(m_services.Address());  // the old channel may not have noticed the restart
        m_ann = Player("Ann");
        m_server = Caller(m_services.Address()).SignedIn(m_services.Server());
    };
    std::vector<CardTemplate>& cards = m_services.Catalogue().Cards;
    // A copy, not a reference: push_back may move the elements of the vector, and the card is
    // needed again after pop_back.
    CardTemplate sundial = cards.front();
    sundial.Id = "Sundial";
    cards.push_back(sundial);
    restart();
    for (const char* card : {"Boots", "Sundial"})
        for (const std::string& user : {m_ann.Id, std::string("bot-1")})
            m_server.Ask("card.v1.Collections/CreateCard", {{"user_id", user}, {"template_id", card}});
    Json look = m_ann.Ask("avatar.v1.Avatars/Get", m_ann.Ask("avatar.v1.Avatars/GetIDForUser", m_me));
    look["customizations"] = Json::array({{{"avatar_asset_id", "top_hat"}, {"color", 0}}});
    // Ann wears the top hat and owns it too, and the list below must count her once.
    m_server.Ask("avatar.v1.Avatars/Set", look);
    const std::string bob = m_services.UserId(m_services.Player("Bob").Email);
    {
        // Writes to the table directly to give users items that the content doesn't have.
        Call call(m_services.Store());
        for (const auto& [user, item] : {std::pair(m_ann.Id, "top_hat"), {bob, "cape"}})
            call.Db.Run("INSERT INTO owned_items VALUES (?, ?)", {user, item});
        call.Commit();
    }

    cards.pop_back();
    restart();
    // The Sundial is hidden, not deleted, which is why it is back at the end. The list counts one
    // user for it, though bot-1 has the card too, so bots are left out.
    EXPECT_EQ(Cards().size(), 1);
    EXPECT_EQ(
        ListRemoved(m_services.Store()),
        (std::vector<std::string>{"The content no longer has the card Sundial (users who have it: 1)",
                                  "The content no longer has the item of clothing cape (users who have it: 1)",
                                  "The content no longer has the item of clothing top_hat (users who have it: 1)"}));
    cards.push_back(sundial);
    restart();
    EXPECT_EQ(Cards().size(), 2);
}

TEST(DrawCard, FollowsTheWeights) {
    Catalogue catalogue;
    SmallCatalogue(catalogue);
    // Clover has 1 of 4 parts of the weight, so about 2500 of 10,000 draws. It is rare, so the
    // common entry can't yield it as well.
    const Draw draw = {{.Rarity = ERarity::Common, .Weight = 3}, {.Card = "Clover", .Weight = 1}};
    int clovers = 0;
    for (int turn = 0; turn < 10'000; ++turn) clovers += DrawCard(catalogue, draw).Id == "Clover";
    EXPECT_NEAR(clovers, 2500, 400);  // nine standard deviations
}

}
}
