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
#include "presentation/ui/widgets/LinkedTween.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Shop::UI {

using Cards::UI::BoosterView;
using Cards::UI::CardInterface;
using Drovix::UI::ScreenView;
using Drovix::UI::ShopButton;
using Engine::Tween;
namespace CardsUtility = Cards::UI::CardsUtility;

/// Shows one item in large size. Only the button here buys it.
class ShopItemFocus final : public ScreenView<> {
public:
    /// Called when the shelves were replaced: at the end of a purchase, and when the shop has opened.
    void EndBuying() {
        // Stopping the tween comes first: its last step switches the spinner on, and would do so
        // after the answer if the answer took less than half a second.
        m_buying.Kill();
        m_spinner->SetActive(false);
        Reset();  // another offer may have taken the place of the one that is shown
    }
    // The order holds a copy of the offer, so it sends the bucket, template and price that the
    // player saw in the panel, whatever happens to the shelves in the meantime. Nothing is sent
    // before the click on Buy.
    void FocusCard(const Card& p_offer, CardsEntity* p_card) {
        CardsUtility::Link(m_card->Controls(), Role(), p_card);
        Focus(true, p_offer.Price, [this, p_offer] {
            Send<Inputs::BuyFromDailyOffers>({p_offer.BucketIndex, p_offer.CardTemplateId, p_offer.Price});
        });
    }
    void FocusBooster(const BoosterPack& p_offer) {
        m_booster->Setup(p_offer.BoosterTemplateId.value_or(""));
        Focus(false, p_offer.Price, [this, p_offer] {
            Send<Inputs::BuyFromBoosterPacks>({p_offer.BucketIndex, p_offer.BoosterTemplateId, p_offer.Price});
        });
    }

private:
    void OnStart() override {
        OnClickOf("Focus/Cancel", [this] { Reset(); });
        // Buy must run before Reset, because Reset drops the stored order. After that a further
        // click finds no order and sends nothing until another item is focused.
        OnClickOf("Focus/Buy", [this] {
            if (m_buy) Buy();
            Reset();
        });
    }
    /// Shows a text only when the shop needs some time to answer.
    void Buy() {
        m_buy();
        // With an answer after 0.3 seconds, EndBuying kills this sequence and the spinner is never
        // seen. With one after 2 seconds, it is seen for about 1.5 seconds.
        m_buying = Tween::Sequence().AppendInterval(0.5f).AppendCall([this] { m_spinner->SetActive(true); });
    }
    // Cards and boosters share one panel and one Buy button. The flag picks which of the two
    // pictures is active, and the new order replaces that of the item focused before.
    void Focus(bool p_isCard, int32_t p_price, std::function<void()> p_buy) {
        m_buy = std::move(p_buy);
        m_card->Owner().SetActive(p_isCard);
        m_booster->Owner().SetActive(!p_isCard);
        m_focus->SetActive(true);
        // A wallet that hasn't arrived counts as 0. The last argument is the mark for items
        // already bought, which isn't used in this panel.
        m_price->Setup(p_price, Bank::LocalMoney(Role()).value_or(0), false);
    }
    // Leaves the pending spinner alone, because the click on Buy calls this right after the wait
    // for the answer has begun. Only EndBuying stops that wait.
    void Reset() {
        m_buy = nullptr;
        m_focus->SetActive(false);
    }

    // The order for the focused item; null while no item is focused.
    std::function<void()> m_buy;
    Part<CardInterface> m_card{*this, "Focus/CardSlot"};
    Part<BoosterView> m_booster{*this, "Focus/BoosterPack"};
    Part<ShopButton> m_price{*this, "Focus/Buy"};
    // Lies outside "Focus", so it can still appear after the click on Buy has hidden the panel.
    Part<Engine::Object> m_spinner{*this, "Buying"};
    Part<Engine::Object> m_focus{*this, "Focus"};
    Engine::RunningTween m_buying;
};

/// A row of offers. The look of their prices depends on the wallet.
template <class TList>
class AShopTabView : public ScreenView<ViewOf<UIEntity, TList>> {
protected:
    ShopItemFocus& ItemFocus() const { return *m_itemFocus; }
    // Both tabs call this before they build their tiles, so one refresh of the shelves can end the
    // purchase twice. The list is emptied before the tiles are destroyed, so it holds no pointer
    // to a tile that is gone, and the numbering of new tiles starts at 0 again.
    void Clear() {
        ItemFocus().EndBuying();
        for (const Offer& offer : std::exchange(m_offers, {})) offer.Tile->DestroyNow();
    }
    /// Adds a copy of a part. Its button "Price" works only while the user has enough money.
    Engine::Object& Add(const char* p_pattern, int32_t p_price, bool p_isBought, std::function<void()> p_focus) {
        const Engine::Object& pattern = PartOf(this->Owner(), p_pattern);
        // The copy goes next to its pattern. Its number is the count of tiles so far, so the third
        // daily offer is named "DailyOffer2".
        Engine::Object& tile =
            pattern.Clone(pattern.Parent(), std::string(p_pattern) + std::to_string(m_offers.size()));
        // The copy is switched on here, so the pattern itself can stay hidden in the layout.
        tile.SetActive(true);
        auto& button = PartOf<ShopButton>(tile, "Price");
        // Uses the money seen by the last OnUpdate, which is 0 at first. If the wallet holds 500
        // by then, the next OnUpdate finds the difference and corrects all tiles.
        button.Setup(p_price, m_userMoney, p_isBought);
        // The tile can outlast the link to the menu's entity, and a click in that state must not
        // open the panel.
        button.OnClick.Always([this, p_focus] {
            if (this->IsLinked()) p_focus();
        });
        m_offers.push_back({&tile, &button, p_isBought});
        return tile;
    }

private:
    // IsBought is kept because each change of the wallet sets the button's state anew, and must
    // not make a bought item available again.
    struct Offer {
        Engine::Object* Tile;
        ShopButton* Price;
        bool IsBought;
    };

    void OnUpdate() final {
        // While the view isn't linked the money counts as 0, the same as for a wallet that hasn't
        // arrived.
        const int64_t money = this->IsLinked() ? Bank::LocalMoney(this->Role()).value_or(0) : 0;
        // Stores the new amount and compares the old one. When 500 becomes 380, the tiles are
        // updated once, and the next frame compares 380 with 380 and stops here.
        if (std::exchange(m_userMoney, money) == money) return;
        for (const Offer& offer : m_offers) offer.Price->UpdateAvailability(money, offer.IsBought);
    }

    Part<ShopItemFocus> m_itemFocus{*this};
    std::vector<Offer> m_offers;
    int64_t m_userMoney = 0;
};

// A change of the offers rebuilds the whole row. The marks for new cards are set apart from that,
// because they depend on the collection too; the menu asks for them again whenever it opens this
// tab.
class DailyOffersTabView final : public AShopTabView<DailyOffers> {
public:
    /// The player may just have unpacked one of these cards, and the collection arrives after the offers.
    void ShowWhatIsNew() {
        if (!IsLinked()) return;  // the menu is just opening again, and the offers follow
        // A slot with an empty id is never marked. For the others, the mark goes as soon as the
        // collection holds the card and this runs again.
        for (const auto& [slot, card] : m_slots) slot->SetNew(card && !CardsUtility::Owns(Role(), card));
    }

private:
    void OnChanged(UIEntity&, const DailyOffers& p_offers) override {
        Clear();
        // The slots point into the tiles that Clear has just destroyed, so they must go before
        // anything walks through them.
        m_slots.clear();
        for (const Card& offer : p_offers.Cards) {
            CardsEntity* card = Role().cards.Find<Indices::CardTemplate>(View(offer.CardTemplateId));
            // Only this offer is left out; the rest of the row is still built. Tile names have no
            // gap, since they count the tiles and not the offers.
            if (!card) {
                JDebug::LogError("Card entity with Template id '" + offer.CardTemplateId.value_or("") + "' not found");
                continue;
            }
            const auto focus = [this, offer, card] { ItemFocus().FocusCard(offer, card); };
            auto& slot = PartOf<CardInterface>(Add("DailyOffer", offer.Price, offer.AlreadyBought, focus), "CardSlot");
            CardsUtility::Link(slot.Controls(), Role(), card);
            // A bought card gets an empty id here. Otherwise it would be marked as new until the
            // collection has caught up with the purchase.
            m_slots.emplace_back(&slot, offer.AlreadyBought ? Text() : offer.CardTemplateId);
        }
        ShowWhatIsNew();
    }

    std::vector<std::pair<CardInterface*, Text>> m_slots;  // without a card that was bought here today
};

// Boosters have no mark for being bought, so each tile passes false and its button depends on the
// wallet alone.
class BoosterPacksTabView final : public AShopTabView<BoosterPacks> {
    void OnChanged(UIEntity&, const BoosterPacks& p_packs) override {
        Clear();
        for (const BoosterPack& offer : p_packs.Boosters) {
            Engine::Object& tile =
                Add("BoosterOffer", offer.Price, false, [this, offer] { ItemFocus().FocusBooster(offer); });
            PartOf<BoosterView>(tile, "BoosterPack").Setup(offer.BoosterTemplateId.value_or(""));
        }
    }
};

// The two tab buttons and the slider all lead to Open, which sets the panels, both buttons and the
// slider together, so they can't disagree.
class ShopMenuView final : public ScreenView<> {
    void OnStart() override {
        SendOnClickOf<Inputs::CloseShopMenu>("Back");
        OnClickOf("AddMoney", [this] { Send<Bank::Inputs::AddMoney>({10000}); });
        OnClickOf("DailyTab", [this] { Open(EShopTab::DailyOffers); });
        OnClickOf("BoostersTab", [this] { Open(EShopTab::BoosterPacks); });
        // A drag to 0.3 opens the daily offers and one to 0.7 the boosters; exactly 0.5 counts as
        // daily. Open then moves the slider to the matching end.
        m_tabSlider->OnValueChanged.Always(
            [this](float p_value) { Open(p_value <= 0.5f ? EShopTab::DailyOffers : EShopTab::BoosterPacks); });
    }

    void Initialize() override {
        const auto* user = DB::UserDBUtil::Local(Role().dB);
        // Hidden when no user is known. The comparison relies on the order of the permission
        // values: Privileged and those above it see the button.
        m_addMoney->SetActive(user && user->GetPerms() >= Backend::UserAPI::V1::EUserPerms::Privileged);
        Open(EShopTab::DailyOffers);
    }

    void Open(EShopTab p_tab) const {
        const bool isDaily = p_tab == EShopTab::DailyOffers;
        m_daily->SetActive(isDaily);
        m_boosters->SetActive(!isDaily);
        m_dailyTab->UpdateState(isDaily);
        m_boostersTab->UpdateState(!isDaily);
        // Without a notification, because the slider's own handler calls Open and would be entered
        // again from here.
        m_tabSlider->SetValueWithoutNotify(isDaily ? 0 : 1);
        // The collection may have changed while the other tab was shown. This can also run before
        // the offers are linked, in which case the view ignores it.
        if (isDaily) m_offers->ShowWhatIsNew();
    }

    Part<Engine::Scrollbar> m_tabSlider{*this, "TabSlider"};
    Part<Drovix::UI::DrovButtonToggle> m_dailyTab{*this, "DailyTab"};
    Part<Drovix::UI::DrovButtonToggle> m_boostersTab{*this, "BoostersTab"};
    Part<Engine::Object> m_addMoney{*this, "AddMoney"};
    Part<Engine::Object> m_daily{*this, "Daily"};
    Part<Engine::Object> m_boosters{*this, "Boosters"};
    Part<DailyOffersTabView> m_offers{*this};
};

// The duration is that of one way only, so the card is shown for twice as long. The rotation is
// the far end of the swing, and its negative is the start.
struct CardAcquiredSettings {
    Times::Duration ShowAnimationDuration{30};
    Vector3 ShowRotation{0, 20, 4};
};
FIELDS(CardAcquiredSettings, ShowAnimationDuration, ShowRotation)

/// Shows the card that was just bought: it swings out and back, and disappears.
class CardAcquiredView final
    : public Engine::ComponentWith<CardAcquiredSettings, ScreenView<ViewOf<UIEntity, Cards::CardAdded>>> {
    void OnStart() override {
        OnClickOf("Acquired", [this] { Close(); });
    }

    void OnChanged(UIEntity&, const Cards::CardAdded& p_added) override {
        CardsEntity* card = Role().cards.Find<Indices::CardTemplate>(View(p_added.CardTemplateId));
        // Closing matters even when there is nothing to show: the purchases wait while the shop's
        // entity has CardAdded.
        if (!card) return Close();
        m_acquired->SetActive(true);
        CardsUtility::Link(m_acquiredCardSlot->Controls(), Role(), card);
        // With the default settings the card turns from (0, -20, -4) to (0, 20, 4). The second
        // loop runs backwards, so it ends where it began, and then the view closes.
        m_swing = TweenLocalRotation(m_acquiredCardSlot->Owner(), Quaternion::FromEuler(Get().ShowRotation),
                                     Get().ShowAnimationDuration.Seconds())
                      .From(Quaternion::FromEuler(-Get().ShowRotation))
                      .Ease(Engine::EEase::InOutSine)
                      .Loops(2, Engine::ELoop::Yoyo)
                      .OnComplete([this] { Close(); });
    }

    // Reached by a click, by the end of the swing and for an unknown card. The swing is stopped
    // first, so that after an early click its OnComplete doesn't close the view a second time,
    // perhaps under the next card.
    void Close() {
        m_swing.Kill();
        m_acquired->SetActive(false);
        Send<Cards::UI::Inputs::CloseCardAcquired>();
    }

    Part<CardInterface> m_acquiredCardSlot{*this, "Acquired/CardSlot"};
    Part<Engine::Object> m_acquired{*this, "Acquired"};
    Drovix::UI::LinkedTween m_swing{*this};
};

}

LISTED(Shop::UI::ShopMenuView)
LISTED(Shop::UI::ShopItemFocus)
LISTED(Shop::UI::DailyOffersTabView)
LISTED(Shop::UI::BoosterPacksTabView)
LISTED(Shop::UI::CardAcquiredView)
