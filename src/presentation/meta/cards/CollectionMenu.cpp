// The menu with three tabs over one grid: the deck, the other cards that the user owns, and cards that are still to be
// found.
#include <algorithm>
#include <map>
#include <set>

#include "core/components/Components.h"
#include "core/localization/LocalizedLabel.h"
#include "core/localization/TermTable.h"
#include "core/views/Listed.h"
#include "data/backend/RecordCache.h"
#include "data/meta/CardInputs.h"
#include "data/meta/CardsUI.h"
#include "data/world/Users.h"
#include "engine/tweens/AnimationSequence.h"
#include "engine/ui/controls/ScrollView.h"
#include "gameplay/meta/cards/EffectHelpers.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/meta/cards/CardWidget.h"
#include "presentation/ui/widgets/ScreenView.h"
#include "presentation/world/Standing.h"

namespace Drovix::Cards::UI {

using namespace Cards::Inputs;
using Audio::AudioManager;
using DB::Cards::CardTemplatesList;
using Engine::AnimationSequence;
using Localization::TermTable::Translate;
using enum ECollectionMenuTab;

namespace {

/// Several cards of one template. It stores an id, because the card's entity may be destroyed while the grid still
/// shows it.
struct Stack {
    // The first card that was found for the stack. The buttons act on this card alone, not on the
    // whole stack.
    uint32_t CardId = 0;
    int32_t Count = 1;
    bool operator==(const Stack&) const = default;
};

/// The contents of the grid, and the values that they depend on.
struct Shelf {
    ECollectionMenuTab Tab = Deck;
    // Part of the comparison, because the same deck looks different during a replacement: the
    // cards wiggle and the tabs are hidden.
    bool IsReplacing = false;
    std::vector<Stack> Stacks;
    bool operator==(const Shelf&) const = default;
};

/// Equal as long as nothing has changed, because each change makes another instance.
struct Holdings {
    Shared<CardsCollection> Owned;
    Shared<CardsDeck> InDeck;
    Shared<CardTemplatesList> Known;
    bool operator==(const Holdings&) const = default;
};

// Cards without an entity are skipped here. OnUpdate calls this again when the number of card
// entities changes.
std::vector<Stack> StacksOf(Contexts& p_client, ECollectionMenuTab p_tab, const Holdings& p_user) {
    std::vector<std::pair<const CardsEntity*, int32_t>> found;
    const auto add = [&](const CardsEntity* p_card) {
        if (!p_card) return;
        // Only the Owned tab merges cards of one template. A new stack starts at 0 and is then
        // incremented like an old one, so A, B, A become A with 2 and B with 1. In the deck each
        // card keeps its own slot.
        const auto same = std::ranges::find_if(found, [&](const auto& p_stack) {
            return p_tab == Owned && p_stack.first->template Get<Card>().TemplateId == p_card->Get<Card>().TemplateId;
        });
        (same == found.end() ? found.emplace_back(p_card, 0) : *same).second++;
    };
    if (p_tab == ToFind) {
        for (const auto& [id, card] : p_user.Known->CardTemplates)
            if (!std::ranges::count(p_user.Owned->Cards, id, &CardInstance::TemplateId))
                add(p_client.cards.Find<Indices::CardTemplate>(id));
    } else {
        // The Owned tab leaves out the instances that are in the deck, not their templates. With
        // three cards of a template and one of them in the deck, the stack shows 2.
        for (const CardInstance& card : p_tab == Deck ? p_user.InDeck->Cards : p_user.Owned->Cards)
            if (p_tab == Deck || !std::ranges::count(p_user.InDeck->Cards, card))
                add(p_client.cards.Find<Indices::CardOwnerInstanceId>(View(card.InstanceId)));
    }
    // The sort is stable, so cards that are equal in all four values keep the order in which they
    // were found. The same cards thus give an equal Shelf, and the grid isn't rebuilt.
    std::ranges::stable_sort(found, {}, [](const auto& p_stack) {
        const Card& card = p_stack.first->template Get<Card>();
        return std::tuple(card.Rarity, card.Category, card.Price, TermOf("", View(card.Name)));
    });
    std::vector<Stack> stacks;
    for (const auto& [card, count] : found) stacks.push_back({card->Get<Id>().Value, count});
    return stacks;
}

/// The services may be newer than this game. Then the user can own cards that the game doesn't know. They don't count.
size_t CountFound(const Holdings& p_user) {
    // Counts kinds, not cards: if the user owns A, A, B and an unknown X, and the game knows A, B
    // and C, the result is 2.
    std::set<std::string_view> templates;
    for (const CardInstance& card : p_user.Owned->Cards) templates.insert(View(card.TemplateId));
    return std::ranges::count_if(p_user.Known->CardTemplates,
                                 [&](const auto& p_card) { return templates.contains(p_card.first); });
}

}

struct CollectionMenuSettings {
    LocalizedString DeckSizeTerm, CollectionSizeTerm;
    AssetReference SelectCardSfx, AddToDeckSfx, RemoveFromDeckSfx;
};
FIELDS(CollectionMenuSettings, DeckSizeTerm, CollectionSizeTerm, SelectCardSfx, AddToDeckSfx, RemoveFromDeckSfx)

/// The menu reads the user's cards in each tick instead of listening, because their entity is replaced after each
/// purchase, and the cards' own entities follow later.
class CardsCollectionMenuView final : public Engine::ComponentWith<CollectionMenuSettings, Drovix::UI::ScreenView<>> {
    // The order matters: m_tabButtons uses the same indices, and the slider passes the tabs in
    // this order. Another tab also needs another button there and other limits in OnStart.
    static constexpr std::pair<const char*, ECollectionMenuTab> TABS[] = {
        {"DeckTab", Deck}, {"OwnedTab", Owned}, {"ToFindTab", ToFind}};

    /// A panel shows one card.
    struct Panel {
        Panel(Engine::Component& p_view, const std::string& p_name)
            : Whole(p_view, p_name), Card(p_view, p_name + "/CardSlot") {}
        Part<Engine::Object> Whole;
        Part<CardInterface> Card;
    };
    /// With the number of all card entities, which may come later than the cards, and whether a card is being replaced.
    using Basis = std::tuple<Holdings, size_t, ECollectionMenuTab, bool>;

    void OnStart() override {
        OnClickOf("Back", [this] { TryToClose(); });
        for (const auto& [button, tab] : TABS) OnClickOf(button, [this, tab = tab] { Open(tab); });
        // The tabs lie at 0, 0.5 and 1, with the limits halfway between them. A value of 0.6 opens
        // Owned, 0.25 still opens Deck, and 0.75 already opens ToFind.
        m_tabSlider->OnValueChanged.Always([this](float p_value) {
            Open(p_value >= 0.75f ? ToFind : p_value > 0.25f ? Owned : Deck);
        });
        OnClickOf("Focus/Remove", [this] { RemoveFromDeck(); });
        OnClickOf("Focus/Add", [this] { PreCheckAddToDeck(); });
        OnClickOf("Info/Add", [this] { PreCheckAddToDeck(); });
        OnClickOf("ShowInfo", [this] { Show(m_info, m_focused); });
        OnClickOf("CloseInfo", [this] { Show(m_info, {}); });
        OnClickOf("CancelReplace", [this] { EndReplace(); });
        m_focus.Card->Controls().OnTap.Always([this] { Show(m_focus, {}); });
    }

    // While UserCards returns nothing, the menu keeps its last contents. The buttons don't change
    // the grid themselves: they send inputs or set m_toAdd, and the grid follows here.
    void OnUpdate() override {
        if (!IsLinked() || !IsNewTick()) return;
        const std::optional<Holdings> user = UserCards();
        if (!user) return;
        const ECollectionMenuTab tab = Entity().Get<CardsCollectionMenu>().CurrentTab;
        // Somebody who has played for years has thousands of cards, so they are counted and sorted only after a change.
        const Basis basis{*user, Role().cards.GetGroup(AllOf<Card>()).size(), tab, m_toAdd.has_value()};
        if (basis != m_basis) {
            // During a replacement the grid shows the deck, whichever tab is open, because the
            // player must choose a card from it.
            const Shelf shelf{tab, m_toAdd.has_value(), StacksOf(Role(), m_toAdd ? Deck : tab, *user)};
            // A new Basis can still give the same grid, for example when an entity arrives for a
            // card that isn't on this tab. Then the slots stay, and so do an open panel and the
            // scroll position.
            if (shelf != m_shown) SetCards(shelf);
            m_found = CountFound(*user);
            m_basis = basis;
        }
        if (tab == Deck) RemoveUnknownCards(*user);
        const bool mayEdit = MayEdit();
        ShowSizes(*user, mayEdit);
        for (const auto* button : {&m_remove, &m_add, &m_addFromInfo}) (*button)->SetInteractable(mayEdit);
    }

    /// A team that waits for its match keeps its decks.
    bool MayEdit() const { return !Standing::WantsToPlay(Role()); }

    /// None while the server reads the cards again.
    std::optional<Holdings> UserCards() const {
        const Id* player = OfLocalPlayer<Id>();
        const GameEntity* companion = player ? Role().game.Find<Indices::CardsDeck>(player->Value) : nullptr;
        // An empty collection counts as not loaded. Callers must be ready for none:
        // PreCheckAddToDeck gives up, and TryToClose lets the player leave.
        if (!companion || companion->GetOrDefault<CardsCollection>().Cards.empty() ||
            !Role().dB.HasUnique<CardTemplatesList>())
            return std::nullopt;
        return Holdings{companion->Share<CardsCollection>(), companion->Share<CardsDeck>(),
                        Role().dB.UniqueEntity<CardTemplatesList>()->Share<CardTemplatesList>()};
    }
    size_t DeckSize() const { return Role().config.Unique<CardsConfigComponent>().DeckSize; }

    void ShowSizes(const Holdings& p_user, bool p_mayEdit) const {
        const size_t size = p_user.InDeck->Cards.size();
        m_deckSize->SetText(std::to_string(size) + " " + Translate(Get().DeckSizeTerm));
        m_collectionSize->SetText(Translate(Get().CollectionSizeTerm) + " " + std::to_string(m_found) + "/" +
                                  std::to_string(p_user.Known->CardTemplates.size()));
        // Hidden only if the deck may be edited and has exactly the right size. For a size of 10,
        // 9 cards show Incomplete and 11 show TooMany. With 10 the text is TooMany as well, but it
        // is invisible unless the deck is locked, and then Locked comes first.
        m_warningGroup->SetAlpha(p_mayEdit && size == DeckSize() ? 0 : 1);
        m_warningText->SetLocalizedString({!p_mayEdit          ? "Cards.Locked"
                                           : size < DeckSize() ? "Cards.Incomplete"
                                                               : "Cards.TooMany"});
    }

    // The deck still contains an unknown card until its removal has arrived, and this runs in each
    // tick on the Deck tab. The insertion succeeds only once for each instance, so the request
    // isn't repeated.
    void RemoveUnknownCards(const Holdings& p_user) {
        for (const CardInstance& card : p_user.InDeck->Cards)
            if (!p_user.Known->CardTemplates.contains(card.TemplateId.value_or("")) &&
                m_unknown.insert(card.InstanceId).second)
                Send<RemoveCardFromDeck>({card.InstanceId});
    }

    // Builds the whole grid anew. Only OnUpdate calls it, so the tap handler of a slot doesn't
    // destroy its own slot.
    void SetCards(const Shelf& p_shelf) {
        for (CardInterface* slot : std::exchange(m_slots, {})) slot->Owner().DestroyNow();
        for (const Stack& stack : p_shelf.Stacks) {
            CardInterface& slot = *m_slots.emplace_back(&m_pattern->Add());
            Fill(slot, stack);
            // The stack is captured by value, because p_shelf is a local variable of OnUpdate and
            // the slot outlives it.
            slot.Controls().OnTap.Always([this, &slot, stack] { OnTap(slot, stack); });
            if (auto* wiggle = AnimationSequence::Of(slot.Owner(), "Wiggle"); wiggle && p_shelf.IsReplacing)
                wiggle->Play();
        }
        // These panels may show a card that has left the grid, so they close with each new shelf.
        // The panel m_replace stays, because it belongs to m_toAdd.
        Show(m_focus, {});
        Show(m_info, {});
        m_tabs->Display(!p_shelf.IsReplacing);
        m_replaceHint->SetAlpha(p_shelf.IsReplacing ? 1 : 0);
        m_allFound->SetActive(p_shelf.Stacks.empty() && p_shelf.Tab == ToFind);
        m_noneOwned->SetActive(p_shelf.Stacks.empty() && p_shelf.Tab == Owned);
        m_focusRemove->SetActive(p_shelf.Tab == Deck);
        m_focusAdd->SetActive(p_shelf.Tab == Owned);
        m_showInfo->SetActive(p_shelf.Tab == Owned);
        for (size_t i = 0; i < std::size(TABS); ++i) m_tabButtons[i]->UpdateState(TABS[i].second == p_shelf.Tab);
        // With a notification, the handler in OnStart would answer by calling Open. The division
        // expects the tab values 0, 1 and 2, and gives 0, 0.5 and 1.
        m_tabSlider->SetValueWithoutNotify(static_cast<float>(p_shelf.Tab) / 2);
        ScrollTo(1);
        m_shown = p_shelf;
    }

    void OnTap(const CardInterface& p_slot, const Stack& p_stack) {
        // This asks for the tab that the grid shows, because the entity may already have another
        // one while the old slots are still there. m_shown has a value here: slots are made only
        // in SetCards, which sets it.
        if (!IsLinked() || m_shown->Tab == ToFind) return;
        if (m_shown->IsReplacing) return ReplaceInDeck(p_stack);
        Show(m_focus, m_focused = p_stack);
        m_focus.Whole->SetWorldPosition(p_slot.Owner().WorldPosition());
        m_focus.Whole->SetSiblingIndex(m_focus.Whole->Parent()->Children().size());
        const float top = m_slots.front()->Owner().LocalPosition().Y,
                    bottom = m_slots.back()->Owner().LocalPosition().Y;
        // Scrolls to the tapped slot, where 1 is the top and 0 the bottom. With the first slot at
        // 0, the last at -400 and this one at -100, the result is 300 / 400 = 0.75. With a single
        // row the divisor would be 0, so that case gives 1 directly.
        ScrollTo(top == bottom ? 1 : (p_slot.Owner().LocalPosition().Y - bottom) / (top - bottom));
    }

    void RemoveFromDeck() {
        if (const Text card = InstanceOf(m_focused)) Send<RemoveCardFromDeck>({card});
        AudioManager::Play(Get().RemoveFromDeckSfx);
        Show(m_focus, {});
    }

    void PreCheckAddToDeck() {
        const std::optional<Holdings> user = UserCards();
        const Text card = InstanceOf(m_focused);
        Show(m_focus, {});
        Show(m_info, {});
        if (!user || !card) return;
        // Nothing is sent yet if the deck is full. Setting m_toAdd changes the Basis, so OnUpdate
        // shows the deck to choose from, and the tap there leads to ReplaceInDeck.
        if (user->InDeck->Cards.size() >= DeckSize()) return Show(m_replace, m_toAdd = m_focused);
        Send<AddCardToDeck>({card});
        AudioManager::Play(Get().AddToDeckSfx);
    }

    void ReplaceInDeck(const Stack& p_toRemove) {
        // Both ids are read before EndReplace clears m_toAdd. If one is empty, no request is sent,
        // but the replacement still ends.
        const Text toAdd = m_toAdd ? InstanceOf(*m_toAdd) : Text(), toRemove = InstanceOf(p_toRemove);
        if (toAdd && toRemove) Send<ReplaceCardInDeck>({toAdd, toRemove});
        AudioManager::Play(Get().AddToDeckSfx);
        EndReplace();
    }

    void EndReplace() {
        // The braces empty the optional; they don't store a default Stack. The empty value then
        // hides the panel.
        Show(m_replace, m_toAdd = {});
        Open(Deck);
    }

    // Only sends a request. The grid changes when OnUpdate finds the new tab in the entity.
    void Open(ECollectionMenuTab p_tab) const {
        if (IsLinked() && p_tab != Entity().Get<CardsCollectionMenu>().CurrentTab)
            Send<Inputs::OpenCardsCollectionMenu>({p_tab});
    }

    /// A player who can't fill the deck must still be able to leave.
    void TryToClose() {
        if (m_toAdd) return EndReplace();
        const std::optional<Holdings> user = UserCards();
        // For a deck size of 10, a deck of 8 holds back a user with 30 cards, but not one with 9.
        // A locked deck or missing data doesn't hold anybody back either, because the deck
        // couldn't be corrected then.
        if (!user || user->InDeck->Cards.size() == DeckSize() || user->Owned->Cards.size() < DeckSize() || !MayEdit())
            return Send<Users::UI::Inputs::BackToPreviousMenu>();
        if (!m_warning->IsPlaying()) m_warning->Play();
    }

    /// Shows a card on one of the panels. Without a card, hides the panel.
    void Show(const Panel& p_panel, const std::optional<Stack>& p_stack) const {
        p_panel.Whole->SetActive(p_stack.has_value());
        if (!p_stack) return;
        Fill(*p_panel.Card, *p_stack);
        AudioManager::Play(Get().SelectCardSfx);
    }
    void Fill(const CardInterface& p_slot, const Stack& p_stack) const {
        CardsUtility::Link(p_slot.Controls(), Role(), Role().cards.Find<Indices::Id>(p_stack.CardId));
        p_slot.SetCount(p_stack.Count);
    }
    // Empty if the entity is gone or the card has no owner. Callers check this before they send
    // anything.
    Text InstanceOf(const Stack& p_stack) const {
        const CardsEntity* card = Role().cards.Find<Indices::Id>(p_stack.CardId);
        return card ? card->GetOrDefault<CardOwner>().InstanceId : Text();
    }
    void ScrollTo(float p_height) const { m_grid->SetNormalizedPosition({0, p_height}); }

    Part<Drovix::UI::DrovButtonBase> m_remove{*this, "Focus/Remove"}, m_add{*this, "Focus/Add"};
    Part<Drovix::UI::DrovButtonBase> m_addFromInfo{*this, "Info/Add"};
    Part<Engine::Scrollbar> m_tabSlider{*this, "TabSlider"};
    Part<CardInterface> m_pattern{*this, "Pattern"};
    Part<AnimationSequence> m_warning{*this, "Warning"};
    Part<Engine::ScrollView> m_grid{*this, "Grid"};
    Part<Engine::Object> m_allFound{*this, "AllFound"};
    Part<Engine::Object> m_noneOwned{*this, "NoneOwned"};
    // The same elements as m_remove and m_add. Those are disabled while the deck is locked; these
    // are hidden on the tabs where they don't apply.
    Part<Engine::Object> m_focusRemove{*this, "Focus/Remove"};
    Part<Engine::Object> m_focusAdd{*this, "Focus/Add"}, m_showInfo{*this, "ShowInfo"};
    Panel m_focus{*this, "Focus"}, m_info{*this, "Info"}, m_replace{*this, "Replace"};
    Part<Engine::Label> m_deckSize{*this, "DeckSize"};
    Part<Engine::Label> m_collectionSize{*this, "CollectionSize"};
    Part<Engine::CanvasGroup> m_warningGroup{*this, "Warning"};
    Part<Localization::LocalizedLabel> m_warningText{*this, "Warning/Text"};
    Part<Engine::CanvasGroup> m_tabs{*this, "Tabs"};
    Part<Drovix::UI::DrovButtonToggle> m_tabButtons[std::size(TABS)]{
        {*this, TABS[0].first}, {*this, TABS[1].first}, {*this, TABS[2].first}};
    Part<Engine::CanvasGroup> m_replaceHint{*this, "ReplaceHint"};
    Basis m_basis;
    size_t m_found = 0;  // of all kinds of cards
    std::optional<Shelf> m_shown;
    std::vector<CardInterface*> m_slots;
    // The card that was tapped last. It stays set when the panels close, because the buttons of
    // both panels read it.
    Stack m_focused;
    std::optional<Stack> m_toAdd;  // the card for a full deck; it waits until the player chooses one to replace
    std::set<Text> m_unknown;      // unknown cards whose removal was already requested
};

}

LISTED(Cards::UI::CardsCollectionMenuView)
