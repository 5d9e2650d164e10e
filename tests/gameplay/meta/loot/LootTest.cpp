/*
 * Opens loot containers and picks up what they drop, through client inputs where reach and pace
 * matter and through server commands where several requests must fall together. The containers
 * drop a fixed number of items of one tier, so most tests can simply count items. The random
 * generator is seeded for each test, which keeps places and draws repeatable.
 */
#include "core/life/TimeHelpers.h"
#include "data/meta/Leveling.h"
#include "data/meta/Loots.h"
#include "gameplay/common/LootDraw.h"
#include "tests/TestFight.h"

namespace Drovix::Loots {
namespace {

using Inputs::OpenLootContainer;
using Inputs::PickLoot;

struct Looting : testing::Test, TestFight {
    Looting() { Random::Seed(1); }

    GameEntity& AddContainer(int32_t p_items, Times::Duration p_cooldown = {}, Vector3 p_place = {3, 0, 3}) {
        GameEntity& container = Match.Server().game.CreateEntity();
        container.Add<Transforms::Position>({p_place});
        container.Add<LootContainer>({.NumberOfDropRange = {p_items, p_items},
                                      .Drops = DropChancesForTiers{{{ELootTier::Rare, 1}}},
                                      .Radius = 2,
                                      .SendNotification = true,
                                      .Cooldown = p_cooldown});
        return container;
    }
    // Runs for the whole pause that the input demands between two uses, so that the next call is
    // not held back by this one.
    void Open(const GameEntity& p_container) {
        Send<OpenLootContainer>(0, {IdOf(p_container)});
        Match.RunTicks(PAUSE);
    }
    static constexpr int PAUSE = Detail::ReadContract<OpenLootContainer>().PauseTicks;
    GroupOf<In::Game> Items() { return Match.Server().game.GetGroup(AllOf<Loot>()); }
    int32_t PointsOf(int p_player) { return OnServer(p_player).Get<Leveling::PlayerExperience>().Points; }
};

TEST_F(Looting, AContainerDropsOnceUntilItsCooldownIsOver) {
    GameEntity& container = AddContainer(2, {90});
    // Both players ask in the same tick and player 0 asks once more afterwards, yet there is one
    // drop of two items.
    for (const int player : {0, 1})
        CreateCommand<OpenLootContainer>(Match.Server(), {IdOf(container)}, IdOf(OnServer(player)));
    Settle();
    Open(container);
    ASSERT_EQ(Items().size(), 2u);
    for (const GameEntity& item : Items()) {
        EXPECT_EQ(item.Get<Loot>().Tier, ELootTier::Rare);
        EXPECT_NEAR(PlaceOf(item).Y, 0, 0.05f);
        EXPECT_GT(Distance(PlaceOf(item), PlaceOf(container)), 0);
        // The radius is 2; the rest is tolerance.
        EXPECT_LE(Distance(PlaceOf(item), PlaceOf(container)), 2.05f);
    }

    // Read now, because these components are gone once the cooldown is over. The id is needed to
    // see that the timer entity went with them.
    const uint32_t timer = container.Get<LootCooldownTimer>().TimerId, dropped = container.Get<DroppedLoot>().Tick;
    Await("the cooldown", [&] { return !container.Has<DroppedLoot>(); });
    EXPECT_EQ(TimeHelpers::Now(Match.Server()) - dropped, 90u);
    EXPECT_FALSE(Match.Server().game.Find<Indices::Id>(timer));
    Open(container);
    EXPECT_EQ(Items().size(), 4u);
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(Looting, NobodyOpensAllContainersOfAPlaceAtOnce) {
    const GameEntity* containers[] = {&AddContainer(1), &AddContainer(1), &AddContainer(1)};
    for (const GameEntity* container : containers) CreateInput<OpenLootContainer>(Match.Client(), {IdOf(*container)});
    for (const size_t open : {1, 2, 3}) {
        // The three inputs are sent together and served one pause apart. The counts are taken 10
        // ticks before each pause ends, when the next container must still be closed.
        Match.RunTicks(PAUSE - 10);
        EXPECT_EQ(Items().size(), open);
        Match.RunTicks(10);
    }
}

TEST_F(Looting, LuckMultipliesAndAddsButNotForWhatWasKnockedOut) {
    size_t before = 0;
    // Two items times 1.25 are 2.5 and give 2, times 1.75 they are 3.5 and give 4, as when halves
    // go to the even number. The additional tier with 100 adds one item to the usual two.
    for (const auto& [luck, items] : std::vector<std::pair<LootInfos, size_t>>{
             {{1.25f}, 2}, {{1.75f}, 4}, {{0}, 0}, {{1, {{ELootTier::Epic, 100}}}, 3}}) {
        OnServer().Replace(luck);
        Open(AddContainer(2));
        // The exchange yields the count from before this container and stores the present one for
        // the next round.
        EXPECT_EQ(Items().size() - std::exchange(before, Items().size()), items) << luck.Multiplier;
    }
    // Player 0 still has the luck of the last row, which would make three items; a knocked-out
    // player drops its plain two.
    OnServer(1).Add(AddContainer(2).Get<LootContainer>());
    Hurt(1, 1000, IdOf(OnServer()));
    Settle();
    EXPECT_EQ(Items().size() - before, 2u);
}

TEST_F(Looting, AnItemPaysOnlyOneAndNeverAThief) {
    Open(AddContainer(1));
    GameEntity& item = *Items().begin();
    const int32_t worth = item.Get<Leveling::XpGiver>().MainXP;
    const auto pick = [&](int p_player) {
        CreateCommand<PickLoot>(Match.Server(), {IdOf(item)}, IdOf(OnServer(p_player)));
    };
    // The item belongs to somebody else now, so the pick must neither take it nor pay.
    item.Add<Holdables::HoldableOwner>({IdOf(AddContainer(0))});
    pick(0);
    Match.RunTicks(1);
    ASSERT_EQ(Items().size(), 1u);

    item.Remove<Holdables::HoldableOwner>();
    pick(0);
    pick(1);
    Settle();
    EXPECT_TRUE(Items().empty());
    // Both picks arrive together. Which player wins is left open, but the points are paid once.
    EXPECT_EQ(PointsOf(0) + PointsOf(1), worth);
}

TEST_F(Looting, AClientTakesOnlyWhatItsPlayerCanReach) {
    const GameEntity& far = AddContainer(1, {}, {3, 0, -15});
    // A player with loot who is near but still on its feet cannot be opened, and neither can the
    // container out of reach.
    OnServer(1).Add(far.Get<LootContainer>());
    Place(1, {0, 0, 2});
    Open(far);
    Open(OnServer(1));
    ASSERT_TRUE(Items().empty());

    Place(0, {3, 0, -12});
    Open(far);
    ASSERT_EQ(Items().size(), 1u);
    // The id is captured once, at the start, because the item no longer exists after a successful
    // pick.
    const auto isPickedBy = [&, item = IdOf(*Items().begin())](int p_player) {
        Send<PickLoot>(p_player, {item});
        Settle();
        return Items().empty();
    };
    EXPECT_FALSE(isPickedBy(1)) << "too far";
    Hurt(0, 1000);
    EXPECT_FALSE(isPickedBy(0)) << "knocked out";
    Place(1, {3, 0, -17});
    EXPECT_TRUE(isPickedBy(1));
}

TEST_F(Looting, AnItemWithoutGroundStaysAtItsContainerAndGoesInTime) {
    Configure<LootConfigComponent>(Match.Server(), [](auto& p_config) { p_config.DestroyTimerDuration = {60}; });
    // So high up there is no ground to drop to, and the item has to appear at the container's own
    // place.
    const GameEntity& container = AddContainer(1, {}, {0, 50, 0});
    CreateCommand<OpenLootContainer>(Match.Server(), {IdOf(container)});
    Settle();
    ASSERT_EQ(Items().size(), 1u);
    EXPECT_EQ(PlaceOf(*Items().begin()), PlaceOf(container));
    // A little more than the 60 ticks set above.
    Match.RunTicks(65);
    EXPECT_TRUE(Items().empty());
}

TEST_F(Looting, TiersComeByTheirWeights) {
    const std::vector<DropChanceForTier> table{{ELootTier::Mediocre, 0}, {ELootTier::Common, 3}, {ELootTier::Rare, 1}};
    std::map<ELootTier, int> drawn;
    for (int i = 0; i < 4000; ++i) ++drawn[DrawByWeight(table, &DropChanceForTier::DropChance).Tier];
    EXPECT_EQ(drawn[ELootTier::Mediocre], 0);
    // A weight of 1 out of 4 makes about 1000 of 4000 draws. The spread is about 27, so 100 leaves
    // ample room.
    EXPECT_NEAR(drawn[ELootTier::Rare], 1000, 100);
    // Without any weight there is nothing to choose by: the draw falls back to the lowest tier
    // here and reports it as an error.
    EXPECT_EQ(DrawByWeight(DropChancesForTiers{}.Values, &DropChanceForTier::DropChance).Tier, ELootTier::Mediocre);
    EXPECT_TRUE(Match.Errors().find("Loot drops are all set to 0") != std::string::npos);
}

}
}
