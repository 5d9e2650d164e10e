// In a match the deck is a shuffled pile. Each level offers some cards from its top, of which the player equips one.
#include <algorithm>
#include <functional>

#include "backend/calls/UserTurn.h"
#include "core/components/NetworkComponents.h"
#include "core/life/Destruction.h"
#include "core/math/Random.h"
#include "core/systems/Scheduled.h"
#include "data/backend/RecordCache.h"
#include "data/body/Players.h"
#include "data/meta/CardInputs.h"
#include "data/meta/CardsConfig.h"
#include "data/meta/Leveling.h"
#include "data/world/Episodes.h"
#include "data/world/Users.h"
#include "ecs/ChangeFlag.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Cards {

using DB::Cards::CardTemplatesList;
using Episodes::InExploration;
using Leveling::LevelUp;
using Leveling::PlayerExperience;
using Networking::Snapshots::Authority;
using Players::Player;

static bool MayEquipCards(const GameEntity& p_player) {
    return p_player.Is<InExploration>() && p_player.GetOrDefault<PlayerExperience>().Level > 1;
}

struct CardEquippedAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Player, InExploration, PlayerExperience>().NoneOf<CardsEquipped>();
    void Update(GameEntity& p_player) {
        if (MayEquipCards(p_player)) p_player.Add<CardsEquipped>({});
    }
};

struct CardsEquippedRemover : DrovSystem {
    static constexpr auto Whom = AllOf<CardsEquipped, Authority>();
    void Update(GameEntity& p_player) {
        if (!MayEquipCards(p_player)) p_player.Remove<CardsEquipped>();
    }
};

/// Clients can send any change of a deck. So a player with fewer cards, who would be offered only the best ones, plays
/// with others of his as well, and one with more cards plays without the last ones. The deck itself stays as it is.
struct ExplorationCardsAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Player, InExploration>().NoneOf<ExplorationCards>();

    void Update(GameEntity& p_player) {
        const GameEntity* companion = Game().Find<Indices::CardsDeck>(p_player.Get<Id>().Value);
        if (!companion) return;
        const size_t size = Config().Unique<CardsConfigComponent>().DeckSize;
        std::vector<CardInstance> pile = companion->Get<CardsDeck>().Cards;
        if (pile.size() < size) {
            // The backend may just be sending the rest.
            const auto* user = p_player.TryGet<Users::UserRef>();
            if (user && DB::UserTurn::IsUsed(Role(), user->UserID.value_or(""))) return;
            Complete(pile, companion->Get<CardsCollection>().Cards, size);
        }
        if (pile.empty()) return;
        pile.resize(std::min(pile.size(), size));
        ListUtil::Shuffle(pile);
        p_player.Add<ExplorationCards>({std::move(pile), {}});
    }

private:
    void Complete(std::vector<CardInstance>& p_pile, const std::vector<CardInstance>& p_owned, size_t p_size) const {
        const auto* known = DB().TryUnique<CardTemplatesList>();
        for (const CardInstance& card : p_owned)
            if (p_pile.size() < p_size && known && known->CardTemplates.contains(card.TemplateId.value_or("")) &&
                std::ranges::find(p_pile, card) == p_pile.end())
                p_pile.push_back(card);
    }
};

struct ExplorationCardsRemover : AComponentRemover<GameEntity, ExplorationCards> {
    static constexpr auto Whom = AllOf<Player, ExplorationCards>().NoneOf<InExploration>();
};

struct LevelUpRemover : AComponentRemover<GameEntity, LevelUp> {
    static constexpr auto Whom = AllOf<LevelUp, Authority>().NoneOf<InExploration>();
};

/// If a player has several cards with the same name, the rarest is the base; among equally rare cards, the first.
static void MarkUpgrades(std::vector<EquippedCard>& p_cards, const CardTemplatesList& p_known) {
    const auto isUpgradeOf = [&](const EquippedCard& p_card, const EquippedCard& p_base) {
        const auto card = p_known.CardTemplates.find(p_card.TemplateId.value_or("")),
                   base = p_known.CardTemplates.find(p_base.TemplateId.value_or("")),
                   none = p_known.CardTemplates.end();
        if (card == none || base == none || card->second.Name != base->second.Name) return false;
        return base->second.Rarity > card->second.Rarity ||
               (base->second.Rarity == card->second.Rarity && &p_base < &p_card);
    };
    for (EquippedCard& card : p_cards)
        card.IsUpgrade = std::ranges::any_of(p_cards, std::bind_front(isUpgradeOf, std::cref(card)));
}

struct SelectCardHandler : CommandHandler<Cards::Inputs::SelectCard, HandlerOptions{.NeedCommandTarget = true}> {
    void Handle(const Cards::Inputs::SelectCard& p_choice, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        if (!player.Has<ExplorationCards>() || !player.Has<LevelUp>() || !player.Has<CardsEquipped>()) return;
        const std::vector<CardInstance>& offer = player.Get<LevelUp>().CardsDrawn;
        const auto chosen = std::ranges::find(offer, p_choice.InstanceId, &CardInstance::InstanceId);
        if (chosen == offer.end() || IsEmpty(chosen->TemplateId)) return;

        player.Change<ExplorationCards>([&](ExplorationCards& p_piles) {
            for (const CardInstance& card : offer) {
                const auto drawn = std::ranges::find(p_piles.DrawPile, card);
                if (drawn != p_piles.DrawPile.end()) p_piles.DrawPile.erase(drawn);
                if (card != *chosen) p_piles.DiscardPile.push_back(card);
            }
        });
        player.Change<CardsEquipped>([&](CardsEquipped& p_equipped) {
            p_equipped.Cards.push_back({chosen->InstanceId, chosen->TemplateId});
            MarkUpgrades(p_equipped.Cards, DB().UniqueOrDefault<CardTemplatesList>());
        });
        player.Remove<LevelUp>();
    }
};

/// After an update of the content, restored players may lack the base of another card, or it may be less rare today.
struct RestoredUpgradesMarker : DrovSystem {
    static constexpr auto Whom = AllOf<CardTemplatesList>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(DBEntity& p_list) {
        for (GameEntity& player : Game().GetGroup(AllOf<CardsEquipped>())) {
            auto equipped = player.Get<CardsEquipped>();
            MarkUpgrades(equipped.Cards, p_list.Get<CardTemplatesList>());
            player.ReplaceIfDifferent(std::move(equipped));
        }
    }
};

/// Somebody who has played for years has thousands of cards, so they are compared only after a change.
struct CardEquippedUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<CardOwner>();

    void Initialize() {
        m_news.Watch(Cards().GetGroup(Whom));
        m_news.Watch(Game().GetGroup(AllOf<Player, Users::UserRef>()));
        m_news.Watch(Game().GetGroup(AllOf<Player, CardsEquipped>()));
    }
    bool IsReady() { return m_news.Take(); }
    void UpdateAll(std::span<CardsEntity* const> p_cards) {
        // The cards of a player follow each other. One look-up for all of them is enough.
        const Text* known = nullptr;
        const CardsEquipped* equipped = nullptr;
        for (CardsEntity* card : p_cards) {
            const CardOwner& owner = card->Get<CardOwner>();
            if (!known || *known != owner.UserId) equipped = EquippedBy(owner.UserId);
            known = &owner.UserId;
            const EquippedCard* entry = equipped ? EntryOf(*equipped, owner.InstanceId) : nullptr;
            card->Set<CardEquipped>(entry != nullptr);
            card->Set<CardUpgrade>(entry && entry->IsUpgrade);
        }
    }

private:
    const CardsEquipped* EquippedBy(const Text& p_user) const {
        const GameEntity* player = Game().Find<Indices::PlayerByUser>(View(p_user));
        return player ? player->TryGet<CardsEquipped>() : nullptr;
    }
    static const EquippedCard* EntryOf(const CardsEquipped& p_equipped, const Text& p_instance) {
        const auto found = std::ranges::find(p_equipped.Cards, p_instance, &EquippedCard::InstanceId);
        return found == p_equipped.Cards.end() ? nullptr : &*found;
    }

    ChangeFlag m_news;
};

}

SCHEDULED(Cards::CardEquippedAdder)
SCHEDULED(Cards::CardsEquippedRemover)
SCHEDULED(Cards::ExplorationCardsAdder)
SCHEDULED(Cards::ExplorationCardsRemover)
SCHEDULED(Cards::LevelUpRemover)
SCHEDULED(Cards::SelectCardHandler)
SCHEDULED(Cards::RestoredUpgradesMarker)
SCHEDULED(Cards::CardEquippedUpdater)
