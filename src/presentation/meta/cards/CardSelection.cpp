// Shows the cards of a match: the choice at a level-up, and the chosen cards.
#include <algorithm>

#include "core/base/JDebug.h"
#include "core/localization/NumberText.h"
#include "core/views/Listed.h"
#include "data/backend/RecordCache.h"
#include "data/meta/CardInputs.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Leveling.h"
#include "data/world/Users.h"
#include "engine/Loop.h"
#include "engine/tweens/Tweens.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/meta/cards/CardWidget.h"
#include "presentation/meta/cards/CardsEquippedTeammateView.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Cards::UI {

using Drovix::UI::ScreenView;
using Engine::Tween;
using Leveling::LevelUp;
using Users::UI::Inputs::BackToPreviousMenu;

// AnimationRotation is the turn of the chosen card in degrees. The others turn the opposite way,
// so 25 for one means -25 for the rest.
struct CardSelectionSettings {
    Times::Duration FlipDuration{9}, AnimationDuration{10};
    Vector3 AnimationRotation{0, 0, 25};
    AssetReference FlipSoundAsset, EquipSoundAsset;
};
FIELDS(CardSelectionSettings, FlipDuration, AnimationDuration, AnimationRotation, FlipSoundAsset, EquipSoundAsset)

/// The children of "Offer" are its slots.
class CardSelectionMenuView final : public Engine::ComponentWith<CardSelectionSettings, ScreenView<>> {
    void OnStart() override { SendOnClickOf<BackToPreviousMenu>("Back"); }

    // A screen without cards would leave the player nothing to choose, so each error closes it
    // again.
    void Initialize() override {
        const char* error = Deal();
        if (!error) return;
        JDebug::LogError(error);
        Send<BackToPreviousMenu>();
    }

    /// Returns an error, or null.
    const char* Deal() {
        if (!Role().game.Is<Players::LocalPlayer>()) return "No local player";
        // The offer ended while the screen was loading, and the menu will be closed soon.
        if (!OfLocalPlayer<LevelUp>()) return nullptr;
        if (!Role().dB.HasUnique<DB::Cards::CardTemplatesList>()) return "No card templates list";
        const auto* piles = OfLocalPlayer<ExplorationCards>();
        if (!piles || !OfLocalPlayer<Users::UserRef>()) return "Player has not all needed components";
        const std::vector<CardInstance>& offer = OfLocalPlayer<LevelUp>()->CardsDrawn;
        if (offer.empty()) return "Drawn zero card";
        m_drawPileNumber->SetText(std::to_string(piles->DrawPile.size()));
        m_discardPileNumber->SetText(std::to_string(piles->DiscardPile.size()));
        Audio::AudioManager::Play(Get().FlipSoundAsset);
        const auto slots = m_offer->Children();
        // Cards beyond the number of slots aren't dealt. A card whose entity isn't found is passed
        // over, which is an error only if no card is dealt at all.
        for (size_t i = 0; i < std::min(offer.size(), slots.size()); ++i)
            if (CardsEntity* card = Role().cards.Find<Indices::CardOwnerInstanceId>(View(offer[i].InstanceId)))
                DealTo(*slots[i]->Find<CardInterface>(), *card);
        return m_dealt.empty() ? "Failed to load cards" : nullptr;
    }

    void DealTo(CardInterface& p_slot, CardsEntity& p_card) {
        // An optional without a value is less than every rarity, so std::max takes the first
        // match, and the comparison below is false when no card of that name is equipped.
        std::optional<ECardRarity> rarestEquipped;
        for (const CardsEntity& other : Role().cards.Find<Indices::CardEquipped>(View(p_card.Get<CardOwner>().UserId)))
            if (other.Get<Card>().Name == p_card.Get<Card>().Name)
                rarestEquipped = std::max(rarestEquipped, std::optional(other.Get<Card>().Rarity));
        p_slot.Owner().SetActive(true);
        p_slot.SetNew(!rarestEquipped);
        PartOf<Engine::CanvasGroup>(p_slot.Owner(), "Upgrade").SetAlpha(rarestEquipped ? 1 : 0);

        CardControls& widget = p_slot.Controls();
        CardsUtility::Link(widget, Role(), &p_card);
        // If the equipped card is as rare or rarer, it stays the base, and the new card is
        // described as its upgrade.
        widget.Owner().Find<CardEffectsView>()->ForceShowUpgrade(rarestEquipped >= p_card.Get<Card>().Rarity);
        auto& flip = *widget.Owner().Find<CardFlipView>();
        // The card starts with its reverse up, and the flip turns it to the front. Each card waits
        // 0.08 seconds longer than the one before, so the third begins after 0.16.
        flip.SetFlipped(true);
        const float delay = 0.08f * m_dealt.size();
        flip.FlipCard(Get().FlipDuration.Seconds(), delay);
        // A tap or click that was meant for the fight must not choose a card that nobody has seen.
        constexpr double SECONDS_TO_SEE = 0.3;
        // Each card sets a later time than the one before, so the last one decides for the whole
        // offer.
        m_readyAt = Engine::GameTime() + delay + Get().FlipDuration.Seconds() + SECONDS_TO_SEE;
        widget.OnTap.Always([this, &widget, id = p_card.Get<CardOwner>().InstanceId] { Choose(widget, id); });
        m_dealt.push_back(&widget);
    }

    void Choose(const CardControls& p_chosen, const Text& p_instanceId) {
        // The order matters: a tap that comes too early must not reach the exchange, or it would
        // use up the only choice.
        if (!IsLinked() || Engine::GameTime() < m_readyAt || std::exchange(m_hasChosen, true)) return;
        Audio::AudioManager::Play(Get().EquipSoundAsset);
        m_back->SetInteractable(false, false);
        const float seconds = Get().AnimationDuration.Seconds();
        const Tween flight = Tween::Sequence().BoundTo(Owner());
        for (CardControls* widget : m_dealt) {
            // Ends a drag, which would pull the card away from its flight. Taps still arrive, and
            // m_hasChosen stops them.
            widget->SetInteractable(false);
            const bool isChosen = widget == &p_chosen;
            Engine::Object& card = widget->Owner();
            const auto turn = Quaternion::FromEuler(Get().AnimationRotation * (isChosen ? 1.f : -1.f));
            const Vector3 target = (isChosen ? m_equipTarget : m_discardPile)->WorldPosition();
            flight.Insert(0, Engine::TweenLocalRotation(card, turn, seconds))
                .Insert(0, Engine::TweenWorldPosition(card, target, seconds).Ease(Engine::EEase::InSine))
                .Insert(0, Engine::TweenScale(card, {}, seconds).Ease(Engine::EEase::InSine));
        }
        // The choice is sent only after the flight, and not at all if the view was unlinked
        // meanwhile. The wait is counted from the sending, so the flight doesn't shorten it.
        flight.OnComplete([this, p_instanceId] {
            if (!IsLinked()) return;
            Send<Cards::Inputs::SelectCard>({p_instanceId});
            Role().State<CardChoice>().AwaitedUntil = Engine::GameTime() + CardChoice::PATIENCE;
            Send<BackToPreviousMenu>();
        });
    }

    Part<Engine::Object> m_offer{*this, "Offer"};
    Part<Engine::Object> m_equipTarget{*this, "EquipTarget"}, m_discardPile{*this, "DiscardPile"};
    Part<Engine::Label> m_drawPileNumber{*this, "DrawPile/Number"};
    Part<Engine::Label> m_discardPileNumber{*this, "DiscardPile/Number"};
    Part<Drovix::UI::DrovButtonBase> m_back{*this, "Back"};
    std::vector<CardControls*> m_dealt;
    double m_readyAt = 0;
    bool m_hasChosen = false;
};

/// Has each card name once, and the latest choice at the end.
static std::vector<CardRow::Chosen> JoinUpgrades(std::span<const EquippedCard> p_cards,
                                                 const CardRow::EntityOf& p_entityOf) {
    std::vector<CardRow::Chosen> chosen;
    for (const EquippedCard& equipped : p_cards) {
        CardsEntity* card = p_entityOf(equipped);
        // A card without an entity is left out for now. Show counts it as missing, and builds the
        // row again when that number changes.
        if (!card) continue;
        CardRow::Chosen joined{card, 1};
        const auto same = std::ranges::find_if(chosen, [&](const CardRow::Chosen& p_other) {
            return p_other.Base->Get<Card>().Name == card->Get<Card>().Name;
        });
        // With A, B and an upgrade of A, the result is B, then A with the count 2 and the old A as
        // base. If the later A isn't an upgrade, it becomes the base itself. The old entry must be
        // read before it is erased.
        if (same != chosen.end()) {
            joined = {equipped.IsUpgrade ? same->Base : card, same->Count + 1};
            chosen.erase(same);
        }
        chosen.push_back(joined);
    }
    return chosen;
}

// Can be called in each frame, because it returns early when neither the cards nor the number of
// missing entities has changed.
void CardRow::Show(Contexts& p_client, std::span<const EquippedCard> p_cards, const EntityOf& p_entityOf) {
    const auto missing = std::ranges::count_if(p_cards, [&](const auto& p_card) { return !p_entityOf(p_card); });
    if (std::exchange(m_missing, missing) == missing && std::ranges::equal(p_cards, m_equipped)) return;
    m_equipped.assign(p_cards.begin(), p_cards.end());
    const auto chosen = JoinUpgrades(p_cards, p_entityOf);
    m_count = static_cast<int32_t>(chosen.size());
    while (m_cards->Owner().Children().size() <= chosen.size()) m_model->Clone(&m_cards->Owner());
    // Place 0 is left alone, so three cards need four children. Places that an earlier, longer row
    // has left over are hidden and unlinked.
    const auto places = m_cards->Owner().Children();
    for (size_t i = 1; i < places.size(); ++i) {
        const Chosen card = i <= chosen.size() ? chosen[i - 1] : Chosen{};
        places[i]->SetActive(card.Base != nullptr);
        CardsUtility::Link(*places[i]->Find<Engine::RectTransform>(), p_client, card.Base);
        PartOf<Engine::Object>(*places[i], "Count").SetActive(card.Count > 1);
        PartOf<Engine::Label>(*places[i], "Count/Text")
            .SetText(Localization::NumberText("x" + std::to_string(card.Count)));
    }
    // The number of cards may have changed in the same room, so Fit must not skip its work.
    m_fitted = {};
    Fit();
}

// Tries each number of rows and takes the one at which the cards are largest, but never above
// their own size.
void CardRow::Fit() {
    const Vector2 room = m_room->Size();
    if (std::exchange(m_fitted, room) == room) return;
    Engine::LayoutSettings grid = m_cards->Get();
    // There is one gap less than cards: three cards of 100 with a spacing of 10 take 3 * 110 - 10
    // = 320.
    const auto length = [&](int32_t p_count, float p_card) {
        return static_cast<float>(p_count) * (p_card + grid.Spacing) - grid.Spacing;
    };
    float scale = 0;
    // Five cards of 100 x 150 with a spacing of 10, in a room of 330 x 320: one row gives 330 /
    // 540 = 0.61, two rows of three fit at full size, and three rows give 320 / 470 = 0.68. Equal
    // results keep the fewer rows.
    for (int32_t rows = 1; rows <= m_count; ++rows) {
        const int32_t columns = (m_count + rows - 1) / rows;
        const float fitting =
            std::min({1.f, room.X / length(columns, grid.CellSize.X), room.Y / length(rows, grid.CellSize.Y)});
        if (fitting <= scale) continue;
        scale = fitting;
        grid.Columns = columns;
    }
    m_cards->Set(grid);
    m_cards->Owner().SetLocalScale(ONE * scale);
    // Smaller names could not be read.
    for (Engine::Object* card : m_cards->Owner().Children())
        PartOf<Engine::Object>(*card, "CardName").SetActive(scale == 1);
}

class CardsEquippedView final : public ScreenView<ViewOf<GameEntity>> {
    // Fit is called apart from Show, which returns early when the cards are the same.
    void OnUpdate() override {
        if (!IsLinked()) return;
        m_equipped.Show(Role(), Entity().GetOrDefault<CardsEquipped>().Cards, [this](const EquippedCard& p_card) {
            return Role().cards.Find<Indices::CardOwnerInstanceId>(View(p_card.InstanceId));
        });
        m_equipped.Fit();  // the window may have another width now
    }

    CardRow m_equipped{*this, "Equipped"};
};

void CardsEquippedTeammateView::SetCards(Contexts& p_client, std::span<const EquippedCard> p_cards) {
    // A client has entities only for the cards of its own user, and one for each template.
    m_row.Show(p_client, p_cards, [&](const EquippedCard& p_card) {
        return p_client.cards.Find<Indices::CardTemplate>(View(p_card.TemplateId));
    });
}

}

LISTED(Cards::UI::CardSelectionMenuView)
LISTED(Cards::UI::CardsEquippedView)
LISTED(Cards::UI::CardsEquippedTeammateView)
