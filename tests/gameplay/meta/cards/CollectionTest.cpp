/*
 * Runs card collections through a server, a client and card services whose calls can be held,
 * failed, stopped and healed. The helpers look at one side at a time: the server's context shows
 * what it has read, the client's what the player would see. Most tests disturb a service call, let
 * Ann join, wait until the call has arrived, let the services recover and then check the deck on
 * the client. Marking the server's companion entity as destroyed makes the server read the cards
 * again, which is how the tests imitate a purchase.
 */
#include "backend/calls/UserTurn.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "data/backend/RecordCache.h"
#include "data/body/Players.h"
#include "data/meta/CardInputs.h"
#include "data/meta/CardsConfig.h"
#include "net/inputs/InputService.h"
#include "services/Belongings.h"
#include "tests/TestOnline.h"

namespace Drovix::Cards {
namespace {

struct Collections : testing::Test {
    static GameEntity* CompanionOn(Contexts& p_role) { return p_role.game.GetGroup(AllOf<CardsDeck>()).Single(); }
    // Gives an empty deck while there is no companion, so that a wait on the deck's size can start
    // before the entity has arrived.
    static std::vector<CardInstance> DeckOn(Contexts& p_role) {
        return CompanionOn(p_role) ? CompanionOn(p_role)->Get<CardsDeck>().Cards : std::vector<CardInstance>();
    }

    // Order does not matter, but a missing, extra or doubled template makes this false. The
    // companion must exist by the time of the call.
    bool HasStarters(Contexts& p_client) const {
        const auto keyOf = [](const ObjectReference& p_card) { return Text(p_card.RuntimeKey()); };
        return std::ranges::is_permutation(CompanionOn(p_client)->Get<CardsCollection>().Cards,
                                           p_client.config.Unique<CardsConfigComponent>().DefaultDeck, {},
                                           &CardInstance::TemplateId, keyOf);
    }

    TestOnline Online;
    // Read through Online, so it has to stay declared after it.
    const size_t Full = Online.Server().config.Unique<CardsConfigComponent>().DeckSize;
};

TEST_F(Collections, ANewUserGetsTheStarterCardsOnceHoweverOftenTheyAreRead) {
    // The first creation hangs, so the three further reads begin while the starter cards are still
    // missing.
    Online.Services.Hold("card.v1.Collections/CreateCard");
    Contexts& ann = Online.AddPlayer("Ann");
    WAIT(Online, Online.Services.CallsTo("card.v1.Collections/CreateCard") == 1);
    for (int purchase = 0; purchase < 3; ++purchase) {
        CompanionOn(Online.Server())->Set<Destroyed>(true);
        Online.RunTicks(3);
    }
    Online.Services.Heal();
    // One read for the join and one for each destroyed companion. Without this wait the cards
    // could be counted before a late read had its chance to create a second set.
    WAIT(Online, Online.Services.CallsTo("card.v1.Decks/Get") == 4);
    WAIT(Online, DeckOn(ann).size() == Full);
    EXPECT_EQ(Online.Stored("SELECT CAST(COUNT(*) AS TEXT) FROM cards"), std::to_string(Full));
    EXPECT_EQ(CompanionOn(ann)->Get<CardsCollection>().Cards.size(), Full);
    EXPECT_EQ(Online.Match().Errors(), "");
}

TEST_F(Collections, SomebodyWhoHasPlayedForAYearHasAllCards) {
    constexpr size_t MANY = 1000;
    const std::string id = Online.IdOf("Ann");
    {
        Services::Call call(Online.Services.Store());
        for (size_t card = 0; card < MANY; ++card) Services::GiveCard(call, id, "CardClover");
        call.Commit();
    }
    Contexts& ann = Online.AddPlayer("Ann");
    WAIT(Online, DeckOn(ann).size() == Full);
    EXPECT_EQ(CompanionOn(ann)->Get<CardsCollection>().Cards.size(), MANY);
    // An entity joins this group once its template is set up, so this waits for the card entities
    // themselves and not just for the list in the collection.
    const auto complete = ann.cards.GetGroup(AllOf<CardOwner, Templates::EntityTemplateInstanceSetup>());
    WAIT(Online, complete.size() == MANY);
}

TEST_F(Collections, AReadIsNoErrorWhenItsAnswerComesAfterAnotherPurchase) {
    Online.Services.Hold("card.v1.Decks/Get");
    Online.AddPlayer("Ann");
    WAIT(Online, Online.Services.CallsTo("card.v1.Decks/Get") == 1);
    Online.Server().dB.DestroyUnique<DB::Cards::CardTemplatesList>();  // so that the next read waits
    CompanionOn(Online.Server())->Set<Destroyed>(true);
    Online.RunTicks(3);
    Online.Services.Heal();
    // The user's turn ends when the work on their cards is over, including the held read whose
    // companion is gone by now. Checking for errors earlier could miss one.
    WAIT(Online, !DB::UserTurn::IsUsed(Online.Server(), Online.IdOf("Ann")));
    EXPECT_EQ(Online.Match().Errors(), "");
}

TEST_F(Collections, TheStarterCardsAreTheRightOnesThoughTheBackendFailsHalfWay) {
    constexpr const char* CREATE = "card.v1.Collections/CreateCard";
    Online.Services.Hold(CREATE);
    Contexts& ann = Online.AddPlayer("Ann");
    WAIT(Online, Online.Services.CallsTo(CREATE) == 1);
    Online.Services.Heal();
    // Each status is given for one call, so the filling meets two different failures and can still
    // complete the deck afterwards.
    Online.Services.Fail(CREATE, TestServices::EStatus::Unavailable, 1);
    Online.Services.Fail(CREATE, TestServices::EStatus::DeadlineExceeded, 1);
    WAIT(Online, DeckOn(ann).size() == Full);
    EXPECT_TRUE(Online.Match().Log.Contains("Failed to fill collection: "));
    EXPECT_TRUE(HasStarters(ann));

    // The user now lacks a starter card, as if the content had got that one for another.
    {
        Services::Call call(Online.Services.Store());
        call.Db.Run("DELETE FROM cards WHERE template = 'CardWhetstone'");
        call.Commit();
    }
    // The old companion may still be on the client for some ticks and would satisfy the checks
    // below at once. A changed id proves that they look at the newly read one.
    const uint32_t former = CompanionOn(ann)->Get<Id>().Value;
    CompanionOn(Online.Server())->Set<Destroyed>(true);
    WAIT(Online, CompanionOn(ann) && CompanionOn(ann)->Get<Id>().Value != former);
    WAIT(Online, HasStarters(ann));
    WAIT(Online, DeckOn(ann).size() == Full);
}

TEST_F(Collections, AStarterCardThatTheServicesLackCostsNoOther) {
    Online.Services.Fail("card.v1.Collections/CreateCard", TestServices::EStatus::NotFound, 1);
    Contexts& ann = Online.AddPlayer("Ann");
    // Exactly one card is missing: the creation that failed with NotFound is skipped, and the
    // others go on.
    WAIT(Online, DeckOn(ann).size() == Full - 1);
    EXPECT_TRUE(Online.Match().Log.Contains("The default deck needs "));
}

TEST_F(Collections, ACardIsReplacedOnlyWhenTheOtherHasLeftTheDeck) {
    Contexts& ann = Online.AddPlayer("Ann");
    WAIT(Online, DeckOn(ann).size() == Full);
    // A new user owns just the cards of the deck, so a card outside it has to be made by taking
    // one out first.
    const CardInstance spare = DeckOn(ann)[0], other = DeckOn(ann)[1];
    const auto holds = [&](const CardInstance& p_card) { return std::ranges::count(DeckOn(ann), p_card) == 1; };
    CreateInput<Inputs::RemoveCardFromDeck>(ann, {spare.InstanceId});
    WAIT(Online, !holds(spare));

    Online.Services.Fail("card.v1.Decks/RemoveCard", TestServices::EStatus::Internal, 1);
    // The removal fails on the first attempt and works on the second. One addition in total shows
    // that the first attempt ended before AddCard; had it gone on, there would be two.
    const int additions = Online.Services.CallsTo("card.v1.Decks/AddCard");
    for (int attempt = 0; attempt < 2; ++attempt) {
        CreateInput<Inputs::ReplaceCardInDeck>(ann, {spare.InstanceId, other.InstanceId});
        WAIT(Online, Online.Match().Log.Contains("Failed to remove card to deck"));
    }
    WAIT(Online, !holds(other));
    WAIT(Online, holds(spare));
    EXPECT_EQ(Online.Services.CallsTo("card.v1.Decks/AddCard"), additions + 1);

    // The exchange kept the deck one card short, because spare had left it beforehand, so there is
    // room for the other card again.
    CreateInput<Inputs::AddCardToDeck>(ann, {other.InstanceId});
    WAIT(Online, DeckOn(ann).size() == Full);
}

TEST_F(Collections, ACardLeavesTheDeckAlsoWhenTheServicesRestartBeforeTheyAnswer) {
    Contexts& ann = Online.AddPlayer("Ann");
    WAIT(Online, DeckOn(ann).size() == Full);
    Online.Services.Hold("card.v1.Decks/RemoveCard");
    CreateInput<Inputs::RemoveCardFromDeck>(ann, {DeckOn(ann)[0].InstanceId});
    WAIT(Online, Online.Services.CallsTo("card.v1.Decks/RemoveCard") == 1);
    // The stop comes before the healing, since healed services could still answer the held call,
    // and this removal must lose its answer.
    Online.Services.Stop();
    Online.Services.Heal();
    Online.Services.Start();
    WAIT(Online, DeckOn(ann).size() == Full - 1);
}

TEST_F(Collections, AnExchangeShowsNoGap) {
    Contexts& ann = Online.AddPlayer("Ann");
    WAIT(Online, DeckOn(ann).size() == Full);
    const std::string user = Online.IdOf("Ann");
    {
        Services::Call call(Online.Services.Store());
        // Another copy of a card that is in the deck already. The new companion below reads it
        // from the store, which leaves one owned card outside the deck.
        Services::GiveCard(call, user, *DeckOn(ann)[0].TemplateId);
        call.Commit();
    }
    CompanionOn(Online.Server())->Set<Destroyed>(true);
    WAIT(Online, CompanionOn(ann) && CompanionOn(ann)->Get<CardsCollection>().Cards.size() == Full + 1);
    WAIT(Online, DeckOn(ann).size() == Full);
    const std::vector<CardInstance> deck = DeckOn(ann);
    // A copy, like the deck above, so that the iterator found next stays valid when the
    // companion's components are replaced.
    const auto owned = CompanionOn(ann)->Get<CardsCollection>().Cards;
    const auto spare = std::ranges::find_if(owned, [&](auto& p_card) { return !std::ranges::count(deck, p_card); });
    ASSERT_NE(spare, owned.end());
    Online.Services.Hold("card.v1.Decks/AddCard");
    const int additions = Online.Services.CallsTo("card.v1.Decks/AddCard");
    CreateInput<Inputs::ReplaceCardInDeck>(ann, {spare->InstanceId, deck[0].InstanceId});
    WAIT(Online, Online.Services.CallsTo("card.v1.Decks/AddCard") > additions);
    // The services have taken the old card out and not yet put the new one in. Ten ticks would be
    // enough for such a half-done deck to reach the client.
    Online.RunTicks(10);
    EXPECT_EQ(DeckOn(ann).size(), Full) << "the menu would show a gap in the middle of the exchange";
    Online.Services.Heal();
    WAIT(Online, std::ranges::count(DeckOn(ann), *spare) == 1);
    EXPECT_EQ(DeckOn(ann).size(), Full);
}

}
}
