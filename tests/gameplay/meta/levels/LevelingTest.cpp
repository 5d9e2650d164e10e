/*
 * Follows experience points from the command or knock-out that earns them to the level and the
 * offer of cards that they lead to. Everything is set up and triggered on the server; where the
 * client is checked, the fight settles first so that the state can arrive there.
 */
#include "data/meta/Leveling.h"
#include "tests/TestFight.h"

namespace Drovix::Leveling {
namespace {

int32_t PointsOf(const GameEntity& p_player) { return p_player.Get<PlayerExperience>().Points; }

TEST(Leveling, PointsCarryOverOneLevelATickAndEndWithTheMatch) {
    TestFight fight({"occult"});
    // Level 1 takes 250 of the 700 points and leaves 450, level 2 takes 350 and leaves 100, which
    // is too little for the 450 of level 3. The third tick therefore changes nothing.
    CreateCommand<AddPlayerExperience>(fight.Match.Server(), {700, EExperienceReason::Loot}, IdOf(fight.OnServer()));
    for (const auto& expected : {std::tuple(2, 450, 350), {3, 100, 450}, {3, 100, 450}}) {
        fight.Match.RunTicks(1);
        const auto [level, points, needed] = fight.OnServer().Get<PlayerExperience>();
        EXPECT_EQ(std::tuple(level, points, needed), expected);
    }
    fight.Settle();
    EXPECT_EQ(fight.OnClient().Get<PlayerExperience>().Level, 3);

    fight.Match.Server().game.DestroyUnique<Episodes::EpisodeUserList>();
    fight.Settle();
    EXPECT_FALSE(fight.OnClient().Has<PlayerExperience>());
}

TEST(Leveling, AKnockOutPaysTheScorerAndItsNearAlliesOnceEachTime) {
    TestFight fight({"occult", "fixers", "occult", "occult", "fixers"});
    fight.OnServer(1).Replace<XpGiver>({100, 40, 15});
    // Two allies of the scorer stand at either side of the limit: 14.5 to one side still earns a
    // share, 15.5 to the other does not. Player 4 is near but belongs to the team of the victim.
    fight.Place(2, {14.5f, 0, 10});
    fight.Place(3, {-15.5f, 0, 10});
    fight.Place(4, {0, 0, 14});
    for (const int times : {1, 2}) {
        fight.Hurt(1, 1000, IdOf(fight.OnServer(0)));
        fight.Settle();
        // The total of 200 stays below the 250 that level 1 needs, so no level-up takes points
        // away between the rounds.
        EXPECT_EQ(PointsOf(fight.OnServer(0)), 100 * times);
        EXPECT_EQ(PointsOf(fight.OnServer(2)), 40 * times);
        for (const int other : {3, 4}) EXPECT_EQ(PointsOf(fight.OnServer(other)), 0) << other;
        // Brings the victim back, so that the second round is a new knock-out and pays again.
        fight.OnServer(1).Replace<Combat::Damages::CurrentHealth>({100});
        fight.Settle();
    }
}

TEST(Leveling, AnOfferIsTheFrontOfTheDrawPile) {
    // A letter is a card.
    const auto cardsOf = [](std::string p_letters) {
        std::vector<Cards::CardInstance> cards;
        for (const char letter : p_letters) cards.push_back({std::string(1, letter), "card"});
        return cards;
    };
    struct Case {
        int32_t Level;
        std::string Draw, Discard, Offer, DrawAfter;
    };
    TestFight fight({"occult"});
    GameEntity& player = fight.OnServer();
    // Level 1 gets no offer. From level 2 on up to three cards are offered and remain in the draw
    // pile. When fewer than three are left, the discarded ones are put before them: "a" and "b"
    // become "ba", while the offer still begins with the remaining "a". Equal letters are equal
    // cards, so the order among the b's cannot matter.
    for (const Case& one : std::vector<Case>{{1, "abcd", "", "", "abcd"},
                                             {2, "abcd", "e", "abc", "abcd"},
                                             {2, "ab", "", "ab", "ab"},
                                             {2, "a", "b", "ab", "ba"},
                                             {2, "a", "bbbb", "abb", "bbbba"},
                                             {2, "", "", "", ""}}) {
        SCOPED_TRACE(one.Draw + "/" + one.Discard);
        player.Replace<PlayerExperience>({one.Level, 0, 1000});
        player.Replace<Cards::CardsEquipped>({});
        player.Replace<Cards::ExplorationCards>({cardsOf(one.Draw), cardsOf(one.Discard)});
        fight.Match.RunTicks(1);
        EXPECT_EQ(player.Get<Cards::ExplorationCards>().DrawPile, cardsOf(one.DrawAfter));
        ASSERT_EQ(player.Has<LevelUp>(), !one.Offer.empty());
        if (one.Offer.empty()) continue;
        EXPECT_EQ(player.Get<LevelUp>().CardsDrawn, cardsOf(one.Offer));
        // An offer left open would still be there in the next case and hide whether a new one was
        // made.
        player.Remove<LevelUp>();
    }
}

}
}
