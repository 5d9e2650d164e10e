/*
 * Changes what a user owns: money, cards and avatar items. Credit and Debit read the balance,
 * check it and write it back; GiveBooster draws a card for each slot of a booster and stores it
 * through GiveCard. Unknown users are refused before anything is written for them.
 */
#include "services/Belongings.h"

#include "services/Accounts.h"
#include "services/Secrets.h"

namespace Drovix::Services {

using enum EStatus;

static uint64_t MoneyOf(Call& p_call, const std::string& p_user) {
    RequireUser(p_call, p_user);
    return p_call.Db.First("SELECT money FROM users WHERE id = ?", {p_user})->Number();
}

// The column is signed, so callers must keep p_money at or below INT64_MAX.
static int64_t SetMoney(Call& p_call, const std::string& p_user, uint64_t p_money) {
    const auto money = static_cast<int64_t>(p_money);
    p_call.Db.Run("UPDATE users SET money = ? WHERE id = ?", {money, p_user});
    return money;
}

int64_t Credit(Call& p_call, const std::string& p_user, uint64_t p_amount) {
    const uint64_t money = MoneyOf(p_call, p_user);
    // Compares with the room left, because the sum could wrap around. With 5 below INT64_MAX, 5
    // more is accepted and 6 is refused.
    if (p_amount > INT64_MAX - money) throw Refusal(OutOfRange, "No wallet holds that much");
    return SetMoney(p_call, p_user, money + p_amount);
}

int64_t Debit(Call& p_call, const std::string& p_user, uint64_t p_amount) {
    const uint64_t money = MoneyOf(p_call, p_user);
    if (p_amount > money) throw Refusal(FailedPrecondition, "Not enough money");
    return SetMoney(p_call, p_user, money - p_amount);
}

// Picks a chance in proportion to its weight. With weights 70 and 30 the total is 100: a roll of
// 69 falls to -1 at the first chance, while 70 leaves 0 there and falls to -30 at the second.
static const Chance& Roll(const Draw& p_draw) {
    uint32_t total = 0;
    for (const Chance& chance : p_draw) total += chance.Weight;
    int64_t roll = RandomBelow(total);
    for (const Chance& chance : p_draw) {
        if ((roll -= chance.Weight) < 0) return chance;
    }
    return p_draw.back();
}

const CardTemplate& DrawCard(const Catalogue& p_catalogue, const Draw& p_draw) {
    const Chance& chance = Roll(p_draw);
    std::vector<const CardTemplate*> cards;
    for (const CardTemplate& card : p_catalogue.Cards) {
        // A chance that names a card allows that one alone; otherwise each card of its rarity is
        // equally likely.
        if (chance.Card.empty() ? card.Rarity == chance.Rarity : card.Id == chance.Card) cards.push_back(&card);
    }
    return *cards.at(RandomBelow(static_cast<uint32_t>(cards.size())));
}

OwnedCard GiveCard(Call& p_call, const std::string& p_user, const std::string& p_template) {
    RequireUser(p_call, p_user);
    if (!FindById(p_call.Catalogue.Cards, p_template)) throw Refusal(NotFound, "There is no such card template");
    OwnedCard card{NewId(), p_template};
    p_call.Db.Run("INSERT INTO cards (id, user, template) VALUES (?, ?, ?)", {card.Id, p_user, card.Template});
    return card;
}

std::vector<OwnedCard> GiveBooster(Call& p_call, const std::string& p_user, const std::string& p_booster) {
    const Booster* booster = FindById(p_call.Catalogue.Boosters, p_booster);
    if (!booster) throw Refusal(NotFound, "There is no such booster");
    std::vector<OwnedCard> cards;
    for (const Draw& slot : booster->Slots)
        cards.push_back(GiveCard(p_call, p_user, DrawCard(p_call.Catalogue, slot).Id));
    return cards;
}

bool GiveAvatarItem(Call& p_call, const std::string& p_user, const std::string& p_item) {
    RequireUser(p_call, p_user);
    return p_call.Db.Run("INSERT OR IGNORE INTO owned_items VALUES (?, ?)", {p_user, p_item});
}

}
