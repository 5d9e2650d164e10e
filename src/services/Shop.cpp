#include "services/Accounts.h"
#include "services/Belongings.h"
#include "services/Matchmaking.h"
#include "services/Methods.h"
#include "shop.v1.pb.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
namespace V1 = ::shop::v1;

constexpr const char* NO_OFFER = "The shelf has no such offer";

/// The content may have changed since the buyer saw the shelf. Then another item is in the same bucket.
void RequireSameItem(const V1::BuyRequest& p_request, const std::string& p_item) {
    if (!p_request.item_id().empty() && p_request.item_id() != p_item) throw Refusal(NotFound, NO_OFFER);
}

std::optional<Row> WalletOf(Call& p_call, const std::string& p_user) {
    return p_call.Db.First("SELECT money FROM users WHERE id = ?", {p_user});
}

V1::UserMoneyMap GetMoney(Call& p_call, const V1::UserIDList& p_request) {
    V1::UserMoneyMap reply;
    for (const std::string& user : EachOnce(p_call, p_request.user_ids())) {
        RequireOwner(p_call, user);
        if (const auto wallet = WalletOf(p_call, user)) (*reply.mutable_user_money())[user] = wallet->Number();
    }
    return reply;
}

/// If an account was deleted meanwhile, the other users of the batch must still get their money.
V1::UserMoneyMap AddMoney(Call& p_call, const V1::UserMoneyMap& p_request) {
    V1::UserMoneyMap reply;
    for (const auto& [user, amount] : p_request.user_money()) {
        if (!WalletOf(p_call, user)) continue;
        (*reply.mutable_user_money())[user] = Credit(p_call, user, amount);
        TellHubOfGain(p_call, user);
    }
    return reply;
}

V1::UserMoney RemoveMoney(Call& p_call, const V1::UserMoney& p_request) {
    V1::UserMoney reply = p_request;
    reply.set_money(Debit(p_call, p_request.user_id(), p_request.money()));
    return reply;
}

/// Each user has different offers. They are drawn when the user first looks at the shop on a day in UTC.
void DrawDailyOffers(Call& p_call, const std::string& p_user) {
    RequireUser(p_call, p_user);
    const int64_t today = p_call.Now / DAY;
    // Offers of a later day were drawn while the machine's clock was ahead. They would stay until that day.
    p_call.Db.Run("DELETE FROM offers WHERE user = ? AND day <> ?", {p_user, today});
    for (const std::string& card : p_call.Db.Texts("SELECT template FROM offers WHERE user = ?", {p_user}))
        if (!FindById(p_call.Catalogue.Cards, card))  // the content has changed since the morning
            p_call.Db.Run("DELETE FROM offers WHERE user = ? AND template = ?", {p_user, card});
    int64_t bucket = 0;
    for (const DailyOffer& offer : p_call.Catalogue.Shop.Daily) {
        const CardTemplate& card = DrawCard(p_call.Catalogue, offer.Chances);
        p_call.Db.Run("INSERT OR IGNORE INTO offers (user, bucket, day, template, price) VALUES (?, ?, ?, ?, ?)",
                      {p_user, bucket++, today, card.Id, offer.IsFree ? 0 : card.Price});
    }
}

V1::Shelf GetDailyOffer(Call& p_call, const V1::UserID& p_request) {
    DrawDailyOffers(p_call, p_request.user_id());
    V1::Shelf shelf;
    for (const Row& row :
         p_call.Db.All("SELECT bucket, template, price, bought FROM offers WHERE user = ? ORDER BY bucket",
                       {p_request.user_id()})) {
        V1::ShelfBucket& bucket = *shelf.add_buckets();
        bucket.set_bucket_index(static_cast<int32_t>(row.Number(0)));
        bucket.mutable_item()->mutable_card()->set_card_template_id(row.Text(1));
        bucket.set_price(row.Number(2));
        bucket.set_already_bought(row.Number(3) != 0);
    }
    return shelf;
}

V1::Shelf GetBoosterPacks(Call& p_call, const V1::UserID&) {
    V1::Shelf shelf;
    for (const std::string& id : p_call.Catalogue.Shop.Boosters) {
        V1::ShelfBucket& bucket = *shelf.add_buckets();
        bucket.set_bucket_index(shelf.buckets_size() - 1);
        bucket.mutable_item()->mutable_booster()->set_booster_id(id);
        bucket.set_price(FindById(p_call.Catalogue.Boosters, id)->Price);
    }
    return shelf;
}

void Fill(V1::PurchasedCard& p_message, const OwnedCard& p_card) {
    p_message.set_card_id(p_card.Id);
    p_message.set_card_template(p_card.Template);
}

/// The host may have raised the price since the buyer read it.
V1::Purchase Pay(Call& p_call, const V1::BuyRequest& p_request, int64_t p_price) {
    if (p_request.has_price() && p_request.price() < static_cast<uint64_t>(p_price))
        throw Refusal(OutOfRange, "It costs " + std::to_string(p_price) + " now");
    V1::Purchase purchase;
    purchase.set_user_money(Debit(p_call, p_request.user_id(), p_price));
    return purchase;
}

/// Sells only the offer that the user has seen: after midnight the same bucket has another card at another price.
V1::Purchase BuyFromDaily(Call& p_call, const V1::BuyRequest& p_request) {
    const std::string& user = p_request.user_id();
    const auto offer = p_call.Db.First("SELECT template, price, bought, day FROM offers WHERE user = ? AND bucket = ?",
                                       {user, p_request.bucket_index()});
    if (!offer) throw Refusal(NotFound, NO_OFFER);
    if (offer->Number(3) != p_call.Now / DAY) throw Refusal(NotFound, "The offer has run out");
    RequireSameItem(p_request, offer->Text(0));
    if (offer->Number(2) != 0) throw Refusal(AlreadyExists, "The offer was bought already");
    p_call.Db.Run("UPDATE offers SET bought = 1 WHERE user = ? AND bucket = ?", {user, p_request.bucket_index()});
    V1::Purchase purchase = Pay(p_call, p_request, offer->Number(1));
    Fill(*purchase.add_items()->mutable_card(), GiveCard(p_call, user, offer->Text(0)));
    return purchase;
}

template <class T>
const T& OfferOf(const std::vector<T>& p_shelf, const V1::BuyRequest& p_request) {
    if (p_request.bucket_index() < 0 || p_request.bucket_index() >= std::ssize(p_shelf))
        throw Refusal(NotFound, NO_OFFER);
    return p_shelf[p_request.bucket_index()];
}

V1::Purchase BuyBooster(Call& p_call, const V1::BuyRequest& p_request) {
    const std::string& id = OfferOf(p_call.Catalogue.Shop.Boosters, p_request);
    RequireSameItem(p_request, id);
    V1::Purchase purchase = Pay(p_call, p_request, FindById(p_call.Catalogue.Boosters, id)->Price);
    V1::PurchasedBooster& booster = *purchase.add_items()->mutable_booster();
    booster.set_booster_id(id);
    for (const OwnedCard& card : GiveBooster(p_call, p_request.user_id(), id))
        Fill((*booster.mutable_cards())[card.Id], card);
    return purchase;
}

/// All clothes with a price are for sale. A client reads the list of them only once, so their names count. The bucket
/// is the place in that list, for clients that send no name.
V1::Purchase BuyAvatarItem(Call& p_call, const V1::BuyRequest& p_request) {
    const std::vector<AvatarItem>& all = p_call.Catalogue.AvatarItems;
    const AvatarItem* const named = FindById(all, p_request.item_id());
    if (!named && !p_request.item_id().empty()) throw Refusal(NotFound, NO_OFFER);
    const AvatarItem& item = named ? *named : OfferOf(all, p_request);
    if (item.Cost <= 0 || item.NpcOnly) throw Refusal(NotFound, NO_OFFER);
    if (!GiveAvatarItem(p_call, p_request.user_id(), item.Id))
        throw Refusal(AlreadyExists, "The user has that already");
    V1::Purchase purchase = Pay(p_call, p_request, item.Cost);
    purchase.add_items()->mutable_avatar_asset()->set_avatar_asset_id(item.Id);
    return purchase;
}

}

Methods ShopMethods() {
    using enum EAccess;
    return {
        {"shop.v1.Bank/GetMany", User, GetMoney},
        Once({"shop.v1.Bank/AddMoney", Server, AddMoney}),
        Once({"shop.v1.Bank/RemoveMoney", Server, RemoveMoney}),
        {"shop.v1.Shop/GetDailyOffer", Owner, GetDailyOffer},
        {"shop.v1.Shop/GetBoosterPacks", Owner, GetBoosterPacks},
        Once({"shop.v1.Shop/BuyFromDaily", Owner, BuyFromDaily}),
        Once({"shop.v1.Shop/BuyBooster", Owner, BuyBooster}),
        Once({"shop.v1.Shop/BuyAvatarAsset", Owner, BuyAvatarItem}),
    };
}

}
