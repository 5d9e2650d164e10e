// The views of the shop. All are on the root of its screen, except for the panel that confirms a purchase.
#include "backend/users/UserDBUtil.h"
#include "core/base/JDebug.h"
#include "core/views/Listed.h"
#include "data/meta/Bank.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Shop.h"
#include "engine/tweens/Tweens.h"
#include "engine/ui/controls/Slider.h"
#include "presentation/meta/cards/BoosterView.h"
#include "presentation/meta/cards/CardWidget.h"
#include "presentation/meta/shop/CurrencyLabels.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Shop::UI {

using Cards::UI::BoosterView;
using Cards::UI::CardInterface;
using Drovix::UI::ScreenView;
using Drovix::UI::ShopButton;
using Engine::Named;
using Engine::Tween;
namespace CardsUtility = Cards::UI::CardsUtility;

class ShopMenuView final : public ScreenView<> {
    void OnStart() override {
        SendOnClickOf<Inputs::CloseShopMenu>("Back");
        OnClickOf("AddMoney", [this] { Send<Bank::Inputs::AddMoney>({10000}); });
        OnClickOf("DailyTab", [this] { Open(EShopTab::DailyOffers); });
        OnClickOf("BoostersTab", [this] { Open(EShopTab::BoosterPacks); });
        Button("OutfitsTab").SetInteractable(false);
        Part<Engine::Scrollbar>("TabSlider").OnValueChanged +=
            [this](float p_value) { Open(p_value <= 0.5f ? EShopTab::DailyOffers : EShopTab::BoosterPacks); };
    }

    void Initialize() override {
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        Part("AddMoney").SetActive(user && user->GetPerms() >= Backend::UserAPI::V1::EUserPerms::Privileged);
        Open(EShopTab::DailyOffers);
    }

    void Open(EShopTab p_tab) const {
        const bool isDaily = p_tab == EShopTab::DailyOffers;
        Part("Daily").SetActive(isDaily);
        Part("Boosters").SetActive(!isDaily);
        Part<Drovix::UI::DrovButtonToggle>("DailyTab").UpdateState(isDaily);
        Part<Drovix::UI::DrovButtonToggle>("BoostersTab").UpdateState(!isDaily);
        Part<Engine::Scrollbar>("TabSlider").SetValueWithoutNotify(isDaily ? 0 : 1);
    }
};

/// Shows one item in large size. Only the button here buys it.
class ShopItemFocus final : public ScreenView<> {
public:
    /// Called when the shelves were replaced, which happens at the end of a purchase.
    void EndBuying() {
        m_buying.Kill();
        Part("Buying").SetActive(false);
    }
    void FocusCard(const Card& p_offer, CardsEntity* p_card) {
        CardsUtility::Link(Part<CardInterface>("Focus/CardSlot").Controls(), Role(), p_card);
        Focus(true, p_offer.Price, [this, p_offer] { Send<Inputs::BuyFromDailyOffers>({p_offer.BucketIndex}); });
    }
    void FocusBooster(const BoosterPack& p_offer) {
        Part<BoosterView>("Focus/BoosterPack").Setup(p_offer.BoosterTemplateId.value_or(""));
        Focus(false, p_offer.Price, [this, p_offer] { Send<Inputs::BuyFromBoosterPacks>({p_offer.BucketIndex}); });
    }

private:
    void OnStart() override {
        OnClickOf("Focus/Cancel", [this] { Reset(); });
        OnClickOf("Focus/Buy", [this] {
            if (m_buy) Buy();
            Reset();
        });
    }
    /// Shows a text only when the shop needs some time to answer.
    void Buy() {
        m_buy();
        m_buying.Kill();
        m_buying = Tween::Sequence().AppendInterval(0.5f).AppendCall([this] { Part("Buying").SetActive(true); });
        m_buying.BoundTo(Owner());
    }
    void Focus(bool p_isCard, int32_t p_price, std::function<void()> p_buy) {
        m_buy = std::move(p_buy);
        Part("Focus/CardSlot").SetActive(p_isCard);
        Part("Focus/BoosterPack").SetActive(!p_isCard);
        Part("Focus").SetActive(true);
        Part<ShopButton>("Focus/Buy").Setup(p_price, Bank::LocalMoney(Role()).value_or(0), false);
    }
    void Reset() {
        m_buy = nullptr;
        Part("Focus").SetActive(false);
    }

    std::function<void()> m_buy;
    Tween m_buying;
};

/// A row of offers. The look of their prices depends on the wallet.
template <class TList>
class AShopTabView : public ScreenView<Views::ReactiveObjectView<UIEntity, TList>> {
protected:
    void Clear() {
        ItemFocus().EndBuying();
        for (const Offer& offer : std::exchange(m_offers, {})) offer.Tile->DestroyNow();
    }
    /// Adds a copy of a part. Its button "Price" works only while the user has enough money.
    Engine::Object& Add(const char* p_pattern, int32_t p_price, bool p_isBought, std::function<void()> p_focus) {
        const Engine::Object& pattern = this->Part(p_pattern);
        Engine::Object& tile =
            pattern.Clone(pattern.Parent(), std::string(p_pattern) + std::to_string(m_offers.size()));
        tile.SetActive(true);
        auto& button = Named<ShopButton>(tile, "Price");
        button.Setup(p_price, m_userMoney, p_isBought);
        button.OnClick += [this, p_focus] {
            if (this->IsLinked()) p_focus();
        };
        m_offers.push_back({&tile, &button, p_isBought});
        return tile;
    }
    ShopItemFocus& ItemFocus() const { return this->template Part<ShopItemFocus>("."); }

private:
    struct Offer {
        Engine::Object* Tile;
        ShopButton* Price;
        bool IsBought;
    };

    void OnUpdate() final {
        const int64_t money = this->IsLinked() ? Bank::LocalMoney(this->Role()).value_or(0) : 0;
        if (std::exchange(m_userMoney, money) == money) return;
        for (const Offer& offer : m_offers) offer.Price->UpdateAvailability(money, offer.IsBought);
    }

    std::vector<Offer> m_offers;
    int64_t m_userMoney = 0;
};

class DailyOffersTabView final : public AShopTabView<DailyOffers> {
    void OnChanged(UIEntity&, const DailyOffers& p_offers) override {
        Clear();
        for (const Card& offer : p_offers.Cards) {
            CardsEntity* card = Role().cards.Find<Indices::CardTemplate>(View(offer.CardTemplateId));
            if (!card) {
                JDebug::LogError("Card entity with Template id '" + offer.CardTemplateId.value_or("") + "' not found");
                continue;
            }
            const auto focus = [this, offer, card] { ItemFocus().FocusCard(offer, card); };
            const auto& slot =
                Named<CardInterface>(Add("DailyOffer", offer.Price, offer.AlreadyBought, focus), "CardSlot");
            CardsUtility::Link(slot.Controls(), Role(), card);
            slot.SetNew(!offer.AlreadyBought && !CardsUtility::Owns(Role(), offer.CardTemplateId));
        }
    }
};

class BoosterPacksTabView final : public AShopTabView<BoosterPacks> {
    void OnChanged(UIEntity&, const BoosterPacks& p_packs) override {
        Clear();
        for (const BoosterPack& offer : p_packs.Boosters) {
            Engine::Object& tile =
                Add("BoosterOffer", offer.Price, false, [this, offer] { ItemFocus().FocusBooster(offer); });
            Named<BoosterView>(tile, "BoosterPack").Setup(offer.BoosterTemplateId.value_or(""));
        }
    }
};

struct CardAcquiredSettings {
    Times::Duration ShowAnimationDuration{30};
    Vector3 ShowRotation{0, 20, 4};
};
FIELDS(CardAcquiredSettings, ShowAnimationDuration, ShowRotation)

/// Shows the card that was just bought: it swings out and back, and disappears.
class CardAcquiredView final
    : public Engine::ComponentWith<CardAcquiredSettings,
                                   ScreenView<Views::ReactiveObjectView<UIEntity, Cards::CardAdded>>> {
    void OnStart() override {
        OnClickOf("Acquired", [this] { Close(); });
    }

    void OnChanged(UIEntity&, const Cards::CardAdded& p_added) override {
        CardsEntity* card = Role().cards.Find<Indices::CardTemplate>(View(p_added.CardTemplateId));
        if (!card) return Close();
        Part("Acquired").SetActive(true);
        const auto& slot = Part<CardInterface>("Acquired/CardSlot");
        CardsUtility::Link(slot.Controls(), Role(), card);
        m_swing.Kill();
        m_swing = TweenLocalRotation(slot.Owner(), Quaternion::FromEuler(Get().ShowRotation),
                                     Get().ShowAnimationDuration.Seconds())
                      .From(Quaternion::FromEuler(-Get().ShowRotation))
                      .Ease(Engine::EEase::InOutSine)
                      .Loops(2, Engine::ELoop::Yoyo)
                      .OnComplete([this] { Close(); });
    }
    void OnUnlinked() override { m_swing.Kill(); }

    void Close() {
        m_swing.Kill();
        Part("Acquired").SetActive(false);
        Send<Cards::UI::Inputs::CloseCardAcquired>();
    }

    Engine::Tween m_swing;
};

}

LISTED(Shop::UI::ShopMenuView)
LISTED(Shop::UI::ShopItemFocus)
LISTED(Shop::UI::DailyOffersTabView)
LISTED(Shop::UI::BoosterPacksTabView)
LISTED(Shop::UI::CardAcquiredView)
