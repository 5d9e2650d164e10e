// A tile for each item of the catalogue; those of the chosen category are shown. Main thread only.
#pragma once
#include "core/localization/LocalizedText.h"
#include "engine/Routine.h"
#include "engine/ui/controls/ScrollView.h"
#include "gameplay/avatars/AvatarDBUtil.h"
#include "gameplay/avatars/CustoUtil.h"
#include "presentation/avatars/custo/MenuView.h"

namespace Drovix::Avatars::Custo::UI {

/// The items that the client's own user may wear. None until the catalogue and the level have arrived. Valid for this
/// tick.
std::optional<Entitlement> LocalEntitlement(Contexts& p_client);
/// The local player's look in the services. Null until the client has read it. It has no items until the player has
/// accepted a look for the first time.
const DB::AvatarDBUtil::Record* StoredLook(Contexts& p_client);
/// Sends the local player's look until the services have it, because they can be away for a moment. After some seconds
/// without them, p_isStored is false.
Engine::Routine StoreLook(Contexts& p_client, Avatar p_look, bool& p_isStored);
/// The text of a term that has the variable ITEM_NAME.
Localization::LocalizedTextProvider TextAbout(const LocalizedString& p_term, const Item& p_item);

class BuyableGridItem final : public AGridItem {
public:
    void Init(Backend::AvatarAPI::Asset p_record, std::shared_ptr<const Avatars::Item> p_item);
    /// Shows the lock until the user has reached the item's level, and the price until the user owns the item.
    void ShowFor(const Entitlement& p_user);
    void SetNew(bool p_isNew);
    void SetPrice(int64_t p_price);

    Backend::AvatarAPI::Asset AvatarAsset;
    std::shared_ptr<const Avatars::Item> Item;
    bool IsUnlocked = false, IsOwned = false;

private:
    Part<Engine::Image> m_picture{*this, "Picture"};
    Part<Engine::CanvasGroup> m_lock{*this, "Lock"};
    Part<Engine::Label> m_minLevel{*this, "MinLevel"};
    Part<Engine::Label> m_price{*this, "Price"};
    Part<Engine::CanvasGroup> m_buy{*this, "Buy"};
    Part<Engine::CanvasGroup> m_new{*this, "New"};
};

class AvatarCustoItemGrid final : public ACustoCategoryView {
public:
    JAction<BuyableGridItem*> OnItemSelect;
    JAction<BuyableGridItem*> OnItemBuy;  ///< the price of an unlocked item was pressed

    bool IsBuilt() const { return m_isBuilt; }
    /// Does the same as a tap on the item's tile.
    void ForceSelect(const Item& p_item);
    /// Does the same as a tap on the item's price.
    void Offer(const Item& p_item);

private:
    void Initialize() override { Run(Build()); }
    void OnChanged(UIEntity&, const CustoCategory& p_category) override;
    void OnUpdate() override;
    Engine::Routine Build();
    void AddTile(const Backend::AvatarAPI::Asset& p_record);
    void UpdateFilter();
    void UpdatePrices();
    BuyableGridItem* TileOf(const Item& p_item) const;
    void OnSelectItem(BuyableGridItem& p_tile);

    Part<Engine::Object> m_loadingItems{*this, "LoadingItems"};
    Part<BuyableGridItem> m_itemTile{*this, "ItemTile"};
    Part<Engine::ScrollView> m_itemList{*this, "ItemList"};
    Part<Engine::CanvasGroup> m_items{*this, "Items"};
    Part<Engine::Label> m_itemName{*this, "ItemName"};
    std::vector<BuyableGridItem*> m_gridItems;
    EBodyPart m_cachedCategory = EBodyPart::None;
    std::pair<size_t, std::optional<int32_t>> m_holdings;  ///< the number of owned items, and the level
    bool m_isBuilt = false;
    EntityHandle<UIEntity> m_prices;  ///< the catalogue that is shown
};

}
