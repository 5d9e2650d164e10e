// Cards that players get from the shop, from the pass, and from an admin's booster.
#include "gameplay/meta/cards/Gifts.h"

#include "backend/api/Meta.h"
#include "backend/calls/Call.h"
#include "backend/calls/UserTurn.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/meta/CardInputs.h"
#include "data/net/Connections.h"
#include "data/world/Users.h"
#include "engine/Routine.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "net/sessions/ClientFilters.h"

namespace Drovix::Cards {

using Inputs::AdminGiveBooster;
using Inputs::AdminShowBoosterUnpacking;
using Inputs::BoosterUnpacked;
using Users::UserRef;

static GameEntity* CollectionOf(GameContext& p_game, const GameEntity* p_player) {
    return p_player ? p_game.Find<Indices::CardsCollection>(p_player->Get<Id>().Value) : nullptr;
}

Engine::Routine UpdateCollection(GameContext& p_game, std::string p_user, std::vector<CardInstance> p_new) {
    GameEntity* found = CollectionOf(p_game, p_game.Find<Indices::PlayerByUser>(p_user));
    if (!found) co_return;
    found->Change<CardsCollection>(
        [&](CardsCollection& p_owned) { p_owned.Cards.insert(p_owned.Cards.end(), p_new.begin(), p_new.end()); });
    const EntityHandle<GameEntity> companion = *found;
    co_await Engine::NextFrame();
    if (companion) companion.Get()->Set<Destroyed>(true);
}

/// Asks the backend again for the player's cards and money.
static void ReadAgain(Contexts& p_server, const GameEntity& p_player) {
    const auto* user = p_player.TryGet<UserRef>();
    if (!user) return;
    // Without a companion, the cards are just being read again. The money must be read all the same.
    if (GameEntity* companion = CollectionOf(p_server.game, &p_player)) companion->Set<Destroyed>(true);
    p_server.dBIO.CreateEntity().Add<DB::Bank::ReadWalletRequest>({user->UserID});
}

/// The server doesn't trust the client's report about a purchase.
template <class T>
struct APurchaseHandler : CommandHandler<T, HandlerOptions{.NeedCommandTarget = true}> {
    void Handle(const T&, const Command& p_command) override { ReadAgain(this->Role(), p_command.Target()); }
};

/// A player may buy something and lose the connection before the client can report it. A player who comes from another
/// server has bought nothing, but one more read is cheap.
struct ReturnedPlayerReader : DrovSystem {
    static constexpr auto Whom =
        AllOf<Players::Player, UserRef, Networking::NetworkClientRef, Networking::Snapshots::Authority>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(GameEntity& p_player) { ReadAgain(Role(), p_player); }
};

struct CardAcquiredServerHandler : APurchaseHandler<Inputs::CardAcquired> {};
struct BoosterUnpackedServerHandler : APurchaseHandler<BoosterUnpacked> {};

struct AdminGiveBoosterHandler : CommandHandler<AdminGiveBooster, {.NeedCommandTarget = true}> {
    void Handle(const AdminGiveBooster& p_gift, const Command& p_command) override {
        const auto* user = p_command.Target().TryGet<UserRef>();
        if (user && p_command.Source)
            m_routines.Start(GiveBooster(user->UserID.value_or(""), p_gift.BoosterId.value_or("")));
    }

private:
    Engine::Routine GiveBooster(std::string p_user, std::string p_booster) {
        const DB::UserTurn turn(Role(), std::vector(1, p_user));
        co_await turn.Comes();
        const auto made =
            DB::Call(DBIO(), Api::Collections::CreateCardsFromBooster, {p_user, p_booster}, "Failed to give booster");
        co_await made;
        if (made.HasFailed()) co_return;
        std::vector<CardInstance> cards;
        for (const auto& [id, card] : made.Result().Cards) cards.push_back({card.CardId, card.TemplateId});
        co_await UpdateCollection(Game(), p_user, cards);
        // As with rewards of the pass, the player may have another connection by now.
        CreateInput<BoosterUnpacked>(Role(), {p_booster, cards},
                                     Networking::NetworkUtils::GetClientIds(Game().Find<Indices::UserRef>(p_user)));
    }

    Engine::Routines m_routines;
};

struct AdminShowBoosterUnpackingHandler : CommandHandler<AdminShowBoosterUnpacking, {.NeedCommandTarget = true}> {
    static constexpr const char* BOOSTER = "BoosterValley";

    void Handle(const AdminShowBoosterUnpacking&, const Command& p_command) override {
        const GameEntity* companion = CollectionOf(Game(), &p_command.Target());
        if (!companion || !p_command.Source) return;
        std::vector<CardInstance> cards = companion->Get<CardsDeck>().Cards;
        if (cards.size() > 5) cards.resize(5);
        CreateInput<BoosterUnpacked>(Role(), {BOOSTER, cards}, *p_command.Source);
    }
};

}

SCHEDULED(Cards::ReturnedPlayerReader)
SCHEDULED(Cards::CardAcquiredServerHandler)
SCHEDULED(Cards::BoosterUnpackedServerHandler)
SCHEDULED(Cards::AdminGiveBoosterHandler)
SCHEDULED(Cards::AdminShowBoosterUnpackingHandler)
