/*
 * Plays through the menus around cards, on one side in the hub and on the other in a match, and
 * takes pictures on the way. In the hub, earned points feed both the wallet and the pass, and the
 * steps build on each other: a free card, a booster, four rewards, then changes to the deck. In
 * the match, the draw pile is put in order first, so that two level-ups offer known cards. The
 * helpers wait for texts and touchable things on Ann's screen before the next press, because the
 * answers take time to arrive.
 */
#include "core/base/Texts.h"
#include "data/backend/RecordCache.h"
#include "data/backend/Requests.h"
#include "data/combat/Health.h"
#include "data/meta/Bank.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Leveling.h"
#include "data/meta/Progression.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using Engine::EKey;
using Engine::FindTouchable;
using Progression::UserProgression;

struct CardsTour : Tour {
    /// Gives the player points, as the results of a match do.
    void Earn(int32_t p_points) {
        // The points are entered twice, as two separate records: one for the wallet that pays in
        // the shop, one for the progress that unlocks the rewards of the pass.
        Online.Server().dBIO.CreateEntity().Add<DB::Bank::WalletOperationRequest>({Online.IdOf("Ann"), p_points});
        Online.Server().dBIO.CreateEntity().Add<DB::Progression::UserPoints>(
            {Online.IdOf("Ann"), static_cast<uint32_t>(p_points)});
        // Compares with the short form that the screen uses for numbers. The shop's content and
        // the card templates are awaited too, since the menus opened next are filled from them.
        WAIT(Online, Shows(LongExtension::KiloFormat(p_points)));
        WAIT(Online, Client().dB.HasUnique<DB::Shop::ShopContent>());
        WAIT(Online, Client().dB.HasUnique<DB::Cards::CardTemplatesList>());
    }
    void AwaitText(const std::string& p_text) {
        WAIT(Online, Shows(p_text));
        RunTicks(15);
    }
    /// Taps through what an overlay reveals, and stops at the first things.
    void TapThrough(std::vector<std::string> p_stops) {
        WAIT(Online, Shows("Continue"));
        // Goes on for as long as "Continue" is shown. Steps beyond the end of p_stops are tapped
        // away without a picture.
        for (size_t i = 0; Shows("Continue"); ++i) {
            if (i < p_stops.size()) RunTicks(8), Stop(p_stops[i]);
            Hold({EKey::Space});
            // Neither text may be there between two things. Waiting for one of them keeps the loop
            // from ending too early.
            WAIT(Online, Shows("Continue") || FindTouchable("Back"));
        }
    }
    /// Presses Enter again, and taps "Claim!", between the moment when the client hears of the claim and the one when
    /// the reward covers the pass.
    void ClaimHastily() {
        const auto claimed = [this] {
            // Reads the step from the client's copy, because the hasty press has to come after the
            // client hears of the claim.
            return Client().game.Find<Indices::UserProgression>(Online.IdOf("Ann"))->Get<UserProgression>().ClaimedStep;
        };
        const int32_t before = claimed();
        Engine::Feed::Press(EKey::Enter);
        WAIT(Online, claimed() > before);
        Engine::Feed::Release(EKey::Enter);
        // A tick between release and press makes the second one a new press instead of a key that
        // is still held.
        RunTicks(1);
        Engine::Feed::Press(EKey::Enter);
        // The button may be gone by now, which is fine. A drag of no length is a tap.
        if (const auto next = FindTouchable("Claim!")) Drag(next->Point, {});
        Engine::Feed::Release(EKey::Enter);
    }
    void ExpectToStand() {
        const Vector3 before = PlaceOf(Player());
        Hold({EKey::W}, 10);
        EXPECT_EQ(PlaceOf(Player()), before) << "nobody sees the way behind the menu";
    }
    bool DeckHas(const std::string& p_template) {
        // Template ids carry a prefix that the screen doesn't show: "CardSledge" is the card
        // tapped as "Sledge". Without a deck on the client the answer is false.
        const GameEntity* companion = Client().game.Find<Indices::CardsDeck>(IdOf(Player()));
        return companion && std::ranges::count(companion->Get<Cards::CardsDeck>().Cards, p_template,
                                               &Cards::CardInstance::TemplateId);
    }
};

TEST_F(CardsTour, ShopPassAndDeck) {
    Online.Services.AvoidMidnight();
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Earn(1100);
    Place(Player(), {-588.6f, 0.3f, -599.6f}, 88);
    RunTicks(25);
    Stop("cards-stall");
    Hold({EKey::E});
    AwaitText("New cards every day");
    Stop("cards-shop");
    ExpectToStand();
    Tap("Free");
    Stop("cards-shop-focus");
    // Holds back the service's answer, so that the text of the pending purchase stays long enough
    // for a picture. Heal lets the purchase go on.
    Online.Services.Hold("shop.v1.Shop/BuyFromDaily");
    Tap("Buy");
    AwaitText("The shop is preparing your purchase…");
    Stop("cards-buying");
    Online.Services.Heal();
    AwaitText("Added to your collection!");
    Stop("cards-acquired");
    WAIT(Online, FindTouchable("BoostersTab").has_value());
    Tap("BoostersTab");
    Stop("cards-boosters");
    Tap("400");
    Tap("Buy");
    TapThrough({"cards-booster", "cards-unpacking"});
    // The free card cost nothing and the booster 400, which leaves 700 of the 1100.
    AwaitText("700");
    Hold({EKey::Escape});

    Hold({EKey::L});
    AwaitText("Claim!");
    Stop("cards-pass");
    ExpectToStand();
    for (const std::string reward : {"money", "booster", "card", "outfit"}) {
        ClaimHastily();
        TapThrough({"cards-reward-" + reward});
    }
    EXPECT_FALSE(Shows("Claim!"));
    Tap("LastReward");
    Stop("cards-pass-end");
    Hold({EKey::L});

    Hold({EKey::K});
    AwaitText("12 cards in your deck");
    Stop("cards-deck");
    ExpectToStand();
    Tap("ToFindTab");
    Stop("cards-to-find");
    Tap("DeckTab");
    Tap("Bravado");
    Stop("cards-deck-focus");
    Tap("Remove");
    AwaitText("11 cards in your deck");
    Hold({EKey::Escape});
    Tap("OwnedTab");
    Tap("Bravado");
    Stop("cards-collection");
    Tap("ShowInfo");
    Stop("cards-info");
    Tap("Add");
    AwaitText("12 cards in your deck");
    // The deck is full with 12 cards, so adding Sledge asks for a card to give up. The tap on
    // Bravado answers that.
    Tap("Sledge");
    Tap("Add");
    Stop("cards-replace");
    Tap("Bravado");
    WAIT(Online, DeckHas("CardSledge"));
    WAIT(Online, !DeckHas("CardBravado"));
    Hold({EKey::Escape});
    EXPECT_TRUE(FindTouchable("Shop"));
    ExpectHeard({"BoosterOpen", "Prize", "CardEquip", "UiClose"});
}

TEST_F(CardsTour, AChoiceAtALevelUp) {
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    WAIT(Online, Player().Has<Cards::ExplorationCards>());
    // Puts the cards into a known order, so that the second offer holds an upgrade.
    Player().Change<Cards::ExplorationCards>([](Cards::ExplorationCards& p_piles) {
        std::vector<Cards::CardInstance> rest = std::exchange(p_piles.DrawPile, {});
        // An offer takes three cards. The first is Tailwind, Oakheart, Clover and the second
        // Bravado, Oakheart, Chamomile, so the key 2 picks Oakheart both times.
        for (const std::string name : {"Tailwind", "Oakheart", "Clover", "Bravado", "Oakheart", "Chamomile"}) {
            const auto card = std::ranges::find(rest, "Card" + name, &Cards::CardInstance::TemplateId);
            p_piles.DrawPile.push_back(*card);
            // Erased after the copy, since erasing invalidates the iterator. It also makes the
            // second search for Oakheart find another instance.
            rest.erase(card);
        }
        p_piles.DiscardPile = rest;
    });
    for (const int level : {2, 3}) {
        Player().Replace<Leveling::PlayerExperience>({level, 0, 1000});
        AwaitText("Level up!");
        RunTicks(10);
        if (level == 2) Stop("cards-level-up");
        WAIT(Online, FindTouchable("ChooseCard").has_value());
        Hold({Engine::EKey::L});
        AwaitText("Draw pile");
        if (level == 3) {
            EXPECT_TRUE(Shows("UPGRADE"));
            EXPECT_TRUE(Shows("+20 → +40 max health"));
            Stop("cards-choice");
            const Vector2 grip = FindTouchable("Bravado")->Point;
            for (int step = 0; step < 6; ++step, RunTicks(1)) Engine::Feed::Touch(0, grip + Vector2{30, 12} * step);
            Stop("cards-tilt");
            Engine::Feed::Lift(0);
            RunTicks(15);
        }
        RunTicks(15);
        Hold({EKey::Digit2});
        // Level 2 gives 120 and level 3 gives 140: the upgrade raises the bonus from 20 to 40 and
        // doesn't add 40 to the 20.
        WAIT(Online, Player().Get<Combat::Damages::Health>().Value == 80 + 20 * level);
    }
    AwaitText("140 / 140");
    EXPECT_TRUE(Shows("x2")) << "an upgrade is no second card";
    Stop("cards-equipped");
    Hold({EKey::Tab});
    WAIT(Online, Shows("Your team"));
    WAIT(Online, Shows("Oakheart"));
    WAIT(Online, Shows("x2"));
    RunTicks(15);
    Stop("cards-team");
    // Equips the whole discard pile at once, to see how the lists cope with many cards.
    Player().Change<Cards::CardsEquipped>([&](Cards::CardsEquipped& p_equipped) {
        for (const auto& [id, kind] : Player().Get<Cards::ExplorationCards>().DiscardPile)
            p_equipped.Cards.push_back({id, kind});
    });
    RunTicks(30);
    EXPECT_TRUE(Shows("x2")) << "the first card is still there";
    Stop("cards-team-many");
    Hold({EKey::Escape});
    RunTicks(15);
    Stop("cards-equipped-many");
    Engine::Feed::ExpectFingers();
    RunTicks(15);
    Stop("cards-equipped-by-touch");
    ExpectHeard({"CardFlip", "CardEquip"});
}

}
