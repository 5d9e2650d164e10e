// Effects and views use entities of the Cards context. Each process makes its own: a server for the cards that its
// players have equipped, a client for the cards of its user, and for every card that exists.
#include <algorithm>
#include <set>

#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/life/Destruction.h"
#include "core/systems/Scheduled.h"
#include "data/backend/RecordCache.h"
#include "data/body/Players.h"
#include "data/meta/Cards.h"
#include "data/world/Users.h"
#include "ecs/ChangeFlag.h"
#include "gameplay/world/teams/TeamsUtil.h"

namespace Drovix::Cards {

using DB::Cards::CardTemplatesList;
using Players::LocalPlayer;
using Users::UserRef;

namespace {

class ACardsCreator : public DrovSystem {
public:
    bool IsReady() const { return DB().HasUnique<CardTemplatesList>(); }

protected:
    /// Null when the template is unknown or invalid.
    CardsEntity* Create(const std::string& p_templateId, const std::optional<CardOwner>& p_owner = {}) {
        const auto& known = DB().Unique<CardTemplatesList>().CardTemplates;
        const auto found = known.find(p_templateId);
        if (found == known.end() || m_invalid.contains(p_templateId)) return nullptr;
        const auto& [id, categoryName, name, rarity, price] = found->second;
        ECardCategory category{};
        if (!FindValue(categoryName, category)) {
            JDebug::LogError(categoryName + " is not a valid category");
            m_invalid.insert(p_templateId);
            return nullptr;
        }
        CardsEntity& card = Cards().CreateEntity();
        // Add the owner first: without one, the card would stand for its template for a moment, and there is already
        // such a card.
        if (p_owner) card.Add<CardOwner>(*p_owner);
        card.Add<Card>({id, category, name, static_cast<ECardRarity>(rarity), price});
        return &card;
    }

    /// Creates and destroys entities, so that the player has exactly one for each of these cards.
    template <class TCard>
    void Reconcile(const GameEntity& p_player, const std::vector<TCard>& p_cards) {
        const Text& user = p_player.Get<UserRef>().UserID;
        m_kept.clear();
        for (const TCard& card : p_cards) {
            if (IsEmpty(card.InstanceId)) continue;
            const CardsEntity* entity = Cards().Find<Indices::CardOwnerInstanceId>(*card.InstanceId);
            m_kept.push_back(entity ? entity : Create(card.TemplateId.value_or(""), {{user, card.InstanceId}}));
        }
        std::ranges::sort(m_kept);
        for (CardsEntity& card : Cards().Find<Indices::CardOwnerUserId>(View(user)))
            if (!std::ranges::binary_search(m_kept, &card)) card.Set<Destroyed>(true);
    }
    /// The entities that the last call of Reconcile has found or created.
    size_t CountKept() const { return m_kept.size() - std::ranges::count(m_kept, nullptr); }

private:
    std::set<std::string> m_invalid;
    std::vector<const CardsEntity*> m_kept;
};

}

/// This runs in every tick, not only after changes, because players from a backup have equipped cards already.
struct ServerPlayerCardsCreator : ACardsCreator {
    static constexpr auto Whom = AllOf<Players::Player, UserRef>();

    void Update(GameEntity& p_player) { Reconcile(p_player, p_player.GetOrDefault<CardsEquipped>().Cards); }
};

struct ClientPlayerCardsCreator : ACardsCreator {
    static constexpr auto Whom = AllOf<LocalPlayer, UserRef>();

    bool IsReady() const { return ACardsCreator::IsReady() && !Role().IsReplaying; }
    void Update(GameEntity& p_player) {
        const GameEntity* companion = Game().Find<Indices::CardsCollection>(p_player.Get<Id>().Value);
        // After each purchase the collection is empty until it has been read again. The cards on the screen must stay
        // meanwhile.
        if (!companion || companion->Get<CardsCollection>().Cards.empty()) return;
        // Somebody who has played for years has thousands of cards, so they are compared only after a change.
        const Basis basis{companion->Share<CardsCollection>(),
                          DB().UniqueEntity<CardTemplatesList>()->Share<CardTemplatesList>()};
        const size_t present = Cards().Find<Indices::CardOwnerUserId>(View(p_player.Get<UserRef>().UserID)).size();
        if (basis == m_basis && present == CountKept()) return;
        Reconcile(p_player, basis.first->Cards);
        m_basis = basis;
    }

private:
    using Basis = std::pair<Shared<CardsCollection>, Shared<CardTemplatesList>>;
    Basis m_basis;
};

struct AllCardsCreator : ACardsCreator {
    static constexpr auto Whom = AllOf<CardTemplatesList>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(DBEntity& p_list) {
        for (const auto& [id, card] : p_list.Get<CardTemplatesList>().CardTemplates)
            if (!Cards().Find<Indices::CardTemplate>(id)) Create(id);
    }
};

/// Gives only some cards their template in each tick. With it, a card gets its art and its effects, and thousands of
/// cards at once would stop the picture for a moment.
struct CardTemplateInstanceAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Card>().NoneOf<Templates::EntityTemplateInstance>();

    bool IsReady() const { return !Role().IsReplaying; }
    void UpdateAll(std::span<CardsEntity* const> p_cards) {
        constexpr size_t MOST = 300;
        for (CardsEntity* card : p_cards.first(std::min(p_cards.size(), MOST)))
            card->Add<Templates::EntityTemplateInstance>({card->Get<Card>().TemplateId});
    }
};

struct AbandonedCardsDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<CardOwner>();

    void Initialize() {
        m_news.Watch(Cards().GetGroup(Whom));
        m_news.Watch(Game().GetGroup(AllOf<Players::Player, UserRef>()));
        m_news.Watch(Game().GetGroup(AllOf<LocalPlayer, Teams::TeamRef>()));
        m_news.Watch(Game().GetGroup(AllOf<Teams::TeamPlayers>()));
    }
    bool IsReady() { return !Role().IsReplaying && m_news.Take(); }
    void UpdateAll(std::span<CardsEntity* const> p_cards) {
        // The cards of a player follow each other. One look-up for all of them is enough.
        const Text* known = nullptr;
        bool isPresent = false;
        for (CardsEntity* card : p_cards) {
            const Text& user = card->Get<CardOwner>().UserId;
            if (!known || *known != user)
                isPresent = Game().Find<Indices::PlayerByUser>(View(user)) || IsTeammate(user);
            known = &user;
            if (!isPresent) card->Set<Destroyed>(true);
        }
    }

private:
    bool IsTeammate(const Text& p_user) const {
        const GameEntity* player = LocalPlayerOf(Game());
        const GameEntity* team = player ? Teams::TeamOf(Game(), *player) : nullptr;
        return team && std::ranges::count(team->GetOrDefault<Teams::TeamPlayers>().PlayersData, p_user,
                                          &Teams::TeamPlayerData::UserId) > 0;
    }

    ChangeFlag m_news;
};

/// If a card or an effect ends before its template is loaded, the entity that loads the template would stay for ever.
struct AbandonedLoadersDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<CascadeDestroyed>();
    void Update(CardsEntity& p_loader) {
        if (!Cards().Find<Indices::Id>(p_loader.Get<CascadeDestroyed>().Dependency)) p_loader.Set<Destroyed>(true);
    }
};

/// Runs before the cleanup, because the effects of a destroyed card must not be enabled there.
struct CardsDestroySystem : DestroySystem<CardsEntity> {
    CardsDestroySystem() : DestroySystem(EStep::Execute) {}
};

}

SCHEDULED(Cards::ServerPlayerCardsCreator)
SCHEDULED(Cards::ClientPlayerCardsCreator)
SCHEDULED(Cards::AllCardsCreator)
SCHEDULED(Cards::CardTemplateInstanceAdder)
SCHEDULED(Cards::AbandonedCardsDestroyer)
SCHEDULED(Cards::AbandonedLoadersDestroyer)
SCHEDULED(Cards::CardsDestroySystem)
