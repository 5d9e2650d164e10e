// A client buys directly from the backend. Then it tells its server to read the user's cards and money again.
#include <deque>

#include "backend/api/Meta.h"
#include "backend/calls/Call.h"
#include "backend/records/ShopUtility.h"
#include "backend/users/UserDBUtil.h"
#include "core/localization/TermTable.h"
#include "core/systems/Scheduled.h"
#include "data/meta/CardInputs.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Progression.h"
#include "data/meta/Shop.h"
#include "data/ui/AvatarItems.h"
#include "data/ui/Overlays.h"
#include "engine/Routine.h"
#include "gameplay/common/NotificationsUtil.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/guidance/Hints.h"

namespace Drovix::Shop {

using namespace Inputs;
using DB::Shop::ShopContent;
using Drovix::UI::CustoItemList;
using UI::ShopMenu;

static int32_t PriceOf(const Backend::ShopAPI::V1::ShelfBucket& p_bucket) {
    return static_cast<int32_t>(std::min<uint64_t>(p_bucket.Price, INT32_MAX));
}

/// For the menu, this also means that the purchase has ended.
static void ShowShelves(UIEntity& p_menu, const ShopContent& p_content) {
    UI::DailyOffers daily;
    for (const auto& bucket : p_content.DailyOffers.Buckets)
        if (bucket.Item && bucket.Item->Card)
            daily.Cards.push_back(
                {bucket.BucketIndex, PriceOf(bucket), bucket.Item->Card->CardTemplateId, bucket.AlreadyBought});
    UI::BoosterPacks packs;
    for (const auto& bucket : p_content.BoosterPacks.Buckets)
        if (bucket.Item && bucket.Item->Booster)
            packs.Boosters.push_back({bucket.BucketIndex, PriceOf(bucket), bucket.Item->Booster->BoosterId});
    p_menu.Replace(std::move(daily));
    p_menu.Replace(std::move(packs));
}

struct OpenShopMenuHandler : CommandHandler<OpenShopMenu> {
    bool IsReady() override { return Config().HasUnique<Drovix::UI::MenuConfigComponent>(); }
    void Handle(const OpenShopMenu&, const Command&) override {
        if (UI().Is<ShopMenu>()) return;
        const auto* content = DB().TryUnique<ShopContent>();
        // The game may run for days, and there are new offers every day. The first read may also have failed.
        if (DB::UserDBUtil::Local(DB()) && !m_refresh.IsRunning())
            m_refresh.Start(
                ShopUtility::RefreshShopContent(Role(), {.BoosterPacks = content == nullptr}, AsyncOperation<>()));
        if (!content) {
            // The player has tapped the shopkeeper, and would wonder why nothing happens.
            NotificationsUtil::CreateNotification(UI(), Localization::TermTable::Translate({"Shop.Coming"}));
            return JDebug::LogError("No shop content found in DB Context");
        }
        Drovix::UI::Hints::HintsUtil::Acknowledge(UI(), Drovix::UI::Hints::EHintType::TapOnShop);
        ShowShelves(Drovix::UI::Open<ShopMenu>(UI(), Config().Unique<Drovix::UI::MenuConfigComponent>().Shop),
                    *content);
    }

private:
    Engine::RunningRoutine m_refresh;
};

struct ShopMenuUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<ShopContent>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(DBEntity& p_content) {
        if (UIEntity* menu = UI().UniqueEntity<ShopMenu>()) ShowShelves(*menu, p_content.Get<ShopContent>());
    }
};

struct CloseShopMenuHandler : CommandHandler<CloseShopMenu> {
    void Handle(const CloseShopMenu&, const Command&) override { Drovix::UI::Close<ShopMenu>(UI()); }
};

namespace {

/// True while the player couldn't see a new thing: behind the loading screen, as after a lost connection, or below
/// another thing that the player has just got.
bool MustNewThingWait(UIContext& p_ui) {
    if (Drovix::UI::IsLoadingScreenUp(p_ui)) return true;
    const UIEntity* shop = p_ui.UniqueEntity<ShopMenu>();
    return !IsEmpty(p_ui.UniqueOrDefault<Cards::UI::CardsBoosterOverlay>().BoosterId) ||
           p_ui.UniqueOrDefault<Progression::UI::GettingRewardOverlay>().Reward.Case !=
               Progression::ERewardCase::None ||
           (shop && shop->Has<Cards::CardAdded>());
}

/// The purchases run one after the other. A second tap on the same item buys nothing.
template <class T, const auto& METHOD>
class ABuyHandler : public CommandHandler<T> {
protected:
    ABuyHandler(const char* p_failure, ShopUtility::Shelves p_shelf) : m_failure(p_failure), m_shelf(p_shelf) {}
    /// False when the item is not of the shelf's kind.
    virtual bool Announce(const Api::PurchasedItem& p_item) = 0;
    /// An empty booster shows nothing, but makes the server read the user's money and cards.
    void ReadHoldingsAgain() { CreateInput<Cards::Inputs::BoosterUnpacked>(this->Role()); }

private:
    void Handle(const T& p_order, const Command&) final {
        const auto* user = DB::UserDBUtil::Local(this->DB());
        if (!m_routine.IsRunning()) m_orders.clear();  // an error has ended it
        if (!user || std::ranges::count(m_orders, p_order.BucketId, &Api::BuyRequest::BucketIndex)) return;
        m_orders.push_back({user->Id, p_order.BucketId, p_order.ItemId.value_or(""), p_order.Price});
        if (!m_routine.IsRunning()) m_routine.Start(BuyAll());
    }

    Engine::Routine BuyAll() {
        for (; !m_orders.empty(); m_orders.pop_front()) co_await Buy(m_orders.front());
    }

    Engine::Routine Buy(Api::BuyRequest p_request) {
        const auto purchase = DB::Call(this->DBIO(), METHOD, p_request, m_failure);
        co_await purchase;
        if (purchase.HasFailed()) {
            const DB::EStatus status = DB::StatusOf(purchase);
            if (status == DB::EStatus::Cancelled) {  // another user has signed in
                m_orders.resize(1);
                co_return ShowSameShelves();
            }
            const bool isUnpaid = DB::WasNotCarriedOut(status);
            const char* const news = isUnpaid                                    ? "Shop.Away"
                                     : status == DB::EStatus::NotFound           ? "Shop.Changed"
                                     : status == DB::EStatus::OutOfRange         ? "Shop.Dearer"
                                     : status == DB::EStatus::FailedPrecondition ? "Custo.TooDear"
                                                                                 : "Shop.Failed";
            NotificationsUtil::CreateNotification(this->UI(), Localization::TermTable::Translate({news}),
                                                  Drovix::UI::Notifications::ENotificationType::Centered);
            if (isUnpaid) {
                // The player has read that nothing was bought, so the orders that wait are dropped.
                m_orders.resize(1);
                co_return ShowSameShelves();
            }
            // Perhaps only the reply was lost, or the wallet, the shelf or the prices of clothes were out of date.
            ReadHoldingsAgain();
            ShopUtility::ReadOwnedItems(this->Role());
            if (UIEntity* clothes = this->UI().template UniqueEntity<CustoItemList>()) this->UI().Destroy(*clothes);
        } else {
            while (MustNewThingWait(this->UI())) co_await Engine::NextFrame();
            if (purchase.Result().Items.empty() || !Announce(purchase.Result().Items.front()))
                JDebug::LogError("The purchase holds no item of its shelf");
        }
        const AsyncOperation<> refresh;
        co_await ShopUtility::RefreshShopContent(this->Role(), m_shelf, refresh);
        if (refresh.HasFailed()) JDebug::LogError("Failed to get shop content: " + refresh.ErrorMessage());
        ShowSameShelves();
    }
    /// For the menu, this ends the purchase.
    void ShowSameShelves() {
        UIEntity* menu = this->UI().template UniqueEntity<ShopMenu>();
        const auto* content = this->DB().template TryUnique<ShopContent>();
        if (menu && content) ShowShelves(*menu, *content);
    }

    const char* const m_failure;
    const ShopUtility::Shelves m_shelf;
    std::deque<Api::BuyRequest> m_orders;  // the first one is under way
    Engine::RunningRoutine m_routine;
};

}

struct BuyFromDailyOffersHandler : ABuyHandler<BuyFromDailyOffers, Api::Shop::BuyFromDaily> {
    BuyFromDailyOffersHandler() : ABuyHandler("Cannot buy from daily offers", {.BoosterPacks = false}) {}
    bool Announce(const Api::PurchasedItem& p_item) override {
        if (p_item.Card) CreateInput<Cards::Inputs::CardAcquired>(Role(), {p_item.Card->CardTemplate});
        return p_item.Card.has_value();
    }
};

struct BuyFromBoosterPacksHandler : ABuyHandler<BuyFromBoosterPacks, Api::Shop::BuyBooster> {
    BuyFromBoosterPacksHandler() : ABuyHandler("Cannot buy booster pack", {.DailyOffers = false}) {}
    bool Announce(const Api::PurchasedItem& p_item) override {
        if (!p_item.Booster) return false;
        Cards::Inputs::BoosterUnpacked unpacked{p_item.Booster->BoosterId, {}};
        for (const auto& [id, card] : p_item.Booster->Cards)
            unpacked.CardInstances.push_back({card.CardId, card.CardTemplate});
        CreateInput(Role(), std::move(unpacked));
        return true;
    }
};

/// From the wardrobe. The reward's overlay shows the item, and reads the user's clothes again.
struct BuyFromOutfitDealsHandler : ABuyHandler<BuyFromOutfitDeals, Api::Shop::BuyAvatarAsset> {
    BuyFromOutfitDealsHandler() : ABuyHandler("Cannot buy clothes", {.DailyOffers = false, .BoosterPacks = false}) {}
    bool Announce(const Api::PurchasedItem& p_item) override {
        if (!p_item.AvatarAsset) return false;
        Progression::Reward reward{.Case = Progression::ERewardCase::RewardAvatarAsset};
        reward.AvatarAsset = {p_item.AvatarAsset->AvatarAssetId};
        CreateCommand<Progression::Inputs::ShowReward>(Role(), {std::move(reward)});
        ReadHoldingsAgain();
        return true;
    }
};

}

SCHEDULED(Shop::OpenShopMenuHandler)
SCHEDULED(Shop::ShopMenuUpdater)
SCHEDULED(Shop::CloseShopMenuHandler)
SCHEDULED(Shop::BuyFromDailyOffersHandler)
SCHEDULED(Shop::BuyFromBoosterPacksHandler)
SCHEDULED(Shop::BuyFromOutfitDealsHandler)
