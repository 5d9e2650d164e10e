/*
 * Checks what equipped cards do to the stats of a player and its weapon, how their texts read, and
 * how cards move between draw pile, offer, discard pile and equipment. The fixture fills the
 * server's template list from the services' own catalogue, so the tests cover the cards that are
 * really offered. Tables hold the expectations: one row says which stat a card moves, in which
 * direction and after which cause, and another table sets limits for a whole deck of one card.
 * Tests put the cards on the server's player, wait until the effect entities are set up, trigger
 * the cause and compare the stat with its former value.
 */
#include "core/life/TimeHelpers.h"
#include "data/backend/RecordCache.h"
#include "data/body/Cameras.h"
#include "data/body/SpeedModifiers.h"
#include "data/meta/Abilities.h"
#include "data/meta/CardEffects.h"
#include "data/meta/CardInputs.h"
#include "data/meta/CardsConfig.h"
#include "data/meta/Leveling.h"
#include "gameplay/meta/cards/EffectHelpers.h"
#include "services/Catalogue.h"
#include "tests/gameplay/combat/Fights.h"

namespace Drovix::Cards {
namespace {

using namespace Combat::Damages;
using namespace Combat::Revive;
using namespace Combat::Weapon;
using Controls::MovedByJoystick;
using Leveling::LevelUp;
using Loots::LootInfos;

/// Player 0 plays cards, 1 is an enemy before it, 2 a friend beside it.
struct CardsInAMatch : testing::Test {
    CardsInAMatch() {
        DB::Cards::CardTemplatesList list;
        for (const auto& card : Catalogue)
            list.CardTemplates[card.Id] = {card.Id, card.Category, card.Name,
                                           static_cast<Backend::CardAPI::V1::Rarity>(card.Rarity), card.Price};
        Server.dB.ReplaceUnique(std::move(list));
        Fight.Place(2, {1, 0, 0});
        // In the order level, points, points needed for the next level.
        Player().Replace<Leveling::PlayerExperience>({2, 0, 1000});
        if (!Player().Has<LootInfos>()) Player().Add<LootInfos>({});
    }

    GameEntity& Player() { return Fight.OnServer(0); }
    // Replaces all equipped cards, so an empty list takes the effects off again. Returns only when
    // the effect entities are set up; a stat read before that would still have its old value.
    void Equip(const std::vector<EquippedCard>& p_cards) {
        Player().Replace<CardsEquipped>({p_cards});
        Fight.Match.RunTicks(2);
        const auto loading = Server.cards.GetGroup(
            AllOf<Templates::EntityTemplateInstance>().NoneOf<Templates::EntityTemplateInstanceSetup>());
        // A template that has just been set up can make another one load. The loop therefore ends
        // only if nothing is loading three ticks after the last wait.
        do {
            Fight.Await("the effects", [&] { return loading.empty(); });
            Fight.Match.RunTicks(3);
        } while (!loading.empty());
    }

    void BeHurt() { Fight.Hurt(0, 65, IdOf(Fight.OnServer(1))); }
    // The enemy gets its full health back first, so that repeated hits do not knock it out.
    void Hit() {
        Fight.OnServer(1).Replace<CurrentHealth>({100});
        Fight.Send<Input::Attack>(0);
        Fight.Settle();
    }
    void BeRevived() {
        Fight.Hurt(0, 1000);
        Fight.Settle();
        // The friend has to keep sending the input until the player is up. The limit of 300 ends
        // the loop if the revival never succeeds, so that the test fails and does not hang.
        for (int tick = 0; tick < 300 && Player().Has<KnockedOut>(); ++tick)
            Fight.Send<Combat::Revive::Inputs::Revive>(2, {IdOf(Player())});
        // The revived player gets its weapon anew. For a while there is none, or one whose
        // template is not set up, and a stat read from it would be wrong.
        Fight.Await("the new weapon", [&] {
            const GameEntity* weapon = Fight.HeldBy(0);
            return weapon && weapon->Is<Templates::EntityTemplateInstanceSetup>();
        });
    }
    void JoinFriend() { Player().Put(Fight.OnServer(2).Share<Teams::TeamNameRef>()); }
    // Moves the start of the episode's timer into the past. With a day of 45,000 ticks, a share of
    // 0.6 puts the start 27,000 ticks before now. Early in a match that lies below zero and wraps
    // around in the unsigned type, and subtracting it from the current tick gives 27,000 again.
    void SetTime(float p_shareOfDay) {
        constexpr int32_t DAY = 45'000;
        Server.game.UniqueEntity<Episodes::Episode>()->Replace<Times::Timer>(
            {TimeHelpers::Now(Server) - static_cast<uint32_t>(p_shareOfDay * DAY), {DAY}});
    }
    void Evening() { SetTime(0.6f); }
    void Morning() { SetTime(0.1f); }
    /// Equips the cards at full health, at a time for which none waits, and then does what they wait for.
    void Play(const std::vector<EquippedCard>& p_cards, void (CardsInAMatch::*p_cause)()) {
        // The time comes before the cards, so that no card that waits for morning or evening is
        // active when it is equipped.
        SetTime(0.24f);
        Player().Replace<CurrentHealth>({100});
        Equip(p_cards);
        if (p_cause) (this->*p_cause)();
        Fight.Settle();
    }

    // The order of these members matters: the constructor's body needs all of them, and the
    // reference to the server can only be bound once the fight exists.
    const std::vector<Services::CardTemplate> Catalogue = Services::ReadCatalogue("content/services").Cards;
    Combat::CleanFight Fight{{"occult", "fixers", "occult"}};
    Contexts& Server = Fight.Match.Server();
};

// A row stands for every rarity of a card, since it is matched by name and not by id. Both
// functions get the player and the weapon, so that one table can hold stats of either.
struct Change {
    std::string Card;
    float (*Stat)(const GameEntity& p_player, const GameEntity& p_weapon);
    bool Rises;
    void (CardsInAMatch::*Cause)() = nullptr;  ///< the card has no effect before this happens
};

// The lambdas capture nothing and so convert to plain function pointers. The rest of the
// expression is pasted after the component, so it may be a field, a call or even a comparison,
// which then counts as 0 or 1.
#define OF_PLAYER(T, ...) [](const GameEntity& p_it, const GameEntity&) -> float { return p_it.Get<T>().__VA_ARGS__; }
#define OF_WEAPON(T, ...) [](const GameEntity&, const GameEntity& p_it) -> float { return p_it.Get<T>().__VA_ARGS__; }
constexpr bool RISES = true, FALLS = false;
// Each use of the macro makes a lambda of its own. The rows about damage have to share this one,
// because a test below finds them by comparing function pointers.
constexpr auto DAMAGE = OF_WEAPON(WeaponDamage, BaseDamage);
constexpr auto DAMAGE_TAKEN = OF_PLAYER(ReceivedDamageMultiplier, BaseDamageReduction);
constexpr auto SPEED = OF_PLAYER(MovedByJoystick, ForwardSpeed);

// A card has several rows when it moves several stats. Its drawbacks are listed too, such as the
// longer delay that WildBoar puts before the regeneration.
const Change CHANGES[] = {
    {"Oakheart", OF_PLAYER(Health, Value), RISES},
    {"Chamomile", OF_PLAYER(Health, Value), RISES},
    {"Chamomile", OF_PLAYER(HealthRegeneration, HealthPerSecond), RISES},
    {"Chamomile", OF_PLAYER(HealthRegeneration, Delay.Ticks), FALLS},
    {"Tortoise", DAMAGE_TAKEN, FALLS, &CardsInAMatch::BeHurt},
    {"KettleHelm", OF_PLAYER(ReceivedDamageMultiplier, HeadshotReductionMultiplier), FALLS},
    {"Whetstone", DAMAGE, RISES},
    {"Bullseye", OF_WEAPON(WeaponDamage, HeadshotMultiplier), RISES},
    {"Sledge", OF_WEAPON(WeaponDamage, HeadshotDisabled), RISES},
    {"WildBoar", OF_WEAPON(WeaponAttackFrequency, Value), FALLS},
    {"WildBoar", OF_PLAYER(HealthRegeneration, Delay.Ticks), RISES},
    {"DragonBreath", DAMAGE, RISES, &CardsInAMatch::Hit},
    {"Tailwind", SPEED, RISES},
    {"Bandolier", OF_WEAPON(WeaponMagazineCapacity, Value), RISES},
    {"MarchHare", SPEED, RISES, &CardsInAMatch::BeHurt},
    {"Clover", OF_WEAPON(WeaponDamage, CriticalRate), RISES},
    {"Magpie", OF_PLAYER(LootInfos, Multiplier), RISES},
    {"Hoard", OF_PLAYER(LootInfos, AdditionalLootTiers.size()), RISES},
    {"Horseshoe", OF_WEAPON(WeaponDamage, CriticalRate), RISES},
    {"Clockwork", OF_WEAPON(WeaponReloadDuration, Value.Ticks), FALLS},
    {"Weathervane", OF_PLAYER(MovedByJoystick, SideSpeed), RISES},
    {"Weathervane", OF_WEAPON(Transforms::HoldableInFocusSpeedModifier, Modifier.Translation), RISES},
    {"Spyglass", OF_WEAPON(Cameras::CustomFoV, Value), FALLS},
    {"Spyglass", OF_WEAPON(Transforms::HoldableInFocusSpeedModifier, Modifier.Translation), RISES},
    {"NightOwl", DAMAGE, RISES, &CardsInAMatch::Evening},
    {"EarlyBird", SPEED, RISES, &CardsInAMatch::Morning},
    {"Samaritan", OF_PLAYER(ReviverInfo, ReviveSpeed), RISES},
    {"HoneyPot", OF_PLAYER(ReviverInfo, HealthRestorationOverride), RISES},
    {"Campfire", DAMAGE_TAKEN, FALLS, &CardsInAMatch::JoinFriend},
    {"GuardianAngel", OF_PLAYER(ReviverInfo, InstantReviveChance), RISES},
    {"Bravado", DAMAGE, RISES, &CardsInAMatch::BeHurt},
    {"Darling", OF_PLAYER(ReviveHealthRestoration, HealthFactor), RISES},
    {"ValleyCrown", DAMAGE_TAKEN, FALLS},
    {"Phoenix", SPEED, RISES, &CardsInAMatch::BeRevived},
    {"Phoenix", DAMAGE_TAKEN, FALLS, &CardsInAMatch::BeRevived},
    {"OldFaithful", OF_PLAYER(WeaponInventory, Weapons.at(EWeaponType::Range).RuntimeKey() == "Slingshot"), RISES},
};

TEST_F(CardsInAMatch, EachCardChangesItsStatWhileItIsEquipped) {
    // This card heals on a hit and moves none of the stats in the table, so it counts as tried
    // from the start; it has a test of its own below.
    std::set<std::string> tried = {"CardNightKiss"};
    std::set<const void*> kinds;
    for (const Change& change : CHANGES) {
        for (const auto& card : Catalogue) {
            if (card.Name != change.Card) continue;
            SCOPED_TRACE(*tried.insert(card.Id).first);
            // Looks up the player and the weapon on each call, because a card or a revival can put
            // another weapon into the hand.
            const auto stat = [&] { return change.Stat(Player(), Fight.WeaponOf(0)); };
            // Undoes what the causes of earlier rows left behind, a late hour or lost health,
            // which could set off a condition before its time.
            SetTime(0.24f);
            Player().Replace<CurrentHealth>({100});
            const float before = stat();
            Equip({{"one", card.Id}});
            for (const CardsEntity& effect : Server.cards.GetGroup(AllOf<CardEffect>()))
                kinds.insert({EffectHelpers::GetHelper(effect), EffectConditionHelpers::GetHelper(effect)});
            if (change.Cause) {
                // A card with a cause must not work merely by being equipped.
                EXPECT_EQ(stat(), before);
                (this->*change.Cause)();
            }
            Fight.Settle();
            EXPECT_TRUE(change.Rises ? stat() > before : stat() < before) << before << " became " << stat();
            Equip({});
            Fight.Settle();
            // An exact comparison on purpose: a remainder left by taking the effect off would add
            // up over many changes of cards.
            EXPECT_EQ(stat(), before);
        }
    }
    for (const auto& card : Catalogue) EXPECT_TRUE(tried.contains(card.Id)) << card.Id << " needs a row in CHANGES";
    // Turns the check around: each kind of effect and condition must be used by some card. Kinds
    // are compared by address, which works because the lists hand out the same helper objects that
    // the lookups return.
    const auto expectCard = [&](const void* p_kind, ComponentNumber p_component) {
        EXPECT_TRUE(kinds.contains(p_kind)) << "no card has " << Server.cards.Info().ComponentTypes[p_component];
    };
    // No card turns a player faster: that would spoil the aim with a mouse.
    for (const EffectHelper& kind : EffectHelpers::All())
        if (kind.Effect != NUMBER<In::Cards, Effects::RotationSpeedModifier>) expectCard(&kind, kind.Effect);
    for (const EffectConditionHelper& kind : EffectConditionHelpers::All()) expectCard(&kind, kind.Condition);
}

TEST_F(CardsInAMatch, EachCopyIsWorthAPointOfEachHitOfTheRifle) {
    // Rounded, since a gain below one point would be no visible gain: 20.1 and 20.4 both count as
    // 20.
    const auto hit = [&] { return std::lround(Fight.WeaponOf(0).Get<WeaponDamage>().BaseDamage); };
    for (const Change& change : CHANGES) {
        if (change.Stat != +DAMAGE) continue;
        for (const auto& card : Catalogue) {
            if (card.Name != change.Card) continue;
            long before = 0;
            std::vector<EquippedCard> copies;
            for (const char* id : {"one", "two", "three"}) {
                // The flag is evaluated before the card is added, so it is false for the first
                // copy, the base, and true for the later ones, its upgrades.
                copies.push_back({id, card.Id, !copies.empty()});
                Play(copies, change.Cause);
                EXPECT_GT(hit(), before) << card.Id;
                before = hit();
            }
            Equip({});
            Fight.Settle();
        }
    }
}

/// A limit for a deck of one card. The slingshot has the strongest single shot.
struct Limit {
    const char* Name;
    float (*Stat)(const GameEntity& p_player, const GameEntity& p_weapon);
    float Least, Most;
};
// Stands for no upper limit, for stats that only become too strong by getting small.
constexpr float ANY = std::numeric_limits<float>::max();
const Limit LIMITS[] = {
    {"damage of a hit", DAMAGE, 0, 99},  // an enemy with full health survives it
    {"seconds between attacks", OF_WEAPON(WeaponAttackFrequency, Value), 0.25f, ANY},
    {"ticks of a reload", OF_WEAPON(WeaponReloadDuration, Value.Ticks), 15, ANY},
    {"magazine", OF_WEAPON(WeaponMagazineCapacity, Value), 0, 30},
    {"share of damage taken", DAMAGE_TAKEN, 0.25f, 1},
    {"share of headshots taken", OF_PLAYER(ReceivedDamageMultiplier, HeadshotReductionMultiplier), 0.1f, 1},
    {"health", OF_PLAYER(Health, Value), 0, 500},
    {"speed", SPEED, 0, 10.5f},
    {"speed sideways", OF_PLAYER(MovedByJoystick, SideSpeed), 0, 10.5f},
    {"chance of an instant revival", OF_PLAYER(ReviverInfo, InstantReviveChance), 0, 99},
};

TEST_F(CardsInAMatch, ADeckOfCopiesOfOneCardCanBeBeaten) {
    Fight.Arm(0, "Slingshot");
    for (const Change& change : CHANGES) {
        for (const auto& card : Catalogue) {
            if (card.Name != change.Card) continue;
            std::vector<EquippedCard> copies;
            // Ids run from "0" upwards; copy 0 is the base and the rest are upgrades, as in a
            // match where one card was chosen again and again.
            while (copies.size() < Server.config.Unique<CardsConfigComponent>().DeckSize)
                copies.push_back({std::to_string(copies.size()), card.Id, !copies.empty()});
            Play(copies, change.Cause);
            for (const Limit& limit : LIMITS) {
                const float value = limit.Stat(Player(), Fight.WeaponOf(0));
                // Clamping leaves a value within the limits unchanged, so equality means that it
                // is inside. When it fails, the message shows the value next to the limit it
                // broke.
                EXPECT_EQ(value, Clamp(value, limit.Least, limit.Most)) << card.Id << ": " << limit.Name;
            }
            Equip({});
            Fight.Settle();
        }
    }
}

TEST_F(CardsInAMatch, EachHitHealsOnceAndThatStaysButNobodyGetsUpByOne) {
    Equip({{"one", "CardNightKiss"}, {"copy", "CardNightKiss", true}});
    Fight.Hurt(0, 65);
    for (int hits = 0; hits < 3; ++hits) Hit();
    // 100 - 65 leaves 35, and three hits bring 7 each with the two copies: 35 + 21 = 56. Healing
    // that was undone later, or given for each copy's tick, would end at another number.
    EXPECT_EQ(Fight.HealthOf(0), 56);
    Fight.Hurt(0, 100);
    Fight.Settle();
    // A hit credited to a player who is already down. The enemy had 89 left after the last shot,
    // so 79 shows that this hit counted, and still it brings nobody back up.
    Fight.Hurt(1, 10, IdOf(Player()));
    Fight.Settle();
    EXPECT_EQ(Fight.HealthOf(1), 79);
    EXPECT_TRUE(Player().Has<KnockedOut>());
}

TEST_F(CardsInAMatch, ATimedEffectLingersFromItsLastCause) {
    const auto speed = [&] { return Player().Get<MovedByJoystick>().ForwardSpeed; };
    Equip({{"one", "CardMarchHare"}});
    // At the second check 110 ticks have gone by since the first hurt but 55 since the second, so
    // the effect must have been prolonged. Twelve ticks more make 67 without a new cause, and the
    // speed is back at 5.
    for (int hurts = 0; hurts < 2; ++hurts) {
        Fight.Hurt(0, 1, IdOf(Fight.OnServer(1)));
        Fight.Match.RunTicks(55);
        EXPECT_FLOAT_EQ(speed(), 6.5f);
    }
    Fight.Match.RunTicks(12);
    EXPECT_FLOAT_EQ(speed(), 5);
}

TEST_F(CardsInAMatch, AnEffectGoesOverToTheNextWeapon) {
    // Equipped while the rifle is in the hand. The slingshot comes later and must still get its 10
    // percent, from 38 to 41.8.
    Equip({{"one", "CardWhetstone"}});
    Fight.Arm(0, "Slingshot");
    EXPECT_FLOAT_EQ(Fight.WeaponOf(0).Get<WeaponDamage>().BaseDamage, 38 * 1.1f);
}

TEST_F(CardsInAMatch, AMagazineStaysAsItIsWhileAnotherThingIsInTheHand) {
    Equip({{"one", "CardBandolier"}});
    // 22 rounds are fewer than the capacity of 25, so both a refill and a loss on the way to the
    // map and back would show.
    Fight.WeaponOf(0).Replace<WeaponMagazine>({22});
    Fight.Take(0, "HoldableMap");
    Fight.Settle();
    Fight.Send<Holdables::Inputs::DropHoldable>(0);
    Fight.AwaitHeld(0, "Rifle");
    Fight.Settle();
    EXPECT_EQ(Fight.WeaponOf(0).Get<WeaponMagazineCapacity>().Value, 25);
    EXPECT_EQ(Fight.WeaponOf(0).Get<WeaponMagazine>().Current, 22);
}

TEST_F(CardsInAMatch, AGrenadeAndACardThatGivesAWeaponEndInAnyOrder) {
    GameEntity* grenade = nullptr;
    for (GameEntity& ability : Server.game.Find<Indices::PlayerAbility>(IdOf(Player())))
        if (ability.Has<Abilities::Grenade>()) grenade = &ability;
    ASSERT_TRUE(grenade);
    const std::vector<EquippedCard> card = {{"one", "CardOldFaithful"}};
    // Generic, so that it can send the input for taking the grenade as well as the one for putting
    // it away.
    const auto press = [&](auto p_input) {
        Fight.Send(0, p_input);
        Fight.Settle();
    };
    const auto take = [&] { press(Abilities::ActivateAbility{IdOf(*grenade)}); };
    const auto putAway = [&] { press(Abilities::CancelAbility{IdOf(*grenade)}); };

    // The card goes while the grenade is in the hand. The grenade stays, and what comes after it
    // is the rifle and not the weapon the card had given.
    Equip(card);
    take();
    Fight.AwaitHeld(0, "Grenade");
    Equip({});
    Fight.AwaitHeld(0, "Grenade");
    putAway();
    Fight.AwaitHeld(0, "Rifle");

    // Now the card comes while the grenade is in the hand, so its weapon has to wait until the
    // grenade is put away.
    take();
    Equip(card);
    Fight.AwaitHeld(0, "Grenade");
    putAway();
    Fight.AwaitHeld(0, "Slingshot");
    Equip({});
    Fight.AwaitHeld(0, "Rifle");

    // The player has gone back to the rifle despite the card, and the grenade must return to that
    // choice.
    Equip(card);
    Fight.Arm(0, "Rifle");
    take();
    putAway();
    Fight.AwaitHeld(0, "Rifle");
}

TEST_F(CardsInAMatch, TheRarestOfANameIsItsBaseAndTheOthersOfferedAreDiscarded) {
    const CardInstance common{"a", "CardOakheart"}, rare{"b", "CardOakheartRare"}, again{"c", "CardOakheartRare"},
        other{"d", "CardClover"}, unknown{"e", "CardOfTomorrow"};
    Player().Replace<ExplorationCards>({{common, other, rare, again, unknown}, {}});
    // Taps twice, as an impatient player would. The second tap finds no offer any more and must
    // not equip the card again.
    const auto choose = [&](std::vector<CardInstance> p_offer, const CardInstance& p_card) {
        Player().Replace<LevelUp>({p_offer});
        for (int taps = 0; taps < 2; ++taps) Fight.Send<Inputs::SelectCard>(0, {p_card.InstanceId});
        Fight.Settle();
    };
    // The chosen card is in the draw pile but not in the offer, so the choice is refused and the
    // offer stays open.
    choose({common, other}, rare);
    EXPECT_TRUE(Player().Has<LevelUp>());
    choose({common, other}, common);
    for (const CardInstance& card : {rare, again, unknown}) choose({card}, card);

    EXPECT_TRUE(Player().Get<ExplorationCards>().DrawPile.empty());
    EXPECT_EQ(Player().Get<ExplorationCards>().DiscardPile, std::vector{other});
    // Card a was chosen first but is an upgrade now, because b is rarer. Card c is as rare as b
    // but came later. Card e has a template that the list does not know, so it stands alone as its
    // own base.
    const std::vector<EquippedCard> equipped = {{"a", "CardOakheart", true},
                                                {"b", "CardOakheartRare", false},
                                                {"c", "CardOakheartRare", true},
                                                {"e", "CardOfTomorrow", false}};
    EXPECT_EQ(Fight.OnClient(0).Get<CardsEquipped>().Cards, equipped);
    Equip(equipped);
    // The three cards called Oakheart add 20, 40 and 30 to a health of 100, which makes 190; the
    // unknown card adds nothing.
    EXPECT_EQ(Player().Get<Health>().Value, 100 + 20 + 40 + 30);

    Server.game.ReplaceUnique<Episodes::EpisodeUserList>({{"user1", "user2"}});
    Fight.Settle();
    EXPECT_FALSE(Player().Has<CardsEquipped>());
    EXPECT_FALSE(Player().Has<ExplorationCards>());
}

TEST_F(CardsInAMatch, AnUpgradeIsTheCardItselfWhenARestoredWorldHasLostItsBase) {
    Player().Replace<CardsEquipped>({{{"a", "CardOakheart", true}, {"b", "CardOakheart", true}}});
    // Copied before its entity is destroyed. Setting the list again imitates its arrival on a
    // server whose players already have cards.
    auto known = Server.dB.Unique<DB::Cards::CardTemplatesList>();
    Server.dB.Destroy(*Server.dB.UniqueEntity<DB::Cards::CardTemplatesList>());
    Server.dB.SetUnique(std::move(known));
    Fight.Match.RunTicks(1);
    EXPECT_EQ(Player().Get<CardsEquipped>().Cards,
              (std::vector<EquippedCard>{{"a", "CardOakheart"}, {"b", "CardOakheart", true}}));
}

TEST_F(CardsInAMatch, ADeckOfAnyLengthIsPlayedWithTheRightNumberOfCards) {
    const size_t size = Server.config.Unique<CardsConfigComponent>().DeckSize;
    // The first card has an unknown template. The longest deck takes size + 4 of the size + 5
    // cards from the end, so this card is in no deck and could get into the pile only as a filler.
    CardsCollection owned{IdOf(Player()), {{"odd", "CardOfTomorrow"}}};
    for (size_t i = 0; i < size + 4; ++i) owned.Cards.push_back({std::to_string(i), Catalogue[i].Id});
    GameEntity& companion = Server.game.CreateEntity();
    companion.Add<CardsCollection>(owned);
    companion.Add<CardsDeck>({owned.PlayerId, {}});
    for (const size_t length : {size_t{0}, size_t{3}, size, size + 4}) {
        const std::vector deck(owned.Cards.end() - length, owned.Cards.end());
        companion.Replace<CardsDeck>({owned.PlayerId, deck});
        // Without a pile the server deals a new one from the deck just set; an old pile would stay
        // as it is.
        Player().TryRemove<ExplorationCards>();
        Fight.Settle();
        std::vector<CardInstance> pile = Player().Get<ExplorationCards>().DrawPile;
        EXPECT_EQ(pile.size(), size) << length;
        // A short deck is filled up from the collection and a long one is cut. With 3 cards all 3
        // must be in the pile once, with size + 4 just as many as the pile holds.
        EXPECT_EQ(std::ranges::count_if(deck, [&](auto& p_card) { return std::ranges::count(pile, p_card) == 1; }),
                  std::min(length, size));
        EXPECT_EQ(std::ranges::count(pile, owned.Cards[0]), 0);
    }
}

template <class T>
std::string TextOf(CardsContext& p_cards, std::vector<T> p_current, std::vector<T> p_new) {
    // The first list holds the effects the player has, the second those after the choice. The
    // second must not be empty, because its first effect selects the helper that writes the text.
    std::vector<const CardsEntity*> lists[2];
    for (int i = 0; i < 2; ++i) {
        for (const T& value : i ? p_new : p_current) {
            CardsEntity& effect = p_cards.CreateEntity();
            effect.Add<T>(value);
            lists[i].push_back(&effect);
        }
    }
    return EffectHelpers::GetHelper(*lists[1][0])->GetEffectText(lists[0], lists[1]);
}

TEST(EffectTexts, SumUpAndSayWhatIsGood) {
    using namespace Effects;
    using enum EModifierOperation;
    TestMatch match;
    CardsContext& cards = match.Client().cards;
    const auto green = [](const std::string& p_value) { return "<b><color=green>" + p_value + "</color></b>"; };
    // Percentages multiply: 1.1 * 1.2 = 1.32 gives +32%, not +30%. The present value stands in
    // grey before the arrow, and without present effects only the new value is shown.
    EXPECT_EQ(TextOf<WeaponDamageModifier>(cards, {{AddPercentage, 10}}, {{AddPercentage, 10}, {AddPercentage, 20}}),
              "<color=grey>+10%</color> <b>→</b> " + green("+32%") + " damage");
    EXPECT_EQ(TextOf<WeaponDamageModifier>(cards, {}, {{Multiply, 1.5f}, {Multiply, 2}}), green("x3") + " damage");
    // An addition and a multiplication have no common number, so the text goes without one.
    EXPECT_EQ(TextOf<WeaponDamageModifier>(cards, {}, {{Add, 1}, {Multiply, 2}}), " damage");
    // These percentages are summed, and less damage taken is good, hence green for a negative
    // number and red for +10% below.
    EXPECT_EQ(TextOf<ReceivedDamageModifier>(cards, {}, {{-10}, {-20}}), green("-30%") + " damage taken");
    // Here the values do not add up: 70 and 100 give 100%, not 170%.
    EXPECT_EQ(TextOf<ReviveHealthRestorationModifier>(cards, {{70}}, {{70}, {100}}),
              "You revive allies with <color=grey>70%</color> <b>→</b> " + green("100%") + " health");
    EXPECT_EQ(TextOf<ReceivedDamageModifier>(cards, {}, {{10}}), "<b><color=red>+10%</color></b> damage taken");
    // 60 ticks are shown as 2 seconds, and a shorter delay is good.
    EXPECT_TRUE(TextOf<HealthRegenerationDelayModifier>(cards, {}, {{{60}}}).starts_with(green("-2s")));
    EXPECT_EQ(TextOf<MoveSpeedModifier>(cards, {}, {{AddPercentage, 15, Controls::EMoveDirection::Forward}}),
              green("+15%") + " speed forward");
}

}
}
