// Reads the things that a user owns and can buy: clothes, cards, money and the shelves of the shop.
#include "backend/api/Meta.h"
#include "backend/calls/ARequestHandler.h"
#include "backend/calls/Reads.h"
#include "backend/records/ShopUtility.h"
#include "backend/users/UserDBUtil.h"
#include "core/assets/Catalogues.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/meta/Bank.h"
#include "data/world/Users.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Shop {

// Reads the wanted shelves one after the other and publishes them together at the end. The first
// failure ends the routine with the call's code and message, and leaves the present ShopContent as
// it was. A user must be signed in when it starts, because the local user is dereferenced at once.
Engine::Routine ShopUtility::RefreshShopContent(Contexts& p_client, Shelves p_shelves, AsyncOperation<> p_operation) {
    using DB::Shop::ShopContent;
    const Api::UserID user{DB::UserDBUtil::Local(p_client.dB)->Id};
    ShopContent content;
    // Each row holds whether the shelf is wanted, the method that reads it and the place for its
    // result. The pointers into content stay valid across the waits, because both live in the
    // routine's frame.
    const std::array shelves = {std::tuple(p_shelves.DailyOffers, &Api::Shop::GetDailyOffer, &content.DailyOffers),
                                std::tuple(p_shelves.BoosterPacks, &Api::Shop::GetBoosterPacks, &content.BoosterPacks)};
    for (const auto& [isWanted, method, shelf] : shelves) {
        if (!isWanted) continue;
        const auto read = DB::Call(p_client.dBIO, *method, user);
        co_await read;
        if (read.HasFailed()) co_return p_operation.Fail(read.ErrorCode(), read.ErrorMessage());
        *shelf = read.Result();
    }
    // Keep the other shelf's present state, which may have been read meanwhile.
    if (const auto* known = p_client.dB.TryUnique<ShopContent>()) {
        if (!p_shelves.DailyOffers) content.DailyOffers = known->DailyOffers;
        if (!p_shelves.BoosterPacks) content.BoosterPacks = known->BoosterPacks;
    }
    p_client.dB.ReplaceUniqueIfDifferent(std::move(content));
    p_operation.Complete();
}

// Only files a request and returns at once; OwnedItemsApiReader makes the call. Without a local
// user nothing is filed.
void ShopUtility::ReadOwnedItems(Contexts& p_client) {
    const auto* user = DB::UserDBUtil::Local(p_client.dB);
    if (!user) return;
    DBIOEntity& request = p_client.dBIO.CreateEntity();
    request.Add<DB::OwnedItemsRequest>({user->Id});
    request.Set<DB::ReadRequest>(true);
}

}

namespace Drovix::DB::Shop {

/// Reads something for each user who signs in here.
class ALocalUserReader : public DrovSystem {
public:
    void Execute() {
        const auto* user = UserDBUtil::Local(DB());
        // The user is remembered only once calls are possible; otherwise Start would never run for
        // a user who signed in too early. Signing out doesn't clear m_user, so the same user
        // coming straight back causes no second start.
        if (!user || m_user == user->Id || !CanCall(DBIO(), Api::Shop::GetDailyOffer)) return;
        m_user = user->Id;
        Start();
    }

protected:
    // Protected and not virtual, so nobody can delete a reader through this base.
    ~ALocalUserReader() = default;
    virtual void Start() = 0;

private:
    std::string m_user;
};

struct ShopContentGetter final : ALocalUserReader {
private:
    void Start() override {
        DB().TryDestroyUnique<ShopContent>();  // of the user before
        m_routine.Start(Read());
    }
    Engine::Routine Read() {
        const Drovix::Shop::ShopUtility::Shelves all;
        // The wait comes before the next check of the user, so each refresh begins with somebody
        // signed in, as RefreshShopContent requires. Signing out ends the attempts.
        for (; UserDBUtil::Local(DB()); co_await Engine::Seconds(RETRY_SECONDS)) {
            const AsyncOperation<> refresh;
            co_await RefreshShopContent(Role(), all, refresh);
            if (!refresh.HasFailed()) co_return;
            JDebug::LogError("Failed to get shop content: " + refresh.ErrorMessage());
            // The code is the one of the failed call, which RefreshShopContent passed on as a
            // number. Errors that another attempt wouldn't cure end the routine.
            if (!MayBeReadLater(static_cast<EStatus>(refresh.ErrorCode()))) co_return;
        }
    }

    Engine::RunningRoutine m_routine;
};

struct LocalUserOwnedItemsGetter final : ALocalUserReader {
private:
    void Start() override { Drovix::Shop::ShopUtility::ReadOwnedItems(Role()); }
};

struct OwnedItemsApiReader final : ARequestHandler<OwnedItemsRequest, Api::Assets::GetOwned> {
    Engine::Routine Handle(OwnedItemsRequest p_request) override {
        const std::string user = p_request.UserId.value_or("");
        // The user id was copied from the request, so repeated attempts ask for the same user even
        // if another one has signed in.
        for (; UserDBUtil::Local(DB()); co_await Engine::Seconds(RETRY_SECONDS)) {
            const auto owned = Call(DBIO(), Api::Assets::GetOwned, {user}, "Failed to get owned items");
            co_await owned;
            if (!owned.HasFailed()) Keep(user, owned.Result().Ids);
            // Reached after a success too: only a status that MayBeReadLater accepts leads to
            // another attempt.
            if (!MayBeReadLater(StatusOf(owned))) co_return;
        }
    }

private:
    void Keep(const std::string& p_user, const std::vector<std::string>& p_ids) const {
        DBEntity* record = DB().Find<Indices::DBId>(p_user);
        if (!record) return;  // somebody else has signed in meanwhile
        OwnedItems items;
        for (const std::string& id : p_ids) items.Ids.Add(id);
        // Replaces the whole set, so items that the backend no longer lists disappear.
        record->Replace(std::move(items));
    }
};

}

namespace Drovix::DB::Cards {

struct CardTemplatesListRequestHandler : DrovSystem {
    static constexpr auto Whom = AllOf<CardTemplatesListRequest>().NoneOf<Destroyed>();
    bool IsReady() const { return CanCall(DBIO(), Api::Templates::GetAll); }
    // One call answers all waiting requests, since the list is the same for each of them. They are
    // marked as destroyed before it starts, so that they don't match Whom again.
    void UpdateAll(std::span<DBIOEntity* const> p_requests) {
        for (DBIOEntity* request : p_requests) request->Set<Destroyed>(true);
        m_routines.Start(Read());
    }

private:
    Engine::Routine Read() {
        const auto all = Call(DBIO(), Api::Templates::GetAll, {}, "Failed to get card templates");
        co_await all;
        if (all.HasFailed()) {
            co_await Engine::Seconds(RETRY_SECONDS);
            // The old requests are used up, so a new one is filed after the pause. It passes
            // through IsReady again, and this happens after any error.
            co_return DBIO().CreateEntity().Set<CardTemplatesListRequest>(true);
        }
        // The backend may have cards of a newer version of the game. Leave them out.
        CardTemplatesList known;
        // Entries are stored under the card's own id, whatever key the reply used.
        for (const auto& [key, card] : all.Result().Templates)
            if (Assets::AllCatalogues().All().contains(card.Id)) known.CardTemplates[card.Id] = card;
        DB().ReplaceUnique(std::move(known));
    }

    Engine::Routines m_routines;
};

}

namespace Drovix::DB::Bank {

using Drovix::Bank::Inputs::AddMoney;
using Users::UserRef;

struct AddMoneyHandler : CommandHandler<AddMoney, {.NeedCommandTarget = true}> {
    void Handle(const AddMoney& p_money, const Command& p_command) override {
        // A target without a UserRef has no wallet to address, so the command then does nothing.
        if (const UserRef* user = p_command.Target().TryGet<UserRef>())
            DBIO().CreateEntity().Add<WalletOperationRequest>({user->UserID, p_money.Value});
    }
};

// Requests the wallet of each player over whom this role has authority; the reading itself is left
// to whoever handles ReadWalletRequest.
struct WalletAutoGetter : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, UserRef, Networking::Snapshots::Authority>();
    static constexpr ETrigger When = ETrigger::Added;
    /// Players from a backup are there before the system.
    void Initialize() {
        for (GameEntity& player : Game().GetGroup(Whom)) Update(player);
    }
    void Update(GameEntity& p_player) {
        DBIO().CreateEntity().Add<ReadWalletRequest>({p_player.Get<UserRef>().UserID});
    }
};

}

SCHEDULED(DB::Shop::ShopContentGetter)
SCHEDULED(DB::Shop::LocalUserOwnedItemsGetter)
SCHEDULED(DB::Shop::OwnedItemsApiReader)
SCHEDULED(DB::Cards::CardTemplatesListRequestHandler)
SCHEDULED(DB::Bank::AddMoneyHandler)
SCHEDULED(DB::Bank::WalletAutoGetter)
