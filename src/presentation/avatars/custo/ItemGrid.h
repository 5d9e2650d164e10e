// A tile for each item of the catalogue; those of the chosen category are shown. Main thread only.
#pragma once
#include "gameplay/avatars/CustoUtil.h"
#include "presentation/avatars/custo/MenuView.h"

namespace Drovix::Avatars::Custo::UI {

/// What the client's own user may wear. None until the catalogue and the level have come. Valid for this tick.
std::optional<Entitlement> LocalEntitlement(Contexts& p_client);

class BuyableGridItem final : public AGridItem {
public:
    void Init(Backend::AvatarAPI::Asset p_record, std::shared_ptr<const Avatars::Item> p_item, bool p_isUnlocked);
    /// The price stays until the user owns the item.
    void SetOwned(bool p_isOwned);
    void SetNew(bool p_isNew);

    Backend::AvatarAPI::Asset AvatarAsset;
    std::shared_ptr<const Avatars::Item> Item;
    bool IsUnlocked = false, IsOwned = false;
};

class AvatarCustoItemGrid final : public ACustoCategoryView {
public:
    JAction<BuyableGridItem*> OnItemSelect;
    JAction<BuyableGridItem*> OnItemBuy;  ///< the price of an unlocked one was pressed

    bool IsBuilt() const { return m_isBuilt; }
    /// As if its tile had been picked.
    void ForceSelect(const Item& p_item);

private:
    void Initialize() override { Run(Build()); }
    void OnChanged(UIEntity&, const CustoCategory& p_category) override;
    Engine::Routine Build();
    void AddTile(const Backend::AvatarAPI::Asset& p_record, const Entitlement& p_user);
    void UpdateFilter();
    void OnSelectItem(BuyableGridItem& p_tile);

    std::vector<BuyableGridItem*> m_gridItems;
    EBodyPart m_cachedCategory = EBodyPart::None;
    bool m_isBuilt = false;
};

}
