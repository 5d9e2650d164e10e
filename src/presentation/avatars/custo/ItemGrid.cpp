/*
 * Fills the customization menu's grid with a tile for each catalogue record whose item is known,
 * and sells items from it; helpers for the local user's entitlement and stored look are here too.
 * Build waits for an entitlement, makes the tiles once and calls UpdateFilter, which marks,
 * filters and sorts them. A new category, a change in holdings and a new catalogue each lead to
 * UpdateFilter again. A tap passes through OnSelectItem to OnItemSelect; a press on an unlocked
 * item's price also raises OnItemBuy, which opens the purchase panel.
 */
#include "presentation/avatars/custo/ItemGrid.h"

#include <algorithm>

#include "backend/users/UserDBUtil.h"
#include "core/localization/NumberText.h"
#include "core/views/Listed.h"
#include "data/body/Players.h"
#include "data/meta/Bank.h"
#include "data/meta/Shop.h"
#include "data/ui/AvatarItems.h"
#include "data/world/Users.h"
#include "engine/Loop.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/ScrollView.h"
#include "net/inputs/InputService.h"
#include "presentation/avatars/custo/NewItems.h"
#include "presentation/ui/widgets/LateKey.h"

namespace Drovix::Avatars::Custo::UI {

using Drovix::UI::CustoItemList;
using Engine::CanvasGroup;
using Localization::LocalizedTextProvider;

std::optional<Entitlement> LocalEntitlement(Contexts& p_client) {
    const GameEntity* player = LocalPlayerOf(p_client.game);
    const std::optional<int32_t> level = player ? LevelOf(p_client.game, *player) : std::nullopt;
    const auto* all = p_client.uI.TryUnique<CustoItemList>();
    if (!level || !all) return std::nullopt;
    // A missing user entity doesn't make the result empty: the user then counts as owning nothing,
    // while a missing level or catalogue gives no entitlement at all.
    const DBEntity* user = p_client.dB.UniqueEntity<Users::LocalUser>();
    return Entitlement{all->Items, user ? user->GetOrDefault<DB::OwnedItems>().Ids : Set<Text>(), *level};
}

const DB::AvatarDBUtil::Record* StoredLook(Contexts& p_client) {
    const GameEntity* player = LocalPlayerOf(p_client.game);
    const auto* id = player ? player->TryGet<AvatarId>() : nullptr;
    const DBEntity* entity = id ? p_client.dB.Find<Indices::DBId>(View(id->DBId)) : nullptr;
    return entity ? entity->TryGet<DB::AvatarDBUtil::Record>() : nullptr;
}

// Needs a local player with an AvatarId at the start, and p_isStored must outlive the routine,
// which writes to it on every pass.
Engine::Routine StoreLook(Contexts& p_client, Avatar p_look, bool& p_isStored) {
    constexpr double SECONDS_TO_NEXT_TRY = 2, MOST_SECONDS = 12;
    p_look.Id = LocalPlayerOf(p_client.game)->Get<AvatarId>().DBId;
    const double start = Engine::GameTime();
    // The first pass sends at once unless the look is already stored. Later passes check every
    // frame but send again only after 2 seconds, so at about 0, 2, 4 seconds and so on, until more
    // than 12 have gone by.
    for (double nextTry = start;; co_await Engine::NextFrame()) {
        const auto* stored = StoredLook(p_client);
        // A record without items never counts as stored, even if the look is empty too.
        p_isStored = stored && !stored->Customizations.empty() && DB::AvatarDBUtil::SameAs(p_look, *stored);
        const double now = Engine::GameTime();
        if (p_isStored || now - start > MOST_SECONDS) co_return;
        if (now < nextTry) continue;
        CreateInput<Inputs::SaveAvatar>(p_client, {DB::AvatarDBUtil::Encode(DB::AvatarDBUtil::ToDB(p_look))});
        nextTry = now + SECONDS_TO_NEXT_TRY;
    }
}

LocalizedTextProvider TextAbout(const LocalizedString& p_term, const Item& p_item) {
    const std::string name = LocalizedTextProvider::WithTerm(p_item.Asset.DisplayName).GetText();
    return LocalizedTextProvider::WithTerm(p_term).WithLocalVariable("ITEM_NAME", name);
}

// --- A tile

void BuyableGridItem::Init(Backend::AvatarAPI::Asset p_record, std::shared_ptr<const Avatars::Item> p_item) {
    AvatarAsset = std::move(p_record);
    Item = std::move(p_item);
    m_picture->SetSprite(Item->Asset.IconRef);
    m_minLevel->SetText(std::to_string(Item->Asset.Tier.MinLevelToUnlock));
    SetPrice(AvatarAsset.Cost);
    Owner().SetActive(false);
}

// Sets IsUnlocked and IsOwned, which the click on the price and RankOf read later, so it has to
// run before the tiles are sorted.
void BuyableGridItem::ShowFor(const Entitlement& p_user) {
    IsUnlocked = p_user.HasUnlocked(*Item);
    IsOwned = p_user.Owned.Contains(Item->Name);
    m_lock->SetAlpha(IsUnlocked ? 0 : 1);
    // Independent of the lock: an unowned item with a cost shows its price even while its level is
    // too high. A cost of 0 shows none.
    m_buy->Display(AvatarAsset.Cost > 0 && !IsOwned);
}

// Keeps the label and the stored cost together. It doesn't touch the visibility of "Buy", so
// ShowFor must follow when a price changes to or from 0.
void BuyableGridItem::SetPrice(int64_t p_price) {
    AvatarAsset.Cost = p_price;
    m_price->SetText(Localization::NumberText(p_price));
}

void BuyableGridItem::SetNew(bool p_isNew) { m_new->SetAlpha(p_isNew ? 1 : 0); }

// --- The grid

Engine::Routine AvatarCustoItemGrid::Build() {
    // A new player may be here before its level has arrived.
    while (!LocalEntitlement(Role())) co_await Engine::NextFrame();
    // Nothing is awaited between the check and this line, so the entitlement is still there.
    const Entitlement user = *LocalEntitlement(Role());
    for (const auto& record : user.Catalogue) AddTile(record);
    m_loadingItems->SetActive(false);
    m_isBuilt = true;
    UpdateFilter();
}

void AvatarCustoItemGrid::AddTile(const Backend::AvatarAPI::Asset& p_record) {
    const auto item = Item::Named(p_record.Id);
    if (!item) return;
    auto* tile = CopyOf(m_itemTile->Owner(), item->Name).Find<BuyableGridItem>();
    tile->Init(p_record, item);
    tile->SetNew(NewItems(Role()).Contains(item));
    OnClickOf(tile->Owner(), [this, tile] { OnSelectItem(*tile); });
    // A locked item's price only selects the tile. The handlers and m_gridItems hold plain
    // pointers, so a tile must live as long as they are used.
    OnClickOf(PartOf<CanvasGroup>(tile->Owner(), "Buy").Owner(), [this, tile] {
        OnSelectItem(*tile);
        if (tile->IsUnlocked) OnItemBuy.Invoke(tile);
    });
    m_gridItems.push_back(tile);
}

void AvatarCustoItemGrid::OnChanged(UIEntity&, const CustoCategory& p_category) {
    // The list returns to its start position only when the category differs; the same category
    // again leaves the scrolling alone.
    if (std::exchange(m_cachedCategory, p_category.Category) != p_category.Category)
        m_itemList->SetNormalizedPosition({0, 1});
    m_items->Display(m_cachedCategory != EBodyPart::Deformation && m_cachedCategory != EBodyPart::Skin);
    UpdateFilter();
}

/// An item that was just bought has no price any more. The experience of the last match may arrive late, and then more
/// items are unlocked.
void AvatarCustoItemGrid::OnUpdate() {
    const DBEntity* user = IsLinked() && m_isBuilt ? Role().dB.UniqueEntity<Users::LocalUser>() : nullptr;
    const GameEntity* player = user ? LocalPlayerOf(Role().game) : nullptr;
    if (player) {
        // Going from 4 owned items at level 7 to 5 at level 7 differs and refreshes the tiles.
        // Only the number of ids is compared, not the ids.
        const std::pair holdings(user->GetOrDefault<DB::OwnedItems>().Ids.size(), LevelOf(Role().game, *player));
        if (std::exchange(m_holdings, holdings) != holdings) UpdateFilter();
    }
    UIEntity* prices = user ? Role().uI.UniqueEntity<CustoItemList>() : nullptr;
    // Compares which entity holds the catalogue, not its contents. While there is none, m_prices
    // keeps the old handle and the tiles stay as they are.
    if (prices && std::exchange(m_prices, *prices) != EntityHandle(*prices)) UpdatePrices();
}

/// The catalogue is read again when something costs more than it said.
void AvatarCustoItemGrid::UpdatePrices() {
    // Only prices are taken over: no tile is added or removed, and one whose record is gone keeps
    // its last price.
    for (const auto& record : Role().uI.Unique<CustoItemList>().Items)
        for (BuyableGridItem* tile : m_gridItems)
            if (tile->AvatarAsset.Id == record.Id) tile->SetPrice(record.Cost);
    UpdateFilter();
}

/// The order of the tiles: first "nothing", then owned items from the most expensive down, then the others by level,
/// and last items that are not for players.
static std::pair<int, int64_t> RankOf(const BuyableGridItem* p_tile) {
    // Smaller pairs come first: owned items at 500 and 200 give {1, -500} and {1, -200}, unowned
    // ones of levels 3 and 10 give {2, 3} and {2, 10}. The name is tested before NpcOnly, and
    // NpcOnly before ownership.
    constexpr std::string_view EMPTY_ITEM_NAME = "none";
    if (p_tile->Item->Name.find(EMPTY_ITEM_NAME) != std::string::npos) return {0, 0};
    if (p_tile->AvatarAsset.NpcOnly) return {3, 0};
    if (p_tile->IsOwned) return {1, -p_tile->AvatarAsset.Cost};
    return {2, p_tile->Item->Asset.Tier.MinLevelToUnlock};
}

void AvatarCustoItemGrid::UpdateFilter() {
    const std::optional<Entitlement> user = LocalEntitlement(Role());
    for (BuyableGridItem* tile : m_gridItems) {
        // Without an entitlement the tiles keep their last marks but are still filtered by
        // category.
        if (user) tile->ShowFor(*user);
        tile->ToggleVisible(tile->Item->BodyPart() == m_cachedCategory);
    }
    // Sorts a reversed copy, so among equal ranks the record that came later in the catalogue
    // stands first. m_gridItems keeps its own order.
    std::vector<BuyableGridItem*> tiles(m_gridItems.rbegin(), m_gridItems.rend());
    std::ranges::stable_sort(tiles, {}, RankOf);
    for (size_t place = 0; BuyableGridItem * tile : tiles) tile->Owner().SetSiblingIndex(place++);
}

void AvatarCustoItemGrid::OnSelectItem(BuyableGridItem& p_tile) {
    // Hidden tiles are skipped, so a selection in another category is left as it was.
    for (BuyableGridItem* tile : m_gridItems)
        if (tile->IsVisible()) tile->ToggleSelect(tile == &p_tile);
    m_itemName->SetText(LocalizedTextProvider::WithTerm(p_tile.Item->Asset.DisplayName).GetText());
    OnItemSelect.Invoke(&p_tile);
}

BuyableGridItem* AvatarCustoItemGrid::TileOf(const Item& p_item) const {
    // Compares addresses, not names: p_item must be the very object that the tile holds.
    const auto tile = std::ranges::find_if(m_gridItems, [&](auto* p_tile) { return p_tile->Item.get() == &p_item; });
    return tile == m_gridItems.end() ? nullptr : *tile;
}

void AvatarCustoItemGrid::ForceSelect(const Item& p_item) {
    if (BuyableGridItem* tile = TileOf(p_item)) OnSelectItem(*tile);
}

// Neither selects the tile nor looks at IsUnlocked; TrySaveAvatar checks HasUnlocked before it
// calls this.
void AvatarCustoItemGrid::Offer(const Item& p_item) {
    if (BuyableGridItem* tile = TileOf(p_item)) OnItemBuy.Invoke(tile);
}

// --- The price

struct PurchaseTexts {
    LocalizedString TextPurchaseInfo, TextConfirmPurchase, TextInsufficientFunds;
    Color ColorInsufficient;
};
FIELDS(PurchaseTexts, TextPurchaseInfo, TextConfirmPurchase, TextInsufficientFunds, ColorInsufficient)

/// Shows the price of an item, and sells it.
class CustoPurchaseConfirmationView final : public Engine::ComponentWith<PurchaseTexts, ACustoMenuView> {
    void Initialize() override {
        m_panel->Hide();
        WhileLinked(Beside<AvatarCustoItemGrid>().OnItemBuy.Subscribe(this, &CustoPurchaseConfirmationView::Show));
        OnClickOf("Purchase/Buy", [this] {
            m_panel->Hide();
            Send<Shop::Inputs::BuyFromOutfitDeals>(m_order);
        });
        OnClickOf("Purchase/Close", [this] { m_panel->Hide(); });
    }

    void Show(BuyableGridItem* p_tile) {
        // The order keeps the cost as shown now, and "Buy" sends this copy even if the tile's
        // price changes while the panel is open.
        m_order = {p_tile->AvatarAsset.DisplayIndex, p_tile->AvatarAsset.Id, p_tile->AvatarAsset.Cost};
        m_purchasePreview->SetSprite(p_tile->Item->Asset.IconRef);
        m_purchaseInfo->SetText(TextAbout(Get().TextPurchaseInfo, *p_tile->Item)
                                    .WithLocalVariable("ITEM_COST", Localization::NumberText(p_tile->AvatarAsset.Cost))
                                    .GetText());
        // Having exactly the cost is enough. The money is read once here, so a later change shows
        // only when the panel is opened again.
        const bool canPay = Money() >= static_cast<uint64_t>(p_tile->AvatarAsset.Cost);
        m_purchaseVerdict->SetText(
            LocalizedTextProvider::WithTerm(canPay ? Get().TextConfirmPurchase : Get().TextInsufficientFunds)
                .GetText());
        m_purchaseVerdict->SetColor(canPay ? Engine::WHITE : Get().ColorInsufficient);
        m_purchaseAccept->SetInteractable(canPay);
        WhileLinked(Drovix::UI::EnableLater(Role(), *m_buyKey, 1));
        m_panel->Show();
        Engine::TweenScale(*m_purchaseWindow, ONE, 0.2f).From(ONE * 0.85f).Ease(Engine::EEase::OutBack);
    }

    // An unknown user or wallet counts as 0, so anything with a cost can't be bought until the
    // wallet is there.
    uint64_t Money() const {
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        const GameEntity* wallet = user ? Role().game.Find<Indices::UserWallet>(user->Id) : nullptr;
        return wallet ? wallet->Get<Bank::UserWallet>().Money : 0;
    }

    Part<Engine::Image> m_purchasePreview{*this, "Purchase/Preview"};
    Part<Engine::Object> m_purchaseWindow{*this, "Purchase/Window"};
    Part<Engine::Label> m_purchaseInfo{*this, "Purchase/Info"};
    Part<Engine::Label> m_purchaseVerdict{*this, "Purchase/Verdict"};
    Part<Drovix::UI::DrovButtonBase> m_purchaseAccept{*this, "Purchase/Buy"};
    Part<Engine::KeyBinding> m_buyKey{*this, "Purchase/Buy"};
    Part<CanvasGroup> m_panel{*this, "Purchase"};
    Shop::Inputs::BuyFromOutfitDeals m_order;
};

}

LISTED(Avatars::Custo::UI::BuyableGridItem)
LISTED(Avatars::Custo::UI::AvatarCustoItemGrid)
LISTED(Avatars::Custo::UI::CustoPurchaseConfirmationView)
