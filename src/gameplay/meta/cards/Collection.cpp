// The backend knows which cards a user owns, and which of them are the deck. A server copies both to a companion entity
// of the player, which only the player's client gets. To read both again, destroy the companion.
#include <set>

#include "backend/api/Meta.h"
#include "backend/calls/Reads.h"
#include "backend/calls/UserTurn.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "data/backend/RecordCache.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/meta/CardInputs.h"
#include "data/meta/CardsConfig.h"
#include "data/replication/Snapshots.h"
#include "data/world/Users.h"
#include "engine/Routine.h"
#include "gameplay/common/NotificationsUtil.h"
#include "net/commands/CommandHandler.h"
#include "net/sessions/ClientFilters.h"

namespace Drovix::Cards {

using DB::Cards::CardTemplatesList;
using Users::UserRef;

namespace {

GameEntity* CompanionOf(GameContext& p_game, const std::string& p_user) {
    const GameEntity* player = p_game.Find<Indices::PlayerByUser>(p_user);
    return player ? p_game.Find<Indices::CardsDeck>(player->Get<Id>().Value) : nullptr;
}

/// Copies the cards to the `CardsCollection` or the `CardsDeck`. False when the player has left.
template <class TList>
bool Mirror(GameContext& p_game, const std::string& p_user, const Api::CardMap& p_cards) {
    GameEntity* companion = CompanionOf(p_game, p_user);
    if (!companion) return false;
    TList list{companion->Get<TList>().PlayerId, {}};
    for (const auto& [id, card] : p_cards.Cards) list.Cards.push_back({card.CardId, card.TemplateId});
    companion->Replace<TList>(std::move(list));
    return true;
}

template <class T>
class ADeckEditHandler : public CommandHandler<T, HandlerOptions{.NeedCommandTarget = true}> {
protected:
    /// The user of a command's target; empty when the command must be dropped.
    static std::string UserOf(const Command& p_command) {
        const auto* user = p_command.Target().TryGet<UserRef>();
        if (user && IsEmpty(user->UserID)) JDebug::LogError("User Id is null");
        return user ? user->UserID.value_or("") : "";
    }
    /// Removes one card from the deck and adds another. Either may be absent. The second is added only after the first
    /// was removed. The backend checks who owns them.
    void Edit(std::string p_user, Text p_toRemove, Text p_toAdd) {
        if (!p_user.empty()) m_routines.Start(Send(std::move(p_user), std::move(p_toRemove), std::move(p_toAdd)));
    }

private:
    Engine::Routine Send(std::string p_user, Text p_toRemove, Text p_toAdd) {
        const DB::UserTurn turn(this->Role(), std::vector(1, p_user));
        if (turn.IsFlooded()) co_return;
        co_await turn.Comes();
        const std::array steps = {std::tuple(p_toRemove, &Api::Decks::RemoveCard, "Failed to remove card to deck"),
                                  std::tuple(p_toAdd, &Api::Decks::AddCard, "Failed to add card to deck")};
        std::optional<Api::CardMap> changed;
        bool hasFailed = false;
        for (const auto& [card, method, failure] : steps) {
            if (!card || hasFailed) continue;
            const auto deck = DB::Call(this->DBIO(), *method, {p_user, *card}, failure);
            co_await deck;
            hasFailed = deck.HasFailed();
            if (!hasFailed) changed = deck.Result();
        }
        // Both halves of an exchange are shown at once. Between them, the menu would warn of a card that is missing.
        if (changed) Mirror<CardsDeck>(this->Game(), p_user, *changed);
        if (hasFailed) Tell(p_user);
    }

    /// Tells the player that the change has failed, because the menu has already played the sound of a change.
    void Tell(const std::string& p_user) const {
        NotificationsUtil::CreateServerNotification(
            this->Role(), {.Term = {"Cards.NotChanged"}, .Type = UI::Notifications::ENotificationType::Centered},
            Networking::NetworkUtils::GetClientIds(this->Game().template Find<Indices::UserRef>(p_user)));
    }

    Engine::Routines m_routines;
};

}

struct CardTemplatesListGetter : DrovSystem {
    void Initialize() { DBIO().CreateEntity().Set<DB::Cards::CardTemplatesListRequest>(true); }
};

/// A new user gets the starter cards, and every deck is filled up.
struct UserCardsGetter : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, UserRef, Networking::Snapshots::Authority>();

    bool IsReady() const {
        return DB::CanCall(DBIO(), Api::Decks::Get) && DB::CanCall(DBIO(), Api::Collections::Get) &&
               DB().HasUnique<CardTemplatesList>();
    }
    void Update(GameEntity& p_player) {
        const uint32_t player = p_player.Get<Id>().Value;
        if (Game().Find<Indices::CardsDeck>(player)) return;
        GameEntity& companion = Game().CreateEntity();
        companion.Add<Networking::Snapshots::PrivateToPlayer>({player});
        companion.Add<CascadeDestroyed>({player});
        companion.Add<CardsCollection>({player, {}});
        companion.Add<CardsDeck>({player, {}});
        const std::string user = p_player.Get<UserRef>().UserID.value_or("");
        if (m_waiting.insert(user).second) m_routines.Start(GetUserCards(user));
    }

private:
    /// The data that the steps of a read share. After an error, the later steps do nothing.
    struct Reading {
        std::string User;
        Api::CardMap Collection{}, Deck{};
        std::optional<std::string> Error{};
        bool MayWorkLater = false;
    };

    /// Nobody can play without a deck, so a failed read is repeated.
    Engine::Routine GetUserCards(std::string p_user) {
        Reading reading{p_user};
        co_await Read(reading);
        if (!reading.MayWorkLater) co_return;
        // A match that begins before the next read would fill the missing deck with any cards of the collection.
        Mirror<CardsCollection>(Game(), p_user, {});
        Mirror<CardsDeck>(Game(), p_user, {});
        co_await Engine::Seconds(DB::RETRY_SECONDS);
        if (GameEntity* companion = CompanionOf(Game(), p_user)) companion->Set<Destroyed>(true);
    }

    /// Waits for the user's turn: two reads at the same time would both find the collection empty, and both fill it.
    Engine::Routine Read(Reading& p_reading) {
        const DB::UserTurn turn(Role(), std::vector(1, p_reading.User));
        co_await turn.Comes();
        m_waiting.erase(p_reading.User);
        using Step = Engine::Routine (UserCardsGetter::*)(Reading&);
        static constexpr std::pair<Step, const char*> STEPS[] = {
            {&UserCardsGetter::GetCollection, "Failed to get collection: "},
            {&UserCardsGetter::FillCollection, "Failed to fill collection: "},
            {&UserCardsGetter::GetDeck, "Failed to get deck: "},
            {&UserCardsGetter::FillDeck, "Failed to fill deck: "}};
        for (const auto& [step, failure] : STEPS) {
            co_await (this->*step)(p_reading);
            if (!p_reading.Error) continue;
            // Without the companion, the player has left, or has bought something, and then the next read begins.
            if (CompanionOf(Game(), p_reading.User)) JDebug::LogError(failure + *p_reading.Error);
            co_return;
        }
    }

    Engine::Routine GetCollection(Reading& p_reading) {
        const auto read = DB::Call(DBIO(), Api::Collections::Get, {p_reading.User});
        co_await read;
        if (HasFailed(read, p_reading)) co_return;
        p_reading.Collection = read.Result();
        if (!Mirror<CardsCollection>(Game(), p_reading.User, read.Result())) p_reading.Error = "Collection not found";
    }

    Engine::Routine FillCollection(Reading& p_reading) {
        const std::vector<std::string> missing = StartersMissingIn(p_reading.Collection);
        if (missing.empty()) co_return;
        for (const std::string& starter : missing) {
            const auto creation = DB::Call(DBIO(), Api::Collections::CreateCard, {p_reading.User, starter});
            co_await creation;
            // The host has removed a card from the services, but not from the starters. The others are still needed.
            if (DB::StatusOf(creation) == DB::EStatus::NotFound) {
                JDebug::LogError("The default deck needs " + starter + ", which the services don't have");
                continue;
            }
            if (HasFailed(creation, p_reading)) co_return;
        }
        co_await GetCollection(p_reading);
    }

    /// A user with fewer cards than the starters gets as many of them as are missing. These need not be the last ones:
    /// the backend may have failed half way, or a card was removed from the content.
    std::vector<std::string> StartersMissingIn(const Api::CardMap& p_collection) const {
        std::vector<std::string> missing;
        for (const ObjectReference& starter : Config().Unique<CardsConfigComponent>().DefaultDeck)
            missing.push_back(starter.RuntimeKey().value_or(""));
        const size_t owned = std::min(p_collection.Cards.size(), missing.size()), count = missing.size() - owned;
        for (const auto& [id, card] : p_collection.Cards)
            if (const auto found = std::ranges::find(missing, card.TemplateId); found != missing.end())
                missing.erase(found);
        missing.resize(std::min(missing.size(), count));
        return missing;
    }

    Engine::Routine GetDeck(Reading& p_reading) {
        const auto read = DB::Call(DBIO(), Api::Decks::Get, {p_reading.User});
        co_await read;
        if (HasFailed(read, p_reading)) co_return;
        p_reading.Deck = read.Result();
        if (!Mirror<CardsDeck>(Game(), p_reading.User, read.Result())) p_reading.Error = "Deck not found";
    }

    Engine::Routine FillDeck(Reading& p_reading) {
        int missing = Config().Unique<CardsConfigComponent>().DeckSize - std::ssize(p_reading.Deck.Cards);
        for (const auto& [id, card] : p_reading.Collection.Cards) {
            const bool isKnown = DB().Unique<CardTemplatesList>().CardTemplates.contains(card.TemplateId);
            if (!isKnown || p_reading.Deck.Cards.contains(id) || missing-- <= 0) continue;
            const auto addition = DB::Call(DBIO(), Api::Decks::AddCard, {p_reading.User, card.CardId});
            co_await addition;
            if (HasFailed(addition, p_reading)) co_return;
        }
        co_await GetDeck(p_reading);
    }

    static bool HasFailed(const auto& p_call, Reading& p_reading) {
        if (p_call.HasFailed()) p_reading.Error = p_call.ErrorMessage();
        p_reading.MayWorkLater = DB::MayBeReadLater(DB::StatusOf(p_call));
        return p_call.HasFailed();
    }

    std::set<std::string> m_waiting;  // users whose next read has not begun
    Engine::Routines m_routines;
};

struct AddCardToDeckHandler : ADeckEditHandler<Inputs::AddCardToDeck> {
    void Handle(const Cards::Inputs::AddCardToDeck& p_edit, const Command& p_command) override {
        if (IsEmpty(p_edit.InstanceId)) return JDebug::LogError("Card instance Id is null");
        Edit(UserOf(p_command), {}, p_edit.InstanceId);
    }
};

struct RemoveCardFromDeckHandler : ADeckEditHandler<Inputs::RemoveCardFromDeck> {
    void Handle(const Cards::Inputs::RemoveCardFromDeck& p_edit, const Command& p_command) override {
        if (IsEmpty(p_edit.InstanceId)) return JDebug::LogError("Card instance Id is null");
        Edit(UserOf(p_command), p_edit.InstanceId, {});
    }
};

struct ReplaceCardInDeckHandler : ADeckEditHandler<Inputs::ReplaceCardInDeck> {
    void Handle(const Cards::Inputs::ReplaceCardInDeck& p_edit, const Command& p_command) override {
        if (IsEmpty(p_edit.toRemoveInstanceId)) return JDebug::LogError("Card to Remove instance Id is null");
        if (IsEmpty(p_edit.toAddInstanceId)) return JDebug::LogError("Card to Add instance Id is null");
        const std::string user = UserOf(p_command);
        if (user.empty()) return;
        const GameEntity* companion = CompanionOf(Game(), user);
        if (!companion) return JDebug::LogError("Deck entity not found");
        // The removed card must be in the deck, or the exchange would make the deck larger.
        if (std::ranges::count(companion->Get<CardsDeck>().Cards, p_edit.toRemoveInstanceId, &CardInstance::InstanceId))
            Edit(user, p_edit.toRemoveInstanceId, p_edit.toAddInstanceId);
    }
};

}

SCHEDULED(Cards::CardTemplatesListGetter)
SCHEDULED(Cards::UserCardsGetter)
SCHEDULED(Cards::AddCardToDeckHandler)
SCHEDULED(Cards::RemoveCardFromDeckHandler)
SCHEDULED(Cards::ReplaceCardInDeckHandler)
